import { fetchShippedFile } from '@/base/shipped-files'
import { createVirtualInstrument, type VirtualInstrument } from '@/instruments/objects/class-lookup'

/** The predefined instruments: a group's name, a blank and a label lead to a file in the folder "virtual". */
export type VirtualInstrumentIndex = Record<string, string>

export interface VirtualInstrumentNode {
  /** Unlike the label it is there once only. */
  key: string
  label: string
  children?: VirtualInstrumentNode[]
}

const roots = [
  { label: 'Ondrel', groups: ['Ondrel2', 'Ondrel'] },
  { label: 'Ondrel Profiler', groups: ['OndrelProfiler2', 'OndrelProfiler'] },
  { label: 'Welm', groups: ['Welm2', 'Welm'] },
  { label: '2D Horizontal Profiler', groups: ['HorizontalProfiler2D'] },
  { label: 'Pellix', groups: ['Pellix2', 'Pellix'] },
  { label: 'Veyra', groups: ['Veyra'] },
]

const folder = 'virtual/'

/** One root for each product of which there are instruments of the present generation. */
export function listVirtualInstruments(index: VirtualInstrumentIndex): VirtualInstrumentNode[] {
  return roots.flatMap(({ label, groups }) => {
    const [present, ...earlier] = groups.map(group => listGroup(index, group))
    return present.length === 0 ? [] : { key: label, label, children: [...present, ...earlier.flat()] }
  })
}

function listGroup(index: VirtualInstrumentIndex, group: string): VirtualInstrumentNode[] {
  return Object.keys(index)
    .filter(key => key.startsWith(`${group} `) && index[key])
    .map(key => ({ key, label: key.slice(group.length + 1) }))
}

/** Nothing when the file holds something else. */
export async function fetchVirtualInstrumentIndex(forDevelopers: boolean): Promise<VirtualInstrumentIndex | undefined> {
  const content = await fetchJson(forDevelopers ? 'dbDev.json' : 'db.json')
  return typeof content === 'object' && content !== null ? (content as VirtualInstrumentIndex) : undefined
}

export async function fetchVirtualInstrument(path: string): Promise<VirtualInstrument> {
  return createVirtualInstrument(await fetchJson(path))
}

async function fetchJson(path: string): Promise<unknown> {
  const response = await fetchShippedFile(folder + path)
  return response.json()
}
