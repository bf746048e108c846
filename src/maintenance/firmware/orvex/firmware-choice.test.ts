// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { isCompassResetDue } from './compass-reset'
import { findFileKind, findVersionQuestion } from './firmware-choice'

const version = (text: string) => ({ major: Number(text.split('_')[0]), minor: Number(text.split('_')[1]) })

it.each([
  ['9001_9', '9001_10', undefined],
  ['9001_7', '9001_7', 'firmwareFileVersion'],
  ['10002_1', '9001_8', 'firmwareFileHas'],
  ['9001_-1', '9001_8', 'connectedInstrumentVersionUnknown'],
  ['-1_-1', undefined, 'couldNotParse'],
])('from %s to %s the question is %s', (running, offered, question) => {
  const key = findVersionQuestion(version(running), offered ? version(offered) : undefined)
  expect(key).toBe(question && `orvexFirmware.${question}`)
})

it.each([
  ['welm2', '9001_6', true],
  ['ondrel2', '9001_7', false],
  ['ondrel2', '9001_-1', false],
  ['ondrel2', '10002_8', true],
  ['ondrel2', '10002_9', false],
  ['ondrel2', '2210_3', false],
  ['horizontalProfiler2D', '10002_1', true],
  ['horizontalProfiler2D', '10002_2', false],
  ['welm2', '10001_0', false],
] as const)('the compass of %s from %s is reset: %s', (type, before, isDue) => {
  expect(isCompassResetDue(type, version(before))).toBe(isDue)
})

it.each([
  ['horizontalProfiler2D', 1000, 'ldr'],
  ['horizontalProfiler2D', 400, 'orx'],
  ['welm2', 1000, 'orx'],
])('%s with a head of %d kHz takes %s', (type, headFrequency, kind) => {
  const instrument = { type, fwFileType: 'orx', config: { value: { boardConfig: { headFrequency } } } }
  expect(findFileKind(instrument as unknown as OrvexInstrument)).toBe(kind)
})
