/*
 * Decodes a magnetometer sample: a four-byte status at fixed offset 12, cached after the first
 * read, and three floats in gauss at the start of the variable part.
 */
import { all, basic, cached, flag, flags, record } from '@/records/kit'
import { DrusselCommonData, axes, inVariablePart } from './common-data'

/**
 * Shared by the three flags in the top bits, 29 to 31.
 */
const offOrOn = all('0 = off, 1 = on')

/** One sample of the magnetometer; the status tells what may have disturbed it. */
export class MagnetometerData extends record(
  DrusselCommonData,
  {
    status: cached(
      flags(12, 4, {
        isCompensatedForHardIron: flag(0, all('0 = Not compensated for hard iron, 1 = Compensated for hard iron')),
        dvlActive: flag(29, offOrOn),
        dvlAcousticsActive: flag(30, offOrOn),
        dvlTransmitterActive: flag(31, offOrOn),
      }),
    ),
    magnetometer: inVariablePart(axes(0, axis => basic(`${axis} axis value`, { unit: 'gauss' }))),
  },
  { className: 'MagnetometerData', idLabels: { 135: 'Magnetometer' } },
) {}
