import type { FamilyId } from '@/commands/types'
import type { RecordClassName } from '../records/records'
import type { TabSet } from './tabs'

/** What the live-data page shows of one family's stream. */
export interface FamilyView extends TabSet {
  /** The records that it sends, in the order of the raw-data tab. */
  classNames: RecordClassName[]
  isRawSideBySide?: boolean
}

export const familyViews: Partial<Record<FamilyId, FamilyView>> = {
  ondrel2: {
    tabIds: ['df3Sensor', 'df3Velocity', 'df7Sensor', 'df7Velocity', 'rawData'],
    preferred: ['df3Velocity', 'df7Velocity'],
    classNames: ['StringData', 'CurrentProfileDataV7', 'VelocityDataV3', 'SpectrumDataV3'],
  },
  welm2: {
    tabIds: ['df3Sensor', 'df3Velocity', 'df7Sensor', 'df7Velocity', 'waveData', 'rawData'],
    preferred: ['df3Velocity', 'df7Velocity', 'waveData'],
    classNames: ['StringData', 'CurrentProfileDataV7', 'WaveData', 'VelocityDataV3', 'SpectrumDataV3'],
    isRawSideBySide: true,
  },
  horizontalProfiler2D: {
    tabIds: ['df3Sensor', 'df3Velocity', 'df7Velocity', 'df7Sensor', 'rawData'],
    preferred: ['df3Velocity', 'df7Velocity'],
    classNames: ['StringData', 'CurrentProfileDataV7', 'VelocityDataV3', 'SpectrumDataV3'],
  },
  pellix2: {
    tabIds: ['df8Sensor', 'df8Velocity', 'echosounder', 'rawData'],
    preferred: ['echosounder', 'df8Velocity'],
    classNames: ['StringData', 'TavrelDataFormat8', 'SpectrumDataV3'],
  },
  veyra: {
    tabIds: ['df3Sensor', 'df3Velocity', 'df20V1', 'df20V9', 'echosounder'],
    preferred: ['df3Velocity', 'df20V1', 'df20V9', 'echosounder'],
    classNames: ['StringData', 'VelocityDataV3', 'DF20BottomTrackV1', 'EchosounderDataV3', 'DF20BottomTrackV9'],
  },
}
