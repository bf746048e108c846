/*
 * Reads the fields of a record header from its raw bytes and pairs them with the text that
 * documents them. `headerFields` takes the texts that differ between instrument families and
 * returns the same readers for each class below. The position of both checksums follows from the
 * header size in byte 1, so they are looked up per record.
 */
import { OrvexDataRecord, all, record, value, type View } from '@/records/kit'

/**
 * The readers take the header bytes from here and not from the record's data.
 */
interface Header extends View {
  readonly rawHeader: Uint8Array
}

interface HeaderLines {
  /**
   * Left out, this falls back to the general text, as does `dataSize`. The fallback uses `??`, so
   * an empty string would be kept.
   */
  headerSize?: string
  id: string[]
  family: string[]
  dataSize?: string
}

/**
 * Low byte first: the bytes 44 and 1 give 44 + 256 = 300. A position past the end gives NaN, not
 * an error.
 */
const wordAt = ({ rawHeader }: Header, position: number) => rawHeader[position] + rawHeader[position + 1] * 256
/** The checksums end the header, whatever its size. */
const checksumOffset = ({ rawHeader }: Header) => (rawHeader[1] === 10 ? 6 : 8)

/** The fields of the record header with what a family's users read about them. */
export const headerFields = (lines: HeaderLines) => ({
  syncByte: value((r: Header) => r.rawHeader[0], all('Always 0xA5.')),
  headerSize: value(
    (r: Header) => r.rawHeader[1],
    all(lines.headerSize ?? 'Number of bytes in the headers. Normally it is 10 bytes, but in a few cases it may be 12 bytes to hold data size of 32 bytes.'),
  ),
  id: value((r: Header) => r.rawHeader[2], all(lines.id)),
  family: value((r: Header) => r.rawHeader[3], all(lines.family)),
  dataSize: value(
    (r: Header) => wordAt(r, 4),
    all(
      lines.dataSize ??
        'Number of bytes in the following Data Record. If header size is 10, the data size is represented with a uint16. For large datasets, header may have 12 bytes giving room for a uint32 to represent data size.',
    ),
  ),
  dataChecksum: value((r: Header) => wordAt(r, checksumOffset(r)), all('Checksum of the following Data Record.')),
  headerChecksum: value((r: Header) => wordAt(r, checksumOffset(r) + 2), all('Checksum of all fields of the Header except the Header Checksum itself.')),
})

const idIntroduction = 'Defines the type of the following Data Record.'
/**
 * Shared by two of the lists of ids; the Pellix 2 list words its own line for 0xA0.
 */
const stringRecordLine = '0xA0 - String Data Record, eg. GPS NMEA data, comment from the FWRITE command.'

const families = ['Defines the Instrument Family.', '0x10 is the Veyra Family.', '0x16 is the DVL family.', '0x30 is the Ondrel Generation 2 family.', '0x40 is the Welm Generation 2 family.']

/** Documents the header in the form of an export schema; no record is ever of this class. */
export class OrvexRecordHeader extends record(
  OrvexDataRecord,
  headerFields({
    id: [
      idIntroduction,
      '0x15 - Burst data as DF3.',
      '0x16 - Average data as DF3.',
      '0x17 - Bottom Track Data Record.',
      '0x18 - Interleaved Burst Data Record (beam 5).',
      '0x1E - Altimeter Record.',
      '0x1F - Avg Altimeter Raw Record.',
      '0x1A - Burst Altimeter Raw Record.',
      '0x1B - DVL Bottom Track Record.',
      '0x1C - Echo Sounder Record.',
      '0x23 - Echo Sounder Raw Record.',
      '0x24 - Echo Sounder Raw Tx Record.',
      '0x26 - Average data as DF7.',
      '0x30 - Processed Wave Data Record.',
      '0x1D - DVL Water Track Record.',
      '0xC8 - Pellix 2 data as DF8.',
      stringRecordLine,
      '0x20 - Spectrum data as DF3.',
    ],
    family: families,
  }),
) {}

/**
 * Differs from the general header in its texts alone; the bytes are read the same way.
 */
export class Pellix2RecordHeader extends record(
  OrvexDataRecord,
  headerFields({
    id: [idIntroduction, '0xC8 - Pellix 2 data as DF8.', '0xA0 - String Data Record, eg. output from listAll.', '0x20 - Spectrum data as DF3.'],
    family: ['0x30 is the latest Ondrel range.'],
  }),
) {}

/**
 * Shares the family lines with the general header but lists fewer record types.
 */
export class DvlRecordHeader extends record(
  OrvexDataRecord,
  headerFields({
    id: [idIntroduction, '0x16 - Average Data Record.', '0x21 - Altimeter Data Record.', '0x1B - DVL Bottom Track Record.', '0x1D - DVL Water Track Record.', stringRecordLine],
    family: families,
  }),
) {}
