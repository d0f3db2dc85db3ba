/*
 * Pins how millionths of a yuan are shown and how typed yuan are read.
 */
import { expect, test } from 'vitest'
import { formatMoney, parseYuanText } from './account'

test('money shows fen, and what is less than one when asked to', () => {
  expect([1_234_567, 0, -1234].map(amount => formatMoney(amount))).toEqual(['¥1.23', '¥0.00', '−¥0.00'])
  // 123 is 0.000123 yuan: ceil(3.91) + 1 gives 5 decimals. For 1 it would be 7, held at 6; 10_000
  // is a whole fen and keeps 2.
  expect([10e6, 0, -1234, 123, 1, 10_000].map(amount => formatMoney(amount, { exact: true, sign: true }))).toEqual([
    '+¥10.00',
    '¥0.00',
    '−¥0.0012',
    '+¥0.00012',
    '+¥0.000001',
    '+¥0.01',
  ])
})

test('a typed amount has digits and at most two decimals', () => {
  expect([' 2.5 ', '0', '2000.01'].map(parseYuanText)).toEqual([2.5, 0, 2000.01])
  expect(['', '1.234', '-1', '1e2', '.5', '1,5'].map(parseYuanText).filter(yuan => !Number.isNaN(yuan))).toEqual([])
})
