// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { Lang } from 'quasar'
import english from 'quasar/lang/en-US'
import { expect, it, vi } from 'vitest'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { confirmDialog } from './confirm-dialog'
import { features } from './features'
import { useUnfinishedWork } from './unfinished-work'

vi.mock('./confirm-dialog')
// Each key translates to itself, so the expected questions are message keys and not texts.
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))

it.each([
  ['an upgrade', 'isUpdatingFw', false, ['upgrade.title']],
  ['a calibration that ends', 'isStreamingCalibration', true, []],
  ['a calibration that will not end', 'isStreamingCalibration', false, ['calibration.title']],
])('goes on unasked only when nothing is left of %s', async (_, flag, ends, questions) => {
  setActivePinia(createPinia())
  // The label of the cancel button is read from `Lang.props`, which no Quasar plugin fills here.
  Object.assign(Lang, { props: english })
  const [app, instruments] = [useAppStore(), useInstrumentStore()]
  app.isUpdatingFw = flag === 'isUpdatingFw'
  instruments.isStreamingCalibration = flag === 'isStreamingCalibration'
  // With `ends` false the flag stays up after the stop, and that is the one case in which a
  // calibration leads to a question.
  features.stopCalibration = async () => void (instruments.isStreamingCalibration = !ends)
  const ask = vi.mocked(confirmDialog).mockReset().mockResolvedValue(false)
  const mayEndLink = useUnfinishedWork()

  // Every question is answered with no, so the result equals `ends`: only the calibration that
  // stopped goes on, and without asking.
  expect([await mayEndLink(), ask.mock.calls.map(([title]) => title)]).toEqual([ends, questions])
  ask.mockResolvedValue(true)
  // After a yes all three cases go on, and the upgrade's flag is down.
  expect([await mayEndLink(), app.isUpdatingFw]).toEqual([true, false])
})
