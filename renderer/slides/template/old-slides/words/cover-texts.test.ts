/*
 * Draws small decks with a cover and nine equal pages, has their frames worked out, and checks
 * what is kept of the cover. One test looks for texts that must not be there, one lays out a new
 * deck on the old cover, and one reads the size of its title. The shapes are made once and shared,
 * so a change to them touches the last test only.
 */
import { expect, test } from 'vitest'
import { fill, picture, placeholder, words } from '../../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../../shared/slides/deck'
import { usualPage } from '../../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../../shared/slides/themes'
import { inThemeOf } from '../../../deck/template-theme'
import { layoutDeck } from '../../../layouts'
import { design, framesOf, plain } from '../../template.fixture'

const end = '</a:t></a:r></a:p>'
const line = (text: string, size: number, color: string) =>
  `<a:p><a:r><a:rPr sz="${100 * size}">${fill(color)}</a:rPr><a:t>${text}${end}`
/**
 * The first paragraph comes from `words`. As `replace` with a string changes only the first match,
 * the others are put right behind that paragraph, within the same text.
 */
const written =
  (first: string, size: number, ...others: string[]) =>
  (at: [number, number, number, number]) =>
    words(first, at, size).replace(end, end + others.join(''))

/**
 * The empty paragraph is the free line that sets the occasion apart from the title.
 */
const title = written('Why owls hoot', 40, '<a:p/>', line('Barn Day', 24, 'AA0000'), line('14 June 2018', 24, 'AA0000'))
const speaker = written('Olga Owl, MD', 30, line(`Barn School ${'by the old mill '.repeat(12)}`, 30, '000000'))
const mark = words('Owl University', [120, 10, 400, 40])
const shapes = [picture('photo', [40, 10, 60, 60]), mark, title([40, 120, 880, 200]), speaker([40, 380, 880, 100])]
const page = { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'They see at night')] }

test('a second line nearly as large as the title is none for who speaks, and the cover stays as it is drawn', async () => {
  // 34 is more than three quarters of 40, which is 30, so the second line counts as part of the
  // title whatever it seems to name.
  const inTwoSizes = written('Night Owls', 40, line('Field Guide', 34, '202020'))
  const own = [
    inTwoSizes([40, 120, 880, 100]),
    words('For young scouts', [40, 300, 880, 30]),
    words('Olga Owl', [40, 400, 200, 30]),
  ]
  const frames = await framesOf(design('m', plain), [{ shapes: own }, ...Array(9).fill(page)])
  expect(frames.cover?.texts).toBeUndefined()
})

test('where nobody is named, a subtitle stands right under the title, in place of the old speaker', async () => {
  const opening = [
    written('Why owls hoot', 40, line('Olga Owl', 24, 'AA0000'))([40, 120, 500, 120]),
    words('All about the night', [40, 400, 500, 30], 16),
  ]
  const frames = await framesOf(design('m', plain), [{ shapes: opening }, ...Array(9).fill(page)])
  const slides = [{ layout: 'title', title: 'Mice squeak', subtitle: 'And who hears it' }]
  const deck = { title: 'Mice', slides } as unknown as DeckSpec
  const [first] = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: inThemeOf(deck, frames),
  }).slides
  const [title, subtitle] = first?.els.flatMap(one => (one.t === 'text' ? one : [])) ?? []
  // The size is that of the old second line, 24, and not the 16 of the text further down.
  expect(subtitle).toMatchObject({ size: 24, y: (title?.y ?? 0) + (title?.h ?? 0) })
})

test('the title of another slide on that cover is as large as the old one', async () => {
  const frames = await framesOf(design('m', plain), [{ shapes }, ...Array(9).fill(page)])
  expect(frames.cover?.title).toMatchObject({ size: 40 })
})
