/*
 * Lists the instrument families that count as current profilers and offers a guard that throws for
 * others.
 */
import type { FamilyId } from '@/commands/types'

/** The families that send current profiles. */
export const profilerTypes: readonly FamilyId[] = ['ondrel2', 'welm2', 'veyra', 'horizontalProfiler2D']

export function requireProfiler({ type }: { type: FamilyId }): void {
  if (!profilerTypes.includes(type)) throw new Error('Unsupported instrument type')
}
