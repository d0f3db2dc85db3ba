/*
 * Lays out a small deck with a template whose pages hold their words in white boxes, and checks
 * that the new slides get such boxes too. The helper builds the template, runs the whole layout
 * and reduces each slide to a pair that the test compares. Extra shapes passed to it stand on the
 * bare page and change what the template is taken to do.
 */
import { expect, test } from 'vitest'
import { background, block, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'
import { liesInside } from './geometry'

const chart = { type: 'bar' as const, labels: ['A', 'B'], series: [{ name: 'Owls', values: [1, 2] }] }
const deck: DeckSpec = {
  title: 'Owls',
  theme: 'clarity',
  slides: [
    { layout: 'bullets', title: 'Why', bullets: ['They hunt', 'They sleep'] },
    { layout: 'table', title: 'Who', header: ['Name', 'Age'], rows: [['Anna', '3']] },
    { layout: 'chart', title: 'How many', chart },
    { layout: 'metrics', title: 'Now', metrics: [{ value: '9', label: 'owls' }] },
  ],
}

/** For each slide: how many boxes it has, and whether its content lies in one, above it. */
async function drawnLike(...bare: string[]) {
  const card = [block([40, 130, 420, 300], 'FFFFFF'), block([500, 130, 420, 300], 'FFFFFF')]
  const said = [words('They hunt at night', [60, 150, 380, 200]), words('They sleep by day', [520, 150, 380, 200])]
  const page = { shapes: [placeholder('title', undefined, 'Owls'), ...card, ...said, ...bare] }
  const template = inThemeOf(deck, await framesOf(design('m', plain, [], background('E0D0FF')), Array(5).fill(page)))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  return layoutDeck(deck, theme, new Map(), options).slides.map(({ els }) => {
    const boxes = els.flatMap((one, i) => (one.t === 'rect' && one.fill === '#FFFFFF' ? [{ one, i }] : []))
    // The first table, chart or text named Content or Value stands for the slide's content. Where
    // there is none, the index is -1, content is undefined and the pair ends in false.
    const at = els.findIndex(({ t, name = '' }) => t === 'table' || t === 'chart' || /^(Content|Value)$/.test(name))
    const content = els[at]
    // A lower index means drawn earlier, so the box has to come before the content or it would
    // cover it.
    const isIn = !!content && content.t !== 'line' && boxes.some(({ one, i }) => i < at && liesInside(content, one, 0))
    return [boxes.length, isIn]
  })
}

// One box per slide also shows that content isn't boxed twice.
test('content stands in boxes where a house never has it on the bare page, and once there', async () => {
  expect(await drawnLike()).toEqual(Array(4).fill([1, true]))
  // These words start at 440, below the boxes that end at 430, so the template does have content
  // on the bare page. The metrics slide keeps its box, as onCards doesn't handle that layout.
  const usual = await drawnLike(words('What we have found out about them in all these years', [40, 440, 880, 40]))
  expect(usual).toEqual([...Array(3).fill([0, false]), [1, true]])
})
