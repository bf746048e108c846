import { flag, type Describe } from '@/records/kit'

const measurementNotFinished = ['Measurement not finished', 'The Measurement and data storage/transmit didn’t finish before next measurement started.']

/** Some records write this line with a plain apostrophe; it reaches the users' files. */
export const plainNotFinished = "The Measurement and data storage/transmit didn't finish before next measurement started."

/** The error word, two bytes, that most records share. */
export const errorBits = (describe: Describe, notFinished: string | string[] = measurementNotFinished) => ({
  ...retrievalErrorBits(describe),
  ...errorBitsFrom3(describe, notFinished),
})

/** The same word without its first three bits, which differ in some records. */
export const errorBitsFrom3 = (describe: Describe, notFinished: string | string[] = measurementNotFinished) => ({
  ...measurementErrorBits(describe, notFinished),
  ...tagErrorBits(describe),
})

/** Bits 0 to 2. */
export const retrievalErrorBits = (describe: Describe) => ({
  dataRetrievalFIFOError: flag(0, describe('Data retrieval FIFO error')),
  dataRetrievalOverflow: flag(1, describe('Data retrieval overflow')),
  dataRetrievalUnderrun: flag(2, describe('Data retrieval Underrun')),
})

/** Bits 3 to 5. */
export const measurementErrorBits = (describe: Describe, notFinished: string | string[]) => ({
  dataRetrievalSamplesMissing: flag(3, describe('Data retrieval samples missing')),
  measurementNotFinished: flag(4, describe(notFinished)),
  sensorReadFailure: flag(5, describe('Sensor read failure')),
})

/** Bits 8 to 15. */
export const tagErrorBits = (describe: Describe) => ({
  tagErrorBeam1InPhase: flag(8, describe('Tag error beam 1 (In-phase)')),
  tagErrorBeam1QuadraturePhase: flag(9, describe('Tag error beam 1 (Quadrature-phase)')),
  tagErrorBeam2InPhase: flag(10, describe('Tag error beam 2 (In-phase)')),
  tagErrorBeam2QuadraturePhase: flag(11, describe('Tag error beam 2 (Quadrature-phase)')),
  tagErrorBeam3InPhase: flag(12, describe('Tag error beam 3 (In-phase)')),
  tagErrorBeam3QuadraturePhase: flag(13, describe('Tag error beam 3 (Quadrature-phase)')),
  tagErrorBeam4InPhase: flag(14, describe('Tag error beam 4 (In-phase)')),
  tagErrorBeam4QuadraturePhase: flag(15, describe('Tag Error Beam 4 (Quadrature-phase)')),
})
