import type { DevicePlatform } from '@/engine/link/connection'

/** The mode in which an instrument was found. */
export type InstrumentMode = 'COMMAND_MODE' | 'CONFIRMATION_MODE' | 'RUNNING' | 'WAITING_LOGIN'

/** Only decides how the instrument is asked for its identity. */
export type FamilyWord = 'veyra' | 'ondrel' | 'pellix' | 'welm' | 'dvl' | 'unknown'

/** What instruments write about themselves, in the order of looking; the first generation has older names as well. */
const familyNames: Readonly<Partial<Record<DevicePlatform, readonly (readonly [name: string, FamilyWord])[]>>> = {
  orvex: [
    ['veyra', 'veyra'],
    ['ondrel', 'ondrel'],
    ['pellix', 'pellix'],
    ['welm', 'welm'],
    ['dvl', 'dvl'],
  ],
  tessel: [
    ['varnix', 'ondrel'],
    ['ondrel', 'ondrel'],
    ['brinvale', 'veyra'],
    ['pellix', 'pellix'],
  ],
}

// A state code counts only without other digits beside it; letters may stand there.
const modeSigns: readonly (readonly [sign: RegExp, InstrumentMode])[] = [
  [/(?<!\d)0002(?!\d)/, 'COMMAND_MODE'],
  [/(?<!\d)0005(?!\d)/, 'CONFIRMATION_MODE'],
  [/COMMAND/, 'COMMAND_MODE'],
  [/CONFIRM/, 'CONFIRMATION_MODE'],
  [/RUNNING/, 'RUNNING'],
  [/username: /, 'WAITING_LOGIN'],
]

export function parseInstrumentMode(text?: string): InstrumentMode {
  return modeSigns.find(([sign]) => sign.test(text ?? ''))?.[1] ?? 'COMMAND_MODE'
}

export function detectInstrumentFamily(reply: string, platform: DevicePlatform): FamilyWord {
  const text = reply.toLowerCase()
  return familyNames[platform]?.find(([name]) => text.includes(name))?.[1] ?? 'unknown'
}

/** A retry asks in the Pellix's words: its name may have been cut off the reply that was to tell the family. */
export function idQueryText(platform: DevicePlatform, family: FamilyWord, retry = false): string {
  if (platform === 'tessel') return 'GH'
  return family === 'pellix' || retry ? 'READID\r\n' : 'ID\r\n'
}

/** The whole name of an Orvex instrument, the three-character model code of a first-generation one. */
export function parseInstrumentId(reply: string, platform: DevicePlatform): string {
  if (platform === 'tessel') return (/[A-Za-z0-9]{3}\s*\d{4}/.exec(reply)?.[0] ?? '').slice(0, 3)
  const [name] = reply.split(',', 1)
  return name
    .trim()
    .replace(/^"+|"+$/g, '')
    .trim()
}

/** Divides the name into the model, which decides the class, and the id of the transducer head. */
export function splitInstrumentId(name: string): { modelId: string; headId: string } {
  const [text] = name.split(' - ', 1)
  const headId = text.toLowerCase().includes('pellix') ? '' : (/ ([A-Za-z0-9]{3,5})$/.exec(text)?.[1] ?? '')
  const model = text.slice(0, text.length - headId.length)
  return { modelId: model.replace(/[\x00-\x0f]/g, '').trimEnd(), headId }
}

export function printableLowerText(received?: Uint8Array | string): string {
  const text = typeof received === 'string' ? received : new TextDecoder().decode(received)
  return text.replace(/[^ -~]/g, '').toLowerCase()
}
