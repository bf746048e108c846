/**
 * One update of the largest plan, against one structuredClone of it; at most ten times is allowed.
 * Run with: npx tsx bench/planning.ts
 */
import { deepCopy } from '@/planning/document/field'
import { openPlan, savedInstruments } from '@/planning/engine/test-plans'

const allowedRatio = 10
const rounds = 9
const repeats = 200

const plans = await Promise.all(savedInstruments.map(({ id }) => openPlan(id)))
const sizeOf = (plan: (typeof plans)[number]) => JSON.stringify(plan.document).length
const largest = plans.reduce((best, plan) => (sizeOf(plan) > sizeOf(best) ? plan : best))
// The edit that costs most: it brings back all defaults, and sets off one rule after another.
const edited = deepCopy(largest.document)
edited.context.application.waveProcessing.value = true

const results = Array.from({ length: rounds }, () => {
  const cloneMs = time(() => structuredClone(edited))
  const updateMs = time(() => largest.builder.update('application', edited, false))
  return { ratio: updateMs / cloneMs, updateMs }
}).sort((a, b) => a.ratio - b.ratio)
const { ratio, updateMs } = results[rounds >> 1]

const model = edited.context.instrument.id.value
console.log(`update of ${model}: ${ratio.toFixed(2)} times a structuredClone, ${updateMs.toFixed(2)} ms`)
if (ratio > allowedRatio) process.exitCode = 1

function time(work: () => unknown) {
  const started = performance.now()
  for (let count = 0; count < repeats; count++) work()
  return (performance.now() - started) / repeats
}
