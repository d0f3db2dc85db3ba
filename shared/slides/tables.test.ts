import { expect, test } from 'vitest'
import type { TableElement } from './elements'
import { columnLooks } from './table-columns'
import { tableRowLook } from './tables'
import { deckThemes } from './themes'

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
  // A longer heading leaves one of them less room.
  const uneven = { ...words, spare: words.cols.map((_, column) => (column === 5 ? 70 : 20)) }
  expect(columnLooks(uneven).map(({ right }) => right)).toEqual(columnLooks(words).map(({ right }) => right))
  expect(aligns({ ...words, rtl: true })).toEqual(['r', 'r', 'r', 'c', 'r', 'r', 'r'])
})

test('amounts are known with their units in any language, and stand clear of the words after them', () => {
  const columns: [string[], 'l' | 'r' | 'c'][] = [
    [['A 自建', 'B 合资', 'C 租赁'], 'l'],
    [['7.5年', '8.6年', '5年'], 'r'],
    [['4,800万元', '2,100万元', '600万元'], 'r'],
    [['1.200 €/Monat', '980 €/Monat', 'k. A.'], 'r'],
    [['12 pts', 'n/a', '–'], 'r'],
    [['3 milliards d’euros', '12 milliards d’euros', '7 milliards d’euros'], 'r'],
    [['6개월', '12개월', '–'], 'r'],
    [['2026年', '2027年', '2028年'], 'l'],
    [['6年生', '7年生', '8年生'], 'l'],
    [['5月20日', '6月1日', '3月'], 'l'],
    [['2 Tage', '3 Tage', '3 Tage und 6 Einzelcoachings'], 'l'],
    [['1.200 €', '980 €', 'auf Anfrage'], 'r'],
    [['R$ 14,20', 'R$ 15,60', 'US$ 3'], 'r'],
    [['패널 24장', '작가 2명', '작품집 200권'], 'l'],
    [['3 kg', '3 kg', '3 kg'], 'c'],
    [['nach 3 Tagen', 'nach 10 Tagen', 'am nächsten Tag'], 'l'],
    [['周六 9:00', '周六 14:00', '周日 9:00'], 'l'],
    [['6 February', '20 Feb.', '2 March'], 'l'],
    [['ca. 12 kg', 'CHF 1200', '40 kg'], 'r'],
    [['2.14', 'Hall', 'Hall'], 'l'],
    [['3–5 March', '12. bis 14. April', '28 May'], 'l'],
    [['03.06.2027', '14.06.2027', '1.7.2027'], 'l'],
    [['Class 5–7', '8–10', '10–13'], 'l'],
    [['4 to 280 kg', '6 to 90 kg', '8 to 12 kg'], 'l'],
    [['✓', '–', '£14'], 'c'],
    [['02 17 32 47', '05 35', '05 20 35'], 'l'],
    [['15 %, höchstens 900 €', '20 %, höchstens 700 €', '160 € je Dach'], 'l'],
    [['1 + (1 | g)', '2 + x', '1 + (1 | g1) + (1 | g2)'], 'l'],
    [['$20 + VAT', '2 h + 30 min', '12 | 14'], 'r'],
  ]
  const table = {
    cols: columns.map(() => 90),
    spare: columns.map(() => 20),
    rows: [0, 1, 2].map(row => ({ cells: columns.map(([cells]) => cells[row]), h: 20 })),
  } as unknown as TableElement
  const looks = columnLooks(table)
  expect(looks.map(({ align }) => align)).toEqual(columns.map(([, align]) => align))
  expect(looks[6]).toEqual({ align: 'r', left: 10, right: 30 })
})

test.each([
  ['£31 m', 'r'],
  ['a wall', 'l'],
])('years end as the amounts beside them do, if there is nothing else: %s', (other, align) => {
  const rows = [
    ['Dredge', '3.0 m', other, '2027'],
    ['Wait', '1.9 m', other.replace('1', '2'), '2033'],
  ]
  const table = { cols: [90, 90, 90, 90], rows: rows.map(cells => ({ cells, h: 20 })) }
  expect(columnLooks(table).map(look => look.align)).toEqual(['l', 'r', align, align])
})

test('a sum is bold under a dark line, and the row that the slide is about stands on a tint', () => {
  const rows = ['Was', 'Pumpe', 'Filter', 'Werk'].map((name, i) => ({
    cells: [name, '6'],
    header: i === 0,
    hi: i === 1,
    isSum: i === 3,
    h: 20,
  }))
  const table = { cols: [90, 90], rows } as unknown as TableElement
  const theme = deckThemes.clarity
  const [, picked, above, sum] = rows.map((_, i) => tableRowLook(table, i, theme))
  expect([picked?.fill, sum?.fill]).toEqual([theme.surface, undefined])
  expect([above?.below?.color, sum?.cells[1]?.bold]).toEqual([theme.text, true])
})

test('what is compared in columns stands alike in all of them', () => {
  const alignsUnder = (head: string[], ...more: string[][]) => {
    const offers = [
      head,
      ['Price', '€2,500', '€10,000', '€40,000'],
      ['Logo', '–', 'on the web', 'all media, main stage'],
      ...more,
    ]
    const rows = [...offers, ['Seats', '4', '12', '40'], ['Left', '3', '7', '1']].map((cells, i) => ({
      cells,
      header: i === 0,
    }))
    return columnLooks({ cols: [90, 90, 90, 90], rows })
      .map(({ align }) => align)
      .join('')
  }
  expect(alignsUnder(['', 'Friend', 'Partner', 'Sponsor'])).toBe('lccc')
  expect(alignsUnder(['Offer', 'A', 'B', 'C'])).toBe('lrrl')
  expect(alignsUnder(['Offer', 'A', 'B', 'C'], ['Lunch', '–', '✓', '**✓**'])).toBe('lccc')
  const rows = [
    ['', '2027', '2028', 'Why'],
    ['Trams', '−96', '−101', '1.3 million rides'],
    ['Paint', '−45', '–', 'Fewer bridges'],
    ['Rails', '−340', '−60', 'A new line to the harbour'],
  ].map((cells, i) => ({ cells, header: i === 0 }))
  expect(columnLooks({ cols: [90, 90, 90, 90], rows }).map(({ align }) => align)).toEqual(['l', 'r', 'r', 'l'])
})

test('short words begin where longer ones do beside them, and stand in the middle among ticks', () => {
  const alignsOf = (...columns: string[][]) =>
    columnLooks({
      cols: columns.map(() => 90),
      rows: [0, 1].map(row => ({ cells: columns.map(one => one[row] ?? '') })),
    })
      .map(({ align }) => align)
      .join('')
  const [days, open] = [
    ['Monday', 'Sunday'],
    ['Yes', 'No'],
  ]
  expect([alignsOf(days, open, ['until noon', '–']), alignsOf(days, open, ['✓', '–'])]).toEqual(['lll', 'lcc'])
})

test('a row that is picked out leaves it to the stressed cells which of its values count', () => {
  const boldIn = (cells: string[][]) => {
    const rows = cells.map((cells, i) => ({ cells, h: 20, header: i === 0, hi: i === 2 }))
    const table = { cols: [90, 90, 90], rows } as unknown as TableElement
    return tableRowLook(table, 2, deckThemes.clarity).cells.map(({ bold }) => bold)
  }
  const head = ['Pump', 'Noise', 'Price']
  expect(boldIn([head, ['Old', '40 dB', '**90 €**'], ['Ours', '**32 dB**', '120 €']])).toEqual([true, false, false])
  expect(boldIn([head, ['Old', '40 dB', '90 €'], ['Ours', '32 dB', '120 €']])).toEqual([true, true, true])
})
