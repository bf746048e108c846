/*
 * Drives the planning engine with pseudo-random edits and checks that the plan is sound after each
 * one. For each family it opens a plan of every saved instrument, changes a field or
 * `info.swMode`, and expects an empty list of faults. A second edit that changes nothing must then
 * give an equal plan. At intervals the plan also goes through a deployment file into a freshly
 * opened one, which must end with the same values and commands. Seeds are fixed per family, so the
 * draws repeat from run to run.
 */
import { expect, test } from 'vitest'
import { planningSteps, type Deployment } from '../document/deployment'
import { deepCopy, listFields, type DeploymentField } from '../document/field'
import { getConfigurationCommands } from '../saving/configuration-commands'
import { buildInstrumentConfiguration } from '../saving/instrument-configuration'
import { mergeDeploymentFile, readDeploymentFile, writeDeploymentFile } from '../store/deployment-file'
import { openPlan, savedInstruments } from './test-plans'

const editsPerFamily = 2000
const families = ['ondrel2', 'welm2', 'veyra', 'horizontalProfiler2D', 'pellix2']

test.each(families)('whatever is edited in the plan of a %s, it stays sound and settled', async type => {
  const models = savedInstruments.filter(saved => saved.type === type)
  const random = createRandom(families.indexOf(type) + 1)
  const commandsOf = (document: Deployment) =>
    getConfigurationCommands(buildInstrumentConfiguration(document), { type })

  for (const { id } of models) {
    const plan = await openPlan(id)
    // The models of a family share the edits: three models would get counts 0 to 666 each, as 2000
    // / 3 is 666.67.
    for (let count = 0; count < editsPerFamily / models.length; count++) {
      let story = ''
      const step = pick(random, planningSteps)
      // The callback fills `story` during the edit, so that a failing check below names the model,
      // the count and the changed field.
      const edited = plan.edit(document => (story = `${id}, edit ${count}: ${editAtRandom(document, random)}`), step)
      expect(listFaults(edited), story).toEqual([])
      const again = plan.edit(() => undefined)
      // Comparing texts is a quick first test; where they differ, if only in the order of keys,
      // `toEqual` decides and shows the difference.
      if (JSON.stringify(again) !== JSON.stringify(edited)) expect(again, story).toEqual(edited)

      if (count % 25 !== 0) continue
      const file = await readDeploymentFile(await writeDeploymentFile(edited, []))
      const other = await openPlan(id)
      const loaded = other.edit(document => {
        Object.assign(document, mergeDeploymentFile(document, file))
        // The two values that no file carries.
        document.context.length = deepCopy(edited.context.length)
        document.context.instrument.externalSensorA.id = deepCopy(edited.context.instrument.externalSensorA.id)
      })
      expect(valuesOf(loaded), story).toEqual(valuesOf(edited))
      expect(commandsOf(loaded), story).toEqual(commandsOf(edited))
    }
  }
})

/**
 * Bounds, choices and hints are left out: labels and values, in document order, are what must
 * survive the file.
 */
const valuesOf = (document: Deployment) => listFields(document).map(({ label, value }) => `${label}=${value}`)

function editAtRandom(document: Deployment, random: () => number): string {
  if (random() < 0.03) return (document.info.swMode = pick(random, ['user', 'advanced', 'developer'] as const))
  const { instrument, application, ...surroundings } = document.context
  const { waveMeasurements, waveProcessing, highResolution, echosounder, zCell } = application
  const choices = { waveMeasurements, waveProcessing, highResolution, echosounder, zCell }
  const groups = random() < 0.15 ? choices : { instrument, surroundings, settings: document.settings }
  // `listFields` returns the document's own field objects, so setting `value` below edits the plan
  // in place.
  const editable = listFields(groups).filter(({ control, required, readonly }) => control && required && !readonly)
  const field = pick(random, editable)
  field.value = valueFor(field, random)
  return `${field.label} = ${field.value}`
}

function valueFor({ value, options, control, min = 0, max = 100 }: DeploymentField, random: () => number) {
  if (typeof value === 'boolean') return !value
  if (control === 'select' && options?.length) return pick(random, options).value
  if (typeof value !== 'number') return value
  if (random() < 0.3) return pick(random, [0, -1, -1e9, 1e9, min, max])
  // Rounding can fall below the lower bound: with a `min` of 0.204 a draw of 0.2041 becomes 0.2,
  // and `Math.max` lifts it back to 0.204.
  return Math.max(min, Number((min + random() * (max - min)).toFixed(Number.isInteger(min) ? 0 : 2)))
}

function listFaults(document: Deployment): string[] {
  const { application, instrument } = document.context
  const { average, burst, burstHR, waveProcessing, echosounder } = document.settings
  const isPellix = instrument.type.value === 'pellix2'
  const { ahrsSettings, telemetrySettings, duration, numPings, measurementLoad, measurementInterval } = burst
  // `listFields` passes over an undefined member, so outside pellix2 the burst duration isn't held
  // to its bounds.
  const inUse: object[] = isPellix
    ? [ahrsSettings, telemetrySettings, duration, numPings, measurementLoad, measurementInterval, burst.powerLevel]
    : [average, { ...burst, duration: undefined }, burstHR, waveProcessing]
  if (isPellix && application.echosounder.value) inUse.push(echosounder)

  // Performance figures must convert to a finite number; elsewhere only NaN is a fault, the one
  // value that differs from itself.
  const unusable = listFields([document.settings, document.performance]).filter(({ value, label }) =>
    label.startsWith('performance') ? !Number.isFinite(Number(value)) : value !== value,
  )
  // Where bounds cross, the upper one holds: with `min` 5 and `max` 3 a value of 3 passes.
  const astray = listFields(inUse).filter(({ value, min = -Infinity, max = Infinity, stray, required }) => {
    return required && typeof value === 'number' && value !== stray && (value > max || value < Math.min(min, max))
  })
  const counts = isPellix
    ? [numPings]
    : [numPings, average.numPings, average.numCells, burst.numCells, burstHR.numCells]
  const broken = counts.filter(({ value }) => !Number.isInteger(value) || value < 1)
  return [...unusable, ...astray, ...broken].map(({ label, value, min, max }) => `${label}=${value} (${min}..${max})`)
}

const pick = <T>(random: () => number, list: readonly T[]) => list[Math.floor(random() * list.length)]

/**
 * A seed of 0 would stay 0 for good, hence the + 1 on the family's index. No draw reaches 1, so
 * `pick` stays within its list.
 */
function createRandom(seed: number) {
  return () => (seed = (seed * 48271) % 2147483647) / 2147483647
}
