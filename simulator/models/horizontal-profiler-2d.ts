/*
 * Describes the two-beam horizontal profilers: shared groups first, then the family's own, and for
 * each model the values that follow from its frequency, 400 or 1000 kHz.
 */
import { byFrequency } from './frequencies'
import type { ModelFamily } from './model'
import { basicCommands, basicSettings, dataFormats, pickSettings, profilerSettings } from './shared-settings'

const picked =
  'CALPRESS CALPRESSCOEFF GETPRECISION GETPRECISION1 INST SECMISC SPECTRUM GETHW AVG PTP TMAVG CLOCKZONE SWMETA'

/**
 * ROWS and COLS make this a 2 × 2 matrix; the zeros fill the third row and column.
 */
const ownSettings = `
PLAN FN="Data.orvex"
GETXFAVG ROWS=2 COLS=2 M11=0.5517 M12=0.5517 M13=0 M21=1.1831 M22=-1.1831 M23=0 M31=0 M32=0 M33=0
`

export const horizontalProfiler2D: ModelFamily = {
  settings: [basicSettings, profilerSettings, pickSettings(picked), ownSettings],
  acknowledged: `${basicCommands} WBSN FWRITE NETSETTIMESYNC NETGETTIMESYNC SELRSIETH STOREHEADERTM SECREBOOT BBPWAKEUP`,
  listings: { LISTDF: dataFormats },
  models: [
    { name: '2D 400 S4SH', serialNumber: 250123, changes: [byFrequency(400)] },
    { name: '2D Horizontal Profiler 1 MHz S1SH', serialNumber: 250124, changes: [byFrequency(1000)] },
  ],
}
