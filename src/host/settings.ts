import { homedir } from 'node:os'
import { join } from 'node:path'

const { env, platform } = process

const dataFolder =
  platform === 'win32'
    ? (env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'))
    : platform === 'darwin'
      ? join(homedir(), 'Library', 'Application Support')
      : (env.XDG_DATA_HOME ?? join(homedir(), '.local', 'share'))

/** What the environment may change about the host. */
export const hostSettings = {
  /** Folder of the browser's profile: stored settings, the log, the lock against a second start. */
  profile: env.QUORVANE_PROFILE ?? join(dataFolder, 'quorvane'),
  /** The user has chosen that folder, so that it suits his browser. */
  isOwnProfile: env.QUORVANE_PROFILE !== undefined,
  /** Runs the same window without a display. */
  isHeadless: env.QUORVANE_HEADLESS === '1',
  /** Opens the browser's debugging port, for tests only: whoever reaches it controls the application. */
  debugPort: env.QUORVANE_DEBUG_PORT,
  /** Device paths, separated by commas, that the list of serial ports shows besides those that the system reports. */
  get serialPorts() {
    const paths = (env.QUORVANE_SERIAL_PORTS ?? '').split(',').map(path => path.trim())
    return paths.filter(path => path !== '')
  },
  /** Port of the instruments' file servers; simulated ones can't have the standard port. */
  get ftpPort() {
    return Number(env.QUORVANE_FTP_PORT ?? 21)
  },
  /** Names of the network interfaces, separated by commas, on which instruments are searched; all when left out. */
  discoveryInterfaces: env.QUORVANE_DISCOVERY_INTERFACES?.split(',').map(name => name.trim()),
  /** Address of a development server that gives the pages instead of the built ones. */
  pagesAddress: env.QUORVANE_PAGES,
}

export const hasDisplay = () => platform === 'win32' || platform === 'darwin' || !!(env.DISPLAY || env.WAYLAND_DISPLAY)
