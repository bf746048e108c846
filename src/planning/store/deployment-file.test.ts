import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { defaultDeployment } from '../document/deployment'
import { deepCopy } from '../document/field'
import { setValues } from '../engine/test-plans'
import { mergeDeploymentFile, readDeploymentFile, writeDeploymentFile } from './deployment-file'

function write(values: Record<string, unknown> = {}, commands = ['SETPLAN,SA=35', 'SETIMM,HOSTID="}"']) {
  const document = deepCopy(defaultDeployment)
  setValues(document, values)
  return writeDeploymentFile(document, commands)
}

const load = async (text: string) => mergeDeploymentFile(defaultDeployment, await readDeploymentFile(text))
const hashOf = (json: string) => createHash('sha1').update(json).digest('hex').toUpperCase()

/** Anybody can make a good hash. */
async function forge(from: string, to: string) {
  const [line] = (await write()).split('\n')
  expect(line).toContain(from)
  const json = JSON.stringify(JSON.parse(line.replace(/"hash":"\w+"/, '"hash":""').replace(from, to)))
  return json.replace('"hash":""', `"hash":"${hashOf(json)}"`)
}

test('a file is one line of values with their hash, and the commands', async () => {
  const [json, ...commands] = (await write({ customCommands: 'A\nB', comments: 'Øst' })).split('\n')
  expect(commands.join('|')).toBe(
    'SETDEFAULT,CONFIG|SETPLAN,SA=35|SETIMM,HOSTID="}"|#StartCustomCommands|A|B|#EndCustomCommands|SAVE,CONFIG|',
  )
  const content = JSON.parse(json)
  expect(content.info.hash).toBe(hashOf(json.replace(content.info.hash, '')))
  expect(Object.keys(content).join()).toBe(
    'info,context,settings,name,comments,customCommands,led,syncClock,useUTC,startNow,time,serialOutput,performance',
  )
  expect(json).toContain('"context":{"instrument":{"id":{"value":"Ondrel"},"headId":{"value":""},')
  expect(content.context).not.toHaveProperty('length')
  expect(await write({ 'instrument.type': 'pellix2' }, [])).toMatch(/}\nLOADDEFAULT,CONFIG\n\nSAVE,CONFIG\n$/)
})

test('a load brings all values but the length and the ids, whatever the texts hold and however it is laid out', async () => {
  const values = { 'average.cellSize': 2, comments: 'a "}" \\', customCommands: '}\n{ "info": 1 }' }
  const text = await write({ ...values, length: 90, 'instrument.headId': 'X', 'instrument.externalSensorA.id': 9 })
  const expected = deepCopy(defaultDeployment)
  setValues(expected, values)
  const indented = text.replace(/^.*/, json => JSON.stringify(JSON.parse(json), undefined, 2))
  for (const form of [text, indented, text.replaceAll('\n', '\r\n')]) expect(await load(form)).toEqual(expected)
})

test.each([Infinity, 4000])(
  'of two plans in a file the last is taken, behind %d characters of the first',
  async end => {
    const [first, last] = [await write({ name: 'Failed' }), await write({ name: 'Started' })]
    expect((await load(first.slice(0, end) + last)).name.value).toBe('Started')
  },
)

test('a file that was pasted into the custom commands is not taken for a later plan', async () => {
  const pasted = await write({ name: 'Pasted', customCommands: 'A' })
  expect((await load(await write({ name: 'Own', customCommands: pasted }))).name.value).toBe('Own')
})

test('the plan of another unit brings neither its pressure sensor nor its recorder', async () => {
  const file = await readDeploymentFile(await write({ 'instrument.depthRating': 6000, 'instrument.recorder': '64 GB' }))
  const current = deepCopy(defaultDeployment)
  expect(mergeDeploymentFile(current, file).context.instrument.recorder.value).toBe('64 GB')
  current.context.instrument.recorder.readonly = true
  expect(mergeDeploymentFile(current, file)).toEqual(current)
})

test.each<[string, () => Promise<string> | string, string]>([
  [
    'one changed character',
    async () => (await write()).replace('1500', '1501'),
    'The deployment file hash check failed',
  ],
  ['half a file', async () => (await write()).slice(0, 4000), 'damaged or is not a deployment file'],
  ['an empty file', () => '', 'damaged or is not a deployment file'],
  ['other JSON', () => '{"version":1}', 'damaged or is not a deployment file'],
  ['a second plan that is cut', async () => (await write()) + (await write()).slice(0, 4000), 'damaged'],
  ['a megabyte of line feeds', () => `{"info":{}}${'\n'.repeat(1e6)}`, 'hash check failed'],
  ['another frequency', () => write({ 'instrument.frequency': 400 }), 'is for Ondrel and not compatible'],
  [
    'a word for a number',
    () => forge('"salinity":{"value":35}', '"salinity":{"value":"sea"}'),
    'context.environment.salinity',
  ],
  ['an unknown battery', () => write({ externalBattery: 'Car' }), 'value for context.externalBattery'],
  ['an object for a text', () => forge('"name":{"value":"Untitled"}', '"name":{"value":{"a":1}}'), 'value for name'],
  ['a text for a flag', () => forge('"startNow":{"value":true}', '"startNow":{"value":"false"}'), 'value for startNow'],
])('%s is refused', async (_, make, message) => {
  await expect(load(await make())).rejects.toThrow(message)
})

test('a forged file changes no bounds, adds no members and reaches no prototype', async () => {
  const members = '"__proto__":{"polluted":1},"constructor":{"prototype":{"polluted":1}},"extra":{"value":1}'
  const loaded = await load(await forge('"salinity":{"value":35}', `"salinity":{"value":"12","max":99},${members}`))
  const expected = deepCopy(defaultDeployment)
  expected.context.environment.salinity.value = 12
  expect(loaded).toStrictEqual(expected)
  expect({}).not.toHaveProperty('polluted')
})
