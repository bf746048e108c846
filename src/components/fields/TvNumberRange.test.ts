// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { createAppI18n } from '@/i18n/create-i18n'
import { stepForSpan } from './number-step'
import { quasarOptions } from '../quasar'
import TvNumberRange from './TvNumberRange.vue'

// For 3.7 a tenth is 0.37, its logarithm about -0.43, rounded down -1: a step of 0.1 with one
// decimal. Zero and NaN both fail the test for a positive span and give a step of 0.
test.each([
  [100, 10, 0],
  [10, 1, 0],
  [3.7, 0.1, 1],
  [0.05, 0.001, 3],
  [0.005, 0.0001, 4],
  [0, 0, 0],
  [NaN, 0, 0],
])('a span of %d steps by %d with %d decimals', (span, step, decimals) => {
  expect(stepForSpan(span)).toEqual({ step, decimals })
})

// `start` and `end` follow the direction of the axis, so 39 comes first in the model, but 1 must
// stand in the first input.
test('the smaller value is the minimum, also of an axis that runs downwards', () => {
  const range = mount(TvNumberRange, {
    props: { modelValue: { start: 39, end: 1 }, label: 'Y' },
    global: { plugins: [[Quasar, quasarOptions], createAppI18n()] },
  })
  expect(range.findAll('input').map(input => [input.attributes('aria-label'), input.element.value])).toEqual([
    ['Min Y', '1'],
    ['Max Y', '39'],
  ])
})

test('numbers are written, unfinished texts are not, and the step stays as it was', async () => {
  const range = mount(TvNumberRange, {
    props: { modelValue: { start: 0, end: 3.7 }, label: 'speed' },
    global: { plugins: [[Quasar, quasarOptions], createAppI18n()] },
  })
  const end = range.findAll('input')[1]
  await end.setValue('1000')
  await end.setValue('')
  // One event for two inputs: the empty text has emitted nothing.
  expect(range.emitted('update:modelValue')).toEqual([[{ start: 0, end: 1000 }]])
  // The test plays the parent and hands the new value back. The span of 1000 would ask for a step
  // of 100, but 0.1 from the first span must remain.
  await range.setProps({ modelValue: { start: 0, end: 1000 } })
  expect(end.attributes()).toMatchObject({ step: '0.1', 'aria-label': 'Max speed' })
})
