/*
 * Builds slides as XML strings, a chart with shapes around it, and checks which look is taken from
 * the words that explain the chart. The slide tests share one stubbed layout that draws nothing,
 * so what they find comes from the slide's own shapes. The last test goes through a whole design
 * instead, where the words stand in a layout's place.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder, prefixes, shape, xfrm } from '../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { TemplateLayout } from '../layouts'
import { noteUnder } from '../old-slides/tables/table-notes'
import { design, framesOf, plain } from '../template.fixture'
import { remarkBesideCharts } from './chart-remarks'

/**
 * One point is 12700 EMU, so this k brings the positions in results back to the numbers that the
 * shapes are given here. A line counts as 'head' only if its typeface is the major one, Georgia.
 */
const context = {
  k: 1 / 12700,
  pal: { scheme: {}, map: {} },
  theme: { major: { latin: 'Georgia' }, minor: {}, lines: [], fills: [] },
}
const layoutOf = () => ({ context, sheets: [], plates: [] }) as unknown as TemplateLayout

/**
 * A card needs this preset: plateOf takes rect, roundRect or an outline of more than three
 * segments, and without a plate boxAround gives up the whole remark.
 */
const rect = '<a:prstGeom prst="rect"/>'
const chart = `<p:graphicFrame>${xfrm([40, 100, 500, 300]).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><c:chart xmlns:c="c"/></a:graphic></p:graphicFrame>`
const words = (at: At, size: number, text: string) =>
  shape(
    xfrm(at) + rect,
    `<p:txBody><a:bodyPr/><a:p><a:r><a:rPr sz="${size}00">${fill('DD3311')}</a:rPr><a:t>${text}</a:t></a:r></a:p></p:txBody>`,
  )
/**
 * Both start at x 580, right of the chart's edge at 540, and so form one column. 31% is a figure
 * as it is a short number and 48 is at least 1.6 × 18 = 28.8.
 */
const [figure, below] = [words([580, 130, 240, 60], 48, '31%'), words([580, 200, 240, 90], 18, 'of all that is sold')]
/**
 * It reaches from 560 to 840 and from 115 to 315, around both texts. The inset is thus 580 − 560 =
 * 20 and 130 − 115 = 15, and 15 is under 0.15 × 200 = 30, so the words count as starting from the
 * top.
 */
const card = shape(xfrm([560, 115, 280, 200]) + rect + fill('FFEEDD'))

// Each look names only what its case is about, as toMatchObject ignores other keys. The numbers
// follow from the shapes: a shadow at 568 behind a card at 560 gives x 8, and a chart's card that
// ends at 20 + 530 = 550 leaves a gap of 10.
test.each([
  ['a large figure', figure + below, { figure: { size: 48, color: '#DD3311' }, words: { size: 18 }, y: 130 }],
  [
    'the same on a card',
    card + figure + below,
    { box: { fill: '#FFEEDD', inset: { x: 20, y: 15 }, isFromTop: true }, y: 115 },
  ],
  [
    'on one with a bar along it, over plain words',
    card +
      shape(xfrm([560, 115, 6, 200]) + rect + fill('228844')) +
      words([580, 130, 240, 160], 48, '31%').replace(
        '</a:p>',
        '</a:p><a:p><a:r><a:rPr sz="1800" b="1"/><a:t>In May</a:t></a:r></a:p><a:p><a:r><a:rPr sz="1400"/><a:t>of all that is sold</a:t></a:r></a:p>',
      ),
    { box: { edge: { side: 'left', size: 6, color: '#228844' } }, words: { bold: false, size: 18 } },
  ],
  [
    'on one with a hard shadow',
    card.replace(/x="\d+"/, `x="${568 * 12700}"`).replace('FFEEDD', '111111') + card + figure + below,
    { box: { fill: '#FFEEDD', shadows: [{ fill: '#111111', x: 8, y: 0 }] } },
  ],
  [
    'on a card as high as that of the chart, beside it',
    shape(xfrm([20, 80, 530, 340]) + rect + fill('FFFFFF')) +
      shape(xfrm([560, 80, 280, 340]) + rect + fill('FFEEDD')) +
      figure +
      below,
    { box: { fill: '#FFEEDD' }, gap: 10 },
  ],
  ['only words', below, { words: { size: 18 } }],
  [
    'words along a rule, under a heading',
    shape(xfrm([560, 110, 3, 280]) + rect + fill('228844')) +
      words([580, 110, 240, 280], 18, 'What it means')
        .replace('</a:p>', '</a:p><a:p><a:r><a:t>Every second owl sleeps by day</a:t></a:r></a:p>')
        .replace('sz="1800"', 'sz="1800" b="1"'),
    { words: { bold: false }, side: { color: '#228844', inset: 20 } },
  ],
  [
    'a figure in the typeface of titles, over words in their own',
    words([580, 130, 240, 160], 48, '31%')
      .replace('</a:rPr>', '<a:latin typeface="Georgia"/></a:rPr>')
      .replace('</a:p>', '</a:p><a:p><a:r><a:rPr sz="1800"/><a:t>of all that is sold</a:t></a:r></a:p>'),
    { figure: { font: 'head' }, words: { font: 'body' } },
  ],
  ['below it', words([40, 410, 500, 60], 18, 'Every second owl'), { isBelow: true }],
  ['not the small print there', words([40, 410, 500, 20], 12, 'Counted in May'), undefined],
  [
    'several figures',
    figure + below + words([580, 300, 240, 60], 48, '12%'),
    { figure: { size: 48 }, words: { size: 18 } },
  ],
])('what explains a chart is %s', (_, shapes, look) => {
  const xml = `<p:sld ${prefixes}><p:cSld><p:spTree>${chart}${shapes}</p:spTree></p:cSld></p:sld>`
  // The chart's XML must be there, or bars drawn by hand would be looked for, and must not name a
  // pie or doughnut, whose neighbours may be the names of slices.
  const parts = { slides: [{ part: '', xml, rels: {}, layout: '', charts: ['<c/>'] }] } as unknown as TemplateParts
  const found = remarkBesideCharts(parts, layoutOf)
  if (look) expect(found).toMatchObject(look)
  else expect(found).toBeUndefined()
})

test('what explains bars that were drawn one by one stands on a card, as other words may be their names', () => {
  // All three end at y 400 and together reach from x 40 to 480, so the words at 580 stand to their
  // right.
  const bars = [100, 200, 300]
    .map((h, i) => shape(xfrm([40 + 160 * i, 400 - h, 120, h]) + rect + fill('3355AA')))
    .join('')
  const remarkIn = (shapes: string) => {
    const xml = `<p:sld ${prefixes}><p:cSld><p:spTree>${bars}${shapes}</p:spTree></p:cSld></p:sld>`
    return remarkBesideCharts(
      { slides: [{ part: '', xml, rels: {}, layout: '' }] } as unknown as TemplateParts,
      layoutOf,
    )
  }
  expect(remarkIn(card + figure + below)).toMatchObject({ box: { fill: '#FFEEDD' }, figure: { size: 48 } })
  // The same words without the card are dropped, though beside a real chart they would do.
  expect(remarkIn(below)).toBeUndefined()
})

test('new captions look as the small words below charts, and larger ones there are none', () => {
  const captionLike = (size: number) => {
    // In the replacement, $& stands for the matched text, so the first run keeps its tag and gains
    // the italic attribute.
    const caption = words([40, 410, 500, 30], size, 'Fig. 1. Owls by hour').replace('<a:rPr', '$& i="1"')
    const slides = [
      {
        part: 's',
        layout: 'l',
        rels: {},
        xml: `<p:sld ${prefixes}><p:cSld><p:spTree>${chart}${caption}</p:spTree></p:cSld></p:sld>`,
      },
    ]
    return noteUnder('chart', { slides }, layoutOf)
  }
  expect(captionLike(14)).toMatchObject({ size: 14, color: '#DD3311', italic: true })
  expect(captionLike(20)).toBeUndefined()
})

test('what explains a chart stands on the panel that a layout keeps for it, whether it draws that or fills the place', async () => {
  // The heights matter for isTall, which needs more than 0.8 × 360 = 288: the panel has 360 and
  // the filled place 320.
  const chart = placeholder('chart', [40, 100, 560, 360])
  const text = placeholder('body', [640, 120, 260, 320], 'What it means')
  const filled = text.replace('</p:spPr>', `${rect}${fill('FFEEDD')}</p:spPr>`)
  const remarkOn = async (shapes: string[]) => {
    // No slides are passed, so the remark can come only from the layout. It has a single place for
    // a chart, as emptyPage skips a layout with several.
    const { chart } = await framesOf(design('m', { ...plain, cust: [placeholder('title'), ...shapes] }))
    return chart?.remark
  }
  const onPanel = { box: { fill: '#FFEEDD' }, isTall: true }
  expect(await remarkOn([chart, block([620, 100, 300, 360], 'FFEEDD'), text])).toMatchObject(onPanel)
  expect(await remarkOn([chart, filled])).toMatchObject(onPanel)
  // Words in a layout's place count only on a box, so a bare place lends nothing.
  expect(await remarkOn([chart, text])).toBeUndefined()
})
