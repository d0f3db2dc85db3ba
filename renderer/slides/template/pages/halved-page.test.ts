/*
 * Checks when a template has a page for two texts side by side, and that a comparison is laid out
 * on it. The table of cases varies what is drawn between or behind two places on a layout and
 * looks at the part of the halved frame. The last test takes such a frame through layoutDeck and
 * measures where the texts end up.
 */
import { expect, test } from 'vitest'
import { type At, block, placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const sides = (first: At = [40, 100, 430, 380], second: At = [490, 100, 430, 380]) => [
  placeholder('title'),
  placeholder('obj', first),
  placeholder('obj', second),
]
/**
 * The places end at 470 and begin again at 490, so this line stands free between them at 479.5.
 */
const line = block([479.5, 110, 1, 360])
const panel = block([20, 90, 920, 400], 'DDDDDD')
const left = [block([20, 90, 440, 400], 'DDDDDD')]
/**
 * Between these panels the paper shows from 460 to 500, where the single panel of the other master
 * runs on. That difference is what marks the middle, as no line is drawn there.
 */
const panels = [...left, block([500, 90, 440, 400], 'DDDDDD')]
const onOther = (...shapes: string[]) => ({ shapes, layout: 'q/twoObj' })
const used = [{ shapes: [placeholder('title'), placeholder('obj')] }, onOther(placeholder('title'))]

// The second value is the layout expected, or undefined for no halved page. With the first slide
// alone, nothing uses the second master, so its layout doesn't count. The narrow text is 130 less
// wide than its neighbour, where less than 12 is allowed.
test.each([
  ['a hairline', 'm/twoObj', design('m', { ...plain, twoObj: [...sides(), line] }), [], []],
  ['a gap between panels on a finished slide', 'q/twoObj', design('m', plain, [panel]), used, panels],
  ['the same gap on no slide', undefined, design('m', plain, [panel]), used.slice(0, 1), panels],
  ['nothing drawn', undefined, design('m', { ...plain, twoObj: sides() }), [], []],
  ['a colour on one side', undefined, design('m', { ...plain, twoObj: [...left, ...sides(), line] }), [], []],
  ['a narrow text', undefined, design('m', { ...plain, twoObj: [...sides([40, 100, 300, 380]), line] }), [], []],
])('two texts have a page with %s: sides are compared on %s', async (_, part, first, slides, drawn) => {
  const frames = await framesOf(first, slides, [design('q', { twoObj: sides() }, drawn)])
  expect(frames.halved?.part).toBe(part)
})

test('each side of a comparison keeps to its own half, and three have the usual page', async () => {
  const columns = ['Before', 'Now', 'Later'].map(heading => ({
    heading,
    points: ['A point of some length', 'Another'],
  }))
  const deck: DeckSpec = {
    title: 'Talk',
    theme: 'clarity',
    slides: [2, 3].map(count => ({ layout: 'comparison', title: 'Sides', columns: columns.slice(0, count) })),
  }
  // The bar overlaps both places, from 450 to 510. With 0.02 × 960 = 19.2 kept free beside it, the
  // left half ends at 430.8 and the right one starts at 529.2.
  const [gap, ...others] = [block([450, 110, 60, 360], 'EEDDCC'), ...sides()]
  const template = inThemeOf(deck, await framesOf(design('m', { ...plain, twoObj: [gap ?? '', ...others] })))
  const { slides } = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template,
  })
  // The bar at 450 comes from the template, so finding it tells which page a slide was given.
  const pages = slides.map(({ els }) => ({
    isHalved: els.some(one => one.tpl && one.t === 'rect' && one.x === 450),
    texts: els.flatMap(one => (one.t === 'text' && one.name === 'Points' ? [one] : [])),
  }))
  expect(pages).toMatchObject([{ isHalved: true }, { isHalved: false }])
  const [left, right] = pages[0]?.texts ?? []
  expect((left?.x ?? 0) + (left?.w ?? 0)).toBeLessThan(440)
  expect(right?.x).toBeGreaterThan(520)
})
