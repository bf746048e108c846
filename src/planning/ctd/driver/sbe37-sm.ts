import { Sbe37Base, yesNo } from './sbe37-base'

export class Sbe37SmBase extends Sbe37Base {
  readonly type = '37SM'

  setSyncMode = (on: boolean) => this.run(`SyncMode=${yesNo(on)}`)
  setRealTimeData = (on: boolean) => this.run(`TxRealTime=${yesNo(on)}`)
  setCompatibleMode = (on: boolean) => this.runUntagged(`CompatibleMode=${yesNo(on)}`)
  setLegacyMode = (on: boolean) => this.runUntagged(`Legacy=${yesNo(on)}`)
  startNow = () => this.run('StartNow', { ack: false })
}

export class Sbe37Sm extends Sbe37SmBase {
  /** Makes the sensor send the line that our instruments read. */
  async setTavrelDefaults(): Promise<void> {
    await this.setLegacyMode(false)
    await this.setCompatibleMode(false)
    await this.setExecuteTag(true)
    await this.setDateTime()
    await this.setRealTimeData(true)
    await this.selectMeasuredValues()
    await this.setOutPutFormat('default')
    await this.setReferencePressure(1)
    await this.setOutputSalinity(false)
    await this.setOutputVelocity(false)
  }

  /** Leaves the sensor asleep until an instrument asks it for a sample, and tries that once. */
  async startSyncSampling(): Promise<void> {
    await this.setTavrelDefaults()
    await this.setSyncMode(true)
    await this.enterQuietSession()
    await this.line.wait(500)
    await this.takeSample(true, true)
  }
}
