// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { simulate } from '@/maintenance/test-bench'
import { features } from '@/shell/features'
import { openApplication, settle, type TestApplication } from '@/test-application'
import { error, ok } from '../../../simulator/peer/replies'
import { setValues } from '../engine/test-plans'
import { usePlanningStore } from '../store/planning-store'
import { useDeploymentActions } from './use-deployment-actions'

features.settleCompassReset = async () => undefined

async function openPlan({ setUp }: TestApplication) {
  await settle(usePlanningStore().initializeDeploymentBuilder())
  usePlanningStore().refresh()
  return setUp(useDeploymentActions)
}

const later = { startNow: false, time: '2099-03-01 05:00:00', useUTC: false }

test.each([
  ['ID', { silent: true }],
  ['SETINST', { silent: true }],
  ['DEPLOY', { silent: true }],
  ['DEPLOY', { refusal: error() }],
])('a later start whose %s got %o is no start at once in the next run', async (keyword, conduct) => {
  const application = await openApplication('ondrel2', [])
  const { simulated, host, connect, restart, listCommands } = application
  async function startNextRun() {
    await settle(useConnectionStore().disconnect())
    simulated.restart()
    restart()
    await connect()
    return openPlan(application)
  }
  const { startDeployment } = await openPlan(application)
  setValues(usePlanningStore().deployment, later)
  host.conduct = command => (command.startsWith(keyword) ? conduct : undefined)
  await settle(startDeployment())
  host.conduct = () => undefined
  await settle((await startNextRun()).startDeployment())
  expect(listCommands().at(-1)).toBe('DEPLOY,TIME="2099-03-01 05:00:00"')
  await startNextRun()
  expect(usePlanningStore().deployment.startNow.value).toBe(true)
})

test.each([
  ['ondrel2', 'of its kind', /Another instrument .* 7\b/, simulate('ondrel2', '', 7)],
  ['pellix2', 'of its kind', /Another instrument .* 7\b/, simulate('pellix2', '', 7)],
  ['pellix2', 'of another family', /did not tell/, simulate('welm2')],
  ['welm2', 'that tells nothing', /did not tell/, ok()],
])('a %s that gave its cable to one %s: nothing is written to that', async (family, _, news, present) => {
  const application = await openApplication(family, [])
  const { host, user, listCommands } = application
  const { startDeployment, saveAndTest } = await openPlan(application)
  if (typeof present === 'object') host.instrument = present
  else host.conduct = command => (/ID$/.test(command) ? { refusal: present } : undefined)
  const sent = host.received.length
  await settle(startDeployment())
  await settle(saveAndTest())
  const keywords = listCommands(sent).map(command => command.split(',')[0])
  expect(keywords.filter(keyword => !/^(GET|READ|ID)/.test(keyword))).toEqual([])
  expect(user.told).toEqual([expect.stringMatching(news), expect.stringMatching(news)])
})

test('an instrument that was never given a serial number is started, too', async () => {
  const application = await openApplication('welm2', [])
  const { simulated, connect, listCommands } = application
  const { answer } = simulated
  simulated.answer = (command, isNmea) => answer(command, isNmea)?.replace(/,SN=\d+/, '')
  await settle(useConnectionStore().disconnect())
  await connect()
  await settle((await openPlan(application)).startDeployment())
  expect(listCommands().at(-1)).toMatch(/^DEPLOY/)
})
