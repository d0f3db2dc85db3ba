/*
 * Checks which letters in a chart, or in a line of text above it, decide the sizes that are read.
 * Each row builds a slide with one chart frame and optional shapes, and passes the chart's own XML
 * beside it, since the code takes positions from the slide and letters from the chart.
 */
import { expect, test } from 'vitest'
import { prefixes, words, xfrm } from '../../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { chartWordsOf } from './chart-words'

/**
 * DrawingML counts letter sizes in hundredths of a point, so 14 is written as 1400.
 */
const letters = (size: number, bold = false) =>
  `<c:txPr><a:p><a:pPr><a:defRPr sz="${size}00" b="${Number(bold)}"/></a:pPr></a:p></c:txPr>`
const chart = (inside: string) => `<c:chartSpace xmlns:c="c" ${prefixes}>${inside}</c:chartSpace>`
/**
 * The value axis is deleted, so its size of 9 must not turn up in a result.
 */
const axis = `<c:catAx><c:delete val="0"/>${letters(14)}</c:catAx><c:valAx><c:delete val="1"/>${letters(9)}</c:valAx>`

test.each([
  ['their axes', chart(axis), '', { size: 14 }],
  ['all of them', chart(`<c:catAx><c:delete val="0"/></c:catAx>${letters(12)}`), '', { size: 12 }],
  ['numbers at bars', chart(`<c:dLbls>${letters(40)}</c:dLbls>${axis}`), '', { size: 14, numbers: 40 }],
  [
    'a title in them',
    chart(`<c:chart><c:title>${letters(11, true)}</c:title></c:chart>${axis}`),
    '',
    { measure: { size: 11, bold: true } },
  ],
  ['a line over them', chart(axis), words('Owls a year', [40, 74, 300, 24]), { measure: { size: 18, bold: false } }],
  ['none, as they are rings', chart(letters(12)), '', undefined],
])("a template's charts tell how they are written by %s", (_, xml, shapes, found) => {
  // The line of text in the fifth row starts at y 74 and is 24 high. It ends at 98, just above
  // this frame's top at 100, and begins at the same x.
  const frame = `<p:graphicFrame>${xfrm([40, 100, 500, 300]).replaceAll('a:xfrm', 'p:xfrm')}<c:chart xmlns:c="c"/></p:graphicFrame>`
  const slide = `<p:sld ${prefixes}><p:cSld><p:spTree>${frame}${shapes}</p:spTree></p:cSld></p:sld>`
  const parts = { slides: [{ part: '', xml: slide, rels: {}, layout: '', charts: [xml] }] } as unknown as TemplateParts
  const context = { k: 1 / 12700, pal: { scheme: {}, map: {} }, theme: { major: {}, minor: {}, lines: [], fills: [] } }
  const read = chartWordsOf(parts, () => ({ context }) as unknown as TemplateLayout)
  // The ring has letters of 12 but no axis, which is why nothing is expected from it.
  if (found) expect(read).toMatchObject(found)
  else expect(read).toBeUndefined()
})
