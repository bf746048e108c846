/*
 * Estimates the data rate and the mean power of a Pellix2 from the settings that it was given
 * last. The setters only store their arguments in variables that belong to one module, so they may
 * come in any order, and the two totals are worked out afresh at each call. What the burst
 * switches off adds nothing, even if its own setter gave it a rate. The limits on pings don't read
 * this state: they depend on their arguments alone.
 */
import type { PellixModule } from '../module-interfaces'
import { pingsWithin } from './acoustics'
import { pellix, pellixBytes, pellixExternalSensorBytes, sleepW, soundSpeed } from './constants'

/** Our own model of a Pellix2. */
export function createPellixModule(): PellixModule {
  let burst = { dutyCycle: 0, velocity: false, echo: false, externalSensor: false, ahrs: false }
  let velocity = { samplingRate: 0, velocityRange: 1, pings: 0 }
  let echo = { samplingRate: 0, bins: 0 }
  let ahrsRate = 0

  return {
    setBurstCfg(interval, duration, velocity, echo, externalSensor, ahrs) {
      // Without an interval the instrument never pauses.
      const dutyCycle = interval > 0 ? Math.min(1, duration / interval) : 1
      // The names `velocity` and `echo` mean the parameters here, which are switches, and not the
      // stored settings of the same names.
      burst = { dutyCycle, velocity, echo, externalSensor, ahrs }
    },
    setVelocityCfg(samplingRate, _powerLevel, _dataFormat, _transmitLength, _receiveLength, velocityRange, pings) {
      velocity = { samplingRate, velocityRange, pings }
    },
    setAhrsCfg: samplingRate => void (ahrsRate = samplingRate),
    setEchoCfg: (samplingRate, _dataFormat, bins) => void (echo = { samplingRate, bins }),
    // The sensor follows the burst's rate, and nothing is known of its power.
    setExternalSensorCfg: () => undefined,

    calcMaxPingsSample: (samplingRate, velocityRange) => pingsWithin(1 / samplingRate, pingTime(velocityRange)),
    calcMaxPingsTotal: (_samplingRate, velocityRange) => pingsWithin(1, pingTime(velocityRange)),
    // The angles of the beams are not known.
    getHorzVelRange: velocityRange => velocityRange,
    getVertVelRange: velocityRange => velocityRange,

    getBytesPerSecond() {
      const velocityRate = burst.velocity ? velocity.samplingRate : 0
      const echoRate = burst.echo ? echo.samplingRate : 0
      // Head and pressure come with each record, so the fastest part that is switched on sets the
      // rate of the records. With velocity and AHRS at 16 Hz, that makes 16 × (70 + 8 + 28 + 108)
      // = 3424 bytes a second.
      const recordRate = Math.max(velocityRate, echoRate, burst.ahrs ? ahrsRate : 0)
      const bytesPerSecond =
        recordRate * (pellixBytes.head + pellixBytes.pressure) +
        velocityRate * pellixBytes.velocity +
        echoRate * (pellixBytes.echo + pellixBytes.perBin * echo.bins) +
        (burst.ahrs ? (ahrsRate || recordRate) * pellixBytes.ahrs : 0) +
        (burst.externalSensor ? recordRate * pellixExternalSensorBytes : 0)
      return bytesPerSecond * burst.dutyCycle
    },
    getWatts() {
      // The share of the time spent pinging: 10 pings at 16 Hz and a range of 1 m/s take 160 ×
      // 0.325 ms, or 0.052 of each second.
      const pinging = burst.velocity ? velocity.pings * velocity.samplingRate * pingTime(velocity.velocityRange) : 0
      // Sleeping power is drawn outside the duty cycle too, so it isn't scaled by it.
      return sleepW + (pellix.awakeW + pellix.pingingW * pinging) * burst.dutyCycle
    },
  }
}

/** In s: two pulses, the further apart the slower the water that they are to measure. */
function pingTime(velocityRange: number): number {
  // A range of 1 m/s gives a lag of 62.5 µs, and thus a ping of 0.325 ms. A range of 0 leaves just
  // the overhead instead of dividing by 0.
  const lagS = velocityRange > 0 ? soundSpeed / (4 * pellix.frequencyHz * velocityRange) : 0
  return 2 * lagS + pellix.pingOverheadS
}
