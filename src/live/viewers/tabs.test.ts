import { expect, test } from 'vitest'
import type { FamilyId } from '@/commands/types'
import { familyViews } from './families'
import { buildLiveDataTabs, selectTab, type LatestRecords } from './tabs'

const df3 = { VelocityDataV3: {} }
const df7 = { CurrentProfileDataV7: {} }
const df8 = (echosounderIncluded: boolean) => ({ TavrelDataFormat8: { includedData: { echosounderIncluded } } })

test.each<[FamilyId, object, string | undefined, string | undefined, string]>([
  ['ondrel2', df7, undefined, 'df7Velocity', 'df7Sensor df7Velocity'],
  ['ondrel2', df7, 'df8Velocity', 'df7Velocity', 'df7Sensor df7Velocity'],
  ['welm2', { ...df3, ...df7 }, 'df7Sensor', 'df7Sensor', 'df3Sensor df3Velocity df7Sensor df7Velocity'],
  ['horizontalProfiler2D', { ...df3, ...df7 }, undefined, 'df3Velocity', 'df3Sensor df3Velocity df7Velocity df7Sensor'],
  ['veyra', { EchosounderDataV3: {} }, 'df3Sensor', 'echosounder', 'echosounder'],
  ['pellix2', {}, 'df8Sensor', undefined, ''],
  ['pellix2', df8(true), 'df8Sensor', 'echosounder', 'echosounder'],
  ['pellix2', df8(false), 'echosounder', 'df8Velocity', 'df8Sensor df8Velocity'],
])('%s with %j goes from %s to %s', (family, latest, selected, next, listed) => {
  const view = familyViews[family]!
  const situation = { latest: latest as LatestRecords, isAdvanced: false }
  const { tabsStatus } = buildLiveDataTabs(key => key, view.tabIds, situation)
  expect(view.tabIds.filter(id => !tabsStatus[id].isTabHidden).join(' ')).toBe(listed)
  expect(selectTab(view, situation, selected, true)).toBe(next)
})

test('the raw data give way to a data tab, unless the user has chosen them', () => {
  const select = (latest: object, hasClicked: boolean) =>
    selectTab(familyViews.ondrel2!, { latest: latest as LatestRecords, isAdvanced: true }, 'rawData', hasClicked)
  expect([select({}, false), select(df7, false), select(df7, true)]).toEqual(['rawData', 'df7Velocity', 'rawData'])
})
