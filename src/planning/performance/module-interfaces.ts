/**
 * What a calculation module offers. The arguments go by their place, and some places are reserved: the callers pass
 * constants there. Frequencies are in kHz unless their name says Hz, lengths in m, times in s, levels in dB.
 */

/** A constant that no model reads. */
type Reserved = number | boolean | undefined

/** The average's ping: its cells, whether the beams fire one after the other, and whether waves share its time. */
export type AveragePing = [
  cellSize: number,
  cells: number,
  blanking: number,
  multiplexer: number,
  beams: number,
  reserved1: Reserved,
  reserved2: Reserved,
  sharesTime: boolean,
  reserved3: Reserved,
  reserved4: Reserved,
]

/** How the echo is heard. `bandwidth` is a share of the frequency. */
export type Reception = [
  bandwidth: number,
  signalToNoiseDb: number,
  frequencyHz: number,
  soundSpeed: number,
  beams: number,
  reserved: Reserved,
]

type PingDemand = [cellSize: number, velocityRange: number, precision: number, ...reception: Reception]

export type PlanConfiguration = [
  planIndex: number,
  hasAverage: boolean,
  averageMeasurementInterval: number,
  hasBurst: boolean,
  burstMeasurementInterval: number,
  frequency: number,
]

export type AverageConfiguration = [
  planIndex: number,
  beams: number,
  cells: number,
  cellSize: number,
  blanking: number,
  pings: number,
  averageInterval: number,
  isBroadband: number,
  velocityRange: number,
  powerLevel: number,
  reserved1: Reserved,
  dataFormat: number,
  ...reserved: [Reserved, Reserved, Reserved, Reserved, Reserved],
]

/** What only an Ondrel2's average has. */
type AverageExtras = [
  zCell: number,
  zCellBlanking: number,
  zCellSize: number,
  zCellPowerLevel: number,
  zCellVelocityRange: number,
  ctSensorCode: number,
]

export type BurstConfiguration = [
  planIndex: number,
  beams: number,
  cells: number,
  samples: number,
  cellSize: number,
  blanking: number,
  pings: number,
  samplingRate: number,
  velocityRange: number,
  velocityRangeBeam5: number,
  powerLevel: number,
  reserved1: Reserved,
  dataFormat: number,
  altimeter: boolean,
  reserved2: Reserved,
  reserved3: Reserved,
  rawAltimeterRecording: number,
  altimeterStart: number,
  altimeterEnd: number,
  reserved4: Reserved,
  highResolution: boolean,
  highResolutionBeam5: boolean,
]

export type BurstHrConfiguration = [
  planIndex: number,
  cells: number,
  cellSize: number,
  blanking: number,
  powerLevel: number,
  pulseLag: number,
  pulseLag5: number,
  processingOption: number,
  sideCorrelators: number,
]

/** No plan asks for these yet. */
interface FurtherProfilerOperations {
  /** Under the sea's surface, for the pressure of the water alone. */
  Depth(pressureDbar: number, latitudeDeg: number): number
  /** In dB/m. */
  calcAbsorption(frequency: number): number
  /** As a share of the frequency. */
  fGetBandwidth(isBroadband: number): number
  fGetMaxEchoRange(frequency: number): number
  /** The pulse lag that gives a velocity range: `fGetBeamVelRangeHR5` the other way round. */
  fCalcLagHR5(frequency: number, velocityRange: number, isExtended: number, sideCorrelators: number): number
  /** The fewest pings of an average. */
  calcMinPingsAI(interval: number): number
  /** The echo sounder's longest pulse. */
  fGetMaxEchoXmit(frequency: number): number
  setEchoSounderCfg(...configuration: Reserved[]): void
  setBTrackCfg(...configuration: Reserved[]): void
}

/** The operations whose arguments are the same for all profilers. */
interface CommonProfilerOperations extends FurtherProfilerOperations {
  /** The shortest average interval. */
  calcMinAI(frequency: number, ...ping: AveragePing): number
  /** How long the pings of an average really take. */
  calcActualAI(frequency: number, interval: number, pings: number, ...rest: [...AveragePing, Reserved]): number
  /** The samples of a continuous burst. */
  calcMaxNSburst(measurementInterval: number, samplingRate: number, samples: number): number
  /** A rate that instruments offer, in Hz. */
  calcMaxSRburst(frequency: number, beams: number, ...modes: Reserved[]): number
  calcMaxPingsBurst(frequency: number, samplingRate: number, beams: number, ...modes: Reserved[]): number
  nPingsBurstMeasLoad(
    load: number,
    frequency: number,
    isPlain: number,
    samplingRate: number,
    ...rest: Reserved[]
  ): number
  calcNominalRange(frequency: number, cellSize: number, powerLevel: number, bandwidth: number): number
  /** 0 when none is known. */
  fGetMaxProfRange(frequency: number, highResolution: boolean): number
  /** In m/s. */
  fGetBeamVelRangeHR5(frequency: number, pulseLag: number, isExtended: number, sideCorrelators: number): number

  setBurstCfg(...configuration: BurstConfiguration): void
  setBurstHrCfg(...configuration: BurstHrConfiguration): void
  setAlternateCfg(isOn: boolean, ...times: [number, number, number, number]): void
  setBatteryVoltage(volts: number): void
  setAhrsInstalled(isInstalled: boolean): void
  setIceFirmware(isInstalled: boolean): void
  /** In MB per hour, of the configuration that was set. */
  getTotalMemory(): number
  /** Mean power in mW, of the configuration that was set. */
  getTotalPower(): number
}

/** Veyra, Welm2 and the 2D profiler at 400 kHz. */
export interface ProfilerModule extends CommonProfilerOperations {
  calcMaxPingsAI(frequency: number, interval: number, ...rest: [...AveragePing, isUpLooking: boolean]): number
  nPingsAvgMeasLoad(load: number, frequency: number, interval: number, ...rest: [...AveragePing, boolean]): number
  /** From the precision along a beam to the horizontal one. */
  VPhorzFact(frequency: number, beams: number): number
  VPvertFact(frequency: number, beams: number): number
  /** The fewest pings that give the precision. */
  calcNpings(...demand: PingDemand): number
  /** In m/s. */
  calcBeamVelocityPrecision(cellSize: number, velocityRange: number, pings: number, ...reception: Reception): number
  setPlanCfg(...configuration: PlanConfiguration): void
  setAvgCfg(...configuration: AverageConfiguration): void
}

/** Ondrel2, and the 2D profiler at 1000 kHz. */
export interface OndrelModule extends CommonProfilerOperations {
  calcMaxPingsAI(frequency: number, interval: number, ...ping: AveragePing): number
  nPingsAvgMeasLoad(load: number, frequency: number, interval: number, ...ping: AveragePing): number
  VPhorzFact(frequency: number, beams: number, headType: number): number
  VPvertFact(frequency: number, beams: number, headType: number): number
  calcNpings(averageInterval: number, ...rest: [...PingDemand, headType: number]): number
  calcBeamVelocityPrecision(
    cellSize: number,
    velocityRange: number,
    pings: number,
    ...rest: [...Reception, headType: number]
  ): number
  setPlanCfg(...configuration: [...PlanConfiguration, Reserved, Reserved, Reserved]): void
  setAvgCfg(...configuration: [...AverageConfiguration, ...AverageExtras]): void
  setExtCTDsensor(isPresent: boolean): void
  setHeadType(headType: number): void
}

export interface PellixModule {
  setBurstCfg(
    measurementInterval: number,
    duration: number,
    velocity: boolean,
    echo: boolean,
    externalSensor: boolean,
    ahrs: boolean,
  ): void
  setVelocityCfg(
    samplingRate: number,
    powerLevel: number,
    dataFormat: number,
    transmitLength: number,
    receiveLength: number,
    velocityRange: number,
    pings: number,
    bandwidthCode: number,
  ): void
  setAhrsCfg(samplingRate: number, dataFormat: number, algorithm: string): void
  setEchoCfg(samplingRate: number, dataFormat: number, bins: number, binSize: number): void
  setExternalSensorCfg(isOn: boolean, sensorCode: number, samplingRate: number): void
  calcMaxPingsSample(samplingRate: number, velocityRange: number): number
  /** In one second. */
  calcMaxPingsTotal(samplingRate: number, velocityRange: number): number
  getHorzVelRange(velocityRange: number, bandwidthCode: number): number
  getVertVelRange(velocityRange: number, bandwidthCode: number): number
  getBytesPerSecond(): number
  getWatts(): number
}

/** Each call gives a fresh module. */
export interface ModuleRegistry {
  bbShared(): Promise<ProfilerModule>
  bb2dShared(): Promise<Pick<ProfilerModule, 'fGetMaxProfRange'>>
  lcShared(): Promise<OndrelModule>
  v2Shared(): Promise<PellixModule>
  mlShared(): Promise<object>
  nnShared(): Promise<object>
}

/** All that the engine and the calculator may ask, whatever the instrument: the longest argument list of each. */
export interface PlanningOperations
  extends
    Omit<OndrelModule, 'calcMaxPingsAI' | 'nPingsAvgMeasLoad'>,
    Pick<ProfilerModule, 'calcMaxPingsAI' | 'nPingsAvgMeasLoad'> {
  setPellixBurstCfg: PellixModule['setBurstCfg']
  setPellixVelocityCfg: PellixModule['setVelocityCfg']
  setPellixAhrsCfg: PellixModule['setAhrsCfg']
  setPellixEchoCfg: PellixModule['setEchoCfg']
  setPellixExternalSensorCfg: PellixModule['setExternalSensorCfg']
  getPellixMaxPings(samplingRate: number, velocityRange: number, perSample?: boolean): number
  getPellixHorzVelRange: PellixModule['getHorzVelRange']
  getPellixVertVelRange: PellixModule['getVertVelRange']
}
