/*
 * Builds a template whose boxes are pale except for its key figures and the request on its last
 * page, lays out a new deck in that template, and compares the fills of the boxes slide by slide.
 * The two card slides have the same content, so only their place in the deck can make them differ.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const [violet, coral, pale, yellow] = ['6633CC', 'CC3344', 'E8E8EE', 'F5B83D']

/** As many people draw them: the words stand in a box of their own. */
function card([x, y, w, h]: At, color: string, text: string, size = 18): string {
  // strongCards wants light words on dark fills, and dark ones on a bright fill such as the
  // yellow.
  const ink = color === pale || color === yellow ? '222222' : 'FFFFFF'
  const said = words(text, [x + 10, y + 10, w - 20, h - 20], size)
  // The run's properties come as a self-closing tag, which has to be opened to hold a fill.
  return block([x, y, w, h], color) + said.replace(/(<a:rPr[^>]*)\/>/, `$1>${fill(ink)}</a:rPr>`)
}

async function fillsLike(figures: string | string[], request: string) {
  // A single colour is found only at index 0; the later cards get it from the fallback.
  const row = (colors: string | string[], texts: string[], size?: number) =>
    texts.map((text, i) => card([50 + 290 * i, 150, 270, 150], [colors].flat()[i] ?? String(colors), text, size))
  // Five pages, as a request counts only from four on. The longest figure has 26 characters, over
  // the 12 allowed beside other text, and passes because it is its card's only text and large.
  const pages = [
    [],
    row(pale, ['Old maps', 'Full aisles', 'Late changes']),
    row(figures, ['38 %', '212 aisles', '0.4 % of all that was sold'], 40),
    row(pale, ['One', 'Two', 'Three']),
    [card([50, 150, 500, 200], request, 'Tell us one aisle'), card([570, 150, 340, 200], pale, 'Dana')],
  ]
  const frames = await framesOf(
    design('m', plain),
    pages.map((shapes, i) => ({ shapes: [placeholder('title', undefined, `Page ${i}`), ...shapes] })),
  )
  // With two metrics, only the first two of three figure colours can show.
  const metrics: SlideSpec = { layout: 'metrics', title: 'Now', metrics: [{ value: '9' }, { value: '74 %' }] }
  const cards: SlideSpec = { layout: 'cards', title: 'We ask', cards: [{ title: 'Join us' }, { title: 'Tell us' }] }
  const deck: DeckSpec = {
    title: 'Talk',
    theme: 'clarity',
    slides: [{ layout: 'title', title: 'x' }, cards, metrics, cards],
  }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const { slides } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  // The title slide is skipped, and each colour is listed once per slide, without its "#".
  return slides
    .slice(1)
    .map(({ els }) => [
      ...new Set(els.flatMap(one => (one.t === 'rect' && one.h > 50 && one.fill ? one.fill.slice(1) : []))),
    ])
}

test('key figures and what the last slide asks for stand in strong colours where the house has them so', async () => {
  expect(await fillsLike(violet, coral)).toEqual([[pale], [violet], [coral]])
  expect(await fillsLike(pale, pale)).toEqual([[pale], [pale], [pale]])
  // Each figure may have another one, also a yellow, and what it counts in the same text.
  expect((await fillsLike([violet, yellow, coral], coral))[1]).toEqual([violet, yellow])
})
