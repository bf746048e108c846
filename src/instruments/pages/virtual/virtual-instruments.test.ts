/*
 * Runs the tree of predefined instruments against the files that really come with the application,
 * so a missing file, a wrong path or a changed name fails here. Requests are answered from the
 * `public` folder, and the instruments that the choice hands over are collected in an array.
 * Messages to the user are caught through the logger's `notify` event. The remaining tests cover
 * races, failures, pictures and the text on the card.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { genericMeta, instrumentMetas } from '@/engine/files/instrument-meta'
import { logger } from '@/instruments/logging/logger'
import type { VirtualInstrument } from '@/instruments/objects/class-lookup'
import { describeInstrument } from './virtual-instrument-card'
import { useVirtualInstrumentChoice } from './virtual-instrument-choice'
import { listVirtualInstruments } from './virtual-instrument-index'

const notify = vi.fn()

/** The files that come with the application. */
async function fetchShipped(path: string) {
  // A file that can't be read becomes a 404 response and not a rejected request, as a web server
  // would answer.
  const text = await readFile(new URL(`../../../../public/${path}`, import.meta.url), 'utf8').catch(() => undefined)
  return text === undefined ? new Response('', { status: 404, statusText: 'Not Found' }) : new Response(text)
}

beforeEach(() => {
  notify.mockClear()
  // The logger is shared by the whole module, so the listener has to be removed again after each
  // test.
  logger.addEventListener('notify', notify)
  vi.spyOn(console, 'error').mockReturnValue()
  // Wrapped in a mock so that a single test can hold back one request.
  vi.stubGlobal('fetch', vi.fn(fetchShipped))
})
afterEach(() => {
  logger.removeEventListener('notify', notify)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function useChoice() {
  const made: VirtualInstrument[] = []
  // `push` returns the new length, which is above 0, so each instrument counts as taken and its
  // leaf stays selected.
  return { made, ...useVirtualInstrumentChoice(async instrument => made.push(instrument) > 0) }
}

it('offers the models that come with the application, and has each of them', async () => {
  const { made, nodes, load, choose } = useChoice()
  await load(false)
  // Reads the tree at the time of the call, so the same function serves again after the second
  // `load`.
  const labels = () => Object.fromEntries(nodes.value.map(root => [root.label, root.children!.map(leaf => leaf.label)]))
  expect(labels()).toEqual({
    Ondrel: ['2 MHz 500 m Gen2', '2 MHz 6000 m Gen2'],
    'Ondrel Profiler': [
      '400 kHz Gen2',
      '600 kHz Gen2',
      '1 MHz Gen2',
      '2 MHz Gen2',
      // The blank at the end belongs to the label.
      'Z-Cell 400 kHz Gen2 ',
      'Z-Cell 600 kHz Gen2 ',
      'Z-Cell 1 MHz Gen2 ',
    ],
    Welm: ['400 kHz Gen2', '600 kHz Gen2', '1 MHz Gen2'],
    '2D Horizontal Profiler': ['400 kHz', '1 MHz'],
    Pellix: ['300 m Gen2', '4000 m Gen2'],
  })
  // One after the other: a choice that is overtaken by the next is dropped, and `made` would lack
  // it.
  for (const leaf of nodes.value.flatMap(root => root.children!)) await choose(leaf.key)
  expect(made.map(({ id, headId }) => `${id} ${headId}`)).toEqual([
    'Ondrel Current Meter 2 MHz S2VC',
    'Ondrel Deep Water 2 MHz D2VC',
    'Ondrel Profiler 400 kHz S4VP',
    'Ondrel Profiler 600 kHz S6VP',
    'Ondrel Profiler 1 MHz S1VP',
    'Ondrel Profiler 2 MHz S2VP',
    'Ondrel Profiler Z-Cell 400 kHz S4VZ',
    'Ondrel Profiler Z-Cell 600 kHz S6VZ',
    'Ondrel Profiler Z-Cell 1 MHz S1VZ',
    'Welm400 S4PW',
    'Welm600 S6PW',
    'Welm1000 S1PW',
    '2D 400 S4SH',
    '2D Horizontal Profiler 1 MHz S1SH',
    'Pellix Current Meter ',
    'Pellix Deep Water ',
  ])

  // The index for developers replaces the first one. Only the roots named below are compared, but
  // their lists of labels must match in full.
  await load(true)
  expect(labels()).toMatchObject({
    Pellix: ['300 m Gen2', '4000 m Gen2', '300 m', '4000 m'],
    Veyra: ['55 kHz', '100 kHz', '250 kHz', '500 kHz', '1000 kHz'],
  })
  // Veyra is the last root because the roots keep their fixed order, whatever the order in the
  // index.
  for (const { key } of nodes.value.at(-1)!.children!) await choose(key)
  // The first round made 16 instruments, so those from index 16 on belong to Veyra.
  expect(made.slice(16).map(({ id }) => id)).toEqual(['Veyra55', 'Veyra100', 'Veyra250', 'Veyra500', 'Veyra1000'])
  expect(notify).not.toHaveBeenCalled()
})

it('shows no root for a product of which there are only earlier instruments', () => {
  // Welm has an entry of its earlier group only and gets no root, and "Other 1" belongs to no
  // group. "Pellix2 A" is not listed under the group `Pellix` as well, since a blank must follow
  // the group's name.
  const index = { 'Welm 1 MHz': 'a', 'Veyra 55 kHz': '', 'Other 1': 'b', 'Pellix2 A': 'c', 'Pellix B': 'd', '': 'e' }
  const leaves = [
    { key: 'Pellix2 A', label: 'A' },
    { key: 'Pellix B', label: 'B' },
  ]
  expect(listVirtualInstruments(index)).toEqual([{ key: 'Pellix', label: 'Pellix', children: leaves }])
})

it('keeps the instrument and tells the user when a file is missing', async () => {
  const { made, selected, load, choose } = useChoice()
  await load(true)
  // The request fails, so `take` is never called, and the selection is cleared for another click
  // to try again.
  await choose('Welm 1 MHz')
  expect(made).toEqual([])
  expect(selected.value).toBeUndefined()
  expect(notify).toHaveBeenCalledWith(
    expect.objectContaining({ type: 'negative', message: 'Could not load selected virtual instrument' }),
  )
})

it('makes the instrument that was chosen last, whichever file comes first', async () => {
  const { made, load, choose } = useChoice()
  await load(false)
  // A placeholder for the type checker; the promise below puts its `resolve` here at once, as it
  // is created.
  let release = () => {}
  const held = new Promise<void>(resolve => (release = resolve))
  // Set up after `load`, so that it is the first instrument's file that waits and not the index.
  vi.mocked(fetch).mockImplementationOnce(async path => held.then(() => fetchShipped(String(path))))
  // Not awaited, for it can't finish before `release`. By then the selection has moved on to the
  // second key, so the late instrument is not taken.
  const first = choose('Welm2 400 kHz Gen2')
  await choose('Welm2 600 kHz Gen2')
  release()
  await first
  expect(made.map(({ id }) => id)).toEqual(['Welm600'])
})

// Covers the generic picture too, not only those of the known models.
it('has a picture of every model', () => {
  const missing = [genericMeta, ...Object.values(instrumentMetas)].filter(
    ({ image2d }) => !existsSync(new URL(`../../../../public/${image2d}`, import.meta.url)),
  )
  expect(missing).toEqual([])
})

// The second row has a head that is in no pair, the fourth a pair without a picture of its own;
// both keep the picture from `meta`.
it.each([
  ['Ondrel Profiler 1 MHz', 'ondrel2', 'S1VP', 'S1VP | S1SP', 'Ondrel2Profiler1000BothHeads'],
  ['Ondrel Profiler 1 MHz', 'ondrel2', 'S1XX', 'S1XX', 'own'],
  ['2D Horizontal Profiler 1 MHz', 'horizontalProfiler2D', 'S1SH', 'S1SH | S1VH', 'HorizontalProfiler2D1000BothHeads'],
  ['Welm600', 'welm2', 'S6VP', 'S6VP | S6PW', 'own'],
  ['Veyra55', 'veyra', undefined, '', 'own'],
] as const)('shows %s (%s) with head %s', (id, type, headId, heads, picture) => {
  const meta = { image2d: 'instruments/png/own.png' } as VirtualInstrument['meta']
  // The last row's type has no "2" in it, so its name gets no "Gen2".
  const name = id === 'Veyra55' ? id : `${id} Gen2`
  expect(describeInstrument({ id, type, headId, meta })).toEqual({
    name,
    heads,
    picture: `instruments/png/${picture}.png`,
  })
})
