import { ref } from 'vue'

export interface SpectrumSample {
  /** Chart time in milliseconds. */
  ts: number
  /** The bin axis, ascending and equally spaced: kHz, or mm for an echo sounder. */
  frequency: ArrayLike<number>
  /** Per beam, in dB. */
  amplitudes: readonly ArrayLike<number>[]
}

/** A beam's amplitude at the frequency cursor. */
export interface BeamReading {
  name: string
  values: number[]
}

export interface SpectrumDashboardState {
  showRealtime: boolean
  showLast60Average: boolean
  showCumulativeAverage: boolean
  showHeatmap: boolean
  showProjectionsAndDistribution: boolean
  /** Seconds of the time axis after a reset. */
  historyLength: number
  showThresholdBox: boolean
  thresholdBoxFloor: number
  thresholdBoxRoof: number
  /** Half the width of the box, in the unit of the bins. */
  thresholdBoxRadius: number
  /** The bin axis until the first spectrum arrives. */
  minFrequency?: number
  maxFrequency?: number
  minAmplitude: number
  maxAmplitude: number
  /** These three are for whoever starts the measurement. */
  runScripts: boolean
  bandWidth: string
  numberOfFrequencyBins: number
}

export const defaultSpectrumDashboardState: Readonly<SpectrumDashboardState> = {
  showRealtime: true,
  showLast60Average: false,
  showCumulativeAverage: false,
  showHeatmap: false,
  showProjectionsAndDistribution: false,
  historyLength: 60,
  showThresholdBox: false,
  thresholdBoxFloor: 0,
  thresholdBoxRoof: 0,
  thresholdBoxRadius: 0,
  minFrequency: undefined,
  maxFrequency: undefined,
  minAmplitude: -50,
  maxAmplitude: 100,
  runScripts: true,
  bandWidth: 'NARROW',
  numberOfFrequencyBins: 512,
}

export const spectrumChartsResetCounter = ref(0)

/** Every spectrum dashboard puts its views back. */
export function triggerSpectrumChartsReset(): void {
  spectrumChartsResetCounter.value++
}
