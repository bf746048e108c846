import { all, cached, f32, flag, flags, record } from '@/records/kit'
import { axisMatrix } from '@/records/shared/axis-matrix'
import { DrusselCommonData, axes, inVariablePart } from './common-data'

/** How far the calibration of the magnetometer has come. */
export class FieldCalibrationData extends record(
  DrusselCommonData,
  {
    status: cached(flags(12, 4, { pointUsedInEstimation: flag(0, all('')) })),
    hardIron: inVariablePart(axes(0, axis => all(`${axis} axis value`, { unit: 'gauss' }))),
    softIronMatrix: inVariablePart(axisMatrix(12, all('A 3x3 soft iron matrix (s_axis) in row-major order.'))),
    newPoint: inVariablePart(axes(48, () => all(''))),
    fom: inVariablePart(f32(60, all('Figure of merit.'))),
    coverage: inVariablePart(f32(64, all(''))),
  },
  { className: 'FieldCalibrationData', idLabels: { 139: 'Field Calibration' } },
) {}
