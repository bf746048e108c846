/*
 * Decodes the record with id 180 from the common fields and the shared track layout, whose
 * argument describes the times of the three beams.
 */
import { record } from '@/records/kit'
import { DrusselCommonData } from './common-data'
import { trackFields } from './track-fields'

export class BottomTrackData extends record(DrusselCommonData, trackFields('Time from the center of the bottom echo, which estimates the bottom track velocity, to the time indicated by timestamp'), {
  className: 'BottomTrackData',
  idLabels: { 180: 'Bottom Track' },
}) {}
