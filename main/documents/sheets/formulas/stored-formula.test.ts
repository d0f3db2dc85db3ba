/*
 * Pins down, by tables of examples, which formulas and number formats can go into an Excel file
 * and in what spelling, and which format a formula's result takes over from the cells it reads. In
 * each table undefined means that there is no answer: the text is refused or no format fits.
 */
import { expect, test } from 'vitest'
import { parseFormula } from '../../../../shared/sheets/formula'
import { formulaFormat } from '../cells/cell-values'
import { formatCode } from '../cells/format-code'
import { storedFormula } from './stored-formula'

// Excel throws out what it can't read, and says that the file is damaged.
test.each([
  ['sum(a1:a2)&"IFS("', 'SUM(a1:a2)&"IFS("'],
  ['STDEV.S(A1:A9)+xlookup(1,A1:A2,B1:B2)', '_xlfn.STDEV.S(A1:A9)+_xlfn.XLOOKUP(1,A1:A2,B1:B2)'],
  ['SUM(FILTER(A1:A9,B1:B9>1))', 'SUM(_xlfn._xlws.FILTER(A1:A9,B1:B9>1))'],
  ['NETWORKDAYS.INTL(A1,A2)', 'NETWORKDAYS.INTL(A1,A2)'],
  ['ROUND(A1)', undefined],
  ['IF(A1>1,SUM(),2)', undefined],
  [`A1&"${'x'.repeat(256)}"`, undefined],
  ['UNIQUE(A1:A9)', undefined],
])('%s stands in the file as %s', (written, stored) => {
  // A refusal is null; the optional chaining makes it the undefined of the table.
  expect(storedFormula(written)?.text).toBe(stored)
})

test.each([
  ['#,##0.00 kg', '#,##0.00 "kg"'],
  ['yyyy"年"m月d日 hh:mm AM/PM', 'yyyy"年"m月d日 hh:mm AM/PM'],
  ['[Red]-0.0%;[>=100]0" pcs";General;@', '[Red]-0.0%;[>=100]0" pcs";General;@'],
  ['0 "kg', undefined],
  ['[foo]0', undefined],
  ['0;0;0;0;0', undefined],
])('the format %s becomes %s', (written, code) => {
  expect(formatCode(written)).toBe(code)
})

/**
 * The columns A to E have these formats in order. A1/A1 gets none, as the currency cancels out;
 * the VLOOKUP takes the second column of B1:C9, which is C, and so the percent.
 */
const [price, count, rate, day, plain] = ['#,##0.00 €', '#,##0', '0%', 'yyyy-mm-dd', '0.00']

test.each([
  ['A1*0.2', price],
  ['A1*(1-C1)', price],
  ['B1*A1', price],
  ['A1/A1', undefined],
  ['B1*E1', plain],
  ['SUM(B1:B9)', count],
  ['AVERAGE(B1:B9)', '#,##0.00'],
  ['COUNT(A1:A9)', undefined],
  ['SUMIF(D1:D9,">"&D1,A1:A9)', price],
  ['VLOOKUP(D1,B1:C9,2,FALSE)', rate],
  ['D1+7', day],
  ['D1-D1', undefined],
])('the result of %s looks like the cells that it is made of', (formula, format) => {
  const node = parseFormula(formula)
  expect(node && formulaFormat(node, column => [price, count, rate, day, plain][column])).toBe(format)
})
