/*
 * Checks the two halves of the page's choice: a table runs sets of connection facts through the
 * pure function, then one test follows the reactive wrapper over time. For that test a plain array
 * stands in for the browser's frames, so that the test itself decides when a frame is drawn, after
 * Vue has run its watchers or before.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { chooseConnectionView, useShownConnection, type ConnectionFacts } from './connection-view'

/**
 * Each row of the table names only the facts that differ from these. `isVirtual` is left out,
 * which counts as not virtual.
 */
const nothing: ConnectionFacts = {
  isConnecting: false,
  isConnectedDevice: false,
  isConnectedInstrument: false,
  isConnectedWithoutInstrument: false,
}

it.each<[string, Partial<ConnectionFacts>]>([
  ['ConnectDevice', {}],
  ['ConnectingStatus', { isConnecting: true }],
  ['ConnectingStatus', { isConnecting: true, isConnectedDevice: true, isConnectedWithoutInstrument: true }],
  // A new link is being opened while a virtual instrument is still there.
  ['ConnectingStatus', { isConnecting: true, isConnectedInstrument: true, isVirtual: true }],
  ['ConnectedDevice', { isConnecting: true, isConnectedDevice: true, isConnectedInstrument: true }],
  ['ConnectedDevice', { isConnectedDevice: true, isConnectedInstrument: true, isVirtual: true }],
  ['VirtualInstrumentSelector', { isConnectedInstrument: true, isVirtual: true }],
  ['ConnectedByCommandLine', { isConnectedDevice: true, isConnectedWithoutInstrument: true }],
  ['ConnectDevice', { isConnectedDevice: true }],
  ['ConnectDevice', { isConnectedWithoutInstrument: true }],
])('shows %s for %o', (view, facts) => {
  expect(chooseConnectionView({ ...nothing, ...facts })).toBe(view)
})

it('keeps its view while the instrument is refreshed, and shows the form once it is gone', async () => {
  const frames: (() => void)[] = []
  // `push` returns the new length, so the first frame has number 1 and lies at index 0.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
  // Overwrites the callback and keeps its place, so that the numbers of other waiting frames still
  // fit. The wrapper's starting number 0 leads to index -1, which is no element and is never
  // drawn.
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => void (frames[frame - 1] = () => undefined))
  const drawFrame = () => frames.splice(0).forEach(draw => draw())
  const facts = reactive({ ...nothing, isConnectedDevice: true, isConnectedInstrument: true })
  const scope = effectScope()
  const shown = scope.run(() => useShownConnection(() => facts))!

  facts.isConnectedInstrument = false
  await nextTick()
  facts.isConnectedInstrument = true
  // No tick has passed since the instrument came back, so the waiting frame is not cancelled. Its
  // callback reads the wanted view afresh and finds `ConnectedDevice`.
  drawFrame()
  expect(shown.value.view).toBe('ConnectedDevice')

  Object.assign(facts, nothing)
  await nextTick()
  drawFrame()
  expect(shown.value.view).toBe('ConnectDevice')
  // Disposal calls `cancelAnimationFrame`, so the scope has to end before the stubs are taken
  // away.
  scope.stop()
  vi.unstubAllGlobals()
})
