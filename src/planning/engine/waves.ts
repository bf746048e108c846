import { toOptions } from '@/instruments/planning-types/helpers'
import type { Deployment } from '../document/deployment'

/** In Hz: just under the highest frequency that the burst can resolve. */
export const maxWaveFrequency = ({ settings }: Deployment) => settings.burst.samplingRate.value / 2 - 0.01

/** The instrument's own processing needs a power of two. */
export function waveSampleOptions({ context }: Deployment) {
  return toOptions(context.application.waveProcessing.value ? [512, 1024, 2048] : [512, 1024, 1200, 2048, 2400])
}
