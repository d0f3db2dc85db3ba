/*
 * Gives linesOf small pieces of table XML and checks the lines it reads: once from a table style
 * while the rows have no cells, once from cells without a style. With k at 1 / 12,700, a width of
 * 12,700 becomes 1.
 */
import { expect, test } from 'vitest'
import { fill, prefixes } from '../../../../../shared/office/template.fixture'
import type { PartContext } from '../../drawing/theme'
import { rootOf } from '../../nodes'
import { linesOf } from './table-lines'

test('the line on top of a table is that over its names, where its style has one there', () => {
  const line = (side: string, w: number) => `<a:${side}><a:ln w="${w}">${fill('1B1B1D')}</a:ln></a:${side}>`
  const part = (name: string, ...lines: string[]) =>
    `<a:${name}><a:tcStyle><a:tcBdr>${lines.join('')}</a:tcBdr></a:tcStyle></a:${name}>`
  const style = (...parts: string[]) => rootOf(`<a:tblStyle ${prefixes}>${parts.join('')}</a:tblStyle>`)
  const context = { pal: { scheme: {}, map: {} }, k: 1 / 12_700 } as unknown as PartContext
  const whole = part('wholeTbl', line('top', 12_700), line('bottom', 25_400))
  const head = part('firstRow', line('top', 50_800))
  // Rows without cells leave the answer to the style. The top of firstRow, 50,800 or 4, goes
  // before that of wholeTbl, which is 1 and serves in the next check, where firstRow is missing.
  expect(linesOf([[], [], []], style(whole, head), context)).toMatchObject({ above: { width: 4 }, below: { width: 2 } })
  expect(linesOf([[], [], []], style(whole), context)).toMatchObject({ above: { width: 1 } })
})

test('the line under the names of columns is known also below those of groups of them', () => {
  const context = { pal: { scheme: {}, map: {} }, k: 1 / 12_700 } as unknown as PartContext
  const cell = (color: string, span = '') => {
    const line = `<a:lnB w="12700">${color ? fill(color) : '<a:noFill/>'}</a:lnB>`
    return rootOf(`<a:tc ${prefixes} ${span}><a:tcPr>${line}</a:tcPr></a:tc>`) as Element
  }
  // The gridSpan makes linesOf skip the first row as one of groups. If it were taken for the
  // names, #1B1B1D would become the line between rows.
  const rows = [[cell(''), cell('', 'gridSpan="2"')], ...['1B1B1D', 'C0C0C0', 'C0C0C0'].map(color => [cell(color)])]
  expect(linesOf(rows, undefined, context)).toMatchObject({
    underHead: { color: '#1B1B1D' },
    rows: { color: '#C0C0C0' },
  })
})
