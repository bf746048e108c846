import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { AdcpData } from '@/records/drussel/adcp-data'
import { AhrsDataV1, AhrsDataV2, InsDataV2 } from '@/records/drussel/ahrs-data'
import { AltimeterData } from '@/records/drussel/altimeter-data'
import { BottomTrackData } from '@/records/drussel/bottom-track-data'
import { CurrentProfileData } from '@/records/drussel/current-profile-data'
import { FastPressureData } from '@/records/drussel/fast-pressure-data'
import { FieldCalibrationData } from '@/records/drussel/field-calibration-data'
import { ImuData } from '@/records/drussel/imu-data'
import { MagnetometerData } from '@/records/drussel/magnetometer-data'
import { SpectrumDataV3 as DrusselSpectrumDataV3 } from '@/records/drussel/spectrum-data-v3'
import { StringData as DrusselStringData } from '@/records/drussel/string-data'
import { WaterTrackData } from '@/records/drussel/water-track-data'
import { DF21BottomTrack } from '@/records/dvl/df21-bottom-track'
import { DF30AltimeterData } from '@/records/dvl/df30-altimeter-data'
import { FastPressureDataDF41 } from '@/records/dvl/fast-pressure-data-df41'
import type { RecordTypes } from '@/records/framing'
import { GnssData } from '@/records/gnss/gnss-data'
import { SpectrumDataV3, SpectrumDataV3ExtendedStatusLast } from '@/records/orvex/spectrum-data-v3'
import { StringData } from '@/records/orvex/string-data'
import { TavrelDataFormat5 } from '@/records/orvex/tavrel-data-format5'
import { VelocityDataV3, VelocityDataV3ExtendedStatusLast } from '@/records/orvex/velocity-data-v3'
import { TavrelDataFormat8 } from '@/records/pellix2/tavrel-data-format8'
import { HardwareConfigurationDefault } from '@/records/tessel/hardware-configuration'
import { HeadConfigurationDefault } from '@/records/tessel/head-configuration'
import { VelocityData } from '@/records/tessel/velocity-data'
import { DF20BottomTrackV1 } from '@/records/veyra/df20-bottom-track'
import { DF20BottomTrackV9 } from '@/records/veyra/df20-bottom-track-v9'
import { EchosounderDataV3 } from '@/records/veyra/echosounder-data-v3'
import { EchosounderRawData } from '@/records/veyra/echosounder-raw-data'
import { WaveData } from '@/records/wave/wave-data'

// The record classes of each family by class name. The order decides between classes that share an id.

/** Records of the platform as a whole; live streams are not searched for them. */
export const orvexSharedDataTypes = { GnssData, TavrelDataFormat5, StringData } satisfies RecordTypes

export const pellix2DataTypes = { TavrelDataFormat8, SpectrumDataV3, StringData } satisfies RecordTypes

export const horizontalProfiler2DDataTypes = {
  CurrentProfileDataV7,
  SpectrumDataV3,
  StringData,
  VelocityDataV3,
} satisfies RecordTypes

/** These two families list the extended status last, in live records only: files are read by the Veyra's classes. */
export const ondrel2DataTypes = {
  CurrentProfileDataV7,
  SpectrumDataV3: SpectrumDataV3ExtendedStatusLast,
  StringData,
  VelocityDataV3: VelocityDataV3ExtendedStatusLast,
  WaveData,
} satisfies RecordTypes

export const welm2DataTypes = ondrel2DataTypes

export const dvlDataTypes = {
  DF21BottomTrack,
  DF30AltimeterData,
  FastPressureDataDF41,
  SpectrumDataV3,
  StringData,
  VelocityDataV3,
} satisfies RecordTypes

export const drusselDataTypes = {
  AdcpData,
  AhrsDataV1,
  AhrsDataV2,
  AltimeterData,
  BottomTrackData,
  CurrentProfileData,
  FastPressureData,
  FieldCalibrationData,
  ImuData,
  InsDataV2,
  MagnetometerData,
  SpectrumDataV3: DrusselSpectrumDataV3,
  StringData: DrusselStringData,
  WaterTrackData,
} satisfies RecordTypes

export const veyraDataTypes = {
  DF20BottomTrackV1,
  DF20BottomTrackV9,
  EchosounderDataV3,
  EchosounderRawData,
  SpectrumDataV3,
  StringData,
  VelocityDataV3,
  WaveData,
} satisfies RecordTypes

export const tesselPellixDataTypes = {
  HardwareConfigurationDefault,
  HeadConfigurationDefault,
  VelocityData,
} satisfies RecordTypes

export const tesselWelmDataTypes = tesselPellixDataTypes
export const tesselOndrelDataTypes = tesselPellixDataTypes

/** The second-generation classes in one table: a catalogue, by which nothing is looked up. */
export const orvexDataTypes = {
  CurrentProfileDataV7,
  DF20BottomTrackV1,
  DF20BottomTrackV9,
  DF21BottomTrack,
  DF30AltimeterData,
  EchosounderDataV3,
  EchosounderRawData,
  GnssData,
  TavrelDataFormat8,
  SpectrumDataV3,
  StringData,
  VelocityDataV3,
  WaveData,
} satisfies RecordTypes

/**
 * The sets by which recorded files are read. Their order gives the ids 65, 33, 23 and 210 to the first class that claims
 * them; of classes with one name, the last counts. The horizontal profiler adds none of its own.
 */
export const recordSetsOfFiles: readonly RecordTypes[] = [
  orvexSharedDataTypes,
  pellix2DataTypes,
  ondrel2DataTypes,
  welm2DataTypes,
  dvlDataTypes,
  drusselDataTypes,
  veyraDataTypes,
  tesselPellixDataTypes,
  tesselWelmDataTypes,
  tesselOndrelDataTypes,
]
