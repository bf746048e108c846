import { formatIpv4, matchesDiscoveredInstrument } from '@/base/network-identity'

interface ReconnectRequest {
  host: string | undefined
  serialNumber: string | undefined
  /** True when an instrument connected; without a host at the present one. */
  connect(host?: string): Promise<boolean>
  /** As `discoverBySerialNumber`. */
  discover(serialNumber: string | undefined, signal: AbortSignal): Promise<string | undefined>
}

const discoveryLimitMs = 25_000
const linkLocalPrefix = '169.254.'

/** The present address of an instrument on the local network, or nothing when it does not answer in time. */
export async function discoverBySerialNumber(
  serialNumber: string | undefined,
  signal: AbortSignal,
): Promise<string | undefined> {
  if (!serialNumber || signal.aborted || !window.udpConfiguratorBridge) return undefined
  const configurator = await window.udpConfiguratorBridge.init()
  let lastSeen: object | undefined
  let end: (address?: string) => void = () => undefined
  const found = new Promise<string | undefined>(resolve => (end = resolve))
  const stop = () => end()
  const timer = setTimeout(() => {
    console.warn('Firmware discovery timed out', { expected: serialNumber, lastSeen })
    end()
  }, discoveryLimitMs)
  signal.addEventListener('abort', stop)
  // Fired while the port was being bound.
  if (signal.aborted) end()

  try {
    const started = configurator.startDiscovery(({ instrument }) => {
      const { serialNo, BBPSerialNo, ipAddress } = instrument
      const address = formatIpv4(ipAddress)
      lastSeen = { serialNo, ...(BBPSerialNo !== undefined && { BBPSerialNo }), address }
      if (!matchesDiscoveredInstrument(instrument, serialNumber)) return
      console.log('Firmware discovery matched instrument', lastSeen)
      end(address)
    })
    return await Promise.race([found, started.then(() => found)])
  } finally {
    signal.removeEventListener('abort', stop)
    clearTimeout(timer)
    // The port serves one discovery at a time: it must be free before anybody starts the next.
    await configurator.stopDiscovery().catch(failure => console.error('Could not stop the discovery:', failure))
    await configurator.dispose().catch(failure => console.error('Could not end the discovery:', failure))
  }
}

/** Connects again after a reboot, which may have given the instrument another link-local address. */
export async function reconnectWithDiscovery(request: ReconnectRequest): Promise<boolean> {
  const { host, serialNumber, connect, discover } = request
  const abort = new AbortController()
  const search = () =>
    discover(serialNumber, abort.signal).catch(failure => {
      console.warn('Firmware discovery failed:', failure)
      return undefined
    })
  const first = host?.startsWith(linkLocalPrefix) && serialNumber ? search() : undefined
  try {
    if (await connect()) return true
    if (!first) return false
    const address = (await first) ?? (await search())
    return address !== undefined && address !== host && (await connect(address))
  } catch (failure) {
    console.warn('The reconnect failed:', failure)
    return false
  } finally {
    abort.abort()
    await first
  }
}
