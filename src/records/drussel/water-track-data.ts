/*
 * Joins the track fields to the common data for id 190, which is 0xBE in the header's list of ids.
 */
import { record } from '@/records/kit'
import { DrusselCommonData } from './common-data'
import { trackFields } from './track-fields'

export class WaterTrackData extends record(
  DrusselCommonData,
  trackFields('Time from the center of the echo of the cell, which estimates the water track velocity, to the time indicated by timestamp'),
  { className: 'WaterTrackData', idLabels: { 190: 'Water Track' } },
) {}
