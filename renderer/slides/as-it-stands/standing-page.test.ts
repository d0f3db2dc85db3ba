/*
 * Checks how slides written as small strings of XML come out as HTML. The helpers build runs,
 * frames, table cells and chart points; two tests put them on a sheet, hand it to `ownPage`, write
 * the result into the document's body and read sizes, fills and texts back from its elements. The
 * last test needs no page and calls `numberText` directly. Each page test replaces the whole body,
 * so nothing is left over from the one before.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, prefixes, shape, sheet, xfrm } from '../../../shared/office/template.fixture'
import { ownPage } from '../own-pages/show-page'
import { design } from '../template/template.fixture'
import { numberText } from './chart/read-chart'

const run = (text: string, look: string) => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`

const frame = (inner: string) => `<p:graphicFrame>
  <p:xfrm><a:off x="0" y="0"/><a:ext cx="6096000" cy="3048000"/></p:xfrm>
  <a:graphic><a:graphicData>${inner}</a:graphicData></a:graphic></p:graphicFrame>`

const cell = (text: string, look = '') =>
  `<a:tc><a:txBody><a:bodyPr/>${run(text, 'sz="1200"')}</a:txBody><a:tcPr>${look}</a:tcPr></a:tc>`

/**
 * The index comes from the position, so categories and values that are given in the same order
 * belong together.
 */
const points = (...values: (string | number)[]) =>
  values.map((v, i) => `<c:pt idx="${i}"><c:v>${v}</c:v></c:pt>`).join('')

/**
 * The series has one fill and its second point, index 1, another. The value axis begins at 2 and
 * is deleted, so its own numbers must not turn up among the texts.
 */
const chart = `<c:chartSpace xmlns:c="c" ${prefixes}><c:chart><c:plotArea><c:barChart><c:barDir val="col"/><c:ser>
  <c:spPr>${fill('8899A0')}</c:spPr><c:dPt><c:idx val="1"/><c:spPr>${fill('F7B500')}</c:spPr></c:dPt>
  <c:dLbls><c:showVal val="1"/></c:dLbls><c:cat>${points('Barn', 'Mill')}</c:cat><c:val>${points(3, 7)}</c:val>
  </c:ser></c:barChart><c:catAx/><c:valAx><c:scaling><c:min val="2"/></c:scaling><c:delete val="1"/></c:valAx></c:plotArea></c:chart></c:chartSpace>`

test("a company's slide is shown with the sizes of its words, its marked column and its chart's own colours", () => {
  const figure = `<p:txBody><a:bodyPr/>${run('62', 'sz="4000"')}${run('owls', 'sz="1000"')}</p:txBody>`
  const rows = `<a:tr h="1">${cell('A')}${cell('B', fill('0E5C7A'))}</a:tr>`
  // The title says no size of its own, unlike the two runs of the figure, so its 40px can only be
  // inherited.
  const shapes = [
    placeholder('title', undefined, 'Owls at night'),
    shape(xfrm([40, 100, 300, 90]), figure),
    frame(`<a:tbl><a:tblGrid><a:gridCol w="3048000"/><a:gridCol w="3048000"/></a:tblGrid>${rows}</a:tbl>`),
    frame('<c:chart xmlns:c="c" r:id="r1"/>'),
  ]
  // The chart is found in steps: the frame's r1 leads through `rels` to chart1.xml, whose place in
  // `chartParts` is the place of its XML in `charts`.
  const slide = { part: 's1', layout: 'm/obj', rels: { r1: 'chart1.xml' }, xml: sheet('sld', shapes) }
  document.body.innerHTML = ownPage({
    page: { name: 's1', part: 's1', layout: 'm/obj', places: [] },
    template: {
      ...design('m', { obj: [placeholder('title')] }),
      others: [],
      media: {},
      size: { cx: 12192000, cy: 6858000 },
      slides: [{ ...slide, charts: [chart], chartParts: ['chart1.xml'] }],
    },
  })
  const sizeOf = (words: string) =>
    [...document.querySelectorAll('span')].find(({ textContent }) => textContent === words)?.style.fontSize
  // The title's is its master's.
  expect(['Owls at night', '62', 'owls'].map(sizeOf)).toEqual(['40px', '40px', '10px'])
  // The table names no style, so a cell without a fill of its own has no background at all.
  expect([...document.querySelectorAll('td')].map(({ style }) => style.background)).toEqual(['', '#0E5C7A'])
  const bars = [...document.querySelectorAll('rect')]
  expect(bars.map(bar => bar.getAttribute('fill'))).toEqual(['#8899A0', '#F7B500'])
  // They end on their axis, which begins at two.
  const [first = 0, second = 0] = bars.map(bar => Number(bar.getAttribute('height')))
  // Measured from 2, the values 3 and 7 are 1 and 5 high. Measured from zero, the ratio would be
  // about 2.3.
  expect(second / first).toBeCloseTo(5, 1)
  const written = [...document.querySelectorAll('text')].map(({ textContent }) => textContent)
  expect(written).toEqual(['Barn', 'Mill', '3', '7'])
})

test("points and tabs are as the company has them, and a footer isn't written in letters of a place that shares its number", () => {
  // The size stands only in the list style of the layout's place, whose paragraph is empty. The
  // slide's runs say none, so what is measured below is what they inherit.
  const words = (look: string, size: number) =>
    `<p:txBody><a:bodyPr/><a:lstStyle><a:lvl1pPr>${look}<a:defRPr sz="${size}"/></a:lvl1pPr></a:lstStyle><a:p/></p:txBody>`
  const place = (mark: string, body: string) =>
    `<p:sp><p:nvSpPr><p:cNvPr id="1" name=""/><p:cNvSpPr/><p:nvPr><p:ph ${mark}/></p:nvPr></p:nvSpPr><p:spPr>${xfrm([0, 0, 300, 90])}</p:spPr>${body}</p:sp>`
  // The first two share the index 20 and differ in type. Matched by index alone, the footer could
  // get the 40px and the numbering of the figure.
  const [figure, footer, times] = ['type="body" idx="20"', 'type="ftr" idx="20"', 'type="body" idx="21"']
  // The third place gets a hanging indent: `replace` with a string changes just the first match,
  // which is the opening tag. At 12700 units to a pixel, 1143000 is the 90px expected of the tab.
  const layout = [
    place(figure, words('<a:buAutoNum type="arabicPlain"/>', 4000)),
    place(footer, words('<a:buNone/>', 900)),
    place(times, words('<a:buNone/>', 1200).replace('lvl1pPr', 'lvl1pPr marL="1143000" indent="-1143000"')),
  ]
  const said = (text: string) => `<p:txBody><a:bodyPr/>${run(text, '')}</p:txBody>`
  const places = [place(figure, said('Owls')), place(footer, said('The owl house')), place(times, said('9.00\tOwls'))]
  const xml = sheet('sld', places)
  document.body.innerHTML = ownPage({
    page: { name: 's1', part: 's1', layout: 'm/obj', places: [] },
    template: {
      ...design('m', { obj: layout }),
      others: [],
      media: {},
      size: { cx: 12192000, cy: 6858000 },
      slides: [{ part: 's1', layout: 'm/obj', rels: {}, xml }],
    },
  })
  const spans = [...document.querySelectorAll('span')]
  // The automatic number is a span of its own, in the size of the words it stands before. The tab
  // stays a character in the text and gets its width from CSS.
  expect(spans.map(({ textContent, style }) => [textContent, style.fontSize])).toEqual([
    ['1', '40px'],
    ['Owls', '40px'],
    ['The owl house', '9px'],
    ['9.00\tOwls', '12px'],
  ])
  // A tab leads to where the lines go on.
  expect(spans.at(-1)?.parentElement?.getAttribute('style')).toContain('tab-size:90px')
})

// A bare percent sign multiplies by a hundred, a quoted one is only written. Each comma after the
// last digit divides by a thousand: 2450000 with two of them is 2.45, shown with one decimal as
// 2.5.
test.each([
  [0.624, '0%', '62%'],
  [62, '0"%"', '62%'],
  [1250, '[$-407]#,##0', '1,250'],
  [4.5, '"£"0.0"m"', '£4.5m'],
  [24300, '# ##0 "zł"', '24 300 zł'],
  [1234567, '#\\ ##0\\ ', '1 234 567 '],
  [2450000, '#,##0.0,,"M"', '2.5M'],
  [12.25, 'General', '12.25'],
])('%d written as %s is %s', (value, format, text) => {
  expect(numberText(value, format)).toBe(text)
})
