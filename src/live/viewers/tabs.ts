import type { TabConfig, TabStatus } from '@/components'
import type { Translate } from '@/i18n/messages'
import type { Df8Record, LiveRecords } from '../records/records'

/** The newest record of each class that has arrived. */
export type LatestRecords = Partial<LiveRecords>

interface Tab {
  label(t: Translate): string
  /** Whether the stream brings what it shows. */
  hasData(latest: LatestRecords): unknown
}

const isEcho = (record?: Df8Record) => record?.includedData.echosounderIncluded
const hasDf3 = (latest: LatestRecords) => latest.VelocityDataV3
const hasDf7 = (latest: LatestRecords) => latest.CurrentProfileDataV7
const hasDf8 = ({ TavrelDataFormat8: record }: LatestRecords) => record && !isEcho(record)

const tabs = {
  df3Sensor: { label: t => `DF3 ${t('DfCommon.sensorData')}`, hasData: hasDf3 },
  df3Velocity: { label: t => `DF3 ${t('DfCommon.velocityData')}`, hasData: hasDf3 },
  df7Sensor: { label: t => `DF7 ${t('DfCommon.sensorData')}`, hasData: hasDf7 },
  df7Velocity: { label: t => `DF7 ${t('DfCommon.velocityData')}`, hasData: hasDf7 },
  df8Sensor: { label: t => `DF8 ${t('DfCommon.sensorData')}`, hasData: hasDf8 },
  df8Velocity: { label: t => `DF8 ${t('DfCommon.velocityData')}`, hasData: hasDf8 },
  df20V1: { label: t => `DF20 ${t('DfCommon.bottomTrack')}V1`, hasData: latest => latest.DF20BottomTrackV1 },
  df20V9: { label: t => `DF20 ${t('DfCommon.bottomTrack')}V9`, hasData: latest => latest.DF20BottomTrackV9 },
  echosounder: {
    label: t => t('DfCommon.echosounder'),
    hasData: latest => latest.EchosounderDataV3 ?? isEcho(latest.TavrelDataFormat8),
  },
  waveData: { label: t => t('DfCommon.waveData'), hasData: latest => latest.WaveData },
  rawData: { label: t => t('RawData.rawData'), hasData: () => true },
} satisfies Record<string, Tab>

type TabId = keyof typeof tabs

export interface TabSet {
  /** In the order of the tab bar. */
  tabIds: TabId[]
  /** The first of them that has data selects itself. */
  preferred: TabId[]
}

export interface TabSituation {
  latest: LatestRecords
  isAdvanced: boolean
}

export function buildLiveDataTabs(t: Translate, tabIds: TabId[], situation: TabSituation) {
  const tabList: TabConfig[] = tabIds.map(id => ({
    id,
    label: tabs[id].label(t),
    icon: id === 'rawData' ? 'fa-thin fa-brackets-curly' : 'fa-thin fa-chart-line',
  }))
  const tabsStatus: Record<string, TabStatus> = {}
  for (const id of tabIds) tabsStatus[id] = { isTabHidden: !isListed(id, situation) }
  return { tabList, tabsStatus }
}

/** The selection stays while it has data to show. The raw data only stand in, until the user has chosen them. */
export function selectTab(
  { tabIds, preferred }: TabSet,
  situation: TabSituation,
  selected: string | undefined,
  hasClicked: boolean,
): TabId | undefined {
  const present = tabIds.find(id => id === selected && isListed(id, situation))
  if (present && (present !== 'rawData' || hasClicked)) return present
  return [...preferred, 'rawData' as const].find(id => tabIds.includes(id) && isListed(id, situation))
}

function isListed(id: TabId, { latest, isAdvanced }: TabSituation): boolean {
  return id === 'rawData' ? isAdvanced : Boolean(tabs[id].hasData(latest))
}
