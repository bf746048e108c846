import { defaultSpectrumDashboardState } from '@/charts/dashboards/spectrum/spectrum-state'

export const defaultSpectrumPageState = defaultSpectrumDashboardState

/** Ranges in m, amplitudes in dB. The axes may be moved within the limits. */
export const defaultProbeCheckPageState = {
  showAverage: false,
  minRange: -0.02,
  maxRange: 0.28,
  rangeMinLim: -1,
  rangeMaxLim: 20,
  minAmplitude: 0,
  maxAmplitude: 100,
  amplitudeMinLim: -10,
  amplitudeMaxLim: 110,
  runScripts: true,
}
