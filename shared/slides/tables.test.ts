import { expect, test } from 'vitest'
import { contrast } from './colors'
import type { TableElement } from './elements'
import type { TableLook } from './house/table-look'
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
  expect(aligns({ ...words, centred: 'figures' })).toEqual(['l', 'l', 'l', 'c', 'l', 'c', 'c'])
  // A house that centres its short figures says nothing of longer ones.
  expect(aligns({ ...words, centred: 'shortFigures' })).toEqual(['l', 'l', 'l', 'c', 'l', 'r', 'c'])
  expect(aligns({ ...words, centred: 'besideNames' })).toEqual(['l', 'c', 'c', 'c', 'l', 'c', 'c'])
  expect(aligns({ ...words, centred: 'all' })).toEqual(rows[0]?.map(() => 'c'))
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

test.each<[string[], string | undefined, TableLook]>([
  [['4.1 %', '5.6 %'], '#0D84A1', {}],
  [['none', 'a belt and two people'], undefined, {}],
  [['4', '5'], undefined, { hasChangesLast: true }],
  [['+4', '−5'], '#0D84A1', { hasChangesLast: true }],
])('a house with a colour for the figures that end its rows has %j in %s %j', (ends, color, more) => {
  const rows = [['Load', 'Now', 'Goal'], ...ends.map(end => ['Line', '7 %', end])].map((cells, i) => ({
    cells,
    header: i === 0,
    h: 20,
  }))
  const table = { cols: [90, 90, 90], rows } as unknown as TableElement
  const theme = { ...deckThemes.clarity, table: { size: 18, ends: '#0D84A1', ...more } }
  const colorsIn = (one: TableElement) => tableRowLook(one, 1, theme).cells.map(cell => cell.color)
  expect(colorsIn(table)).toEqual([undefined, undefined, color])
  expect(colorsIn({ ...table, rows: rows.map((row, i) => ({ ...row, hi: i === 1 })) })).toEqual(colorsIn(table))
  // The last of several offers counts no more than the others.
  const offers = { ...table, rows: [{ cells: ['', 'Shop', 'Store'], header: true, h: 20 }, ...rows.slice(1)] }
  expect(colorsIn(offers)).toEqual([undefined, undefined, undefined])
})

test('heads, names and sums are written as in the tables of a house, as far as that can be read', () => {
  const rows = ['Was', 'Pumpe', 'Summe'].map((name, i) => ({
    cells: [name, '12'],
    header: i === 0,
    hi: i === 2,
    h: 20,
  }))
  const table = { cols: [90, 90], rows } as unknown as TableElement
  const looksIn = (own: TableLook) => {
    const theme = { ...deckThemes.clarity, table: { size: 18, ...own } }
    return rows.map((_, i) => {
      const { fill, cells } = tableRowLook(table, i, theme)
      return [fill, ...cells.map(({ color }) => color)]
    })
  }
  expect(looksIn({ onHead: '#AA0001', names: '#00713A', onTotal: '#C05000' })).toEqual([
    [undefined, '#AA0001', '#AA0001'],
    [undefined, '#00713A', undefined],
    [undefined, '#C05000', '#C05000'],
  ])
  // Where rows are filled, the one that is picked out has a stronger tone, unless the house's own sums are only bold.
  const filled = { head: '#102030', onHead: '#FFFFFF', names: '#FFFFEE', band: '#EEF2F6' }
  expect(looksIn(filled)[1]).toEqual([undefined, undefined, undefined])
  expect(looksIn(filled)[2]?.[0]).not.toBe('#EEF2F6')
  expect(looksIn({ ...filled, hasBoldTotal: true })[2]?.[0]).toBe('#EEF2F6')
})

test('the one column that is stressed has the ground and the frame of a house, and its picked row only a ground', () => {
  const frame = { width: 2, color: '#4B1F45' }
  const own = {
    total: '#F4EEE0',
    hasPlainTotal: true,
    column: { fill: '#F0EBF0', ink: '#4B1F45', frame, head: '#B0452A' },
    lines: {},
  }
  const theme = { ...deckThemes.clarity, table: own }
  const rows = [
    ['', 'Buy', 'Rent'],
    ['Cost', '9', '**4**'],
    ['Years', '8', '**2**'],
    ['Risk', '1', '3'],
  ]
  const looksOf = (hi?: number, table: TableLook = own) => {
    const all = rows.map((cells, i) => ({ cells, h: 20, header: i === 0, hi: i === hi }))
    const element = { cols: [90, 90, 90], rows: all } as unknown as TableElement
    return rows.map((_, i) => tableRowLook(element, i, { ...theme, table }))
  }
  const [head, , , last] = looksOf()
  expect(head?.cells[2]).toMatchObject({
    fill: own.column.head,
    color: '#FFFFFF',
    left: frame,
    right: frame,
    above: frame,
  })
  expect(last?.cells[2]).toMatchObject({ bold: true, color: '#4B1F45', below: frame })
  expect(last?.cells[1]).toMatchObject({ bold: false, right: frame })
  const [, picked] = looksOf(1)
  expect([picked?.fill, picked?.cells.map(({ bold, fill }) => [bold, fill])]).toEqual([
    '#F4EEE0',
    rows[1]?.map(() => [false, undefined]),
  ])
  // Where a house has only a row on such a ground, a column has the same, below its name.
  const likeRow = looksOf(undefined, { ...own, column: undefined }).map(({ cells }) => cells[2]?.fill)
  expect(likeRow).toEqual([undefined, '#F4EEE0', '#F4EEE0', '#F4EEE0'])
  const steps = ['Buy', 'Build', 'Open'].map((name, i) => ({ cells: [`${i + 1}`, `**${name}**`, 'soon'], h: 20 }))
  const numbered = { cols: [20, 90, 90], rows: [{ cells: ['', 'Step', 'When'], header: true, h: 20 }, ...steps] }
  expect(tableRowLook(numbered as unknown as TableElement, 1, theme).cells[1]?.fill).toBeUndefined()
})

test('where nothing is said over the names of rows, a house may leave that cell of its header bare', () => {
  const fillsUnder = (names: string) => {
    const rows = [
      [names, 'Plan A', 'Plan B'],
      ['Cost', '12', '9'],
    ].map((cells, i) => ({ cells, h: 20, header: i === 0 }))
    const table = { cols: [90, 90, 90], rows } as unknown as TableElement
    const theme = { ...deckThemes.clarity, table: { head: '#102040', hasBareCorner: true } }
    const { fill, cells } = tableRowLook(table, 0, theme)
    return cells.map(cell => cell.fill ?? fill)
  }
  expect(fillsUnder('')).toEqual([undefined, '#102040', '#102040'])
  expect(fillsUnder('Costs')).toEqual(['#102040', '#102040', '#102040'])
})

test('a sum is bold under a dark line, in the colour of the other words, or as a house has its own', () => {
  const rows = ['Was', 'Pumpe', 'Filter', 'Werk'].map((name, i) => ({
    cells: [name, i === 3 ? '**12**' : '6'],
    header: i === 0,
    hi: i === 1,
    isSum: i === 3,
    h: 20,
  }))
  const table = { cols: [90, 90], rows } as unknown as TableElement
  const looksIn = (own: TableLook) => {
    const theme = { ...deckThemes.clarity, table: { size: 18, strong: '#00713A', ...own } }
    const [above, sum] = [2, 3].map(i => tableRowLook(table, i, theme))
    return [above?.below?.color, sum?.fill, sum?.cells[1]?.bold, sum?.cells[1]?.strong]
  }
  const [pale, dark] = ['#DDDDDD', '#202020'].map(color => ({ width: 1, color }))
  expect(looksIn({ lines: { rows: pale, underHead: dark } })).toEqual(['#202020', undefined, true, undefined])
  expect(looksIn({ lines: { rows: pale }, total: '#F4EEE0' })).toEqual(['#DDDDDD', '#F4EEE0', true, undefined])
  // The row that the slide is about shows more than its sums, in their colour.
  const [picked, ofSums] = [1, 3].map(i =>
    tableRowLook(table, i, { ...deckThemes.clarity, bg: '#FFFFFF', table: { total: '#F4EEE0' } }),
  )
  const shows = ({ fill = '' } = {}) => contrast(fill, '#FFFFFF')
  expect(shows(picked)).toBeGreaterThan(1.08 * shows(ofSums))
  // Also where a house fills no rows, and its sums are as bold.
  const { surface } = deckThemes.clarity
  expect(tableRowLook(table, 1, { ...deckThemes.clarity, table: { size: 18 } }).fill).toBe(surface)
  const bare = { total: '#F4EEE0', hasBareSums: true, hasBoldTotal: true }
  expect(looksIn({ lines: { rows: pale, overSums: dark }, ...bare })).toEqual(['#202020', undefined, true, undefined])
})

test('only numbers before rows have the colour that a house gives those', () => {
  const inkOf = (name: string) => {
    const rows = ['', name, name].map((first, i) => ({ cells: [first, 'Owl'], header: i === 0, h: 20 }))
    const table = { cols: [90, 90], rows } as unknown as TableElement
    const own = { names: '#A6362B', hasCodes: true, lines: {} }
    return tableRowLook(table, 1, { ...deckThemes.clarity, table: own }).cells[0]?.color
  }
  expect([inkOf('3.1'), inkOf('Plan')]).toEqual(['#A6362B', undefined])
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

test('sums stand under a line where all words of a house are bold and none of its rows are filled', () => {
  const rows = ['Was', 'Pumpe', 'Filter', 'Summe'].map((name, i) => ({
    cells: [name],
    header: i === 0,
    hi: i === 3,
    h: 20,
  }))
  const table = { cols: [90], rows } as unknown as TableElement
  const own = { lines: {} }
  const linesIn = (look: Partial<typeof deckThemes.clarity>) =>
    rows.map((_, i) => !!tableRowLook(table, i, { ...deckThemes.clarity, ...look }).below)
  expect(linesIn({ isAllBold: true, table: own })).toEqual([false, false, true, false])
  expect(linesIn({ table: own })).toEqual([false, false, false, false])
  expect(linesIn({ isAllBold: true, table: { ...own, onTotal: '#C05000' } })).toEqual([false, false, false, false])
})

test('white rows on a dark page have the dark words of the house, and sums that are stressed its tint', () => {
  const rows = ['What', 'Pump', 'Hoses', '**Total**'].map((name, i) => ({ cells: [name], header: i === 0, h: 20 }))
  const table = { cols: [90], rows } as unknown as TableElement
  const own = { head: '#FFDD00', onHead: '#000000', band: '#FFFFFF', between: '#FFFFFF', total: '#FFF0A8' }
  const theme = { ...deckThemes.clarity, bg: '#7A0000', text: '#FFFFFF', table: { ...own, ink: '#000000' } }
  const looks = rows.map((_, i) => tableRowLook(table, i, theme))
  expect(looks.map(({ fill, cells }) => [fill, cells[0]?.color])).toEqual([
    ['#FFDD00', '#000000'],
    ['#FFFFFF', '#000000'],
    ['#FFFFFF', '#000000'],
    ['#FFF0A8', '#000000'],
  ])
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
