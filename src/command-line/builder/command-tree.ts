import type { CommandAccess, CommandReference, CommandReferenceEntry } from '@/engine/protocol/command-reference'

interface BuilderCommand extends CommandReference {
  /** The keyword. */
  readonly cliName: string
}

/** A section, an entry of the reference, or one of its commands. */
export interface CommandNode {
  /** "SECTION", "SECTION:entry" or "SECTION:entry:apiName". */
  id: string
  label: string
  /** Of an entry and of its commands, with the parameters that are offered. */
  entry?: CommandReferenceEntry
  command?: BuilderCommand
  children?: CommandNode[]
}

const sections = ['ACTION', 'INFO', 'CONFIGURATION', 'PRODUCTION', 'CALIBRATION'] as const

/** With `restrictAccess` it holds only the entries and parameters that are open to everybody. */
export function buildCommandTree(reference: readonly CommandReferenceEntry[], restrictAccess: boolean): CommandNode[] {
  const documented = reference.filter(({ docOnly }) => !docOnly)
  const offered = restrictAccess ? documented.filter(isOpen).map(keepOpenParameters) : documented
  return sections
    .map(section => ({
      id: section,
      label: section,
      children: sortByIndex(offered.filter(({ sectionType }) => sectionType === section)).map(toEntryNode),
    }))
    .filter(({ children }) => children.length > 0)
}

export function isOpen({ access }: { access?: CommandAccess }): boolean {
  return access === undefined || access === 'User'
}

function keepOpenParameters(entry: CommandReferenceEntry): CommandReferenceEntry {
  const open = Object.entries(entry.parametersDef ?? {}).filter(([, parameter]) => isOpen(parameter))
  return { ...entry, parametersDef: Object.fromEntries(open) }
}

function toEntryNode(entry: CommandReferenceEntry): CommandNode {
  const id = `${entry.sectionType}:${entry.id}`
  const commands = Object.entries(entry.commands).map(([cliName, command]) => ({ ...command, cliName }))
  return {
    id,
    label: entry.docName,
    entry,
    children: sortByIndex(commands).map(command => ({
      id: `${id}:${command.apiName}`,
      label: command.apiName,
      entry,
      command,
    })),
  }
}

function sortByIndex<Item extends { sortIndex: number }>(items: Item[]): Item[] {
  return items.toSorted((a, b) => a.sortIndex - b.sortIndex)
}
