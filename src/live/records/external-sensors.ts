/*
 * Maps the inclusion flags of a Df8 record to a list of measurements, each naming its label, unit,
 * block and field, and reads one such field out of a block. A caller picks the list first, then
 * takes `block` from each record and hands it over with `field`.
 */
import type { Df8Record } from './records'

type ExternalBlocks = Pick<Df8Record, 'pyroscienceAquaphoxData' | 'rinkoEcData' | 'seapointStmsData'>

export interface ExternalMeasurement {
  label: string
  unit: string
  block: keyof ExternalBlocks
  field: string
}

const oxygen = { label: 'Dissolved O2 Concentration', unit: 'umol', field: 'dissolvedOxygenConcentration' }
const temperature = { label: 'Sample Temperature', unit: '°C', field: 'sampleTemperature' }

const aquaphox: ExternalMeasurement[] = [
  { ...oxygen, block: 'pyroscienceAquaphoxData' },
  { label: 'O2 Volume Fraction', unit: '%', field: 'oxygenVolumeFraction', block: 'pyroscienceAquaphoxData' },
  { ...temperature, block: 'pyroscienceAquaphoxData' },
]
const rinko: ExternalMeasurement[] = [
  { ...oxygen, block: 'rinkoEcData' },
  { ...temperature, block: 'rinkoEcData' },
]
const seapoint: ExternalMeasurement[] = [
  { label: 'R signal', unit: 'NTU', field: 'rSignal', block: 'seapointStmsData' },
  { label: 'S signal', unit: 'FTU', field: 'sSignal', block: 'seapointStmsData' },
]
const none: ExternalMeasurement[] = []

/** What the sensor on a Pellix2's external port measures; the same list for the same sensor. */
export function externalMeasurementLabels(included: Df8Record['includedData']): ExternalMeasurement[] {
  // The first flag that is set wins: with both Aquaphox and Rinko included, just the three
  // Aquaphox entries come back. Callers share these arrays and must not change them.
  if (included.pyroscienceAquaphoxIncluded) return aquaphox
  if (included.rinkoEcIncluded) return rinko
  return included.seapointStmsIncluded ? seapoint : none
}

/**
 * The compiler does not check `field` against the block; a name that the block lacks, as in an
 * empty block, gives undefined.
 */
export function readExternalValue(block: ExternalBlocks[keyof ExternalBlocks], field: string): number | undefined {
  return (block as Partial<Record<string, number>>)[field]
}
