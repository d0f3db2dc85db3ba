/*
 * Checks tableLookOf on small slides written as XML strings. Local helpers in each test build
 * cells, rows and tables, a stub stands for the layout of every slide, and a few fields of the
 * look are compared. The colours differ by role, so that a result shows which cell, table or style
 * it was read from. The stubs are partial objects behind casts: the compiler won't tell when the
 * code begins to need a further field of the context.
 */
import { expect, test } from 'vitest'
import { fill, prefixes, shape, sheet, xfrm } from '../../../../../shared/office/template.fixture'
import { usualPage } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { tableLookOf } from './tables'

test("a house's own style colours the names of columns without a fill, and those of rows are bold where its tables ask for it", () => {
  // Each part of the style that uses this has bold words, wholeTbl too, so bold by itself doesn't
  // tell the names of rows from the other cells.
  const ink = (name: string) => `<a:tcTxStyle b="on"><a:schemeClr val="${name}"/></a:tcTxStyle>`
  const line = '<a:tcStyle><a:tcBdr><a:bottom><a:ln w="12700"><a:solidFill><a:schemeClr val="accent1"/>'
  const ruled = `${line}</a:solidFill></a:ln></a:bottom></a:tcBdr></a:tcStyle>`
  const parts = `<a:wholeTbl>${ink('tx1')}${ruled}</a:wholeTbl><a:firstCol>${ink('tx1')}</a:firstCol>`
  const style = `<a:tblStyle styleId="{1}">${parts}<a:firstRow>${ink('accent1')}</a:firstRow></a:tblStyle>`
  const tableStyles = `<a:tblStyleLst def="{1}" ${prefixes}>${style}</a:tblStyleLst>`
  // The two colours are reached in different ways: accent1 stands in the scheme itself, while tx1
  // has to pass through the map to dk1.
  const pal = { scheme: { accent1: '#2C4CC9', dk1: '#20244F' }, map: { tx1: 'dk1' } }
  const layout = { context: { pal, k: 1 / 12700 } } as unknown as TemplateLayout
  const lookIn = (...slides: string[]) =>
    tableLookOf(
      { slides: slides.map(xml => ({ xml, layout: '' })), tableStyles } as unknown as TemplateParts,
      () => layout,
      [layout],
    )
  // There are no slides here, so the colour can come only from the style that the list names as
  // its def.
  expect(lookIn()).toMatchObject({ onHead: '#2C4CC9' })
  // The runs have no properties of their own: what is bold in these tables is so by the style.
  const row = `<a:tr h="1">${'<a:tc><a:txBody><a:p><a:r><a:t>Tea</a:t></a:r></a:p></a:txBody></a:tc>'.repeat(2)}</a:tr>`
  const table = (settings: string) =>
    `<a:tbl><a:tblPr ${settings}><a:tableStyleId>{1}</a:tableStyleId></a:tblPr>${row.repeat(3)}</a:tbl>`
  const slideWith = (settings: string) => `<p:sld ${prefixes}>${table(settings)}</p:sld>`
  expect(lookIn(slideWith('firstRow="1" firstCol="1"'))?.hasBoldNames).toBe(true)
  // The same table without firstCol has no hasBoldNames, although wholeTbl is bold. The field is
  // missing, not false, as wordsOf drops what doesn't hold.
  expect(lookIn(slideWith('firstRow="1"'))?.hasBoldNames).toBeUndefined()
})

test('a house tells by its table with names over the columns, and what it does with the row or column that counts', () => {
  const line = `<a:lnB w="9525">${fill('C0A080')}</a:lnB>`
  const cell = (text: string, color = '', ink = '202020') =>
    `<a:tc><a:txBody><a:p><a:r><a:rPr>${fill(ink)}</a:rPr><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr>${line}${color && fill(color)}</a:tcPr></a:tc>`
  const table = (settings: string, ...rows: string[][]) =>
    `<a:tbl><a:tblPr ${settings}/>${rows.map(cells => `<a:tr h="400000">${cells.join('')}</a:tr>`).join('')}</a:tbl>`
  // This table doesn't ask for a firstRow, and its first column has an ink of its own. If it were
  // the model, names would be #C04020, which the check for undefined further down rules out.
  const contents = table('', ...['I', 'II', 'III'].map(number => [cell(number, '', 'C04020'), cell('Rooms')]))
  const rowOf = (color?: string, ink?: string) => ['Mill', '12', '9'].map(text => cell(text, color, ink))
  // Four rows follow the names and the second of them is filled: 2 * 1 < 4 makes it the total. Its
  // white words differ from the #202020 of the rest, which onTotal needs.
  const rates = table('firstRow="1"', rowOf(), rowOf(), rowOf('702030', 'FFFFFF'), rowOf(), rowOf())
  // Three such rows of three cells are the least that columnOf accepts. The first two columns
  // share white, so the third is the only one with a ground that no other has.
  const option = [cell('A', 'FFFFFF'), cell('1', 'FFFFFF'), cell('2', '0E5C7A', 'FFFFFF')]
  const options = table('firstRow="1"', rowOf(), option, option, option)
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const slides = [contents, rates, options].map(xml => ({ xml: `<p:sld ${prefixes}>${xml}</p:sld>`, layout: '' }))
  const lookIn = (slides: object[]) => tableLookOf({ slides } as unknown as TemplateParts, () => layout, [layout])
  const look = lookIn(slides)
  expect(look).toMatchObject({ total: '#702030', onTotal: '#FFFFFF', hasPlainTotal: true })
  // toEqual also says what is absent: no frame, as the cells have a line at the bottom only, and
  // no head, as the names have no fill.
  expect(look?.column).toEqual({ fill: '#0E5C7A', ink: '#FFFFFF' })
  // The alpha of 20000 is a fifth, so the column is seen as a tint on the white page. For red, 0E
  // is 14, and 255 - 0.2 * (255 - 14) is 206.8, rounded to 207 or CF.
  const faint = slides.map(({ xml }) => ({
    xml: xml.replaceAll('val="0E5C7A"/>', 'val="0E5C7A"><a:alpha val="20000"/></a:srgbClr>'),
    layout: '',
  }))
  expect(lookIn(faint)?.column?.fill).toBe('#CFDEE4')
  expect([look?.names, look?.head]).toEqual([undefined, undefined])
  // A cell without words is neither bold nor plain.
  const bold = (text: string) => cell(text, 'F4E8D0').replace('<a:rPr>', '<a:rPr b="1">')
  // The middle cell keeps its fill but loses its run. The row still has one common ground, and
  // pickedIn asks only cells with words whether they are bold, so hasPlainTotal stays away.
  const sum = [bold('All'), cell('', 'F4E8D0').replace(/<a:r>.*<\/a:r>/, ''), bold('48')]
  const sums = [
    { xml: `<p:sld ${prefixes}>${table('firstRow="1"', rowOf(), rowOf(), rowOf(), sum)}</p:sld>`, layout: '' },
  ]
  expect(lookIn(sums)).toMatchObject({ total: '#F4E8D0' })
  expect(lookIn(sums)?.hasPlainTotal).toBeUndefined()
})

test('new tables have the small names, the bare edges and the line over its sums that a house has', () => {
  const ruled = (side: string, color: string, w: number) => `<a:${side} w="${w}">${fill(color)}</a:${side}>`
  // Both cells of a row are alike, and the marL of 0 is what the inset of 0 comes from.
  const row = (text: string, look: string, lines = ruled('lnB', 'C0C0C0', 6350)) => {
    const cell = `<a:tc><a:txBody><a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr marL="0">${lines}</a:tcPr></a:tc>`
    return `<a:tr h="400000">${cell.repeat(2)}</a:tr>`
  }
  // The line on top differs in colour and width from the one between the other rows; linesOf gives
  // overSums only for a line that differs from rows.
  const sum = row('Sum', 'sz="1500" b="1"', ruled('lnT', '202020', 12_700) + ruled('lnB', 'C0C0C0', 6350))
  // Names of 1200 over words of 1500 give the headShare of 0.8. The lines below the rows come
  // before the top of the sum in the list that linesOf searches, so #C0C0C0 is the line of rows.
  const rows = [
    row('Name', 'sz="1200"'),
    row('Owl', 'sz="1500"'),
    row('Bat', 'sz="1500"'),
    row('Cat', 'sz="1500"'),
    sum,
  ]
  const xml = `<p:sld ${prefixes}><a:tbl><a:tblPr firstRow="1"/>${rows.join('')}</a:tbl></p:sld>`
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const parts = { slides: [{ xml, layout: '' }] } as unknown as TemplateParts
  expect(tableLookOf(parts, () => layout, [layout])).toMatchObject({
    headShare: 0.8,
    inset: 0,
    lines: { rows: { color: '#C0C0C0' }, overSums: { color: '#202020', width: 1 } },
  })
})

test('several sums look as in the table that has them, and the numbers of rows as in the one that has those', () => {
  const line = (side: string, color: string) => `<a:${side} w="12700">${fill(color)}</a:${side}>`
  const cell = (text: string, ink: string, lines: string, bold = 0) =>
    `<a:tc><a:txBody><a:p><a:r><a:rPr b="${bold}">${fill(ink)}</a:rPr><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr>${lines}</a:tcPr></a:tc>`
  const table = (...rows: string[][]) =>
    `<a:tbl><a:tblPr firstRow="1"/>${rows.map(cells => `<a:tr h="400000">${cells.join('')}</a:tr>`).join('')}</a:tbl>`
  const thin = line('lnB', 'C0C0C0')
  const usual = (...texts: string[]) => texts.map(text => cell(text, '202020', thin))
  // The code is in another ink than the three cells beside it, which lets it show up as names.
  const coded = (code: string) => [cell(code, 'C04020', thin), ...usual('Owls hoot', 'Bats', 'Mice')]
  const list = table(usual('No.', 'Who', 'What', 'When'), ...['3.1', '3.2', '3.3', '4.1', '4.2'].map(coded))
  // Two of three words are #103050, a share of 0.67, and wordsOf asks for 0.6 in a total. The
  // figure in the middle may therefore have another colour without hiding that of the sums.
  const sum = ['All', '48', '50'].map((text, i) => cell(text, i === 1 ? 'C04020' : '103050', line('lnT', '103050'), 1))
  const row = usual('Owls', '12', '20')
  // Two bold rows of five are still sums, as 4 < 5. One stands in the middle, so looking at the
  // last row alone would leave bold words among the usual ones.
  const prices = table(usual('', 'A', 'B'), row, row, sum, row, sum)
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const lookIn = (...tables: string[]) => {
    const slides = tables.map(xml => ({ xml: `<p:sld ${prefixes}>${xml}</p:sld>`, layout: '' }))
    return tableLookOf({ slides } as unknown as TemplateParts, () => layout, [layout])
  }
  // With the top line of both sums exchanged for the usual one below, nothing differs from rows
  // any more, and the key must be missing altogether.
  expect(Object.keys(lookIn(list, prices.replaceAll(line('lnT', '103050'), thin))?.lines ?? {})).not.toContain(
    'overSums',
  )
  // The answer is put together from two tables: names and hasCodes can come only from the list,
  // the total and the line over it only from the prices.
  expect(lookIn(list, prices)).toMatchObject({
    names: '#C04020',
    hasCodes: true,
    hasBoldTotal: true,
    onTotal: '#103050',
    lines: { rows: { color: '#C0C0C0' }, overSums: { color: '#103050' } },
  })
})

test('white words in bold sums are taken over with their ground, whatever is behind other rows', () => {
  const row = (color: string, ink = '202020', bold = 0) =>
    `<a:tr h="1">${`<a:tc><a:txBody><a:p><a:r><a:rPr b="${bold}">${fill(ink)}</a:rPr><a:t>Owl</a:t></a:r></a:p></a:txBody><a:tcPr>${color && fill(color)}</a:tcPr></a:tc>`.repeat(2)}</a:tr>`
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  // The same string serves as sums at the end and, in the second check, as the names of the
  // columns.
  const sums = row('103050', 'FFFFFF', 1)
  const lookIn = (...rows: string[]) => {
    const xml = `<p:sld ${prefixes}><a:tbl><a:tblPr firstRow="1"/>${rows.join('')}</a:tbl></p:sld>`
    return tableLookOf({ slides: [{ xml, layout: '' }] } as unknown as TemplateParts, () => layout, [layout])
  }
  const total = { total: '#103050', onTotal: '#FFFFFF' }
  // The body has two grounds, #F0E8D8 and #103050, which side by side would fail areTogether. The
  // last row is the only bold one and its ground occurs once, so hasOwnSum drops the other.
  expect(lookIn(row('0E4D64'), row(''), row(''), row(''), row('F0E8D8'), sums)).toMatchObject(total)
  // The names of the columns may have the same ground, and other sums be bold.
  expect(lookIn(sums, row(''), row('', '202020', 1), row(''), sums)).toMatchObject({
    ...total,
    head: '#103050',
    onHead: '#FFFFFF',
  })
})

test('a bar before each row is no frame of the table', () => {
  const line = (side: string) => `<a:${side} w="50800">${fill('C04020')}</a:${side}>`
  // The first argument holds the lines of the left cell, the second those of the right one. All
  // four rows are alike.
  const sidesIn = (first: string, last: string) => {
    const cells = [first, last].map(
      line => `<a:tc><a:txBody><a:p><a:r><a:t>Owl</a:t></a:r></a:p></a:txBody><a:tcPr>${line}</a:tcPr></a:tc>`,
    )
    const row = `<a:tr h="1">${cells.join('')}</a:tr>`
    const xml = `<p:sld ${prefixes}><a:tbl><a:tblPr firstRow="1"/>${row.repeat(4)}</a:tbl></p:sld>`
    const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
    return tableLookOf({ slides: [{ xml, layout: '' }] } as unknown as TemplateParts, () => layout, [layout])?.lines
      ?.sides
  }
  // A line at one side only makes linesOf answer none for sides, which it then leaves out. With
  // both, the left one is returned, and 50,800 times k gives the width of 4.
  expect([sidesIn(line('lnL'), ''), sidesIn(line('lnL'), line('lnR'))]).toEqual([
    undefined,
    { color: '#C04020', width: 4 },
  ])
})

test('figures stand in their columns as in most tables of a house', () => {
  const table = (align: string) => {
    const cellOf = (text: string, at: string) =>
      `<a:tc><a:txBody><a:p><a:pPr algn="${at}"/><a:r><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr/></a:tc>`
    // Ticks have a name at the left before them, so not all cells of that table are centred.
    const cells = align === 'ticks' ? cellOf('Owl', 'l') + cellOf('●', 'ctr').repeat(3) : cellOf('12', align).repeat(3)
    const row = `<a:tr h="1">${cells}</a:tr>`
    // A replace with a string changes the first match only: just the first cell of the first row
    // gets the fill, and the three rows after it stay bare.
    return `<p:sld ${prefixes}><a:tbl><a:tblPr firstRow="1"/>${row.replace('<a:tcPr/>', `<a:tcPr>${fill('C04020')}</a:tcPr>`)}${row.repeat(3)}</a:tbl></p:sld>`
  }
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const centredIn = (...aligns: string[]) => {
    const slides = aligns.map(align => ({ xml: table(align), layout: '' }))
    return tableLookOf({ slides } as unknown as TemplateParts, () => layout, [layout])?.centred
  }
  // One centred table holds against one with figures at the right, but not against two. For the l,
  // the two columns after the first have three figures each below the first row: six, just over
  // the five that centredIn in table-words asks for.
  expect([centredIn('ctr', 'r', 'r'), centredIn('ctr', 'r'), centredIn('l')]).toEqual([undefined, 'all', 'none'])
  // Figures at the left give none when they are alone, yet not when another table has them at the
  // right.
  expect(centredIn('l', 'r')).toBeUndefined()
  // Ticks are in the middle of every house's columns.
  expect(centredIn('ticks')).toBeUndefined()
})

test('coloured cells without words are the key to a chart, and no header', () => {
  const cell = (text: string, color = '') =>
    `<a:tc><a:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr>${color && fill(color)}</a:tcPr></a:tc>`
  // The colour stands in the cell without words and differs from row to row, while the cell that
  // says something has no fill.
  const rows = ['C04020', '20C040', '2040C0'].map(color => `<a:tr h="1">${cell('', color)}${cell('Roof')}</a:tr>`)
  const headed = `<a:tr h="1">${cell('', 'C04020')}${cell('Part', 'C04020')}</a:tr>`
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const lookIn = (...rows: string[]) => {
    const xml = `<p:sld ${prefixes}><a:tbl><a:tblPr/>${rows.join('')}</a:tbl></p:sld>`
    return tableLookOf({ slides: [{ xml, layout: '' }] } as unknown as TemplateParts, () => layout, [layout])
  }
  expect(lookIn(...rows)?.head).toBeUndefined()
  // The tables here have no firstRow setting, so the first row counts as a header by its fills
  // alone. A corner without words is no hindrance as long as a cell with words is filled too.
  const look = lookIn(headed, ...rows.slice(1))
  expect([look?.head, look?.hasBareCorner]).toEqual(['#C04020', undefined])
  // The colour stands twice in this row and replace takes the first, so the corner loses its fill
  // and the cell with the word keeps it.
  const bare = headed.replace(fill('C04020'), '')
  expect(lookIn(bare, ...rows.slice(1))).toMatchObject({ head: '#C04020', hasBareCorner: true })
})

test("PowerPoint's usual style fills the sums that end a table", () => {
  const row = (text: string) =>
    `<a:tr h="400000">${`<a:tc><a:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></a:txBody></a:tc>`.repeat(2)}</a:tr>`
  // The table names its style by the id alone, and no tableStyles are passed in. Neither do the
  // cells have fills, so the colours expected below can't be read from the slide.
  const settings =
    '<a:tblPr firstRow="1" lastRow="1" bandRow="1"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr>'
  const xml = `<p:sld ${prefixes}><a:tbl>${settings}${['Owls', '3', '4', '7'].map(row).join('')}</a:tbl></p:sld>`
  const pal = { scheme: { accent1: '#2C4CC9', lt1: '#FFFFFF' }, map: {} }
  const layout = { context: { pal, k: 1 / 12700 } } as unknown as TemplateLayout
  const look = tableLookOf({ slides: [{ xml, layout: '' }] } as unknown as TemplateParts, () => layout, [layout])
  // Of the three rows after the names, the last is filled by the style, and 2 < 3 lets it be the
  // total. The bands that the table also asks for must not hide that.
  expect(look).toMatchObject({ head: '#2C4CC9', total: '#2C4CC9', onTotal: '#FFFFFF' })
})

test('a tint that only a few rows have is for the one that counts, and stripes are for all', () => {
  const row = (color: string) =>
    `<a:tr h="1">${`<a:tc><a:txBody><a:p><a:r><a:t>Owl</a:t></a:r></a:p></a:txBody><a:tcPr>${color && fill(color)}</a:tcPr></a:tc>`.repeat(2)}</a:tr>`
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const lookOf = (...colors: string[]) => {
    const xml = `<p:sld ${prefixes}><a:tbl><a:tblPr firstRow="1"/>${['0E4D64', ...colors].map(row).join('')}</a:tbl></p:sld>`
    const parts = { slides: [{ xml, layout: '' }] } as unknown as TemplateParts
    // tableLookOf may return undefined; the empty object lets the test compare three missing
    // fields then, instead of failing on the destructuring.
    const { between, band, total } = tableLookOf(parts, () => layout, [layout]) ?? {}
    return [between, band, total]
  }
  const tint = 'D8EDEC'
  // Two neighbours of six make a total, as 4 < 6, and so does one of three in the next check. In
  // the last one, three of five rows have the tint with bare ones between them: that fails both
  // the share and areTogether, and the colour goes to between.
  expect(lookOf(tint, tint, '', '', '', '')).toEqual([undefined, undefined, `#${tint}`])
  expect(lookOf(tint, '', '')).toEqual([undefined, undefined, `#${tint}`])
  expect(lookOf(tint, '', tint, '', tint)).toEqual([`#${tint}`, undefined, undefined])
})

test('a schedule with bars on it is no model for a table of words', () => {
  const row = (line: string, ...words: string[]) => {
    const cells = words.map(
      text =>
        `<a:tc><a:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></a:txBody><a:tcPr><a:lnB w="12700">${fill(line)}</a:lnB></a:tcPr></a:tc>`,
    )
    return `<a:tr h="400000">${cells.join('')}</a:tr>`
  }
  const table = (...rows: string[]) => `<a:tbl><a:tblPr firstRow="1"/>${rows.join('')}</a:tbl>`
  // Four rows with a name and three cells without words: isSchedule wants at least two such rows,
  // and more of them than all rows after the first less two, here 4 > 2.
  const bare = ['Roof', 'Walls', 'Doors', 'Paint'].map(name => row('C04020', name, '', '', ''))
  const schedule = table(row('C04020', 'Work', 'May', 'June', 'July'), ...bare)
  const prices = table(...['Tea', 'Milk', 'Bread'].map(name => row('2040C0', name, 'fresh', 'daily')))
  const layout = { context: { pal: { scheme: {}, map: {} }, k: 1 / 12700 } } as unknown as TemplateLayout
  const rowsIn = (...tables: string[]) => {
    const slides = tables.map(xml => ({ xml: `<p:sld ${prefixes}>${xml}</p:sld>`, layout: '' }))
    return tableLookOf({ slides } as unknown as TemplateParts, () => layout, [layout])?.lines?.rows?.color
  }
  // The schedule comes first among the slides but gives way to the prices. When it is the only
  // table, its lines are used after all.
  expect([rowsIn(schedule, prices), rowsIn(schedule)]).toEqual(['#2040C0', '#C04020'])
  // Under the figures of some offers, signs are drawn on their cells.
  const figures = ['Price', 'Rooms'].map(name => row('C04020', name, '9', '12', '14'))
  // Two rows of figures make six rows after the first. Four bare ones are no longer more than 6 -
  // 2, so this is no schedule, and its line wins over that of the prices.
  expect(rowsIn(table(row('C04020', '', 'A', 'B', 'C'), ...figures, ...bare), prices)).toBe('#C04020')
})

test('a box that a house draws behind a column is how it picks that out', () => {
  const cell = `<a:tc><a:txBody><a:p><a:r><a:t>Owl</a:t></a:r></a:p></a:txBody><a:tcPr><a:lnB w="12700">${fill('C04020')}</a:lnB></a:tcPr></a:tc>`
  // Divided by 12,700, four rows of 635,000 are 200 high and three columns of 2,540,000 are 600
  // wide, which is the size of the frame. The columns therefore begin at 100, 300 and 500.
  const rows = `<a:tr h="635000">${cell.repeat(3)}</a:tr>`.repeat(4)
  const grid = `<a:tblGrid>${'<a:gridCol w="2540000"/>'.repeat(3)}</a:tblGrid>`
  const frame = xfrm([100, 100, 600, 200]).replaceAll('a:xfrm', 'p:xfrm')
  const table = `<p:graphicFrame>${frame}<a:graphic><a:graphicData><a:tbl><a:tblPr firstRow="1"/>${grid}${rows}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  // This stub needs a theme and a page as well, since the box is a drawn shape and the frame has a
  // place on the slide.
  const layout = {
    context: { pal: { scheme: {}, map: {} }, k: 1 / 12700, theme: { lines: [], fills: [] }, page: usualPage },
  } as unknown as TemplateLayout
  const columnWith = (x: number, h: number) => {
    // The box begins 10 above the table and is 5 wider than a column. It stands before the table
    // on the sheet and so lies behind it.
    const box = shape(`${xfrm([x, 90, 205, h])}<a:prstGeom prst="roundRect"/>${fill('D8EDEC')}`)
    const parts = { slides: [{ xml: sheet('sld', [box, table]), layout: '' }] } as unknown as TemplateParts
    return tableLookOf(parts, () => layout, [layout])?.column
  }
  // At 300 with a height of 220 the box spans the second column from 90 to 310, names included,
  // hence the head. At 60 it ends with the first row, at 150. At 400 it lies across two columns
  // and picks neither.
  expect([columnWith(300, 220), columnWith(300, 60), columnWith(400, 220)]).toEqual([
    { fill: '#D8EDEC', head: '#D8EDEC' },
    undefined,
    undefined,
  ])
})
