/*
 * Checks the references against the dictionaries they document, so that a gap in the notes shows
 * here and not in the builder. The first two tests run for each family in the list: one compares
 * the ids, the other sends the commands through the builder and the protocol. The last two look at
 * the finished references themselves.
 */
import { expect, test } from 'vitest'
import {
  drusselFamily,
  dvlFamily,
  horizontalProfiler2DFamily,
  ondrel2Family,
  veyraFamily,
  welm2Family,
} from '@/commands/families'
import { createProtocol } from '@/engine/protocol/protocol'
import { useCommandBuilder } from '../builder/use-command-builder'
import { commandReferences, ondrel2CommandReference, veyraCommandReference } from './command-references'

const families = [ondrel2Family, welm2Family, horizontalProfiler2DFamily, veyraFamily, dvlFamily, drusselFamily]

// documentFamily silently skips a dictionary entry without notes, and this comparison reveals it.
// Order counts too. Entries marked docOnly are taken out first, as they aren't expected in the
// dictionary.
test.each(families)('the reference of $family has every entry of its dictionary', ({ family, functions }) => {
  const offered = commandReferences[family]?.filter(({ docOnly }) => !docOnly)
  expect(offered?.map(({ id }) => id)).toEqual(Object.keys(functions))
})

test.each(families)('the protocol of $family takes every command as it starts, and every offered value', definition => {
  const builder = useCommandBuilder({ type: definition.family, protocol: createProtocol(definition) }, false, false)
  const nodes = builder.commandList!.flatMap(section => section.children!).flatMap(entry => entry.children!)
  // Guards against a loop that passes because it has next to nothing to check.
  expect(nodes.length).toBeGreaterThan(100)
  for (const node of nodes) {
    builder.selectNode(node)
    // With wrapping off the keyword is the text before the first comma. Refused start values give
    // the invalidCommand text, which fails here.
    expect(builder.commandString.value.split(',')[0], node.id).toBe(node.command!.cliName)
    if (!builder.isSetCommand.value) continue
    for (const [argument, { apiName, type, valuesDef = [] }] of Object.entries(node.entry!.parametersDef!)) {
      // Values stay set from one parameter to the next, so each is tried together with those
      // before it. A parameter without listed values is skipped.
      for (const value of type === 'boolean' ? [true, false] : valuesDef.map(({ value }) => value)) {
        builder.updateCommand(apiName, value)
        expect(builder.commandString.value, node.id).toContain(`,${argument}=`)
      }
    }
  }
})

test('names and meanings of values, which go by their place, are as many as the values in every family', () => {
  const parameters = Object.values(commandReferences)
    .flat()
    .flatMap(entry => Object.values(entry.parametersDef ?? {}))
  // A list of names or meanings that is too short leaves undefined in the last values.
  const incomplete = parameters.filter(({ valuesDef = [] }) =>
    valuesDef.some(value => Object.values(value).includes(undefined)),
  )
  expect(incomplete).toEqual([])
})

test('the bursts of the Ondrel2 are offered with less than its dictionary takes, those of the Veyra whole', () => {
  const [ondrel2, veyra] = [ondrel2CommandReference, veyraCommandReference].map(
    reference => reference.find(({ id }) => id === 'burstSettings')!.parametersDef!,
  )
  expect(Object.keys(ondrel2).join()).toBe('NC,NB,CS,BD,DF,CY,PL,SR,NS,VP,VR,NPING,CH,HR')
  expect(ondrel2.DF.valuesDef).toEqual([{ value: 3, enumValue: 'DF3', description: 'DF3 Binary v3' }])
  expect(veyra.VR5.description).toEqual(['Velocity range 5'])
})
