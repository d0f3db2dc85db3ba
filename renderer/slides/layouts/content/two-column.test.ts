import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { ColumnContent, DeckSpec } from '../../../../shared/slides/deck'
import { type TableElement, usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

const chart = { type: 'line' as const, labels: ['May', 'June'], series: [{ name: 'Owls', values: [3, 5] }] }
const left = { chart }
const deck: DeckSpec = {
  title: 'Owls',
  theme: 'clarity',
  slides: [{ layout: 'two-column', title: 'More owls', left, right: { bullets: ['They came back'] } }],
}

test.each([
  ['above', [40, 20, 880, 60], [40, 100, 880, 380], 0.5],
  ['at the side of', [40, 20, 240, 400], [320, 20, 600, 460], 0.58],
] as const)("with the title %s a template's columns, a chart fills most of its own", async (_, head, body, share) => {
  const layouts = { obj: [placeholder('title', [...head]), placeholder('body', [...body])] }
  const template = inThemeOf(deck, await framesOf(design('m', layouts)))
  const theme = template.content.theme ?? pickDeckTheme(deck)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const { slides } = layoutDeck(deck, theme, new Map(), options)
  const { w, h } = slides[0]?.els.flatMap(one => (one.t === 'chart' ? one : []))[0] ?? { w: 0, h: 0 }
  expect([w / (body[2] - 40), h > 0.75 * body[3]]).toEqual([expect.closeTo(share, 1), true])
})

test('points of two columns are as far from each other, though some take more lines', async () => {
  const [short, long] = [
    ['They hunt', 'They rest'],
    ['They hunt '.repeat(30), 'They rest '.repeat(30)],
  ]
  const columns = { layout: 'two-column' as const, title: 'Owls', left: { bullets: short }, right: { bullets: long } }
  const template = inThemeOf(deck, await framesOf(design('m', plain)))
  const theme = template.content.theme ?? pickDeckTheme(deck)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const { slides } = layoutDeck({ ...deck, slides: [columns] }, theme, new Map(), options)
  const lists = slides[0]?.els.flatMap(one => (one.t === 'text' && one.name === 'Column' ? [one.paras[1]?.before] : []))
  expect(lists).toEqual([expect.any(Number), lists?.[0]])
})

test('tables side by side begin at one height and have one size, which words beside a table needn’t have', async () => {
  const table = (count: number) => ({
    header: ['Owl', 'Mice'],
    rows: Array<string[]>(count).fill(['Barn owl', '1,200']),
  })
  const columns = { layout: 'two-column' as const, title: 'Owls', left: { table: table(7) } }
  const template = inThemeOf(deck, await framesOf(design('m', plain)))
  const theme = template.content.theme ?? pickDeckTheme(deck)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const columnsWith = (right: ColumnContent) => {
    const { slides } = layoutDeck({ ...deck, slides: [{ ...columns, right }] }, theme, new Map(), options)
    return slides[0]?.els.flatMap(one => (one.t === 'table' || one.name === 'Column' ? [one] : [])) as TableElement[]
  }
  const [left, right] = columnsWith({ table: table(3) })
  expect([right?.y, right?.size]).toEqual([left?.y, left?.size])
  const [beside, words] = columnsWith({ bullets: ['They hunt'] })
  expect(words?.size).toBeGreaterThan(beside?.size ?? 0)
})
