// The codes are those of the level 5 MAT-file format.

export enum MatDataType {
  miINT8 = 1,
  miUINT8 = 2,
  miINT16 = 3,
  miUINT16 = 4,
  miINT32 = 5,
  miUINT32 = 6,
  miSINGLE = 7,
  miDOUBLE = 9,
  miINT64 = 12,
  miUINT64 = 13,
  miUTF8 = 16,
  miUTF16 = 17,
  miUTF32 = 18,
}

export enum MatContainerType {
  miMATRIX = 14,
  miCOMPRESSED = 15,
}

export enum MatClass {
  mxCELL_CLASS = 1,
  mxSTRUCT_CLASS = 2,
  mxOBJECT_CLASS = 3,
  mxCHAR_CLASS = 4,
  mxSPARSE_CLASS = 5,
  mxDOUBLE_CLASS = 6,
  mxSINGLE_CLASS = 7,
  mxINT8_CLASS = 8,
  mxUINT8_CLASS = 9,
  mxINT16_CLASS = 10,
  mxUINT16_CLASS = 11,
  mxINT32_CLASS = 12,
  mxUINT32_CLASS = 13,
  mxINT64_CLASS = 14,
  mxUINT64_CLASS = 15,
}

const dataTypes: Record<MatDataType, [bytes: number, matClass: MatClass]> = {
  [MatDataType.miINT8]: [1, MatClass.mxINT8_CLASS],
  [MatDataType.miUINT8]: [1, MatClass.mxUINT8_CLASS],
  [MatDataType.miINT16]: [2, MatClass.mxINT16_CLASS],
  [MatDataType.miUINT16]: [2, MatClass.mxUINT16_CLASS],
  [MatDataType.miINT32]: [4, MatClass.mxINT32_CLASS],
  [MatDataType.miUINT32]: [4, MatClass.mxUINT32_CLASS],
  [MatDataType.miSINGLE]: [4, MatClass.mxSINGLE_CLASS],
  [MatDataType.miDOUBLE]: [8, MatClass.mxDOUBLE_CLASS],
  [MatDataType.miINT64]: [8, MatClass.mxINT64_CLASS],
  [MatDataType.miUINT64]: [8, MatClass.mxUINT64_CLASS],
  [MatDataType.miUTF8]: [1, MatClass.mxCHAR_CLASS],
  [MatDataType.miUTF16]: [2, MatClass.mxCHAR_CLASS],
  [MatDataType.miUTF32]: [4, MatClass.mxCHAR_CLASS],
}

export const elementSize = (dataType: MatDataType): number => describe(dataType)[0]
export const classForDataType = (dataType: MatDataType): MatClass => describe(dataType)[1]

function describe(dataType: MatDataType) {
  if (!(dataType in dataTypes)) throw new Error('Unsupported data type')
  return dataTypes[dataType]
}

export interface MatArrayFlags {
  isComplex: boolean
  isGlobal: boolean
  isLogical: boolean
}

export interface MatArray {
  name: string
  dataType: MatDataType
  /** Of the real part. */
  numElements: number
  dimension: number[]
  realData: Uint8Array
  imaginaryData?: Uint8Array
  isComplex: boolean
}

export interface MatField {
  name: string
  /** One whole matrix element without a name of its own. */
  rawData: Uint8Array
}

/** A field whose element is made while it is written: all at once, a recording's would take twice its size in memory. */
export interface PiecewiseMatField {
  name: string
  /** Of all pieces together. */
  byteCount: number
  /** To be run through once; each is valid until the next is asked for. */
  pieces: Iterable<Uint8Array>
}

export interface MatStruct {
  name: string
  /** The number of fields. */
  numElements: number
  dimension: number[]
  matClass: MatClass
  /** For objects only. */
  className?: string
  data: (MatField | PiecewiseMatField)[]
}
