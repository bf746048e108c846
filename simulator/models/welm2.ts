/*
 * Describes the Welm models, which share all settings and differ in serial number and in what
 * their frequency decides: 1000, 600 or 400 kHz.
 */
import { byFrequency } from './frequencies'
import type { ModelFamily } from './model'
import { basicCommands, basicSettings, dataFormats, pickSettings, profilerSettings } from './shared-settings'

const picked =
  'CALPRESS CALPRESSCOEFF GETPRECISION GETPRECISION1 PTP TMALTI TMBURST SECMISC TRIG1 WAVEPROC TMWAVE GETHW AVG TRIG INST BURST TMAVG SPECTRUM CLOCKZONE SWMETA ALTERNATE'

/**
 * NPING takes 0 or 1 to 64. It is also one of the counts, so 1.5 lies within the limits and is
 * still refused as not whole.
 */
const ownSettings = `
INST ORIENT="AUTOZUPDOWN"("AUTOXUPDOWN";"AUTOYUPDOWN";"AUTOZUPDOWN";"ZUP";"ZDOWN";"XUP";"XDOWN";"YUP";"YDOWN")
BURST VR5=2.5(1;1.25;2.5;3;5) NPING=1([1;64];0)
SPECTRUM BW="NARROW"("NARROW";"BROAD";"ULTRA")
`

export const welm2: ModelFamily = {
  settings: [basicSettings, profilerSettings, pickSettings(picked), ownSettings],
  acknowledged: `${basicCommands} BBPWAKEUP WBSN FWRITE NETSETTIMESYNC NETGETTIMESYNC SECREBOOT SELRSIETH STOREHEADERTM TRIG`,
  listings: { LISTDF: dataFormats },
  models: [
    { name: 'Welm1000 S1PW', serialNumber: 200123, changes: [byFrequency(1000)] },
    { name: 'Welm600 S6PW', serialNumber: 200623, changes: [byFrequency(600)] },
    { name: 'Welm400 S4PW', serialNumber: 200423, changes: [byFrequency(400)] },
  ],
}
