/*
 * Checks how chart XML and a palette become the colours for new charts: first from charts on a
 * slide, then, with no slides at all, from the palette alone. The small builders nest fills in
 * points, points in series and series in a chart, so a row shows just the colours that matter. The
 * layout is a stub with an empty palette, which suffices because the fills carry literal colours.
 */
import { expect, test } from 'vitest'
import { fill, prefixes } from '../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { TemplateLayout } from '../layouts'
import { chartColorsOf } from './charts'

const look = (color: string) => `<c:spPr>${fill(color)}</c:spPr>`
const point = (color: string) => `<c:dPt>${look(color)}</c:dPt>`
const chart = (...series: string[]) =>
  `<c:chart xmlns:c="c" ${prefixes}>${series.map(one => `<c:ser>${one}</c:ser>`).join('')}</c:chart>`

test.each([
  ['several series', [chart(look('7A1F35'), look('B58B4B'))], { series: ['#7A1F35', '#B58B4B'] }],
  ["last year's grey beside this year's blue", [chart(look('A7B4C0'), look('12508F'))], { quiet: '#A7B4C0' }],
  ['pale and full blue', [chart(look('0A4F8F'), look('7FB0DB'))], { quiet: '#7FB0DB', picked: '#0A4F8F' }],
  [
    'a colour for each bar, all but one alike',
    [chart(look('2A6FDB') + '3E6470 3E6470 C6F135'.split(' ').map(point).join(''))],
    { quiet: '#3E6470', picked: '#C6F135' },
  ],
  ['one bar that counts', [chart(look('404040') + point('F08300'))], { quiet: '#404040', picked: '#F08300' }],
  ['a colour for each bar', [chart(look('404040') + point('F08300') + point('00AA00'))], undefined],
])('of charts with %s, new ones take the colours', (_, charts, colors) => {
  const parts = { slides: [{ part: '', xml: '', rels: {}, layout: '', charts }] } as unknown as TemplateParts
  const layout = { context: { pal: { scheme: {}, map: {} } } } as unknown as TemplateLayout
  const found = chartColorsOf(parts, () => layout, [layout])
  // toMatchObject lets a result hold more than the row names, such as a quiet and picked pair
  // beside the series.
  if (colors) expect(found).toMatchObject(colors)
  else expect(found).toBeUndefined()
})

test('in a template without slides, the pale grey of the house is for the bars that step back', () => {
  // accent5 is grey as well, but too dark: its contrast with white is above the limit of 2.
  const scheme = { accent1: '#00A3DA', accent5: '#77767A', accent6: '#D5D3CC' }
  const layout = { context: { pal: { scheme, map: {} } } } as unknown as TemplateLayout
  const parts = { slides: [] } as unknown as TemplateParts
  expect(chartColorsOf(parts, () => layout, [layout])).toEqual({ isNew: true, quiet: '#D5D3CC' })
})
