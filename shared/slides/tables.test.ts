import { expect, test } from 'vitest'
import type { TableElement } from './elements'
import { columnLooks } from './tables'

test('columns of words begin at the left, amounts end below each other, and short marks stand in the middle', () => {
  const rows = [
    ['Was', 'Wer', 'Wann', 'Rang', 'Dann', 'Preis', '数量'],
    ['Pumpe', 'Werkstatt', 'Mai 2027', 'A', '3 Monate lang prüfen', 'ab 1.200 €', '12'],
    ['Filter', '设备部门', 'Juni 2027', 'B', 'Nach 24 Stunden wechseln', '18,6 Mio. €', '8'],
  ]
  const table = {
    cols: rows[0]?.map(() => 90),
    spare: rows[0]?.map(() => 20),
    rows: rows.map((cells, i) => ({ cells, h: 20, header: i === 0 })),
  }
  const words = table as unknown as TableElement
  const aligns = (one: TableElement) => columnLooks(one).map(({ align }) => align)
  expect(aligns(words)).toEqual(['l', 'l', 'l', 'c', 'l', 'r', 'r'])
  expect(columnLooks(words)[5]).toEqual({ align: 'r', left: 10, right: 20 })
  expect(aligns({ ...words, rtl: true })).toEqual(['r', 'r', 'r', 'c', 'r', 'l', 'r'])
})
