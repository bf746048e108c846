/*
 * Checks the panels of the wizard and its summary against plans opened by the engine. `planFor`
 * opens a plan, makes the choices as edits and returns a detached copy, which the list functions
 * then turn into panels. Some tests compare the headings or rows that come out for certain
 * instruments; one goes through the saved instruments to find rows without text or with a key used
 * twice. Others cover the translations, the locked panels, the start after a clock change and the
 * width at which the drawer opens.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { validLanguages, type MessageGroup } from '@/i18n/messages'
import { planningMessages } from '@/i18n/planning/planning-messages'
import { createTranslator } from '@/i18n/translator'
import type { Deployment } from '../../document/deployment'
import { deepCopy, listFields } from '../../document/field'
import { openPlan, savedInstruments, setValues } from '../../engine/test-plans'
import { isOpenAtWidth, listEffectPanels, listSettingsPanels } from '../summary/summary-panels'
import { listApplicationPanels, listEnvironmentPanels, listHardwarePanels } from './context-panels'
import { listMeasurementPanels } from './measurement-panels'
import { listDeploymentPanels, listTelemetryPanels, startAfterClockChange } from './output-panels'
import { lockPanel, type Panel } from './panel'

const t = createTranslator(planningMessages, 'en')
const rowsOf = ({ tables, advancedTables = [] }: Panel) => [...tables, ...advancedTables].flat()

/**
 * A choice is the path of a field, and `no ` before it means false: `no burst.ahrs` sets
 * `burst.ahrs` to false in the step `measurements`. The choices are edited one after another, so
 * waves are on before their processing is chosen. The copy lets a test write values without the
 * engine.
 */
async function planFor(model: string, ...choices: string[]) {
  const plan = await openPlan(model, { mode: 'developer' })
  for (const choice of choices) {
    const step = choice.startsWith('application') ? 'application' : 'measurements'
    plan.edit(document => setValues(document, { [choice.replace('no ', '')]: !choice.startsWith('no ') }), step)
  }
  return deepCopy(plan.document)
}

const waves = ['application.waveMeasurements', 'application.waveProcessing']
const lists = {
  hardware: listHardwarePanels,
  measurements: listMeasurementPanels,
  telemetry: listTelemetryPanels,
  effects: listEffectPanels,
}

test.each<[keyof typeof lists, string, string[], string]>([
  ['hardware', 'Ondrel Profiler 1 MHz', [], 'Instrument, External sensor, Modem'],
  ['hardware', 'Z-Cell', [], 'Instrument, External sensor'],
  ['hardware', 'Pellix', [], 'Instrument, External sensor, Sync'],
  ['measurements', 'Ondrel Profiler 1 MHz', waves, 'Currents (Avg), Waves (PUV), Wave processing'],
  ['measurements', 'Ondrel Profiler 2 MHz', ['application.highResolution'], 'High resolution'],
  ['measurements', 'Welm', waves, 'Currents (Avg), Waves, Wave processing'],
  ['measurements', 'Pellix', [], 'Currents (Burst)'],
  ['measurements', 'Pellix', ['application.echosounder'], 'Burst (velocity disabled), Echo sounder'],
  ['telemetry', 'Ondrel Profiler 1 MHz', [], 'TelemetrySettings'],
  ['telemetry', 'Welm', waves, 'Velocity telemetry, Wave telemetry'],
  ['telemetry', 'Pellix', ['no burst.ahrs'], 'TelemetryBurstSettings'],
  ['telemetry', 'Pellix', ['burst.ahrs'], 'Velocity telemetry, AHRS telemetry'],
  ['effects', 'Welm', waves, 'Effect (Avg), Effect (Waves)'],
  ['effects', 'Ondrel Profiler 2 MHz', ['application.highResolution'], 'Effect (High resolution)'],
  ['effects', 'Pellix', [], 'Effect (Burst)'],
])('%s of %s with %o: %s', async (step, model, choices, expected) => {
  const panels = lists[step](await planFor(model, ...choices))
  // A panel without a label is listed by its name, which is how a lone telemetry panel shows up as
  // `TelemetrySettings`.
  expect(panels.map(({ name, label }) => (label ? t(label) : name)).join(', ')).toBe(expected)
})

const listAllPanels = (plan: Deployment) =>
  [...Object.values(lists), listApplicationPanels, listEnvironmentPanels, listSettingsPanels]
    .flatMap(list => list(plan))
    .concat(listDeploymentPanels(plan, true))

test('whatever a panel can show has its text, and a key of its own within its table', async () => {
  const choices = [waves, ['application.highResolution'], ['application.echosounder'], ['burst.ahrs']]
  const keys = new Set<string | undefined>()
  for (const { id } of savedInstruments) {
    for (const chosen of choices) {
      for (const panel of listAllPanels(await planFor(id, ...chosen))) {
        for (const rows of [...panel.tables, ...(panel.advancedTables ?? [])]) {
          // A set holds a repeated label once, so its size falls short as soon as two rows of a
          // table share a key.
          expect(new Set(rows.map(({ label }) => label)).size).toBe(rows.length)
        }
        keys.add(panel.label)
        for (const { label, tooltip, alert } of rowsOf(panel)) keys.add(label).add(tooltip).add(alert)
      }
    }
  }
  // The head type is never required.
  expect([...keys].filter(key => key && t(key) === key)).toEqual(['context.instrument.head'])
})

test.each(validLanguages)('every text in "%s" compiles, and names the values that the English one names', language => {
  const translate = createTranslator(planningMessages, language)
  const flatten = (group: MessageGroup, path = ''): [string, string][] =>
    Object.entries(group).flatMap(([name, member]) =>
      typeof member === 'string' ? [[path + name, member]] : flatten(member, `${path}${name}.`),
    )
  for (const [key, english] of flatten(planningMessages.en)) {
    const names = [...english.matchAll(/\{(\w+)\}/g)].map(([, name]) => name)
    // Each name gets its own number, such as 700 and 701 for a text with two, so that a value left
    // out by a translation can be told from the others. Three digits leave no room for a thousands
    // separator.
    const values = Object.fromEntries(names.map((name, index) => [name, 700 + index]))
    const text = translate(key, values)
    expect(
      Object.values(values).filter(value => !text.includes(`${value}`)),
      key,
    ).toEqual([])
  }
})

test('an edit of a row reaches the plan, and nothing does from a panel for reading', async () => {
  const plan = await planFor('Pellix', 'burst.ahrs')
  const isEdited = () => listFields(plan).some(({ value }) => value === 'edited')
  const lockedRows = listAllPanels(plan).map(lockPanel).flatMap(rowsOf)
  expect(lockedRows.filter(({ control, readonly, hint }) => hint || (control && !readonly))).toEqual([])
  // The values are written into the locked rows although no control would allow it: they are
  // copies, so the plan must not notice.
  for (const row of lockedRows) row.value = 'edited'
  expect(isEdited()).toBe(false)

  // This comes after the check above, as it marks the plan itself. `name` is the plan's own field,
  // while `customCommands` is a view from `shownAs` that passes the value on.
  for (const row of listDeploymentPanels(plan, true).flatMap(rowsOf)) row.value = 'edited'
  expect([plan.name.value, plan.customCommands.value]).toEqual(['edited', 'edited'])
})

test.each([
  [false, false, 'ID', ''],
  [true, false, '', 'customCommands serialOutput'],
  [true, true, '', 'serialOutput'],
  [true, true, 'ID', 'customCommands serialOutput'],
])('advanced %s, for reading %s, with the commands "%s" shows "%s"', async (isAdvanced, isRead, commands, expected) => {
  const plan = await planFor('Welm')
  plan.customCommands.value = commands
  const shown = listDeploymentPanels(plan, isAdvanced, isRead)[0].tables[0].filter(({ required }) => required)
  // The match takes the bare name out of a longer label, and other required rows give no match and
  // vanish.
  expect(shown.flatMap(({ label }) => label.match(/customCommands|serialOutput/) ?? []).join(' ')).toBe(expected)
})

test('the deployment time is only put up for confirmation when the start will keep it', async () => {
  const plan = await planFor('Welm')
  const showsTime = (isRead: boolean) =>
    listDeploymentPanels(plan, false, isRead)[0].tables[0].some(({ label }) => label === plan.time.label)
  // The plan opens with `startNow` set, so the time is left out for reading until that is turned
  // off.
  expect([showsTime(false), showsTime(true)]).toEqual([true, false])
  plan.startNow.value = false
  expect(showsTime(true)).toBe(true)
})

// The second case goes the other way: it is planned in summer for a day in winter, an hour falls
// away and 00:30 becomes 23:30 of the day before. In the third both dates lie in summer time, so
// nothing shifts.
test.each([
  ['2026-12-15T12:00Z', {}, '2027-04-10 13:00'],
  ['2027-06-15T12:00Z', { time: '2027-12-01 00:30:00' }, '2027-11-30 23:30'],
  ['2027-04-01T12:00Z', {}, undefined],
  ['2026-12-15T12:00Z', { useUTC: true }, undefined],
])('on %s in Oslo, with %j, the start is %s by the clocks of its day', async (now, values, start) => {
  vi.stubEnv('TZ', 'Europe/Oslo')
  onTestFinished(() => void vi.unstubAllEnvs())
  const plan = await planFor('Welm')
  setValues(plan, { startNow: false, useUTC: false, time: '2027-04-10 12:00:00', ...values })
  expect(startAfterClockChange(plan, new Date(now))).toBe(start)
})

test('the summary follows the window only where that is clearly wide or narrow', () => {
  let isOpen = false
  // Each call gets the previous answer: 1149 does not open the drawer, 1150 does, 900 leaves it
  // open and 899 closes it.
  const states = [1000, 1149, 1150, 900, 899].map(width => (isOpen = isOpenAtWidth(width, isOpen)))
  expect(states).toEqual([false, false, true, true, false])
})
