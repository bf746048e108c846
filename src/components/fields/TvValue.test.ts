// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { quasarOptions } from '../quasar'
import TvValue from './TvValue.vue'

function cellsOf(props: InstanceType<typeof TvValue>['$props']) {
  return mount(TvValue, { props, global: { plugins: [[Quasar, quasarOptions]] } }).findAll('.tv-value__cell')
}

// NaN becomes dashes only when `digits` is given. The sum 0.1 + 0.2 prints as 0.30000000000000004,
// 19 characters, and turns into hashes, while 16 characters still fit. Either option in the last
// two rows keeps the 17 characters in the text.
test.each([
  [{ values: [true, 'false', 1.23456], digits: 2 }, ['check', 'close', '1.23']],
  [{ values: [NaN, undefined, null], digits: 1 }, ['--', '--', '']],
  [{ values: [NaN, 0.1 + 0.2, '1234567890123456'] }, ['NaN', '#####', '1234567890123456']],
  [{ values: ['12345678901234567'], truncateLongValues: true }, ['12345678901234567']],
  [{ values: ['12345678901234567'], hashLongValues: false }, ['12345678901234567']],
])('%j', (props, texts) => {
  expect(cellsOf(props).map(cell => cell.text())).toEqual(texts)
})

// The status list is one shorter than the values, so the third cell has neither the class for true
// nor the one for false.
test('a value without a status has no background', () => {
  const classes = cellsOf({ values: [1, 2, 3], statusList: [true, false] }).map(cell => cell.classes())
  expect(classes.map(names => names.filter(name => name.startsWith('bg-')))).toEqual([['bg-ok'], ['bg-nok'], []])
})
