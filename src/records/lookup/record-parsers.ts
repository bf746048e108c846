import { createRecordParser, type RecordTypes } from '@/records/framing'
import {
  drusselDataTypes,
  dvlDataTypes,
  horizontalProfiler2DDataTypes,
  ondrel2DataTypes,
  pellix2DataTypes,
  tesselPellixDataTypes,
  veyraDataTypes,
  welm2DataTypes,
} from './record-sets'

// The parsers of the families' live streams; each call of one's `parser` makes a stream pair for one run.

const parserFor = (dataTypes: RecordTypes, validHeaderLength = [10]) =>
  createRecordParser({ validHeaderLength, dataTypes })

export const pellix2RecordParser = parserFor(pellix2DataTypes)
export const horizontalProfiler2DRecordParser = parserFor(horizontalProfiler2DDataTypes)
export const ondrel2RecordParser = parserFor(ondrel2DataTypes)
export const welm2RecordParser = parserFor(welm2DataTypes)
export const dvlRecordParser = parserFor(dvlDataTypes)
export const drusselRecordParser = parserFor(drusselDataTypes, [10, 12])
// Raw echoes have the long header: judged by the short one, they would be lost where a chunk ends inside it.
export const veyraRecordParser = parserFor(veyraDataTypes, [10, 12])
export const tesselPellixRecordParser = parserFor(tesselPellixDataTypes)
