/*
 * Compares the trees of listInstrumentNodes in a short form: draw turns a leaf into its label and
 * a branch into an object with one key. The translator returns the last part of a key, so expected
 * labels need no language file.
 */
import { expect, test } from 'vitest'
import { listInstrumentNodes, type InstrumentNode } from './instrument-nodes'

const t = (key: string) => key.split('.').at(-1)!
const draw = (nodes: InstrumentNode[]): unknown[] =>
  nodes.map(({ label, children }) => (children ? { [label]: draw(children) } : label))
const list = (hardware: object, config?: object) =>
  draw(listInstrumentNodes({ ...hardware }, config && { ...config }, t))

// The profiler has no minor DSP version, hence 10005.0. The Pellix2 also has fwFpgaVersion, yet
// gets the versions branch, and its empty entry at place 3 shows as BOOT unknown.
test.each([
  {
    of: 'a profiler',
    hardware: {
      ...{ fwFpgaVersion: 315, fwDspVersion: 10005, fWBootloaderVersion: 12 },
      ...{ boardAnalogRevision: 'C-3', boardDigitalRevision: '' },
    },
    nodes: [
      { firmware: ['bootloader 12 ', 'DSP 10005.0', 'FPGA 315'] },
      { hardware: ['analog C-3', 'digital unknown', 'interface unknown'] },
    ],
  },
  {
    of: 'a Pellix2',
    hardware: { boardSomRevision: 'S-1', fwFpgaVersion: 1, 0: { ListVersionString: '1.2.3' }, 3: {} },
    nodes: [
      { versions: ['FW 1.2.3', 'SW unknown', 'PMC unknown', 'BOOT unknown', 'FPGA unknown'] },
      { hardware: ['analog unknown', 'digital unknown', 'SOM S-1'] },
    ],
  },
  { of: 'an instrument that was not read', hardware: {}, nodes: [] },
])('the tree of $of', ({ hardware, nodes }) => {
  expect(list(hardware)).toEqual(nodes)
})

test('the configuration is listed as deep as it is', () => {
  // start and none hold undefined and null and disappear, while the empty name and the false stay.
  const config = { plan: { start: undefined, name: '', on: false }, beams: [1, 2], none: null, interval: 600 }
  expect(list({}, config).at(-1)).toEqual({
    Config: [{ plan: ['name: ', 'on: false'] }, { beams: ['<ARRAY>'] }, 'interval: 600'],
  })
})
