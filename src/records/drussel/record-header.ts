/*
 * Passes the id, family and size texts to the shared header fields and builds a class from the
 * result. Only headerChecksum is changed afterwards: the copy takes over its other properties and
 * gets a new doc. It must stand after the spread of `fields`, because the later of two equal keys
 * wins.
 */
import { OrvexDataRecord, all, record } from '@/records/kit'
import { headerFields } from '@/records/shared/record-header'

const fields = headerFields({
  headerSize: 'Number of bytes in the headers',
  id: [
    'Defines the type of the following Data Record. DRUSSEL ids start at 0x80',
    '0x82 (130) - IMU data',
    '0x87 (135) - Magnetometer data',
    '0x8B (139) - Field calibration data',
    '0x96 (150) - Fast pressure data',
    '0xA0 (160) - String data, eg. GPS NMEA data, comments,..',
    '0xAA (170) - Altimeter data',
    '0xB4 (180) - Bottom track data',
    '0xBE (190) - Water track data',
    '0xC0 (192) - Current profile data',
    '0xC1 (193) - ADCP data',
    '0xD2 (210) - AHRS data',
    '0xDC (220) - INS data',
  ],
  family: ['Defines the Instrument Family. 0x20 is the DRUSSEL Family.'],
  dataSize: 'Number of bytes in the following Data Record.',
})

/** Documents the header in the form of an export schema; no record is ever of this class. */
export class DrusselRecordHeader extends record(OrvexDataRecord, {
  ...fields,
  headerChecksum: { ...fields.headerChecksum, doc: all('Checksum of all fields of the Header except the Header Checksum itself..') },
}) {}
