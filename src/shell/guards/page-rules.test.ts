/*
 * Checks which guard wins when several hold for a page, and that an id without rules is refused.
 */
import { expect, it } from 'vitest'
import { findGuard, type GuardName, type PageId } from './page-rules'

// The order in the page's own list decides, not the order given here: diagnostics names
// UnConnected before StopDataStream, so UnConnected is the answer.
it.each<[PageId, GuardName[], GuardName | undefined]>([
  ['planning', ['VirtualInstrument'], undefined],
  ['downloadData', ['VirtualInstrument'], 'VirtualInstrument'],
  ['diagnostics', ['StopDataStream', 'UnConnected'], 'UnConnected'],
  ['diagnostics', ['StopDataStream', 'StopCalibration'], 'StopCalibration'],
  ['downloadData', ['StopDataStream', 'StopCalibration'], 'StopDataStream'],
  ['planning', ['StopDiagnostics'], 'StopDiagnostics'],
  ['planning', ['StopCalibration'], 'StopCalibration'],
  ['testInstrument', ['StopDataStream'], undefined],
  ['diagnostics', ['StopDiagnostics'], undefined],
  ['calibration', ['StopCalibration'], undefined],
  ['planning', ['Busy', 'StopDataStream'], 'StopDataStream'],
  ['planning', ['Deployed'], undefined],
])('guards %s while %s with %s', (pageId, holding, expected) => {
  // Guards that aren't named stay undefined, which counts as not holding.
  const holds = Object.fromEntries(holding.map(name => [name, true])) as Record<GuardName, boolean>
  expect(findGuard(pageId, holds)).toBe(expected)
})

// Every object inherits toString, so a plain lookup would find something; only an own key may
// pass.
it('refuses an unknown page', () => {
  expect(() => findGuard('toString' as PageId, {} as never)).toThrow('toString')
})
