/*
 * Checks what is put behind charts and tables: a chart shrinks within its place, whereas a table
 * keeps its height, so its card grows downwards and needs free room there. The numbers follow from
 * one place, 500 by 300, and a card that reaches 16 further on all sides.
 */
import { expect, test } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { Backing } from '../../../../shared/slides/house/chart-look'
import { deckThemes } from '../../../../shared/slides/themes'
import { withBackings } from './backings'

const shadow: Backing = { fill: '#141414', further: { left: -8, top: -8, right: 8, bottom: 8 } }
const card: Backing = { fill: '#FFFFFF', further: { left: 16, top: 16, right: 16, bottom: 16 } }
const table = { head: '#141414', band: '#FFFFFF', between: '#FFFFFF' }
const house = { ...deckThemes.clarity, table, backings: { chart: [card], table: [shadow] } }
const at = { x: 50, y: 130, w: 500, h: 300 }

test("a chart gets smaller for the house's card behind it, and a table keeps its place over the shadow", () => {
  const [chart, rows] = ['chart', 'table'].map(t => ({ t, ...at }) as SlideElement)
  if (!chart || !rows) throw new Error('nothing to place')
  expect(withBackings([chart], house)).toMatchObject([
    { t: 'rect', fill: '#FFFFFF', ...at },
    { t: 'chart', x: 66, y: 146, w: 468, h: 268 },
  ])
  expect(withBackings([rows], house)).toMatchObject([
    { fill: '#141414', x: 58, y: 138, w: 500, h: 300 },
    { fill: '#FFFFFF', ...at },
    { t: 'table', ...at },
  ])
  const onCard = { ...house, backings: { table: [card] } }
  // The card takes 32 of the width. Both columns have 50 to spare and give 16 each, hence 184 and
  // 284.
  const columns = { ...rows, cols: [200, 300], spare: [50, 50] } as SlideElement
  expect(withBackings([columns], onCard)).toMatchObject([
    { t: 'rect', fill: '#FFFFFF', ...at, h: 332 },
    { t: 'table', x: 66, y: 146, w: 468, cols: [184, 284] },
  ])
  // The card would end at 462, below the last allowed 450, so the table stays bare.
  expect(withBackings([columns], onCard, 450)).toEqual([columns])
  // At 470 the remark is clear of the card's end at 462; at 440 it is in the way, and no card is
  // drawn.
  const remark = { t: 'rect', ...at, y: 470, h: 40 } as SlideElement
  expect(withBackings([columns, remark], onCard)).toHaveLength(3)
  expect(withBackings([columns, { ...remark, y: 440 } as SlideElement], onCard)).toHaveLength(2)
  // The shadow would show between the words.
  expect(withBackings([rows], { ...house, table: {} })).toEqual([rows])
  const boxed: SlideElement[] = [{ t: 'rect', ...at, fill: '#EEEEEE' }, chart]
  expect(withBackings(boxed, house)).toEqual(boxed)
})

test('a table that begins where those of the house do has their card around it, with its note on that', () => {
  const holding = { ...card, holdsNote: true }
  const onCard = {
    ...house,
    table: { ...table, edges: { left: 50, right: 550, top: 130 } },
    backings: { table: [holding] },
  }
  // Moved down by 16, the table ends at 446, near enough to the note at 460. The card then runs
  // from 130 to 16 below the note's end at 480, which makes 366.
  const [rows, note] = [
    { t: 'table', ...at },
    { t: 'text', ...at, y: 460, h: 20 },
  ] as SlideElement[]
  if (!rows || !note) throw new Error('nothing to place')
  expect(withBackings([rows, note], onCard)).toMatchObject([
    { t: 'rect', x: 34, y: 130, w: 532, h: 366 },
    { t: 'table', x: 50, y: 146, w: 500 },
    { t: 'text', y: 460 },
  ])
})
