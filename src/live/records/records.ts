/** What the pages read of the records in the live data store. A block that a record lacks is an empty object. */
export interface LiveRecords {
  StringData: StringRecord
  VelocityDataV3: Df3Record
  CurrentProfileDataV7: Df7Record
  TavrelDataFormat8: Df8Record
  SpectrumDataV3: SpectrumRecord
  WaveData: object
  EchosounderDataV3: object
  DF20BottomTrackV1: object
  DF20BottomTrackV9: object
}

export type RecordClassName = keyof LiveRecords

/** Several records: each field is the list of its values, oldest first. */
export type Columns<Fields> = { [Name in keyof Fields]: Fields[Name][] }

export interface Axes {
  x: number
  y: number
  z: number
}

/** One row per beam. */
export type BeamRows = ArrayLike<number>[]

export interface StringRecord {
  string: string
}

/** What the two formats of current profiles have in common. */
export interface ProfileRecord {
  /** Tells bursts from averages, which may come as one class. */
  id: number
  /** Its UTC fields hold the reading of the instrument's clock, whatever zone that is in. */
  dateTime: Date
  beamsCoordsCells: { numberOfBeams: number; numberOfCells: number; coordinateSystem: string }
  cellSize: number
  blanking: number
  status: { orientation: string }
  nominalCorrelation: number
  batteryVoltage: number
  powerLevel: number
  temperature: number
  pressure: number
  magnetometer: Axes
  accelerometer: Axes
  ambiguityVelocity: number
  heading: number
  pitch: number
  roll: number
  stmData?: { scattering?: number; highRange?: number; stdDevScattering?: number; stdDevHighRange?: number }
  amplitudeData?: BeamRows
  correlationData?: BeamRows
  velocityData?: BeamRows
}

export interface Df3Record extends ProfileRecord {
  transmittedEnergy: number
  dataSetDescription: number[]
  ensembleCounter: number
  speedOfSound: number
}

export interface SpectrumRecord extends Omit<Df3Record, 'beamsCoordsCells'> {
  beamsAndBins: { numberOfBeams: number; numberOfBins?: number }
  /** Frequencies in Hz, amplitudes in dB. */
  spectrumData: { startFrequency?: number; stepFrequency?: number; frequencyData?: BeamRows }
}

export interface Df7Record extends ProfileRecord {
  soundSpeed: number
  stdDevData: { pressure: number; heading: number; pitch: number; roll: number }
  avgDepthSpeed: number
  avgDepthDirection: number
  numAvgPings: number
}

export interface Df8Record {
  dateTime: Date
  includedData: Record<`${Df8Block}Included`, boolean>
  status: { coordinateSystem: string; numberOfBeams: number; activeConfiguration?: boolean }
  ensembleCounter: number
  soundSpeed: number
  batteryVoltage: number
  waterTemperature: number
  dewPointTemperature: number
  velocityData: { velocity?: BeamRows; amplitude?: BeamRows; correlation?: BeamRows }
  pressureData: { pressure?: number; pressureSensorTemperature?: number }
  eulerAnglesData: { heading?: number; pitch?: number; roll?: number }
  quaternionsData: Partial<Axes & { w: number }>
  rawCompassData: { accelerometer?: Axes; magnetometer?: Axes }
  rawAHRSData: { gyro?: Axes; figureOfMerit?: number; imuTemperature?: number }
  probeCheckData: { blanking?: number; nSamplesPerBeam?: number; sampleDistance?: number; probeAmplitude?: BeamRows }
  echosounderData: { blanking?: number; binSize?: number; nSamplesPerBeam?: number; echoAmplitude?: BeamRows }
  pyroscienceAquaphoxData: {
    dissolvedOxygenConcentration?: number
    oxygenVolumeFraction?: number
    sampleTemperature?: number
  }
  rinkoEcData: { dissolvedOxygenConcentration?: number; sampleTemperature?: number }
  seapointStmsData: { rSignal?: number; sSignal?: number }
}

type Df8Block =
  | 'velocity'
  | 'pressure'
  | 'eulerAngles'
  | 'directionCosineMatrix'
  | 'quaternions'
  | 'rawCompass'
  | 'rawAHRS'
  | 'pyroscienceAquaphox'
  | 'probeCheck'
  | 'echosounder'
  | 'rinkoEc'
  | 'seapointStms'
