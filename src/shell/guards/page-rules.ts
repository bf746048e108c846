/** Why a page can't be used now; each reason has a card of the same name. */
export type GuardName =
  'UnConnected' | 'VirtualInstrument' | 'StopDataStream' | 'StopDiagnostics' | 'StopCalibration' | 'Busy' | 'Deployed'

const anyStream = ['StopDataStream', 'StopDiagnostics', 'StopCalibration'] as const
/** For every page that sends commands. Planning says by itself that a deployed instrument takes none. */
const unlessFree = ['Busy', 'Deployed'] as const

/**
 * Tried in their order: the first one that holds is shown. A page that talks to the instrument waits for every stream
 * but its own: the end of diagnostics resets a plan saved meanwhile, and a running calibration has zeroed the compass.
 */
const pageGuards = {
  calibration: ['UnConnected', 'VirtualInstrument', 'StopDataStream', 'StopDiagnostics', ...unlessFree],
  ctd: [...anyStream],
  dataConversion: ['StopDataStream'],
  downloadData: ['UnConnected', 'VirtualInstrument', ...anyStream, ...unlessFree],
  testInstrument: ['UnConnected', 'VirtualInstrument', 'StopDiagnostics', 'StopCalibration', ...unlessFree],
  maintenance: ['UnConnected', 'VirtualInstrument', ...anyStream, ...unlessFree],
  planning: ['UnConnected', ...anyStream, 'Busy'],
  diagnostics: ['UnConnected', 'VirtualInstrument', 'StopCalibration', 'StopDataStream', ...unlessFree],
} satisfies Record<string, GuardName[]>

export type PageId = keyof typeof pageGuards

const isPageId = (id: unknown): id is PageId => typeof id === 'string' && Object.hasOwn(pageGuards, id)

export function findGuard(pageId: PageId, holds: Record<GuardName, boolean>): GuardName | undefined {
  if (!isPageId(pageId)) throw new Error(`No page has the id "${pageId}"`)
  const guards: readonly GuardName[] = pageGuards[pageId]
  return guards.find(name => holds[name])
}
