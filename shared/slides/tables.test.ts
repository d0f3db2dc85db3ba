import { expect, test } from 'vitest'
import type { TableElement } from './elements'
import { columnAligns } from './tables'

test('columns of words begin at the left, and those of numbers and short marks stand in the middle', () => {
  const rows = [
    ['Was', 'Wer', 'Wann', 'Rang', '数量'],
    ['Pumpe', 'Werkstatt', '3. Mai', 'A', '12'],
    ['Filter', '设备部门', '4. Mai', 'B', '—'],
  ]
  const table = { cols: rows[0]?.map(() => 90), rows: rows.map((cells, i) => ({ cells, h: 20, header: i === 0 })) }
  const words = table as unknown as TableElement
  expect(columnAligns(words)).toEqual(['l', 'l', 'c', 'c', 'c'])
  expect(columnAligns({ ...words, rtl: true })).toEqual(['r', 'r', 'c', 'c', 'r'])
})
