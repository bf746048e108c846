import { spawn, type SpawnOptions } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { arch, platform, release, version } from 'node:os'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { ServiceFactory } from '@/host/services/service'

/** What the page asks of the operating system. */
export const createSystemService: ServiceFactory = () => ({
  operations: { openUrl, showInFileManager, describeSystem },
  dispose() {},
})

/** File and program addresses could start something on this computer. */
const openableProtocols = ['http:', 'https:', 'mailto:']

/** False when the link is none that may be opened, or when the system has no program to open it with. */
export async function openUrl(text: unknown): Promise<boolean> {
  const url = URL.canParse(String(text)) ? new URL(String(text)) : undefined
  if (!url || !openableProtocols.includes(url.protocol)) return false
  return openWithSystem(url.href)
}

async function showInFileManager(path: string): Promise<void> {
  const item = resolve(path)
  if (platform() === 'darwin') await start('open', ['-R', item])
  // The program wants the quotes round the path alone.
  else if (platform() === 'win32')
    await start('explorer.exe', [`/select,"${item}"`], { windowsVerbatimArguments: true })
  else {
    // A comma would end the item.
    const address = pathToFileURL(item).href.replaceAll(',', '%2C')
    const target = ['--dest=org.freedesktop.FileManager1', '/org/freedesktop/FileManager1']
    const request = ['org.freedesktop.FileManager1.ShowItems', `array:string:${address}`, 'string:']
    const isShown = await run('dbus-send', ['--session', '--print-reply', ...target, ...request])
    if (!isShown) await openWithSystem(dirname(item))
  }
}

async function describeSystem(): Promise<Record<string, unknown>> {
  const system = { platform: platform(), release: release(), version: version(), arch: arch() }
  if (platform() !== 'linux') return system
  const text = await readFile('/etc/os-release', 'utf8')
  const fields = Object.fromEntries(
    Array.from(text.matchAll(/^(\w+)=(["']?)(.*)\2$/gm), ([, key, , value]) => [key, value]),
  )
  return { ...system, distro: fields.NAME, distroVersion: fields.VERSION_ID, codename: fields.VERSION_CODENAME }
}

function openWithSystem(target: string): Promise<boolean> {
  if (platform() === 'darwin') return start('open', [target])
  if (platform() === 'win32') return start('rundll32.exe', ['url.dll,FileProtocolHandler', target])
  return start('xdg-open', [target])
}

/** True as soon as the program runs; it goes on without us. */
function start(program: string, args: string[], options?: SpawnOptions): Promise<boolean> {
  return new Promise(resolve => {
    const child = spawn(program, args, { ...options, detached: true, stdio: 'ignore' })
    child.once('spawn', () => resolve(true))
    child.on('error', error => {
      console.error(`${program} did not start:`, error.message)
      resolve(false)
    })
    child.unref()
  })
}

/** True when the program ended well. */
function run(program: string, args: string[]): Promise<boolean> {
  return new Promise(resolve => {
    const child = spawn(program, args, { stdio: 'ignore', timeout: 5000 })
    child.on('error', () => resolve(false))
    child.on('exit', code => resolve(code === 0))
  })
}
