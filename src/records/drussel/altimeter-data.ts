import { all, basic, cached, f32, flag, flags, record, u16 } from '@/records/kit'
import { DrusselCommonData, serialNumber, waterFields } from './common-data'

/** The distance to the sea floor. */
export class AltimeterData extends record(
  DrusselCommonData,
  {
    status: cached(
      flags(12, 4, {
        altimeterDistanceValid: flag(0, all('Altimeter distance valid')),
        altimeterQualityValid: flag(1, all('Altimeter quality valid')),
        pressureValid: flag(16, all('Pressure valid')),
        temperatureValid: flag(17, all('Temperature valid')),
      }),
    ),
    serialNumber,
    ...waterFields(all, basic),
    altimeterDistance: f32(36, basic('Altimeter distance from seabed.', { unit: 'm' })),
    altimeterQuality: u16(40, all('Altimeter quality. Figure of merit (FOM)')),
  },
  { className: 'AltimeterData', idLabels: { 170: 'Altimeter' } },
) {}
