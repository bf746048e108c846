/*
 * Lists the files of the support zip with the status of each and the reason why its preview stays
 * shut. Fixed tables name the files of the application, the settings and the logs by family, and
 * `listPreviewRows` joins them in that order. It works from the given situation alone and asks no
 * instrument, so the caller must call it again when the situation changes.
 */
import type { FamilyId } from '@/commands/types'
import type { LogObstacle } from './connected-instrument'

/**
 * Each kind of log allows its own ids only, so a text log can't be given the id of a dated one.
 */
type Preview =
  | { kind: 'commandLog' | 'softwareLog' | 'settings' }
  | { kind: 'datedLog'; logId: 'SYS' | 'INST4321' | 'DEPLOYMENT' }
  | { kind: 'textLog'; logId: 'NVM' | 'RAM' }

export interface PreviewRow {
  fileName: string
  /** A key of the group `previewFiles`, as are `status` and `refusal`. */
  description: string
  status: 'includedInZipFile' | 'needsAnInstrument' | LogObstacle
  preview: Preview
  /** Why the preview doesn't open. */
  refusal?: 'noPreviewAvailable' | 'onlySerialConnection'
}

interface PreviewSituation {
  /** Also of a virtual instrument. */
  type: FamilyId | undefined
  hasRealInstrument: boolean
  isOnNetwork: boolean
  /**
   * Replaces the status of the log rows, even where there is no real instrument; the other rows
   * ignore it.
   */
  logObstacle?: LogObstacle
}

type File = [fileName: string, description: string, preview: Preview]

const applicationFiles: File[] = [
  ['Command Log', 'instrumentCommands', { kind: 'commandLog' }],
  ['Software Logs', 'softwareLogs', { kind: 'softwareLog' }],
]
const settingsFile: File = ['Instrument Settings', 'instrumentSettingsConsistsOf', { kind: 'settings' }]
const datedLogs: File[] = [
  ['System Log', 'instrumentSystemLog', { kind: 'datedLog', logId: 'SYS' }],
  ['Instrument Log', 'instrumentLog', { kind: 'datedLog', logId: 'INST4321' }],
  ['Deployment Log', 'deploymentLog', { kind: 'datedLog', logId: 'DEPLOYMENT' }],
]
const logsByType: Partial<Record<FamilyId, File[]>> = {
  ondrel2: datedLogs,
  welm2: datedLogs,
  pellix2: [
    ['System NVM Log', 'systemNvmLog', { kind: 'textLog', logId: 'NVM' }],
    ['System RAM Log', 'systemRamLog', { kind: 'textLog', logId: 'RAM' }],
  ],
}

export function listPreviewRows({ type, hasRealInstrument, isOnNetwork, logObstacle }: PreviewSituation): PreviewRow[] {
  // Applies to all rows of the family, even those of the application's own files: on the network
  // none of the five previews of a `pellix2` opens.
  const linkRefusal = type === 'pellix2' && isOnNetwork ? 'onlySerialConnection' : undefined
  const toRows = (files: File[], status: PreviewRow['status']) =>
    files.map(([fileName, description, preview]): PreviewRow => {
      // For a file that is left out the missing preview outweighs the link: without a real
      // instrument the settings of a `pellix2` on the network get `noPreviewAvailable`.
      const refusal = status === 'includedInZipFile' ? linkRefusal : 'noPreviewAvailable'
      return { fileName, description, preview, status, refusal }
    })
  const instrumentStatus = hasRealInstrument ? 'includedInZipFile' : 'needsAnInstrument'
  // Without a type there are no log rows, and the list ends with the settings.
  const logs = (type && logsByType[type]) ?? []
  return [
    ...toRows(applicationFiles, 'includedInZipFile'),
    ...toRows([settingsFile], instrumentStatus),
    ...toRows(logs, logObstacle ?? instrumentStatus),
  ]
}
