/*
 * Runs small decks through `layoutDeck` and reads the placed elements, to hold what two columns
 * must share: the distance between points, and the top and size of tables.
 */
import { expect, test } from 'vitest'
import type { ColumnContent, DeckSpec } from '../../../../shared/slides/deck'
import { type TableElement, usualPage } from '../../../../shared/slides/elements'
import { deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides: [] }
const options = { page: usualPage, drawings: new Map(), html: new Map() }

test('points of two columns are as far from each other, though some take more lines', () => {
  const [short, long] = [
    ['They hunt', 'They rest'],
    ['They hunt '.repeat(30), 'They rest '.repeat(30)],
  ]
  const columns = { layout: 'two-column' as const, title: 'Owls', left: { bullets: short }, right: { bullets: long } }
  const { slides } = layoutDeck({ ...deck, slides: [columns] }, deckThemes.clarity, new Map(), options)
  // The space before the second point of each list, as the first has no point above it to keep
  // away from.
  const lists = slides[0]?.els.flatMap(one => (one.t === 'text' && one.name === 'Column' ? [one.paras[1]?.before] : []))
  // The first value has to be a number, so two lists without any distance can't pass as equal.
  expect(lists).toEqual([expect.any(Number), lists?.[0]])
})

test('tables side by side begin at one height and have one size, which words beside a table needn’t have', () => {
  // All rows are alike, so only their count can make two tables differ in size.
  const table = (count: number) => ({
    header: ['Owl', 'Mice'],
    rows: Array<string[]>(count).fill(['Barn owl', '1,200']),
  })
  const columns = { layout: 'two-column' as const, title: 'Owls', left: { table: table(7) } }
  const columnsWith = (right: ColumnContent) => {
    const { slides } = layoutDeck({ ...deck, slides: [{ ...columns, right }] }, deckThemes.clarity, new Map(), options)
    // Elements keep the order of the columns, which lets the callers take the pair apart as left
    // and right. The cast also covers a text, of which only the size is read.
    return slides[0]?.els.flatMap(one => (one.t === 'table' || one.name === 'Column' ? [one] : [])) as TableElement[]
  }
  const [left, right] = columnsWith({ table: table(3) })
  expect([right?.y, right?.size]).toEqual([left?.y, left?.size])
  const [beside, words] = columnsWith({ bullets: ['They hunt'] })
  expect(words?.size).toBeGreaterThan(beside?.size ?? 0)
})
