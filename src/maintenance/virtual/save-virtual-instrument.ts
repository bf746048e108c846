import { chooseFileToSave } from '@/engine/files/save-file'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { Instrument } from '@/instruments/objects/class-lookup'

/** Asks where, and writes the file that the connection page opens as a virtual instrument. */
export async function saveVirtualInstrument(instrument: Instrument | undefined, t: Translate): Promise<void> {
  try {
    if (!instrument) throw new Error('Not connected')
    if (instrument.isVirtual) throw new Error('Not possible with virtual instruments')
    const file = await chooseFileToSave({
      title: t('virtual.createVirtual'),
      suggestedName: `${instrument.serialNumber}-${instrument.id}-${instrument.type}.tavrel`,
      types: [{ description: t('virtual.commaSeparatedValues'), extensions: ['tavrel'] }],
    })
    if (!file) return
    await instrument.saveInstrument(file)
    reportSuccess('Instrument is saved', LogMap.INSTRUMENT_SAVED)
  } catch (failure) {
    reportFailure(failure, LogMap.INSTRUMENT_SAVE_FAILED, 'Failed to create virtual instrument')
  }
}
