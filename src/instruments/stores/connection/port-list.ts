import { LogMap, logger } from '@/instruments/logging/logger'
import type { SerialUtilityFunctions } from '@/instruments/transports/serial-transport'
import type { LinkState } from './link-state'

/** A busy computer misses the second that a list may take, and its ports are there all the same. */
const mostAttempts = 5

/** Lists the host's serial ports; a chosen one that has gone is no longer chosen. */
export async function refreshPortList(
  { portList, serialPortInfo }: Pick<LinkState, 'portList' | 'serialPortInfo'>,
  serial: Pick<SerialUtilityFunctions, 'getPortList'>,
  isDesktop: boolean,
): Promise<void> {
  try {
    const entries = await askForPorts(serial)
    portList.value = entries.map(({ portId, portName, displayName }) => ({
      name: portName,
      id: portId,
      label: portName,
      description: displayName ?? '',
    }))
    const chosen = portList.value.find(({ id }) => id === serialPortInfo.value.id)
    serialPortInfo.value = chosen ? { id: chosen.id, name: chosen.name, description: chosen.description } : {}
  } catch (failure) {
    portList.value = []
    if (!isDesktop) return
    const notifyOptions = { message: 'Scanning for serially connected device failed' }
    const options = { code: LogMap.UART_SCAN_FAILED, copyInsight: false, notifyUser: true, notifyOptions }
    await logger.genericError(failure, options).catch(reason => console.error(reason))
  }
}

async function askForPorts(serial: Pick<SerialUtilityFunctions, 'getPortList'>) {
  for (let attempt = 1; ; attempt++) {
    try {
      return await serial.getPortList()
    } catch (failure) {
      if (attempt === mostAttempts || !String(failure).includes('Timed out')) throw failure
    }
  }
}
