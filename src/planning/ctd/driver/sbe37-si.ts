/*
 * Adds the commands of the 37SI type to the shared driver and combines them into two sequences.
 * The set-up sends one setting after another, each awaited, and a refusal ends it there. The sync
 * start runs that set-up first, then turns AutoRun on and sends Start without reading a reply.
 */
import { Sbe37Base, yesNo } from './sbe37-base'

export class Sbe37SiBase extends Sbe37Base {
  readonly type = '37SI'

  setStoreData = (on: boolean) => this.run(`StoreData=${yesNo(on)}`)
  setOutputTime = (on: boolean) => this.run(`OutputTime=${yesNo(on)}`)
  setOutputDepth = (on: boolean) => this.run(`OutputDepth=${yesNo(on)}`)
  setOutputDensity = (on: boolean) => this.run(`OutputDensity=${yesNo(on)}`)
  setAutoRun = (on: boolean) => this.run(`AutoRun=${yesNo(on)}`)
  setLatitude = (degrees: number) => this.run(`Latitude=${degrees}`)
  /**
   * 'single' sends 1 and 'interval' sends 2; any other name falls through to 3.
   */
  setSampleMode = (mode: string) => this.run(`SampleMode=${{ single: 1, interval: 2 }[mode] ?? 3}`)
  start = () => this.run('Start', { ack: false })
}

export class Sbe37Si extends Sbe37SiBase {
  /** Makes the sensor send the line that our instruments read. */
  async setTavrelDefaults(): Promise<void> {
    // First, because the replies to the later settings are read until the executed tag, or else
    // until 5 s of silence.
    await this.setExecuteTag(true)
    await this.setDateTime()
    await this.setOutputTime(true)
    await this.selectMeasuredValues()
    await this.setOutputDepth(false)
    await this.setOutputDensity(false)
    await this.setSampleMode('single')
    await this.setStoreData(false)
    await this.setOutPutFormat('default')
    await this.setReferencePressure(1)
    await this.setOutputSalinity(false)
    await this.setOutputVelocity(false)
  }

  /** From now on the sensor takes one sample whenever it gets power. */
  async startSyncSampling(): Promise<void> {
    await this.setTavrelDefaults()
    await this.setAutoRun(true)
    await this.start()
  }
}
