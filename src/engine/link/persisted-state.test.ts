/*
 * Stores a changed state in a fake local storage, tampers with the entry and opens the state
 * again, to see which values survive.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { PersistedState } from './persisted-state'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('stored values come back for known fields only, and a damaged entry is ignored', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  })
  const open = () => new PersistedState('View', { zoom: 1, name: 'a' })
  const state = open()
  state.getState().zoom.value = 3
  state.storeState()
  // Gives {"other":1,"zoom":3,"name":"a"}; the extra field must not show up, as the names come
  // from the defaults.
  stored.set('View', stored.get('View')!.replace('{', '{"other":1,'))
  expect(Object.entries(open().getState()).map(([name, field]) => [name, field.value])).toEqual([
    ['zoom', 3],
    ['name', 'a'],
  ])
  // The first fails to parse, the others parse to something that is no object.
  for (const damaged of ['{"zoom":', '7', 'null']) {
    stored.set('View', damaged)
    expect(open().getState().zoom.value).toBe(1)
  }
})
