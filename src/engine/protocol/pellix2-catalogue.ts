import { pellix2Family } from '@/commands/families'
import { describeEntry, type CommandReferenceEntry } from './command-reference'
import { pellix2Notes } from './pellix2-notes'

/** Documents the Pellix2's commands: one group for each entry of its dictionary, in the same order. */
export const pellix2CommandGroups: readonly CommandReferenceEntry[] = Object.entries(pellix2Family.functions).map(
  ([id, entry]) => describeEntry(id, entry, pellix2Notes[id]),
)

const unimplemented = new Set(
  pellix2CommandGroups
    .filter(({ developmentState }) => developmentState === 'Mock' || developmentState === 'NotImplemented')
    .flatMap(({ commands }) => Object.values(commands).map(({ apiName }) => apiName)),
)

/** Whether the Pellix2's firmware can carry a command out; true also for a name that the catalogue doesn't know. */
export function isCommandImplemented(apiName: string): boolean {
  return !unimplemented.has(apiName)
}
