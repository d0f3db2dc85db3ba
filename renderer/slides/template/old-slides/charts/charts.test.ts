/*
 * Checks the colours for new charts against each source they can come from: charts on slides, bars
 * drawn as shapes, the colour of table heads, and the layouts and palette of a template without
 * slides. The builders write just enough chart XML for one rule at a time, and layouts are stubs
 * cast to their type. Rows with toMatchObject name only the keys they are about, while those with
 * toEqual also rule out further ones.
 */
import { expect, test } from 'vitest'
import { fill, prefixes } from '../../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { rootOf } from '../../nodes'
import { chartColorsOf } from './charts'

/** Of a layout without places. */
const bare = { sheets: [], texts: [], deco: [] }

const srgb = (color: string) => `<a:srgbClr val="${color}"/>`
const look = (color: string) => `<c:spPr>${fill(color)}</c:spPr>`
const point = (color: string) => `<c:dPt>${look(color)}</c:dPt>`
const chart = (...series: string[]) =>
  `<c:chart xmlns:c="c" ${prefixes}>${series.map(one => `<c:ser>${one}</c:ser>`).join('')}</c:chart>`
/**
 * Lines carry their colour on the stroke, and that is read only if the parent of the series is a
 * line or scatter chart, hence the wrapper. The greedy pattern spans from the first series to the
 * last, so one wrapper holds them all.
 */
const lines = (...colors: string[]) =>
  chart(...colors.map(color => `<c:spPr><a:ln>${fill(color)}</a:ln></c:spPr>`)).replace(
    /(<c:ser>.*<\/c:ser>)/,
    '<c:lineChart>$1</c:lineChart>',
  )

// ptCount gives the number of bars, and those without a point of their own take the series' fill.
// With 3 bars and two points in A7A695, one bar is left in 2F7D57 and is picked. With 8 bars and
// three in F0512D, five stay in 104A42. That is no clear majority, so the far brighter tone
// decides. In the glowing pair both colours occur once, and the one that equals the series is
// ruled out; of a gradient, the stop with the most chroma counts.
test.each([
  ['several series', [chart(look('7A1F35'), look('B58B4B'))], { series: ['#7A1F35', '#B58B4B'] }],
  ["last year's grey beside this year's blue", [chart(look('A7B4C0'), look('12508F'))], { quiet: '#A7B4C0' }],
  [
    'one marked bar among those of two series',
    [chart(look('B9BDB4'), look('5B7350') + point('EE6A1F'))],
    { series: ['#B9BDB4', '#5B7350'], marked: '#EE6A1F' },
  ],
  ['pale and full blue', [chart(look('0A4F8F'), look('7FB0DB'))], { quiet: '#7FB0DB', picked: '#0A4F8F' }],
  ['pale lilac beside plum', [chart(look('D6C5DD'), look('8E5A72'))], { quiet: '#D6C5DD', picked: '#8E5A72' }],
  [
    'a colour for each bar, all but one alike',
    [chart(look('2A6FDB') + '3E6470 3E6470 C6F135'.split(' ').map(point).join(''))],
    { quiet: '#3E6470', picked: '#C6F135' },
  ],
  ['one bar that counts', [chart(look('404040') + point('F08300'))], { quiet: '#404040', picked: '#F08300' }],
  [
    'one bar left as the series is',
    [chart(`${look('2F7D57')}${point('A7A695').repeat(2)}<c:val><c:ptCount val="3"/></c:val>`)],
    { quiet: '#A7A695', picked: '#2F7D57' },
  ],
  [
    'nearly as many bright bars as dark ones',
    [chart(`${look('104A42')}${point('F0512D').repeat(3)}<c:val><c:ptCount val="8"/></c:val>`)],
    { quiet: '#104A42', picked: '#F0512D' },
  ],
  [
    'two bars, of which one glows',
    [
      chart(
        `${look('8E87A3')}${point('8E87A3')}<c:dPt><c:spPr><a:gradFill><a:gsLst><a:gs>${srgb('FFB84D')}</a:gs><a:gs>${srgb('FF5A3C')}</a:gs></a:gsLst></a:gradFill></c:spPr></c:dPt>`,
      ),
    ],
    { quiet: '#8E87A3', picked: '#FF5A3C' },
  ],
  [
    'a ring in several colours',
    [chart(point('1F5A45') + point('D9523B')).replace(/(<c:ser>.*<\/c:ser>)/, '<c:pieChart>$1</c:pieChart>')],
    { series: ['#1F5A45', '#D9523B'] },
  ],
  ['lines', [lines('1B2A57', '2F7F86')], { lines: ['#1B2A57', '#2F7F86'] }],
  ["last year's grey line beside this year's", [lines('A7B4C0', '12508F')], { quiet: '#A7B4C0', picked: '#12508F' }],
  ['a colour for each bar', [chart(look('404040') + point('F08300') + point('00AA00'))], undefined],
])('of charts with %s, new ones take the colours', (_, charts, colors) => {
  const parts = { slides: [{ part: '', xml: '', rels: {}, layout: '', charts }] } as unknown as TemplateParts
  // The lists in bare are needed even when empty, since each layout passed in is searched for a
  // large figure beside a chart.
  const layout = { ...bare, context: { pal: { scheme: {}, map: {} } } } as unknown as TemplateLayout
  const found = chartColorsOf(parts, () => layout, [layout])
  if (colors) expect(found).toMatchObject(colors)
  else expect(found).toBeUndefined()
})

test('colours that a chart leaves to its theme, the lines around its bars, and bars that are only drawn count, too', () => {
  // This accent1 would show up in the results if the chart's own theme were not preferred to the
  // template's.
  const layout = { context: { k: 1 / 12700, pal: { scheme: { accent1: '#112233' }, map: {} } } }
  const colorsOf = (slide: Partial<TemplateParts['slides'][number]>) => {
    const parts = {
      slides: [{ part: '', xml: '', rels: {}, layout: '', ...slide }],
      theme: '',
    } as unknown as TemplateParts
    // No layouts are passed, so nothing can fall back on them and the result is due to the slide
    // alone.
    return chartColorsOf(parts, () => layout as unknown as TemplateLayout, [])
  }
  const theme = ['4F81BD', 'C0504D'].map(
    (color, i) => `<a:accent${i + 1}><a:srgbClr val="${color}"/></a:accent${i + 1}>`,
  )
  const own = chart('', '').replace('</c:chart>', `<a:clrScheme>${theme.join('')}</a:clrScheme></c:chart>`)
  // Neither series has a fill, so they take the accents in turn, the first accent1 and the second
  // accent2.
  expect(colorsOf({ charts: [own] })).toEqual({ series: ['#4F81BD', '#C0504D'] })
  // Style 4 stands for tones of one colour, as 4 % 8 isn't 2, so the accents can't be taken as the
  // series' colours and nothing is left to tell.
  expect(colorsOf({ charts: [own.replace('<c:ser>', '<c:style val="4"/><c:ser>')] })).toBeUndefined()
  // A width of 9525 EMU times k gives the 0.75 expected below. The stroke counts as an outline
  // only because it differs from the fill.
  const lined = `<c:spPr>${fill('FFFFFF')}<a:ln w="9525">${fill('000000')}</a:ln></c:spPr>`
  const bars = chart(lined).replace('<c:ser>', '<c:barChart><c:ser>').replace('</c:ser>', '</c:ser></c:barChart>')
  expect(colorsOf({ charts: [bars] })).toEqual({ usual: '#FFFFFF', outline: { width: 0.75, color: '#000000' } })
  const [teal, plum] = ['#12A5A0', '#5A2360']
  // Neither colour occurs just once, so there is no single bar to pick. Four teal bars against two
  // plum ones meet the rule that the common colour occurs at least twice as often.
  const few = [plum, plum, teal, teal, teal, teal].map(fill => ({ fill }))
  expect(colorsOf({ bars: [few] })).toEqual({ quiet: teal, picked: plum })
  // Blue occurs twice and green once, which makes green the picked one. Drawn bars give an outline
  // only if they all share one stroke, and its width is then set to 0.75.
  const drawn = ['#3366CC', '#3366CC', '#00B000'].map(fill => ({ fill, stroke: '#FFFFFF' }))
  expect(colorsOf({ bars: [drawn] })).toEqual({
    ...{ quiet: '#3366CC', picked: '#00B000' },
    outline: { width: 0.75, color: '#FFFFFF' },
  })
})

test("a program's colours are a house's only if its tables have them, too, or its slides draw in few others", () => {
  // The repeated fill stands for the slides' own drawing, and times sets how far it outweighs the
  // two chart colours.
  const colorsWith = (times: number, tableHead?: string) => {
    const xml = `<p:sld ${prefixes}>${fill('9E1B1B').repeat(times)}</p:sld>`
    const slides = [{ part: '', xml, rels: {}, layout: '', charts: [chart(look('4472C4'), look('ED7D31'))] }]
    const layout = { ...bare, context: { pal: { scheme: {}, map: {} } } } as unknown as TemplateLayout
    const parts = { slides, theme: '' } as unknown as TemplateParts
    return chartColorsOf(parts, () => layout, [], tableHead)?.series
  }
  const blueAndOrange = ['#4472C4', '#ED7D31']
  // Twenty fills in another colour outweigh the chart's, and a brown table head doesn't speak for
  // them.
  expect([colorsWith(20), colorsWith(20, '#6B3E1E')]).toEqual([undefined, undefined])
  // Either is enough to keep the colours: only three other fills, or a table head in one of the
  // program's colours.
  expect([colorsWith(3), colorsWith(20, '#4472C4')]).toEqual([blueAndOrange, blueAndOrange])
})

test('in a template without slides, the pale grey of the house is for the bars that step back', () => {
  const scheme = { accent1: '#00A3DA', accent5: '#77767A', accent6: '#D5D3CC' }
  const layout = { ...bare, context: { pal: { scheme, map: {} } } } as unknown as TemplateLayout
  const parts = { slides: [] } as unknown as TemplateParts
  expect(chartColorsOf(parts, () => layout, [layout])).toEqual({ isNew: true, quiet: '#D5D3CC' })
})

test('where black carries the tables of a new house, its red is for the one bar that counts', () => {
  // accent1 is the whole palette here, so no pale grey is found. Only then is the colour of the
  // table head asked, as a pale tone goes before it.
  const colorsWith = (accent1: string, head: string) => {
    const layout = { ...bare, context: { pal: { scheme: { accent1 }, map: {} } } } as unknown as TemplateLayout
    return chartColorsOf({ slides: [] } as unknown as TemplateParts, () => layout, [layout], head)
  }
  expect(colorsWith('#8F1D2F', '#171412')).toEqual({ isNew: true, quiet: '#171412', picked: '#8F1D2F' })
  // A blue accent isn't warm, and a red head isn't near black. Each row breaks one of the two
  // conditions, so no pair comes out.
  expect([colorsWith('#2C4CC9', '#171412'), colorsWith('#8F1D2F', '#8F1D2F')]).toEqual([
    { isNew: true },
    { isNew: true },
  ])
})

test('the large figure beside the place for a chart has the colour of the bar that counts, or stands on it', () => {
  const scheme = { accent1: '#2C4CC9', accent2: '#E8A12E', accent6: '#C5D3E8' }
  // The figure and the rectangle share this box, so the rectangle counts as lying under the
  // figure.
  const box = { x: 600, y: 100, w: 200, h: 60 }
  const tree = rootOf(
    `<p:spTree ${prefixes}><p:sp><p:nvSpPr><p:nvPr><p:ph type="chart"/></p:nvPr></p:nvSpPr></p:sp></p:spTree>`,
  )
  const colorsWith = (color: string, fill: string, own = {}) => {
    // This meets what the search asks of a layout: a chart placeholder on its last sheet, and body
    // text of at least 36.
    const layout = {
      sheets: [{ tree }],
      texts: [{ type: 'body', look: { size: 48, color, box } }],
      deco: [{ t: 'rect', ...box, fill }],
      context: { pal: { scheme: { ...scheme, ...own }, map: {} } },
    } as unknown as TemplateLayout
    return chartColorsOf({ slides: [] } as unknown as TemplateParts, () => layout, [layout])
  }
  // White has no chroma, so the search goes on to the blue rectangle under the figure. The pale
  // blue accent passes as quiet because more chroma is allowed here than for a plain grey.
  expect(colorsWith('#FFFFFF', '#2C4CC9')).toEqual({ isNew: true, quiet: '#C5D3E8', picked: '#2C4CC9' })
  // The figure's own colour is asked before that of the box, and this one is strong enough by
  // itself.
  expect(colorsWith('#E8573F', '#FFFFFF')).toMatchObject({ picked: '#E8573F' })
  // The dark blue has too little chroma and the box is white, so neither can mark a bar.
  expect(colorsWith('#20244F', '#FFFFFF')).not.toHaveProperty('picked')
  // A figure that glows on black is no colour for a bar on a pale page, but is on a dark one.
  const green = { accent3: '#00944A', accent5: '#A9B4B8', lt1: '#FFFFFF' }
  // On the white page the glowing green has too little contrast, so an accent of nearly the same
  // hue replaces it. The grey accent5 is darker than usual for quiet, but the contrast limit is
  // raised from 2 to 2.5 beside such a full tone.
  expect(colorsWith('#5CFF9D', '#101418', green)).toMatchObject({ quiet: '#A9B4B8', picked: '#00944A' })
  // With lt1 dark, the same green stands out from the page and is taken as it is.
  expect(colorsWith('#5CFF9D', '#101418', { ...green, lt1: '#101418' })).toMatchObject({ picked: '#5CFF9D' })
})
