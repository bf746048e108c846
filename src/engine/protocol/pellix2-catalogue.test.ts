/*
 * Runs on the real dictionary and notes, so an edit to either can fail here. The first test
 * compares the two tables, the second samples their joined result. The last checks how a
 * development state decides isCommandImplemented.
 */
import { expect, it } from 'vitest'
import { pellix2Family } from '@/commands/families'
import { isCommandImplemented, pellix2CommandGroups } from './pellix2-catalogue'
import { pellix2Notes } from './pellix2-notes'

it('describes every command and parameter of the dictionary, and nothing else', () => {
  const { functions } = pellix2Family
  // Arrays compare in order, so the notes must also follow the dictionary's sequence.
  expect(Object.keys(pellix2Notes)).toEqual(Object.keys(functions))
  for (const [id, { subCommands, parameters }] of Object.entries(functions)) {
    const known = new Set([...subCommands.map(({ command }) => command), ...parameters.map(({ argument }) => argument)])
    const { commands = {}, parameters: notes = {} } = pellix2Notes[id]
    expect(Object.keys(commands).filter(name => !known.has(name))).toEqual([])
    expect(parameters.filter(({ argument }) => !notes[argument])).toEqual([])
  }
})

it('joins what the dictionary and the notes tell', () => {
  const [state, id] = pellix2CommandGroups
  // Names pair with values by position: index 5 of valueNames meets the dictionary's 8.
  expect(state.parametersDef?.MODE.valuesDef?.[5]).toEqual({ value: 8, enumValue: 'preDeployment' })
  expect(state.parametersDef?.MODE.type).toBe('enum')
  expect(id.commands.READID).toMatchObject({ apiName: 'readId', commandType: 'GETSPECIFIED', commandAlias: ['ID'] })
  const texts = pellix2CommandGroups.flatMap(({ commands }) => Object.values(commands).flatMap(c => c.description))
  expect(texts).not.toContain('')
  // Index 5 is listConfiguration; an entry inserted before it shifts this check.
  expect(pellix2CommandGroups[5].parametersDef?.FN.limit).toMatchObject({ isCharLimit: true, length: 30 })
})

// Only the altimeter's notes say 'Mock'. 'Testing', an undefined state and an unknown name all
// give true.
it.each([
  ['setAltimeter', false],
  ['getAltimeter', false],
  ['getAltimeterLimits', false],
  ['readInstrumentState', true],
  ['readFirmware', true],
  ['anythingElse', true],
])('%s is implemented: %s', (apiName, expected) => {
  expect(isCommandImplemented(apiName)).toBe(expected)
})
