import { numberOrText } from '@/base/bytes'

/** The fields of one line of a configuration text. */
export type SensorConfigGroup = Record<string, number | string>

/** The lines of a configuration text by their command; commands with several lines have a list. */
export type SensorConfigTree = Record<string, SensorConfigGroup | SensorConfigGroup[]> & {
  ID: SensorConfigGroup
  GETCLOCKSTR: SensorConfigGroup
}

/**
 * The settings that an instrument wrote into its data as command replies. A text that does not begin like one has no
 * tree; it may have one foreign character in front, such as the 0x1A of repaired files.
 *
 *     parseSensorConfig('ID,STR="Orvex",SN=12\r\nGETAVG,NC=20')
 *     // { ID: { STR: 'Orvex', SN: 12 }, GETCLOCKSTR: { TIME: '' }, GETAVG: { NC: 20 } }
 */
export function parseSensorConfig(text: string): SensorConfigTree | undefined {
  const body = /^\W?((?:GETCLOCKSTR|ID|READCLOCKSTR|READID).+)$/su.exec(text)?.[1]
  if (body === undefined) return undefined
  const tree: SensorConfigTree = { ID: { STR: '', SN: 0 }, GETCLOCKSTR: { TIME: '' } }
  for (const line of body.split(/\r\n|\r|\n/)) {
    if (!/^[A-Z]+,./s.test(line)) continue
    const [command, ...fields] = line.split(',')
    const group = groupOf(fields)
    const known = tree[command] as SensorConfigTree[string] | undefined
    if (command === 'ID' || command === 'GETCLOCKSTR') tree[command] = group
    else if (Array.isArray(known)) known.push(group)
    else if (known) tree[command] = [known, group]
    else tree[command] = command.includes('LIST') ? [group] : group
  }
  return tree
}

/** The fields of a command, those of its first line where it has several. */
export function findConfigGroup(tree: SensorConfigTree, command: string): SensorConfigGroup | undefined {
  const entry = tree[command] as SensorConfigTree[string] | undefined
  return Array.isArray(entry) ? entry[0] : entry
}

/** 1 when averages begin with a z-cell, 0 when the plan has it switched off; other instruments don't tell. */
export const readZCellFlag = (tree: SensorConfigTree) => findConfigGroup(tree, 'GETAVG')?.ZCELL

function groupOf(fields: string[]): SensorConfigGroup {
  const group: SensorConfigGroup = {}
  for (const field of fields) {
    const [key, value] = field.split('=')
    // Without a value it is mostly the rest of a quoted text with a comma in it.
    if (value !== undefined) group[key] = numberOrText(value.replaceAll('"', ''))
  }
  return group
}
