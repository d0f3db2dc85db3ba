/*
 * Runs whole sets of slides through framesOf and checks which colours come first for accents and
 * for fills. The slides of a house repeat the same shapes, and its theme is made by swapping
 * colours in the shared theme's XML. Only the front of each list is compared, so later colours may
 * change freely.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, themeXml, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

const said = 'All that is to be said on this page. '.repeat(5)
const box = (color: string) => block([100, 300, 300, 100], color)

const mark = (color: string) =>
  words('!', [40, 420, 80, 30]).replace('<a:rPr sz="1800"/>', `<a:rPr sz="1800">${fill(color)}</a:rPr>`)

/**
 * By default the theme stays as it is, since 4472c4 is replaced by itself.
 */
async function colorsOf(shapes: string[], main = '4472c4') {
  const text = words(said, [40, 110, 880, 120])
  const slides = Array.from({ length: 5 }, () => ({ shapes: [placeholder('title'), text, ...shapes] }))
  const house = { ...design('m', plain), theme: themeXml.replace('4472c4', main) }
  const { content } = await framesOf(house, slides)
  return content.colors
}

test.each([
  [
    'black, words stay so, and data has the colour of its boxes',
    [box('C8327A')],
    { accents: ['#333333'], fills: ['#C8327A'] },
  ],
  [
    'black but for one, the colour is for words, too',
    [box('C8327A'), mark('C8327A')],
    { accents: ['#C8327A'], fills: ['#C8327A'] },
  ],
  [
    'black, or in a main colour that is nearly so, new ones have that, too',
    [box('1C4332'), mark('1C4332')],
    { accents: ['#1C4332'], fills: ['#1C4332'] },
    '1C4332',
  ],
])("where a house's words are %s", async (_, shapes, colors, main?: string) => {
  // Without any colours both lists are undefined, and the comparison fails rather than the
  // destructuring.
  const { accents, fills } = (await colorsOf(shapes, main)) ?? {}
  expect({ accents: accents?.slice(0, 1), fills: fills?.slice(0, 1) }).toEqual(colors)
})

test.each([
  ['4472c4', 'ed7d31'],
  ['BBE0E3', '333399'],
])(
  'beside the green around its pages, a house has the orange of its boxes, and neither #%s nor #%s nor the red of a pasted page',
  async (...usual) => {
    // The first row leaves the theme unchanged; the second puts its two colours in the places of
    // the old ones, in order.
    const theme = ['4472c4', 'ed7d31'].reduce((xml, color, i) => xml.replace(color, usual[i] ?? ''), themeXml)
    const shapes = [placeholder('title'), words(said, [40, 110, 880, 120]), mark('CC0000')]
    const house = { ...design('m', plain, [block([0, 0, 960, 90], '007A3D')]), theme }
    const own = { shapes: [...shapes, block([100, 300, 100, 50], 'FF6600')] }
    // Its box covers 144000, more than the 35000 of the seven orange ones together, so area alone
    // would put the red of this single page first.
    const pasted = { shapes: [...shapes, block([100, 300, 800, 180], '800000')] }
    for (const slides of [Array(5).fill(own), [...Array(7).fill(own), pasted]]) {
      const { content } = await framesOf(house, slides)
      expect(content.colors?.fills?.slice(0, 2)).toEqual(['#007A3D', '#FF6600'])
    }
  },
)
