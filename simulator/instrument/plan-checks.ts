import { Refusal } from './refusal'
import type { Group } from './settings'

/** An instrument takes settings one by one, but stores and starts only a plan in which they fit together. */
export function checkPlan(settings: ReadonlyMap<string, Group>): void {
  const read = (group: string, name: string) => Number(settings.get(group)?.get(name)?.value)
  const refuseIf = (isWrong: boolean, reason: string) => {
    if (isWrong) throw new Refusal(reason)
  }
  const checkProfile = (group: string) => {
    // For a spectrum it only listens, and may do so for longer than an echo would take.
    if (read('SPECTRUM', 'EN') === 1) return
    const range = Number(/;(.*)\]/.exec(settings.get('MISC')?.get(`${group}PR`)?.limits ?? '')?.[1])
    const end = read(group, 'BD') + read(group, 'NC') * read(group, 'CS')
    refuseIf(end > range + 1e-6, `The profile of ${group} reaches beyond ${range} m`)
  }

  // What a family doesn't have is not a number, and passes every comparison.
  if (read('PLAN', 'AVG') === 1) {
    refuseIf(read('AVG', 'AI') > read('PLAN', 'MIAVG'), 'The average is longer than its interval')
    checkProfile('AVG')
  }
  if (read('PLAN', 'BURST') === 1) {
    const isTooLong =
      read('BURST', 'NS') / read('BURST', 'SR') > read('PLAN', 'MIBURST') ||
      read('BURST', 'DURATION') > read('BURST', 'MI')
    refuseIf(isTooLong, 'The burst is longer than its interval')
    checkProfile(read('BURST', 'HR') === 1 ? 'BURSTHR' : 'BURST')
  }
}
