import { concatBytes } from '@/base/bytes'
import { sleep } from '@/base/timing'
import type { DevicePlatform, ReplyResult } from '@/engine/link/connection'
import type { Device } from '@/engine/link/device'
import { createTimedReader } from '@/engine/link/streams/timed-reader'
import { findInstrumentClass, type LiveInstrument } from './class-lookup'
import {
  detectInstrumentFamily,
  idQueryText,
  parseInstrumentId,
  parseInstrumentMode,
  printableLowerText,
  splitInstrumentId,
  type FamilyWord,
  type InstrumentMode,
} from './identity-text'

export interface Credentials {
  username: string
  password: string
}

export type CredentialsProvider = () => Promise<Credentials>

export interface Identification {
  /** Not there when only the command line was asked for. */
  instrument?: LiveInstrument
  /** Those used, if the instrument asked for any. */
  credentials?: Credentials
  mode?: InstrumentMode
}

interface Detection {
  instrumentMode?: InstrumentMode
  credentials?: Credentials
  devicePlatform: DevicePlatform
  instrumentFamily: FamilyWord
}

const startupTextMs = 1000
const afterLoginLineMs = 250
/** The first generation needs a pause around its head configuration, or it misses the next command. */
const tesselPauseMs = 1000

/**
 * Wakes the instrument behind a fresh link, logs in where it asks for it and makes the object for its model. The
 * object is not initialized yet; who doesn't keep it has to call its `dispose`.
 */
export async function identifyInstrument(
  device: Device,
  provideCredentials: CredentialsProvider,
  skipBreak = false,
  commandLineOnly = false,
): Promise<Identification> {
  const detection = await detectInstrument(device, provideCredentials, skipBreak, commandLineOnly)
  const { credentials, instrumentMode: mode, devicePlatform, instrumentFamily } = detection
  if (commandLineOnly) return { credentials, mode }
  if (devicePlatform === 'unknown') throw new Error('Unknown instrument type')
  if (devicePlatform === 'tessel') await sleep(tesselPauseMs)

  const name = await readInstrumentId(device, devicePlatform, instrumentFamily)
  const { modelId, headId } = isKnownModel(name, devicePlatform)
    ? // Instruments without a head id have names like "2D 400", whose end looks like one.
      { modelId: name, headId: '' }
    : splitInstrumentId(name)
  const { generic, InstrumentClass } = findInstrumentClass(modelId, devicePlatform)
  const instrument = new InstrumentClass(device, generic ? 'Generic' : modelId, headId)
  if (devicePlatform === 'tessel') await sleep(tesselPauseMs)
  return { instrument, credentials, mode }
}

export async function detectInstrument(
  device: Device,
  provideCredentials: CredentialsProvider,
  skipBreak: boolean,
  commandLineOnly: boolean,
): Promise<Detection> {
  const { connectionType } = device
  if (connectionType === 'FILE') throw new Error('Device of type file is not supported as instrument')
  device.start()
  if (connectionType !== 'UART' && connectionType !== 'NETWORK') throw new Error('Unknown connection type')
  const login =
    connectionType === 'NETWORK'
      ? await networkLogin(device, provideCredentials, commandLineOnly, skipBreak)
      : undefined
  const { textResponse, devicePlatform } = await exchangePlatform(device, skipBreak)
  const serialMode = commandLineOnly ? undefined : parseInstrumentMode(textResponse)
  return {
    instrumentMode: login ? login.instrumentMode : serialMode,
    credentials: login?.credentials,
    devicePlatform,
    instrumentFamily: detectInstrumentFamily(textResponse, devicePlatform),
  }
}

export async function networkLogin(
  device: Device,
  provideCredentials: CredentialsProvider,
  commandLineOnly: boolean,
  skipBreak: boolean,
): Promise<Pick<Detection, 'instrumentMode' | 'credentials'>> {
  if (commandLineOnly) return {}
  const instrumentMode = parseInstrumentMode(printableLowerText(await readStartupText(device)))
  if (instrumentMode !== 'WAITING_LOGIN') {
    if (!skipBreak) await device.writeTextWaitAck('BBPWAKEUP\r\n')
    return { instrumentMode }
  }
  const credentials = await provideCredentials()
  await device.writeText(`${credentials.username}\n`)
  await sleep(afterLoginLineMs)
  // The command log of this line ends up in support files.
  await device.writeText(`${credentials.password}\n`, undefined, { masked: true })
  await sleep(afterLoginLineMs)
  return { instrumentMode, credentials }
}

/** What the instrument says unasked when a network link opens. */
export async function readStartupText(device: Device): Promise<Uint8Array> {
  const end = Date.now() + startupTextMs
  const reader = createTimedReader(device.getMainReadStream().readStream.getReader())
  const chunks: Uint8Array[] = []
  try {
    for (let left = startupTextMs; left > 0; left = end - Date.now()) {
      const chunk = await reader.read(left)
      if (!chunk) break
      chunks.push(chunk)
    }
  } catch {
    // Silence ends the text.
  }
  await reader.close()
  return concatBytes(chunks)
}

export async function exchangePlatform(
  device: Device,
  skipBreak: boolean,
): Promise<Pick<ReplyResult, 'textResponse' | 'devicePlatform'>> {
  if (!skipBreak) return device.sendBreak()
  const reply = await device.writeTextWaitAck('ID\r\n')
  return reply.devicePlatform === 'orvex' ? reply : device.writeTextWaitAck('II\r\n')
}

/** The empty text when the instrument does not tell. */
export async function readInstrumentId(device: Device, platform: DevicePlatform, family: FamilyWord): Promise<string> {
  let reply: ReplyResult | undefined
  try {
    reply = await device.writeTextWaitAck(idQueryText(platform, family))
    const isCut = platform === 'tessel' && parseInstrumentId(reply.textResponse, platform) === ''
    // Its binary reply can look complete before the serial number has come: let the rest pass.
    if (isCut) await sleep(tesselPauseMs)
    if (!reply.success || isCut) reply = await device.writeTextWaitAck(idQueryText(platform, family, true))
  } catch (failure) {
    console.error('The instrument did not tell its identity', failure)
  }
  return reply?.success ? parseInstrumentId(reply.textResponse, platform) : ''
}

function isKnownModel(name: string, platform: DevicePlatform): boolean {
  try {
    return !findInstrumentClass(name, platform).generic
  } catch {
    return false
  }
}
