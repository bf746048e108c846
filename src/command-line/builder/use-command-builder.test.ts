/*
 * Drives the command builder with real protocols: a test opens it for a family, clicks tree nodes
 * by label, edits values and compares the text that comes out. The open helper makes a new
 * protocol and builder on each call, so no selection, value or wrapping switch passes from one
 * test to the next. A refused value shows as the invalidCommand text and not as an exception,
 * which is why such cases sit in the same table as the good ones.
 */
import { expect, test, vi } from 'vitest'
import { drusselFamily, dvlFamily, ondrel2Family, pellix2Family } from '@/commands/families'
import type { FamilyDefinition } from '@/commands/types'
import { createProtocol } from '@/engine/protocol/protocol'
import type { EditorValue } from './parameter-values'
import { splitSentence } from './split-sentence'
import { invalidCommand, useCommandBuilder } from './use-command-builder'

// The builder warns on each command it can't build, and several cases below provoke that on
// purpose.
vi.spyOn(console, 'warn').mockImplementation(() => undefined)
// A zone with summer time: on 2027-03-14 its clocks jump from 02:00 to 03:00. A date read as local
// time could not come back as 02:30.
vi.stubEnv('TZ', 'America/New_York')

function open(family: FamilyDefinition, { restrictAccess = false, useNMEA = false } = {}) {
  const protocol = createProtocol(family)
  const builder = useCommandBuilder({ type: family.family, protocol }, restrictAccess, useNMEA)
  const sections = builder.commandList ?? []
  const entries = sections.flatMap(({ children = [] }) => children)
  const nodes = [...sections, ...entries, ...entries.flatMap(({ children = [] }) => children)]
  // The first match wins, with sections before entries before commands. A label that isn't in the
  // tree passes undefined on, and selectNode then throws.
  const click = (label: string) => builder.selectNode(nodes.find(node => node.label === label)!)
  return { ...builder, protocol, click, labels: nodes.map(({ label }) => label) }
}

// Empty text means different things by type. For a number it removes the value: the required YEAR
// is then missing and the command is refused, while the optional POFF just disappears. For the
// file name it is a value and stays as FN="".
test.each<[string, [string, EditorValue][], string]>([
  ['setClock', [], 'SETCLOCK,YEAR=0,MONTH=1,DAY=1,HOUR=0,MINUTE=0,SECOND=0'],
  ['setClock', [['month', '13']], invalidCommand],
  ['setClock', [['year', '']], invalidCommand],
  [
    'setUser',
    [
      ['pressureOffset', '12'],
      ['pressureOffset', '9.5'],
    ],
    'SETUSER,POFF=9.5',
  ],
  [
    'setUser',
    [
      ['pressureOffset', '1'],
      ['pressureOffset', ''],
    ],
    'SETUSER',
  ],
  ['setPlan', [['burstEnabled', false]], 'SETPLAN,BURST=0'],
  [
    'setPlan',
    [
      ['burstEnabled', true],
      ['burstEnabled', null],
    ],
    'SETPLAN',
  ],
  ['setPlan', [['filename', '']], 'SETPLAN,FN=""'],
  [
    'saveSettings',
    [
      ['plan', 'yes'],
      ['burst', 'yes'],
      ['plan', 'no'],
    ],
    'SAVE,BURST',
  ],
  ['addToLog', [], 'ADDLOG,NAME="DEPLOYMENT",MSG=""'],
  ['getId', [], 'ID,STR,SN'],
  [
    'getId',
    [
      ['instrumentName', false],
      ['serialNumber', false],
    ],
    'ID',
  ],
  ['deploy', [], 'DEPLOY'],
  // An hour that the local clocks skip.
  ['deploy', [['time', '2027-03-14 02:30']], 'DEPLOY,TIME="2027-03-14 02:30:00"'],
  ['deploy', [['time', '2027-03-14 02:3']], invalidCommand],
  ['eeMode', [], 'EE'],
])('%s with %j gives %s', (apiName, edits, text) => {
  const { click, updateCommand, commandString } = open(ondrel2Family)
  click(apiName)
  // Edits build on the values kept so far, so the last one for a name counts: plan set to "yes"
  // and then "no" leaves SAVE,BURST.
  for (const [name, value] of edits) updateCommand(name, value)
  expect(commandString.value).toBe(text)
})

test('wrapping follows the switch, whatever the protocol was left with, and is on afterwards', () => {
  const wrapped = open(ondrel2Family, { useNMEA: true })
  // Switched off by hand, so that the wrapping expected below can only come from the builder's own
  // setting.
  wrapped.protocol.setNmea(false)
  wrapped.click('powerDown')
  expect(wrapped.commandString.value).toMatch(/^\$PQVL,POWERDOWN\*[0-9A-F]{2}$/)

  const { click, updateCommand, protocol } = open(ondrel2Family)
  click('setClock')
  // Month 13 makes the build fail, so the next line proves that wrapping is restored after an
  // error too.
  updateCommand('month', 13)
  expect(protocol.powerDown().commandString).toBe(wrapped.commandString.value)
})

test('restricted access hides the entries and parameters of administrators and developers', () => {
  const { labels, click, commandString, footnotes } = open(drusselFamily, { restrictAccess: true })
  // Labels in capitals alone are the sections. PRODUCTION and CALIBRATION are absent because a
  // section without entries is dropped.
  expect(labels.filter(label => /^[A-Z]+$/.test(label))).toEqual(['ACTION', 'INFO', 'CONFIGURATION'])
  expect(labels).not.toContain('Format recorder')
  expect(labels).not.toContain('Set pending firmware update')
  click('getAhrs')
  expect(commandString.value).toBe('GETAHRS,FREQ,MODE,DS,DF')
  click('saveSettings')
  // ALL, CONFIG and COMM give no footnote, having one line of description each; MISSION has two,
  // which are joined by a space.
  expect(footnotes.value[0]).toBe('* Save MISSION settings. (Ref SETMISSION/GETMISSION)')
})

test('the tree is sorted, keeps the stored order among equals, and has nothing that is documentation only', () => {
  const actions = open(dvlFamily).commandList![0].children!.map(({ label }) => label)
  expect(actions.filter(label => /^(Enter|Wake)/.test(label)).slice(0, 3)).toEqual([
    'Enter EE mode',
    'Enter write firmware mode',
    'Enter command mode',
  ])
  expect(open(pellix2Family).commandList).toBeUndefined()
})

test('a click opens one branch and the next closes it; a command brings its own entry and fresh values', () => {
  const { click, expandedNodes, updateCommand, commandString, selectedDef } = open(ondrel2Family)
  // The comma runs the click first and then reads what is open.
  const expandedAfter = (label: string) => (click(label), expandedNodes.value.join(' '))
  expect(['ACTION', 'INFO', 'Get error', 'Get error', 'INFO', 'Get error'].map(expandedAfter)).toEqual([
    'ACTION',
    'INFO',
    'INFO INFO:getError',
    'INFO',
    '',
    'INFO INFO:getError',
  ])
  expect(expandedAfter('setUser')).toBe('INFO INFO:getError')
  expect(selectedDef.value?.id).toBe('instrumentUserSettings')
  // A name that the selected entry doesn't offer throws before any value changes.
  expect(() => updateCommand('asNumber', 1)).toThrow('Invalid parameter name in setParameter')
  updateCommand('hardIronX', 1)
  // Choosing the same command again starts from its start values, so hardIronX is gone.
  click('setUser')
  expect(commandString.value).toBe('SETUSER')
  click('INFO')
  expect(commandString.value).toBe('')
})

// The checksum is split off at the last asterisk, so one inside a quoted text stays in the body.
test.each([
  ['$pqvl,TAG,STR="a*b"*1F', ['$pqvl,', 'TAG,STR="a*b"', '*1F']],
  ['TAG,STR="a*b"', ['', 'TAG,STR="a*b"', '']],
])('%s is shown in its parts', (text, parts) => expect(Object.values(splitSentence(text))).toEqual(parts))
