/** What there is to measure at one moment, 20 m down in a tidal channel with some swell. */
export interface Sea {
  time: Date
  temperature: number
  /** dbar, without the atmosphere. */
  pressure: number
  /** Degrees. */
  heading: number
  pitch: number
  roll: number
  soundSpeed: number
  batteryVoltage: number
  /** m/s towards east, north and up at a distance from the instrument in metres. */
  current(distance: number): [number, number, number]
}

const tideSeconds = 44_712

export function lookAtSea(time: Date): Sea {
  const seconds = time.getTime() / 1000
  const wave = (period: number, phase = 0) => Math.sin((2 * Math.PI * seconds) / period + phase)
  const temperature = 8.4 + 0.6 * wave(86_400)
  return {
    time,
    temperature,
    pressure: 20 + 1.2 * wave(tideSeconds) + 0.15 * wave(8),
    heading: 123 + 2 * wave(340),
    pitch: 1.2 + 0.4 * wave(7.3),
    roll: -0.8 + 0.5 * wave(9.1),
    soundSpeed: 1449 + 4.6 * temperature,
    batteryVoltage: 12.4 + 0.05 * wave(600),
    current(distance) {
      const shear = 1 - Math.exp(-(distance + 0.5) / 6)
      return [
        shear * 0.45 * wave(tideSeconds, 1.2) + 0.08 * wave(8),
        shear * 0.2 * wave(tideSeconds, 0.8) + 0.03 * wave(8, 1),
        0.04 * wave(8, Math.PI / 2),
      ]
    },
  }
}

/** A small repeatable noise between -1 and 1. */
export const flutter = (seed: number) => ((Math.abs(Math.sin(seed * 12.9898) * 43_758.5453) % 1) - 0.5) * 2
