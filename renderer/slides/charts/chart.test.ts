/*
 * Checks charts by their finished markup. The helper `draw` builds a small spec, runs it through
 * chartSvg at 600 by 300, parses the result into a detached div and hands back readers for
 * attributes and texts, so a DOM has to be present. The readers keep document order, which in SVG
 * is also painting order, and many expectations rest on it. Ticks, series colours and the choice
 * of zoom are also tested without `draw`.
 */
import { expect, test } from 'vitest'
import { chroma, colorDistance, contrast } from '../../../shared/slides/colors'
import type { ChartSpec } from '../../../shared/slides/deck'
import { deckThemes } from '../../../shared/slides/themes'
import { chartSvg } from './chart'
import { colorsOfSeries, seriesColor } from './chart-colors'
import { chartInLargestWords } from './largest-words'
import { niceTicks } from './ticks'

const theme = deckThemes.clarity

/** Series are named a, b, c …, labels A, B, C … */
function draw(values: number[][], more: Partial<ChartSpec> = {}, lang?: string, look = theme) {
  const series = values.map((values, i) => ({ name: String.fromCharCode(97 + i), values }))
  const labels = (values[0] ?? []).map((_, i) => String.fromCharCode(65 + i))
  const box = document.createElement('div')
  // `more` is spread last, so a test may replace the type, the labels or even the series made from
  // the numbers. An undefined `lang` falls back to en-US within chartSvg.
  box.innerHTML = chartSvg({ type: 'bar', labels, series, ...more }, look, { w: 600, h: 300 }, { lang })
  const all = (selector: string, name: string) =>
    [...box.querySelectorAll(selector)].map(node => node.getAttribute(name))
  const texts = (selector = 'text') => [...box.querySelectorAll(selector)].map(node => node.textContent)
  return { all, texts, ticks: texts('text[text-anchor=end]') }
}

test('a line that grows much begins at zero, so that it seems to grow no more than it does', () => {
  // A lowest value under 0.65 of the highest starts the axis at zero: 800 / 1280 is 0.625 and
  // does, 900 / 1280 is about 0.70 and does not, so its first tick is 800.
  const [much, little] = [
    [800, 1280],
    [900, 1280],
  ].map(values => draw([values], { type: 'line' }).ticks[0])
  expect([much, little]).toEqual(['0', '800'])
})

// For whole values a step of 2.5 is ruled out, so 3 to 12 goes up in fives. In the last row the
// span exceeds the largest double and becomes Infinity, and no ticks may come of it.
test.each([
  [3, 12, true, [0, 2.5, 5, 7.5, 10, 12.5]],
  [3, 12, true, [0, 5, 10, 15], 'whole'],
  [3, 12, false, [2, 4, 6, 8, 10, 12, 14]],
  [1, 31, false, [0, 10, 20, 30, 40]],
  [0, 0, true, [0, 0.2, 0.4, 0.6, 0.8, 1]],
  [-7, -2, true, [-8, -6, -4, -2, 0]],
  [1e-7, 4e-7, true, [0, 1e-7, 2e-7, 3e-7, 4e-7]],
  [-1e308, 1e308, false, []],
])('ticks from %d to %d', (least, most, fromZero, ticks, kind = '') => {
  expect(niceTicks(least, most, fromZero, kind === 'whole')).toEqual(ticks)
})

test('few bars have their numbers and need neither an axis nor a grid, and many have these instead', () => {
  const { all, texts } = draw([[-2, 6]], { unit: '%' })
  // The only line left is the one at zero, and the loss hangs from it, so the top of the first bar
  // has to equal that line's y.
  expect([texts(), all('line', 'y1')]).toEqual([['A', 'B', '−2%', '6%'], all('rect', 'y').slice(0, 1)])
  const [loss = 0, gain = 0] = all('rect', 'height').map(Number)
  expect(gain / loss).toBeCloseTo(3)
  // One series with 17 labels is over the limit of 16 bars for written numbers, so the axis comes
  // back.
  expect(draw([Array(17).fill(6)], { unit: '%' }).ticks).toEqual(['0%', '2%', '4%', '6%'])
  // For nothing, nothing is drawn.
  expect(draw([[0, 6]]).all('rect', 'height')[0]).toBe('0')
  expect(draw([[0, 6]], { type: 'hbar' }).all('rect', 'width')).toContain('0')
  expect(draw([Array(17).fill(1)]).texts('[font-weight="600"]')).toEqual([])
})

test('numbers side by side have as many decimals, but none for the sake of one that is far smaller', () => {
  const numbers = (...values: number[]) => draw([values]).texts('[font-weight="600"]')
  // 6.4 turns its neighbours into 9.0 and 0.0, but 0.125 does not force decimals on 300. The tiny
  // value only has to be written without an exponent.
  expect([
    numbers(6.4, 9, 0),
    numbers(12, 3),
    numbers(300, 12, 0.125),
    numbers(2400.52, 693.3),
    numbers(1e-150),
  ]).toEqual([
    ['6.4', '9.0', '0.0'],
    ['12', '3'],
    ['300', '12', '0.125'],
    ['2,401', '693.3'],
    [expect.stringMatching(/^0\.0+$/)],
  ])
})

test('a limit is a line without points, below the one that is measured against it', () => {
  const { all } = draw(
    [
      [3, 5, 8],
      [6, 6, 6],
    ],
    { type: 'line' },
  )
  expect(all('circle', 'r')).toHaveLength(3)
  // The first polyline is painted lowest. The back reference demands one y for all three points,
  // which only the series of sixes has.
  expect(all('polyline', 'points')[0]).toMatch(/^\S+,(\S+) \S+,\1 \S+,\1$/)
})

test('a name that is picked out is whole, too, though its bold letters need a second line, and written lines stay', () => {
  const under = (...labels: string[]) =>
    draw([labels.map(() => 5)], { labels, highlight: labels[1] }).texts('text[text-anchor=middle]')
  const [wide, wider] = ['Barn owls in spring', 'Tawny owls in spring']
  expect(under(wide, wider, wide, wide).join(' ')).not.toContain('…')
  expect(under('Barn\nowls', 'Bats')).toEqual(expect.arrayContaining(['Barn', 'owls', 'Bats']))
})

test('numbers that would touch over their bars are shortened, or left to the axis', () => {
  // Two series share 0.74 of a slot, so one number has 111 units for two labels, 44.4 for five and
  // 27.75 for eight. Eight labels make 16 bars, still within the limit, so there it is the width
  // that drops the numbers.
  const thousands = (count: number) => Array.from({ length: 2 }, () => Array(count).fill(135_000))
  const numbers = (count: number, lang?: string) => draw(thousands(count), {}, lang).texts('[font-weight="600"]')[0]
  expect([numbers(2), numbers(5), numbers(5, 'zh-CN'), numbers(8, 'zh-CN')]).toEqual([
    '135,000',
    '135K',
    '13.5万',
    undefined,
  ])
})

test('series can always be told apart', () => {
  const colorsOf = (type: ChartSpec['type'], ...own: string[]) => {
    const series = ['a', 'b'].map(name => ({ name, values: [1, 2] }))
    return colorsOfSeries({ type, labels: ['A', 'B'], series }, { ...theme, accent: own[0] ?? '', series: own })
  }
  expect(new Set(colorsOf('line', '#B4C7E7')).size).toBe(2)
  // Two reds of one lightness are no neighbours.
  expect(colorsOf('bar', '#2F7D57', '#B8532F', '#22312B')[1]).not.toBe('#B8532F')
  // As lines, orange and red would pass for one.
  const warm = ['#E88A5C', '#C03F18', '#1B2A57']
  expect(['line' as const, 'bar' as const].map(type => colorsOf(type, ...warm)[1] === warm[1])).toEqual([false, true])
})

test('the line that is picked out ends in its number, unless it is back where it began', () => {
  // The number is left out when the end differs from the start by less than a quarter of the
  // range: from 1 over 8 to 2 that is 1 against 1.75. The comparison is strict, so a line that is
  // flat throughout keeps its number.
  const endOf = (...values: number[]) =>
    draw([values, [9, 9, 9]], { type: 'line', highlight: 'a' }).texts('text[font-weight="700"]')
  expect([endOf(1, 4, 8), endOf(1, 8, 2)]).toEqual([['8'], []])
})

test('small values can be told apart, a long unit is written once, and names are only text', () => {
  // Only units of up to two characters stand behind each number, so USD moves to the title. An
  // unescaped `<b>` would be parsed as an element and vanish from the text.
  const { ticks, texts } = draw([[0.004, 0.012]], { type: 'line', unit: 'USD', axis: '<b>Cost' })
  expect(ticks).toEqual(['0', '0.0025', '0.005', '0.0075', '0.01', '0.0125'])
  expect(texts()).toContain('<b>Cost (USD)')
  expect(draw([[0.004, 0.012]]).texts()).toEqual(expect.arrayContaining(['0.004', '0.012']))
  // Two characters are short enough, but a currency sign with something after it counts as long,
  // so $m goes to the title too.
  const millions = draw([[-2, 6]], { unit: '$m', axis: 'Profit' })
  expect(millions.texts()).toEqual(expect.arrayContaining(['−2', 'Profit ($m)']))
  expect(draw([[2, 6]], { unit: 'kroner' }).texts()).toContain('kroner')
})

test('numbers are written in the way of their language, alike on all of an axis', () => {
  const values = [[4100, 12_000.4]]
  expect(draw(values, {}, 'nb-NO').texts()).toEqual(expect.arrayContaining(['4\u00a0100', '12\u00a0000']))
  expect(draw(values, { type: 'line' }, 'nb-NO').ticks).toContain('5\u00a0000')
  // Spanish formatting usually leaves four digits ungrouped; beside 12.000 the point is wanted in
  // 4.100 as well.
  expect(draw(values, { type: 'hbar' }, 'es-ES').texts()).toEqual(expect.arrayContaining(['4.100', '12.000']))
  expect(draw([[3.5, 12]], { type: 'line' }, 'fr-FR').ticks).toEqual(['0', '2,5', '5', '7,5', '10', '12,5'])
})

test('labels that are too long for their bars stand in two lines, and all of them are there', () => {
  const labels = ['Mill Valley', 'Lakeside', 'Upper Farms', 'St Bride', 'Harbour', 'Old Town', 'New Town', 'West End']
  const { texts } = draw([Array(8).fill(7)], { type: 'line', labels })
  expect(texts()).toEqual(expect.arrayContaining(['Mill', 'Valley', 'Lakeside', 'Upper', 'Farms', 'Bride', 'End']))
})

test('all series are named, however long their names are', () => {
  const { all, texts } = draw([[1], [2], [3]], {
    series: ['left', 'a series with a long name', 'x'.repeat(99)].map(name => ({ name, values: [1] })),
    axis: 'Accuracy',
  })
  expect(texts().slice(0, 4)).toEqual([
    'left',
    'a series with a long name',
    expect.stringMatching(/^x{50,}…$/),
    'Accuracy',
  ])
  // Three legend names come before the title in the markup. The first two share a line, the long
  // one fills its own, and the title stands below.
  const [first = 0, second = 0, third = 0, title = 0] = all('text', 'y').map(Number)
  expect([second - first, third - second > 0, title - third > 0]).toEqual([0, true, true])
  expect(Math.min(...all('rect', 'x').map(Number))).toBeGreaterThanOrEqual(0)
})

test('what is picked out has the accent and lies on top; the rest is grey', () => {
  expect(draw([[1, 2]], { highlight: 'B' }).all('rect', 'fill')).toEqual(['#C3CAD4', theme.accent])
  const lines = draw(
    [
      [1, 1234.5],
      [2, 3],
      [4, 5],
    ],
    { type: 'line', highlight: 'a', unit: 'USD' },
  )
  // Series a comes first in the data, but its polyline is the last one, so that the others cannot
  // cover it.
  const [first, second, last] = lines.all('polyline', 'stroke')
  const isQuiet = (color?: string | null) => !!color && chroma(color) < 30 && contrast(color, theme.bg) > 2.5
  expect([isQuiet(first), isQuiet(second), last]).toEqual([true, true, theme.accent])
  expect(lines.texts().at(-1)).toBe('1,235')
  // Behind its point, and within the grid, which has room after the last point, too.
  const [grid = 0, point = 0, number = 0] = [
    lines.all('line', 'x2').at(-1),
    lines.all('circle', 'cx').at(-1),
    lines.all('text', 'x').at(-1),
  ].map(Number)
  expect([number > point, grid > number]).toEqual([true, true])
  // The axis has the long unit.
  expect(
    draw([Array(20).fill(7)], { type: 'line', highlight: 'a', unit: 'million euros' })
      .texts()
      .at(-1),
  ).toBe('7')
})

test('the last number of a picked line stays clear of the legend over it', () => {
  const chart: Partial<ChartSpec> = { type: 'line', highlight: 'a', axis: 'Share' }
  const { all, texts } = draw(
    [
      [22, 68],
      [65, 65],
    ],
    chart,
  )
  // Both readers take the same elements in the same order, so the index of 68 finds its y. Legend
  // words have their baseline at 16.
  expect(Number(all('text', 'y')[texts().indexOf('68')])).toBeGreaterThan(32)
})

test.each(['#00C2A8', '#2E7D4F', '#FFFFFF', '#FFC857'])(
  "beside a highlight on a company's dark page, the other bars show: %s",
  accent => {
    const chart: ChartSpec = {
      type: 'bar',
      labels: ['A', 'B'],
      series: [{ name: 'a', values: [1, 2] }],
      highlight: 'B',
    }
    const dark = { ...theme, accent, bg: '#0C1420', text: '#FFFFFF', muted: '#5A6472' }
    const [other, picked] = ['A', 'B'].map(label => seriesColor(chart, dark, 0, label)) as [string, string]
    expect(contrast(other, dark.bg)).toBeGreaterThanOrEqual(3)
    expect(colorDistance(other, picked)).toBeGreaterThan(70)
  },
)

test('a highlight that names a label of several series leaves them their colours', () => {
  const [values, plain] = [
    [
      [1, 2],
      [3, 4],
    ],
    ['#5B7350', '#B9BDB4'],
  ]
  // Bars come series by series: a over A, a over B, b over A, b over B. So `first` and `second`
  // belong to the picked label and keep the given colours. Legend swatches are 10 wide, which the
  // selector uses.
  const [one = '', first, other = '', second] = draw(values, { highlight: 'B' }, undefined, { ...theme, series: plain })
    .all('rect[y]:not([width="10"])', 'fill') // without the legend
    .map(String)
  expect([first, second]).toEqual(plain)
  expect(new Set([one, other, ...plain]).size).toBeGreaterThan(2)
  for (const beside of [one, other]) expect(contrast(beside, theme.bg)).toBeGreaterThan(1.6)
})

test('a ranking shows all series and names them', () => {
  const { all, texts } = draw(
    [
      [1, 2],
      [3, 4],
    ],
    { type: 'hbar' },
  )
  expect(texts()).toEqual(['a', 'b', 'A', '1', '3', 'B', '2', '4'])
  expect(new Set(all('rect', 'fill')).size).toBe(2)
})

test('a ranking goes by magnitude, and long names have two lines before they are shortened', () => {
  const { all, texts } = draw([[-5, 10]], { type: 'hbar', labels: ['long '.repeat(12), 'B'], unit: 'USD' })
  // Both signs share one scale, so −5 is half as wide as 10, and the two bars have to meet at
  // zero.
  const [half, whole] = all('rect', 'width').map(Number)
  expect(half).toBeCloseTo((whole ?? 0) / 2, 1)
  const [loss = 0, gain = 0] = all('rect', 'x').map(Number)
  expect(loss + (half ?? 0)).toBeCloseTo(gain, 1)
  const cut = expect.stringMatching(/^long.{10,30}…$/)
  expect(texts()).toEqual([cut, cut, '−5 USD', 'B', '10 USD'])
  const sold = (unit: string, lang?: string) => draw([[-7.4]], { type: 'hbar', unit }, lang).texts()[1]
  expect([sold('£m'), sold('R$ mi', 'pt-BR'), sold('¢'), sold('CHF'), sold('°C'), sold('%')]).toEqual([
    '−£7.4m',
    '−R$ 7,4 mi',
    '−7.4¢',
    '−CHF 7.4',
    '−7.4 °C',
    '−7.4%',
  ])
  expect([sold('t'), sold('s'), sold('m³'), sold('x'), sold('M')]).toEqual([
    '−7.4 t',
    '−7.4 s',
    '−7.4 m³',
    '−7.4x',
    '−7.4M',
  ])
  expect([sold('€', 'de-DE'), sold('%', 'de-DE'), sold('%', 'tr-TR')]).toEqual(['−7,4 €', '−7,4 %', '−%7,4'])
  expect([sold('k€', 'fr-FR'), sold('k€')]).toEqual(['−7,4 k€', '−7.4k€'])
  expect(draw([[1, 2]], { type: 'hbar', axis: 'Funding' }).texts()).toEqual(['Funding', 'A', '1', 'B', '2'])
  const support = draw([[1, 2]], { type: 'hbar', labels: ['Customer service and support centre', 'B'] })
  expect(support.texts().slice(0, 2)).toEqual(['Customer service', 'and support centre'])
})

test('words are as large as the room allows without losing any', () => {
  const widthOf = (count: number, more: Partial<ChartSpec> = {}) => {
    const labels = Array.from({ length: count }, (_, i) => `Week ${i + 1}`)
    const chart: ChartSpec = { type: 'bar', labels, series: [{ name: 'a', values: labels.map(() => 7) }], ...more }
    // The viewBox is 600 / zoom wide, so 400 means the largest zoom of 1.5 and 600 means none. At
    // 300 high even 1.5 leaves 200, above the 190 that bars ask for, so thirty bars are held back
    // only by words that would be cut or left out.
    return Number(/viewBox="0 0 ([\d.]+)/.exec(chartInLargestWords(chart, theme, { w: 600, h: 300 }, {}))?.[1])
  }
  expect([widthOf(4), widthOf(30), widthOf(5, { type: 'hbar' }), widthOf(20, { type: 'hbar' })]).toEqual([
    400, 600, 400, 600,
  ])
})
