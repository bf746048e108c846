import { isConnectedRealInstrument, type Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readHardIron } from '@/instruments/objects/read-outs'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '@/shell/features'
import type { Offset } from './fit/points'

/** Whether commands reach this very instrument. */
export function isReachable(instrument: Instrument): instrument is OrvexInstrument {
  return instrument === useInstrumentStore().instrument && isConnectedRealInstrument(instrument)
}

export async function readOffset(instrument: OrvexInstrument): Promise<Offset> {
  const { hardIronX = 0, hardIronY = 0, hardIronZ = 0 } = (await readHardIron(instrument)) ?? {}
  return [hardIronX, hardIronY, hardIronZ]
}

export const formatOffset = (offset: Offset) => `[${offset.map(value => value.toFixed(4)).join(', ')}]`

export const notRestored =
  'Failed to restore the settings from before the compass calibration. ' +
  'Switch the instrument off and on before you deploy it.'

const debtors = ['calibration', 'calibrationPlan'] as const

/** Or, to a Pellix2, its plan. */
export const isOffsetOwed = (instrument: Instrument) =>
  debtors.some(debtor => useOwedSettings().isOwed(instrument, debtor))

/** The offsets in force are the wanted ones. */
export const keepOffset = (instrument: Instrument) => useOwedSettings().strikeOut(instrument, ['calibration'])

/**
 * In force at once, but not saved. The old ones are owed to the instrument: it would measure wrong headings without them,
 * and the next SAVE,USER would make that permanent.
 */
export async function displaceOffset(instrument: OrvexInstrument, offset: Offset): Promise<void> {
  const [hardIronX, hardIronY, hardIronZ] = offset
  const user = { hardIronX, hardIronY, hardIronZ }
  const owed = useOwedSettings()
  await owed.borrow(instrument, 'calibration', [{ group: 'user', standIn: user, failureText: '' }])
  await instrument.configure({ user }, false)
  await owed.mark(instrument, 'calibration', { user })
}

/** Writes back what is owed, if anything is. After a failure it stays owed. */
export async function putBackOffset(instrument: OrvexInstrument): Promise<void> {
  for (const debtor of debtors) {
    const [failed] = await useOwedSettings().giveBack(instrument, debtor)
    if (failed) throw failed.cause
  }
}

/** While it is set other pages are covered, and every way out first ends the calibration. */
export function setCalibrating(instrument: Instrument, isCalibrating: boolean): void {
  const instrumentStore = useInstrumentStore()
  instrumentStore.isStreamingCalibration = isCalibrating
  const stop = async () => {
    await features.stopCalibration()
    return !instrumentStore.isStreamingCalibration && !isOffsetOwed(instrument)
  }
  // The card that covers another page goes after a stop that failed, too.
  const lasts = () => instrumentStore.isStreamingCalibration || (isReachable(instrument) && isOffsetOwed(instrument))
  useRunningWork().keep({ name: 'calibration', needs: 'link', stop }, lasts)
}
