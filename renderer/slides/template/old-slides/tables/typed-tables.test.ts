/*
 * Writes the XML of one slide by hand, either as a text box of tabbed lines or as words, rules and
 * a band in places of their own, and compares the look that typedTableLook finds in it. Two of the
 * slides give a look; the other two come close to a table and must give undefined.
 */
import { expect, test } from 'vitest'
import { type At, fill, prefixes, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { typedTableLook } from './typed-tables'

const run = (text: string, color: string, more = '') =>
  `<a:r><a:rPr ${more}>${fill(color)}</a:rPr><a:t>${text}</a:t></a:r>`
const typed = (...lines: string[]) =>
  shape(
    xfrm([40, 100, 600, 300]),
    `<p:txBody><a:bodyPr/>${lines.map(line => `<a:p>${line}</a:p>`).join('')}</p:txBody>`,
  )
const word = (at: At, text: string) => shape(`${xfrm(at)}<a:prstGeom prst="rect"/>`, textBody(text, 16))
const rule = (at: At) => shape(`${xfrm(at)}<a:prstGeom prst="line"/><a:ln>${fill('000000')}</a:ln>`)
/**
 * Each rule lies at 126, where its word ends (100 + 26), and three names are the fewest that make
 * a table.
 */
const heads = ['Name', 'Food', 'Price'].flatMap((name, i) => [
  word([40 + 200 * i, 100, 90, 26], name),
  rule([42 + 200 * i, 126, 60, 0]),
])
const glass = '<a:solidFill><a:srgbClr val="00FF00"><a:alpha val="50000"/></a:srgbClr></a:solidFill>'
/**
 * Half green over white becomes #80FF80. From 36 to 516 the band covers the rules, which reach
 * from 42 to 502.
 */
const band = shape(`${xfrm([36, 160, 480, 40])}<a:prstGeom prst="rect"/>${glass}`)

test.each([
  [
    'of words with tabs between them, of which some are marked',
    typed(
      run('Name\tRate', 'FFEE00', 'u="sng"'),
      run('Owls by night\t', 'FFFFFF') + run('21', 'FF9900'),
      run('Mice\t4', 'FFFFFF'),
    ),
    { onHead: '#FFEE00', strong: '#FF9900' },
  ],
  ['with a line under each name and a green row', heads.join('') + band, { total: '#80FF80' }],
  [
    'with a line under the heading of each box',
    [0, 1, 2]
      .map(i => shape(`${xfrm([32 + 200 * i, 90, 110, 300])}<a:prstGeom prst="rect"/>${fill('202040')}`))
      .join('') +
      heads.join('') +
      band,
    undefined,
  ],
  ['of plain words with tabs', typed(...['a\tb', 'c\td', 'e\tf'].map(line => run(line, 'FFFFFF'))), undefined],
])('new tables are like one %s', (_, shapes, look) => {
  const xml = `<p:sld ${prefixes}><p:cSld><p:spTree>${shapes}</p:spTree></p:cSld></p:sld>`
  const parts = { slides: [{ part: '', xml, rels: {}, layout: '' }] } as unknown as TemplateParts
  const pal = { scheme: { lt1: '#FFFFFF' }, map: {} }
  const context = { k: 1 / 12700, pal, theme: { major: {}, minor: {}, lines: [], fills: [] } }
  const found = typedTableLook(parts, () => ({ context }) as unknown as TemplateLayout)
  // Keys that a case doesn't name, such as onTotal in the first, may be there too; where no look
  // is expected, the result must be undefined.
  expect(found).toEqual(look && expect.objectContaining({ ...look, hasUnderlinedHeads: true, lines: {} }))
})
