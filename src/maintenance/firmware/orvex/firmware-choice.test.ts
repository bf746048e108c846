// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { isCompassResetDue } from './compass-reset'
import { findFileKind, findVersionQuestion, readRunningVersion } from './firmware-choice'

const runningVersion = (text: string) => {
  const [dsp, dspMinor] = text.split('_').map(Number)
  return readRunningVersion({ fwVersion: { dsp, dspMinor } } as OrvexInstrument)
}

it.each([
  ['9001_9', '9001_10', undefined],
  ['9001_7', '9001_7', 'firmwareFileVersion'],
  ['10002_1', '9001_8', 'firmwareFileHas'],
  ['9001_-1', '9001_8', 'connectedInstrumentVersionUnknown'],
  ['-1_-1', undefined, 'couldNotParse'],
])('from %s to %s the question is %s', (running, offered, question) => {
  const [major, minor] = offered?.split('_').map(Number) ?? []
  const key = findVersionQuestion(runningVersion(running), offered ? { major, minor } : undefined)
  expect(key).toBe(question && `orvexFirmware.${question}`)
})

it.each([
  ['welm2', '9001_6', true],
  ['ondrel2', '9001_7', false],
  ['ondrel2', '10002_8', true],
  ['ondrel2', '10002_9', false],
  ['ondrel2', '2210_3', false],
  ['horizontalProfiler2D', '10002_1', true],
  ['horizontalProfiler2D', '10002_2', false],
  ['welm2', '10001_0', false],
] as const)('the compass of %s from %s is reset: %s', (type, before, isDue) => {
  expect(isCompassResetDue(type, runningVersion(before)!)).toBe(isDue)
})

it.each([
  ['horizontalProfiler2D', 'Generic', { headFrequency: 1000 }, 'ldr'],
  ['horizontalProfiler2D', '2D 400', { headFrequency: 400 }, 'orx'],
  ['horizontalProfiler2D', '2D Horizontal Profiler 1 MHz', undefined, 'ldr'],
  ['horizontalProfiler2D', '2D 400', undefined, 'orx'],
  ['welm2', 'Welm 1000', { headFrequency: 1000 }, 'orx'],
])('%s (%s, %j) takes %s', (type, id, boardConfig, kind) => {
  const instrument = { type, id, fwFileType: 'orx', config: { value: { boardConfig } } }
  expect(findFileKind(instrument as unknown as OrvexInstrument)).toBe(kind)
})
