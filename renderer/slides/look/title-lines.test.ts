import { expect, test } from 'vitest'
import { type TextElement, usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { paint } from '../template/template.fixture'
import { breakBeforeDrawings, inTwoLines, keepOnTone, keepUnderEdges } from './title-lines'

test('two lines of a title keep away from the edge of the sheet over them, also on a cover, unless they go on from the top of their own place', async () => {
  const theme = pickDeckTheme({})
  const sheet = { t: 'rect' as const, x: 0, y: 32, w: 960, h: 508, fill: '#FFFFFF' }
  const ground = await paint([{ t: 'rect', ...usualPage, fill: '#2060A0' }, sheet])
  // Gives the title's `y` after the call. Each written line counts as 34 high, so a break in
  // `words` makes the box 68 high.
  const topOf = (words: string, own: Partial<TextElement> = {}, bare = false) => {
    const m = { width: () => 400, text: () => ({ h: 34 * words.split('\n').length }) } as unknown as TextMeasurer
    const place = { x: 100, y: 20, w: 700, h: 90, valign: 'middle' as const, size: 28, line: 34, font: 'head' as const }
    const paras = [{ runs: [{ text: words }] }]
    const title: TextElement = { t: 'text', name: 'Title', ...place, paras, color: '#000000', ...own }
    keepUnderEdges({ slide: { els: [title], bare }, theme, m, ground, tell() {} })
    return title.y
  }
  const long = 'Owls hunt\nat night'
  // One line is 34 high, less than 1.5 × 34 = 51, and is left alone. Two lines centred in the
  // place begin at 31, and 0.6 × 28 = 16.8 above them must be even, too. The sheet begins at 32,
  // so they need 17.8 more, and the first step that suffices is 20.
  expect([topOf('Owls'), topOf(long), topOf(long, {}, true)]).toEqual([20, 40, 40])
  const typed = { valign: 'top' as const, inherits: { scale: 1, closer: 0, size: 28 } }
  expect(topOf(long, typed)).toBe(20)
})

test('a title on two lines breaks before a word that leads on', () => {
  // The words are 36 long. The gap at 17 is nearest to the middle and costs 2/36, about 0.06. The
  // one at 22 costs 8/36 - 0.25, about -0.03, as "by" leads on, and wins. A single word has no
  // gap, hence `undefined`.
  const broken = (text: string) => inTwoLines({ runs: [{ text }] })?.runs[0]?.text
  expect([broken('Approve the seven labs by 9 February'), broken('Owls')]).toEqual([
    'Approve the seven labs\nby 9 February',
    undefined,
  ])
})

test('a title takes two lines before a drawing, and one on a photograph, whose tones change under any words', async () => {
  const theme = pickDeckTheme({})
  const m = { width: () => 400, text: () => ({ h: 34 }) } as unknown as TextMeasurer
  // Each tone reaches from its `x` to the right side of the page, over those before it, so the
  // list paints upright stripes.
  const linesOn = async (...tones: [x: number, fill: string][]) => {
    const ground = await paint(tones.map(([x, fill]) => ({ t: 'rect', ...usualPage, x, w: usualPage.w - x, fill })))
    const place = { x: 100, y: 40, w: 700, h: 90, size: 28, line: 34, font: 'head' as const, color: '#000000' }
    const title: TextElement = { t: 'text', ...place, paras: [{ runs: [{ text: 'Owls hunt' }] }] }
    title.fills = { type: 'title' }
    breakBeforeDrawings({ slide: { els: [title] }, theme, m, ground, tell() {} })
    return title.paras[0]?.runs[0]?.text.split('\n').length
  }
  // The words end at 500, and the look ahead goes one letter size further, to 528, so it meets the
  // edge at 504. In the second case tones change under the words already, and that edge no longer
  // counts.
  expect(await linesOn([0, '#FFFFFF'], [504, '#E0E0E0'])).toBe(2)
  expect(await linesOn([0, '#FFFFFF'], [200, '#F4F4F4'], [350, '#EAEAEA'], [504, '#E0E0E0'])).toBe(1)
})

test("a cover's title stays on its cloud in shorter lines, and in its middle rather than at the edge, unless other words begin there", async () => {
  const theme = pickDeckTheme({})
  const cloud = { t: 'rect' as const, x: 96, y: 180, w: 520, h: 160, fill: '#FFFFFF' }
  const ground = await paint([{ t: 'rect', ...usualPage, fill: '#DDEEFF' }, cloud])
  const textAt = (name: string, x: number, y: number): TextElement => {
    const look = { w: 800, h: 100, size: 32, line: 40, font: 'head' as const, color: '#000000' }
    return { t: 'text', name, x, y, ...look, paras: [{ runs: [{ text: 'Owls' }] }] }
  }
  const titleOf = (width: number, subtitle: number) => {
    // Wraps by width alone: 700 at size 32 in a place 500 wide makes two lines, 80 high.
    const text = (_: unknown, w: number, { size }: TextElement) => ({ h: 40 * Math.ceil((width * size) / 32 / w) })
    const m = { width: (_: unknown, { size }: TextElement) => (width * size) / 32, text } as unknown as TextMeasurer
    const title = textAt('Title', 100, 220)
    keepOnTone({ slide: { els: [title, textAt('Subtitle', subtitle, 400)], bare: true }, theme, m, ground, tell() {} })
    return title
  }
  // The cloud goes from 96 to 616 and the words from 100 to 500. That leaves 4 and 116 beside
  // them, so they move by (116 - 4) / 2 = 56. A subtitle that begins at 100, too, holds the title
  // there.
  expect([titleOf(400, 300).x, titleOf(400, 100).x]).toEqual([156, 100])
  const long = titleOf(700, 300)
  // At 700 wide it would leave the cloud. Full size is tried first, and two lines of 40 fit into
  // the height of 100, so the letters needn't shrink.
  expect([long.size, long.x + long.w < 616]).toEqual([32, true])
})
