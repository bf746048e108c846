/*
 * Turns names, dimensions and payloads into the tagged byte runs that make up a variable. The
 * outer tag of a matrix counts everything behind it, so sizes are settled from the inside out: the
 * tag and padding of the payload first, then flags, dimensions and name, the outer tag last.
 * Numeric arrays and structs meet in `buildMatrixHeader`. A caller with a long payload takes only
 * header and padding, and writes the values in between itself. No call depends on an earlier one.
 */
import { concatBytes } from '@/base/bytes'
import {
  classForDataType,
  elementSize,
  MatClass,
  MatContainerType,
  MatDataType,
  type MatArray,
  type MatArrayFlags,
} from './mat-types'

// The elements of a level 5 MAT-file, little-endian and uncompressed.

const encoder = new TextEncoder()
/**
 * Data of up to four bytes moves into the second half of its own eight-byte tag.
 */
const smallBytes = 4
const fieldNameBytes = 64
const noFlags: MatArrayFlags = { isComplex: false, isGlobal: false, isLogical: false }

/** A whole numeric or character array; as a field of a struct it has no name of its own. */
export function buildNumericMatrix(array: MatArray, asField: boolean): Uint8Array {
  const { name, dataType, numElements, dimension, realData, imaginaryData, isComplex } = array
  // Only a text may be empty; a numeric array without data is refused by the next line.
  const isEmptyText = dataType === MatDataType.miUTF8 && numElements === 0
  if (realData.length === 0 && !isEmptyText) throw new Error('When using function dataset must contain data array')
  if (isComplex && !imaginaryData) {
    throw new Error('When using function dataset and complex data dataset must contain imaginary data array')
  }
  // One tag and one padding, both computed from the real part, serve the two parts: a different
  // length would make them wrong.
  if (isComplex && imaginaryData?.length !== realData.length) {
    throw new Error('imaginary data array and real data array must be same length')
  }
  // A field gets its name from the name list of its struct, so its own name element stays empty.
  const head = buildNumericMatrixHeader(asField ? '' : name, dataType, numElements, dimension, isComplex)
  const { matrixHeader, padding, imaginaryHeader } = head
  const parts = [matrixHeader, realData, padding, ...(isComplex ? [imaginaryHeader, imaginaryData, padding] : [])]
  return concatBytes(parts.filter(part => part !== undefined))
}

/**
 * The pieces around the payloads, in file order: matrixHeader, real part, padding, and for a
 * complex array imaginaryHeader, imaginary part, padding again.
 */
interface NumericMatrixHeader {
  /** Up to the tag of the real part. */
  matrixHeader: Uint8Array
  /** Follows each payload. */
  padding?: Uint8Array
  imaginaryHeader?: Uint8Array
}

/**
 * Needs counts only, so the header can be written before the payload exists. Three complex
 * singles: 8 bytes of tag and 12 of data need 4 of padding, so each part takes 24 bytes and both
 * take 48.
 */
export function buildNumericMatrixHeader(
  name: string,
  dataType: MatDataType,
  numElements: number,
  dimension: number[],
  isComplex: boolean,
): NumericMatrixHeader {
  // A reader takes the shape from the dimensions and the length from the tag: [2, 3] must come
  // with exactly 6 elements.
  if (dimension.reduce((product, size) => product * size, 1) !== numElements) {
    throw new Error('Dimension data does not equals data size')
  }
  const payloadBytes = elementSize(dataType) * numElements
  // An empty payload keeps the long tag, which then stands alone with a count of 0.
  const isSmall = payloadBytes > 0 && payloadBytes <= smallBytes
  const tag = isSmall ? smallTag(dataType, payloadBytes) : dataElementTag(dataType, payloadBytes)
  // The small tag has four bytes, so it counts here too: one uint8 gives 4 + 1 and needs 3 more,
  // while three doubles give 8 + 24 and need none.
  const paddingBytes = paddingFor(tag.length + payloadBytes)
  const elementByteSize = (tag.length + payloadBytes + paddingBytes) * (isComplex ? 2 : 1)
  const header = buildMatrixHeader({ dataType, flag: { ...noFlags, isComplex }, dimension, name, elementByteSize })
  return {
    matrixHeader: concatBytes([header, tag]),
    padding: paddingBytes > 0 ? new Uint8Array(paddingBytes) : undefined,
    imaginaryHeader: isComplex ? tag : undefined,
  }
}

/** A struct from its tag to its field names; `fieldBytes` is the length of the fields that will follow. */
export function buildStructHeader(
  name: string,
  fieldCount: number,
  fieldBytes: number,
  dimension: number[],
  fieldNames: string[],
  matClass: MatClass,
  className?: string,
): { matrixHeader: Uint8Array } {
  if (className !== undefined && matClass !== MatClass.mxOBJECT_CLASS) {
    throw new Error('className is only defined for Object Class')
  }
  // Zero-filled, so whatever a name leaves of its slot ends it.
  const names = new Uint8Array(fieldNameBytes * fieldCount)
  fieldNames.forEach((fieldName, i) => {
    // The last byte of a slot stays zero: it ends the name.
    const written = encodeUtf8Into(fieldName, names, i * fieldNameBytes, fieldNameBytes - 1)
    if (written < encoder.encode(fieldName).length) console.warn('Warning endpos larger than view length')
  })
  // Readers know these elements by their position: class name for objects, then the slot length,
  // then all names in one block.
  const rest = concatBytes([
    ...(className === undefined ? [] : [arrayNameElement(className)]),
    smallDataElement(MatDataType.miINT32, bytesOf(Int32Array.of(fieldNameBytes))),
    dataElement(MatDataType.miINT8, names),
  ])
  // The fields are only counted here. The caller must let exactly `fieldBytes` bytes follow, or
  // the next variable is looked for in the wrong place.
  const header = buildMatrixHeader({
    matClass,
    flag: noFlags,
    dimension,
    name,
    elementByteSize: rest.length + fieldBytes,
  })
  return { matrixHeader: concatBytes([header, rest]) }
}

interface MatrixHeaderOptions {
  /**
   * Goes before the class that follows from dataType; one of the two must be given.
   */
  matClass?: MatClass
  dataType?: MatDataType
  flag: MatArrayFlags
  dimension: number[]
  name: string
  /** Of all that will follow the name. */
  elementByteSize: number
}

/** Tag, flags, dimensions and name. */
export function buildMatrixHeader({
  matClass,
  dataType,
  flag,
  dimension,
  name,
  elementByteSize,
}: MatrixHeaderOptions): Uint8Array {
  const arrayClass = matClass ?? (dataType === undefined ? undefined : classForDataType(dataType))
  if (arrayClass === undefined) throw new Error('matClass or dataType must be defined')
  const parts = concatBytes([arrayFlagsElement(flag, arrayClass), dimensionsElement(dimension), arrayNameElement(name)])
  // The tag counts what stands behind it, without its own eight bytes.
  return concatBytes([dataElementTag(MatContainerType.miMATRIX, parts.length + elementByteSize), parts])
}

/**
 * The class is the lowest byte of the first word and the flags are the next one: a complex single
 * gives 07 08, then six zeros.
 */
export function arrayFlagsElement(flags: MatArrayFlags, matClass: MatClass): Uint8Array {
  return dataElement(MatDataType.miUINT32, Uint8Array.of(matClass, flagByte(flags), 0, 0, 0, 0, 0, 0))
}

/**
 * One bit for each flag: complex and global together give 0x0c.
 */
export function flagByte({ isComplex, isGlobal, isLogical }: MatArrayFlags): number {
  return (isComplex ? 0x08 : 0) | (isGlobal ? 0x04 : 0) | (isLogical ? 0x02 : 0)
}

export function dimensionsElement(dimension: number[]): Uint8Array {
  if (dimension.length < 2)
    throw new Error('Dimension must be at least 2, NB: flat array has dimension [1,array.length]')
  return dataElement(MatDataType.miINT32, bytesOf(Int32Array.from(dimension)))
}

/**
 * `idx` fits the small form and takes 8 bytes, `seven` takes 8 + 5 + 3 = 16. For an empty name
 * both forms give the same bytes.
 */
export function arrayNameElement(name: string): Uint8Array {
  const bytes = encoder.encode(name)
  return (bytes.length <= smallBytes ? smallDataElement : dataElement)(MatDataType.miINT8, bytes)
}

export function dataElementTag(type: MatDataType | MatContainerType, byteCount: number): Uint8Array {
  // The count would wrap around, and the file would look whole to everybody but its reader.
  if (byteCount >= 2 ** 32) throw new Error('A variable of a MAT-file holds less than 4 GB: export a shorter range')
  return bytesOf(Uint32Array.of(type, byteCount))
}

/** Tag and data in eight bytes. */
export function smallDataElement(type: MatDataType, data: Uint8Array): Uint8Array {
  if (data.length > smallBytes) throw new Error('Small data element size can be max 4 byte')
  return concatBytes([smallTag(type, data.length), data, new Uint8Array(smallBytes - data.length)])
}

/**
 * The outer remainder turns 8 into 0: 13 bytes need 3 more, 16 need none.
 */
export const paddingFor = (byteCount: number): number => (8 - (byteCount % 8)) % 8

/** Whole characters only; gives the number of bytes written. */
export function encodeUtf8Into(text: string, target: Uint8Array, offset: number, limit: number): number {
  return limit > 0 ? encoder.encodeInto(text, target.subarray(offset, offset + limit)).written : 0
}

/** In the machine's byte order, which is little-endian wherever the application runs. */
export const bytesOf = (numbers: ArrayBufferView): Uint8Array =>
  new Uint8Array(numbers.buffer, numbers.byteOffset, numbers.byteLength)

/**
 * Type and count as two 16-bit numbers: one uint8 gives 02 00 01 00. A long tag has zeros in its
 * third and fourth byte, and by that a reader tells the two apart.
 */
const smallTag = (type: MatDataType, byteCount: number) => bytesOf(Uint16Array.of(type, byteCount))

/**
 * The tag counts the data without the padding, which only brings the next element to a multiple of
 * eight.
 */
function dataElement(type: MatDataType, data: Uint8Array): Uint8Array {
  return concatBytes([dataElementTag(type, data.length), data, new Uint8Array(paddingFor(data.length))])
}
