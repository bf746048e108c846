/*
 * Builds one line of text from a flat record of the connection state. Four formatters each give a
 * segment that ends in a bar, or an empty string when they have nothing to tell, and the software
 * version always closes the line. They only read the record and share no other state, so each can
 * be changed alone as long as it keeps its closing bar.
 */
import type { FirmwareVersions } from '@/instruments/objects/connected-instrument'
import type { BoardRevisions } from '@/instruments/stores/instrument-store'

export interface StatusLineInput {
  showAdvanced: boolean
  showDeveloper: boolean
  isDesktop: boolean
  swVersionString: string

  isConnectedDevice: boolean
  commandLineOnly: boolean
  connectionType: string
  portName?: string
  baudRate: number
  /** Of the network link. */
  host?: string

  /**
   * Apart from isConnectedDevice: a link can be open without an instrument, and an instrument can
   * be known while its link is down.
   */
  hasInstrument: boolean
  eState: string
  connectedTo: string
  id?: string
  headId?: string
  type?: string
  family?: string
  fwVersion?: FirmwareVersions
  hwVersion?: BoardRevisions
}

/** Everything that support asks for first, in one line: modes, link, instrument, its versions, our version. */
export function formatStatusLine(input: StatusLineInput): string {
  // The order here is the order on screen. Empty segments are joined too and leave extra spaces.
  const segments = [formatModes(input), formatDevice(input), formatFirmware(input), formatHardware(input)]
  return [...segments, `SW ${input.swVersionString} |`].join(' ')
}

function formatModes({ showAdvanced, showDeveloper }: StatusLineInput): string {
  if (!showAdvanced && !showDeveloper) return ''
  // Both modes give "AD", one alone its own letter.
  return ` ${showAdvanced ? 'A' : ''}${showDeveloper ? 'D' : ''} | `
}

function formatLink({ isConnectedDevice, connectionType, isDesktop, portName, baudRate, host }: StatusLineInput) {
  if (!isConnectedDevice) return ''
  // Outside the desktop shell a serial link falls through to the empty string, so neither port nor
  // baud rate is shown.
  if (connectionType === 'UART' && isDesktop) return `${portName ?? ''} ${baudRate} baud`
  if (connectionType === 'NETWORK' && host !== undefined) return `${host} `
  return ''
}

function formatDevice(input: StatusLineInput): string {
  const { id, headId, type, connectedTo } = input
  // Without an instrument the link is all there is to tell; the fields of the instrument aren't
  // looked at.
  if (!input.hasInstrument) {
    if (!input.isConnectedDevice) return 'No instrument connected | '
    return `${input.commandLineOnly ? 'Command connection | ' : ''} ${formatLink(input)} | `
  }
  // Stands before the name is put together, so neither the id nor the link is shown in this state.
  if (input.eState === 'Bootloader') return 'Instrument has invalid firmware | '
  // While a live instrument reboots after a firmware upgrade it is neither connected nor virtual.
  const link = connectedTo === 'instrument' ? formatLink(input) : connectedTo === 'virtual' ? 'Virtual' : ''
  // The head has a place of its own, also behind the many ids that end in it.
  return `${id ?? ''} ${type?.includes('2') ? 'Gen2' : ''} ${headId ?? ''} | ${link && `${link} | `}`
}

function formatFirmware({ fwVersion, family, eState }: StatusLineInput): string {
  if (!fwVersion) return ''
  // Comes before the check for the bootloader, so a version given as text is shown even then,
  // while numbers are left out.
  if (fwVersion.str !== undefined) return `FW ${fwVersion.str} | `
  if (family !== 'ORVEX' || eState === 'Bootloader') return ''
  // A missing number is treated like -1: both read "FW unknown". With 10003 and 9 the segment is
  // "FW 10003_9".
  const { dsp = -1, dspMinor } = fwVersion
  return dsp < 0 ? 'FW unknown | ' : `FW ${dsp}_${dspMinor} | `
}

function formatHardware({ hwVersion, family, eState }: StatusLineInput): string {
  if (!hwVersion || family !== 'ORVEX' || eState === 'Bootloader') return ''
  return `HW(D/A) ${hwVersion.boardDigital}/${hwVersion.boardAnalog} | `
}
