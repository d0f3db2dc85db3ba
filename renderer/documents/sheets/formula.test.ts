/*
 * Checks `copiedFormula` on formulas that mix cell references with things that merely resemble
 * them: the references move, while table columns, names, quoted text, whole columns and rows held
 * by "$" stay as written.
 */
import { expect, test } from 'vitest'
import { copiedFormula } from './formula'

// What only Excel can work out has cells of this sheet beside it, too.
test.each([
  ['SUM(B2:B4)+Sales[Amount B9]*B10', 'SUM(B3:B5)+Sales[Amount B9]*B11'],
  ["SUM(T1[[#This Row],[A5]:[it''s]])/C9", "SUM(T1[[#This Row],[A5]:[it''s]])/C10"],
  ['[1]Costs!A9*A9', '[1]Costs!A10*A10'],
  ["'C:\\a\\[b.xlsx]it''s'!A9*$A$9", "'C:\\a\\[b.xlsx]it''s'!A10*$A$9"],
  ['COUNTA(9B!B5:B9)+9*B9', 'COUNTA(9B!B6:B10)+9*B10'],
  ['SUM(Jan:Dec!B9)+B9', 'SUM(Jan:Dec!B10)+B10'],
  ['SUM(B2:INDEX(B:B,9))', 'SUM(B3:INDEX(B:B,9))'],
  ['@A9+A9#+YTD2025+TAX3000000', '@A10+A10#+YTD2025+TAX3000000'],
  ['[1]!Rate+売上２!A9+#REF!A9&"A9"', '[1]!Rate+売上２!A10+#REF!A9&"A9"'],
])('%s reads on when it is copied', (formula, copied) => {
  // No columns to the right and one row down, so only row numbers change.
  expect(copiedFormula(formula, 0, 1)).toBe(copied)
})
