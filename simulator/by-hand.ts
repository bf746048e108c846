import type { SimulatorOptions } from './simulator'

interface LinkChoice {
  serial?: boolean
  network?: boolean
  /** The first generation and the CTD sensor have none. */
  hasNetwork: boolean
}

/** Only Linux lets us make serial ports: elsewhere the network is the usual link. */
export function chooseLink({ serial, network, hasNetwork }: LinkChoice, platform: string): SimulatorOptions['link'] {
  const isLinux = platform === 'linux'
  if (hasNetwork && !serial && (network || !isLinux)) return 'network'
  if (!isLinux) throw new Error('a serial port can be simulated on Linux only')
  return 'serial'
}

/** One line for the system's shell, on Windows for both of them, that starts the application with this setting. */
export function writeStartLine(setting: string, platform: string): string {
  return platform === 'win32' ? `cmd /c "set ${setting}&& npm start"` : `${setting} npm start`
}
