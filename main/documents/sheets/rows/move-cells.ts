/*
 * Rewrites a workbook for rows or columns that come or go in one of its sheets. Some cases are
 * refused before anything changes; then the formulas in cells, the XML around the rows, the
 * defined names and the linked parts are reworded in turn. The rows and cells get their new places
 * last, because the earlier steps still look them up by their old ones. Whether a range grows at
 * its edge is decided by takesIn for formulas and by a fixed choice for other ranges. With isFree,
 * cells, notes and drawings stay where they are, and only what refers to cells changes. Places
 * count from 0, but row numbers and written references count from 1.
 */
import { el, elementPattern, elementsIn, escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type Area, areaOf, columnName, lastColumn, lastRow } from '../../../../shared/sheets/formula'
import {
  cellsText,
  changeReferences,
  copiedFormula,
  lookupsMoved,
  type Move,
  movedArea,
  type TakesIn,
  turned,
} from '../../../../shared/sheets/references'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { OfficePackage } from '../../../shell/disk/office-package'
import type { Place } from '../arrange/areas'
import { type CellFormula, formulaOf, rewordFormula } from '../formulas/cell-formulas'
import { formulasAbout } from '../formulas/results'
import { type Cell, isTextCell, type Row } from '../sheet-xml'
import { type Sheet, usualXml, type WorkbookFile } from '../workbook-file'
import { moveDrawings } from './move-drawings'

/**
 * Puts rows or columns into a sheet or takes them out, as Excel does: all that speaks of the cells behind them speaks of
 * their new places. Answers the formulas that have others in their ranges now.
 */
export async function moveCells(book: WorkbookFile, sheet: Sheet, move: Move): Promise<Set<Cell>> {
  // This has to come first: it throws, and at this point nothing in the book has been touched.
  await refuseUnsafe(book, sheet, move)
  // For new rows the window reaches one place to each side, as a range that merely touches the gap
  // may grow into it. Rows put in at 3 give 2 and 4, so a range that ends at 2 or begins at 3
  // counts. Two rows taken out at 3 give 3 and 5, which are just the rows that go.
  const [first, end] = move.count < 0 ? [move.at, move.at - move.count] : [move.at - 1, move.at + 1]
  const changed = formulasAbout(book, sheet, area => {
    const { top, bottom } = turned(area, move)
    return top < end && bottom >= first
  })
  // A reference without a sheet means the sheet its formula is on. Names pass an empty string as
  // their own sheet, so only references that spell out a sheet are moved in them.
  const isMeant = (area: Area, own: string) => (area.sheet ?? own).toLowerCase() === sheet.name.toLowerCase()
  const lookups = (formula: string, own: string) => lookupsMoved(formula, move, area => isMeant(area, own))
  // For formulas that have no cell of their own. Without a place takesIn can't tell a sum, so such
  // a range grows at its edge only where titles or nothing stand above it, and never for columns.
  const moved = (formula: string, own: string) =>
    changeReferences(lookups(formula, own), (area, cells) =>
      isMeant(area, own) ? movedArea(area, move, takesIn(area, cells, undefined, move, sheet.xml.rows)) : area,
    )
  for (const other of book.sheets) {
    for (const row of other.xml.rows) {
      for (const cell of row.cells) {
        const formula = formulaOf(cell)
        if (formula && moveFormula(cell, formula, row)) changed.add(cell)
      }
    }
    // Each sheet may hold formulas about the one that changes, but only that one gets the move
    // itself, and with it new ranges for its own rules, merges and columns.
    other.xml.changeRest(xml =>
      restMoved(xml, formula => moved(formula, other.name), other === sheet ? move : undefined),
    )
    /** Whether it speaks of more or fewer cells now. */
    function moveFormula(cell: Cell, { text, array }: CellFormula, row: Row): boolean {
      let isOther = false
      const next = changeReferences(lookups(text, other.name), (area, cells) => {
        if (!isMeant(area, other.name)) return area
        // Only a formula on the same sheet can stand below or beside its range. The row is still
        // the old one here, as rows are numbered anew at the end of moveCells.
        const own = other === sheet ? { column: cell.column, row: row.number - 1 } : undefined
        const place = movedArea(area, move, takesIn(area, cells, own, move, sheet.xml.rows))
        if (!place || sizeOf(place) !== sizeOf(area)) isOther = true
        return place
      })
      // The cells that an array formula fills move as a block. On another sheet they stay as they
      // are.
      const place = array && (other === sheet ? movedArea(areaOf(array), move) : areaOf(array))
      rewordFormula(cell, { text: next, ...(place && { array: cellsText(place) }) })
      return isOther
    }
  }
  book.changeNames(formula => moved(formula, ''))
  await moveParts(book, sheet, move, moved)
  // The parts of the tables have just been rewritten, so what the book knows of them is read
  // again.
  await book.readTables()
  if (move.isFree) return changed
  const { rows } = sheet.xml
  const last = move.at - Math.min(0, move.count)
  // Three cases: before the change a place stays, among those taken out it becomes -1, behind them
  // it shifts. With two taken out at 3, 2 stays 2, 3 and 4 become -1, and 5 becomes 3. With two
  // put in at 3, no place is lost and 3 becomes 5.
  const placeOf = (place: number) => (place < move.at ? place : place < last ? -1 : place + move.count)
  if (move.isColumn) {
    for (const row of rows) {
      for (const cell of row.cells) cell.column = placeOf(cell.column)
      row.cells = row.cells.filter(({ column }) => column >= 0 && column <= lastColumn)
    }
  } else {
    // A row that goes gets number 0 here, which the filter below drops.
    for (const row of rows) row.number = placeOf(row.number - 1) + 1
    // Empty ones at the very end have no place any more.
    rows.splice(0, rows.length, ...rows.filter(({ number }) => number > 0 && number - 1 <= lastRow))
  }
  return changed
}

const sizeOf = ({ left, top, right, bottom }: Area) => (right - left + 1) * (bottom - top + 1)

/**
 * Whether new rows at the edge of a range belong to it: where that is a whole list, from its titles on, or all that stands
 * above its sum. `own`: the formula's place, if it is on the same sheet. A range that ends there is a running sum, and
 * grows only where "$" holds it. A new column belongs to the sums of rows that stand behind it.
 */
function takesIn(
  { top, bottom, left, right }: Area,
  cells: string,
  own: Place | undefined,
  { at, isColumn }: Move,
  rows: readonly Row[],
): TakesIn {
  const place = own?.row
  // The range has to lie in the formula's own row. With =SUM(B3:D3) in E3 and a new column at 4,
  // the formula's column is 4 and the range grows; a formula to the left of the new column doesn't
  // get it.
  if (isColumn) return own && own.column >= at && top === place && bottom === place ? 'below' : undefined
  const [first = '', last = ''] = cells.split(':')
  // A running sum ends in the formula's own row. With =SUM(B$2:B5) in row 5, a row put in above
  // row 2 may join, as "$" holds that end, but one put in below row 5 may not.
  const mayGrow = (end: string) => place !== bottom || /\$\d/.test(end)
  // A single row never grows. B2:B5 has top 1 and bottom 4, so it is met by new rows at 1, right
  // before its first, or at 5, right after its last. New rows in between need no decision here.
  const isMet = top < bottom && ((top === at && mayGrow(first)) || (bottom === at - 1 && mayGrow(last)))
  if (!isMet) return
  // Looks at the places from `from` up to, but not including, `to`. Rows that the sheet doesn't
  // store count as empty, so a stretch without any passes.
  const isEvery = (from: number, to: number, isMeant: (cell: Cell) => boolean) =>
    rows.every(({ number, cells }) => number <= from || number > to || cells.every(isMeant))
  const isTitle = (cell: Cell) => cell.column < left || cell.column > right || !cell.inner || isTextCell(cell)
  // All rows between the range and the formula must be empty in every column, not just in those of
  // the range. A formula directly below passes, as nothing lies between.
  const isSum = place !== undefined && place > bottom && isEvery(bottom + 1, place, ({ inner }) => !inner)
  // The row right above the range is the one checked for titles. A range that begins in row 1 has
  // none and passes as well.
  return isSum || isEvery(top - 1, top, isTitle) ? 'around' : undefined
}

async function refuseUnsafe({ file, sheets }: WorkbookFile, { part, xml }: Sheet, move: Move): Promise<void> {
  const { at, count, isColumn } = move
  if (move.isFree) return
  const end = at - Math.min(0, count)
  const refuse = (what: string) => {
    throw new ToolInputError(translate('这里不能加减行列：表里有{0}。请用户在 Excel 里改', what))
  }
  // New rows cut an area only when they land behind its first row. Removed ones cut it when they
  // take a part: of rows 2 to 5, taking out 4 and 5 is refused, but taking out all four is not.
  const cuts = ({ top, bottom }: Area) =>
    top < end && bottom >= at && (count > 0 ? top < at : !(top >= at && bottom < end))
  for (const cell of xml.rows.flatMap(({ cells }) => cells)) {
    const { array } = formulaOf(cell) ?? {}
    if (array && cuts(turned(areaOf(array), move))) refuse(translate('数组公式'))
    if (/<f\b[^<>]*\st="dataTable"/.test(cell.inner)) refuse(translate('模拟运算表'))
  }
  for (const link of await file.linksOf(part)) {
    // Only pivot tables and tables are read. Other links fall back to A1, which has no effect, as
    // both checks of their kind fail.
    const written = /pivotTable|^table$/.test(link.kind) ? await file.text(link.part) : ''
    const { top, bottom } = turned(areaOf(/\sref="([^"]*)"/.exec(written)?.[1] ?? 'A1'), move)
    // A pivot table that would merely shift is refused too; only one that ends before the change
    // may stay.
    if (link.kind === 'pivotTable' && bottom >= at) refuse(translate('数据透视表'))
    if (link.kind !== 'table') continue
    // For rows it is enough that the top one, with the titles, is taken out. For columns the whole
    // table has to be among those that go.
    if (count < 0 && top >= at && (isColumn ? bottom : top) < end) refuse(translate('表头在其中的表格'))
    if (!isColumn || top >= end || bottom < at) continue
    const name = attributeOf(/<(?:\w+:)?table\s([^<>]*)/.exec(written)?.[1] ?? '', 'displayName')
    // Formulas may speak of a table by its name and a column in brackets. Such references aren't
    // ranges of cells, so the loss of a column matters wherever one is found in the book.
    const isNamed = sheets.some(({ xml }) =>
      xml.rows.some(({ cells }) => cells.some(({ inner }) => inner.includes(`${name}[`))),
    )
    if (/\stableType="/.test(written) || (count < 0 && (isNamed || written.includes('calculatedColumnFormula'))))
      refuse(translate('自动填充的表格'))
  }
}

/** A row below others is one more of them, but a column beside others may hold anything. */
const atEdges = (takesIn: TakesIn, { isColumn }: Move) => (isColumn ? undefined : takesIn)

/** Each range in "A1:B2 D4"; empty when nothing is left of them. */
function listMoved(list: string, move: Move, takesIn?: TakesIn): string {
  const areas = list
    .split(/\s+/)
    .filter(Boolean)
    .map(cells => movedArea(areaOf(cells), move, atEdges(takesIn, move)))
  return areas.flatMap(area => (area ? cellsText(area) : [])).join(' ')
}

/**
 * A mark for elements whose range has vanished. restMoved sets it while it rewrites ranges, takes
 * the marked elements out afterwards, and only then drops the lists that this has left empty.
 */
const gone = 'gone="1"'

/** What stands around the rows of a sheet. `move`: only in the one whose rows move. */
function restMoved(xml: string, moved: (formula: string) => string, move: Move | undefined): string {
  const formulas = /<((?:\w+:)?(?:formula[12]?|f))>([^<]*)<\/\1>/g
  const change = (part: string, next = moved) =>
    part.replace(formulas, (_, name, text) => `<${name}>${escapeXml(next(decodeEntities(text)))}</${name}>`)
  const linked = xml.replace(
    /(<hyperlink\s[^<>]*?\slocation=")([^"]*)/g,
    (_, start, place) => start + escapeXml(moved(decodeEntities(place))),
  )
  if (!move) return change(linked)
  // Their formulas speak of the first cell. Where that one goes, or others come before it, another one takes its place.
  const ruled =
    /<(conditionalFormatting|dataValidation|x14:conditionalFormatting|x14:dataValidation)(?=[\s>])(?:(?!<\/\1>)[\s\S])*<\/\1>/g
  const parts = linked.match(ruled)
  let rest = linked
  // Equal parts are handled once, since replaceAll changes all of them together.
  for (const part of new Set(parts)) {
    const list =
      attributeOf(/^<[\w:]+([^<>]*)>/.exec(part)?.[1] ?? '', 'sqref') ?? /<xm:sqref>([^<]*)</.exec(part)?.[1] ?? ''
    const area = areaOf(list.split(/\s/)[0] || 'A1')
    const { top, bottom } = turned(area, move)
    const end = move.at - move.count
    // The first row goes, but some of the range survives. For a rule on A3:A10 with B3>0, taking
    // out rows 3 and 4 first shifts the formula by two to B5>0; moving its references then gives
    // B3>0, which fits the new first cell.
    const isFirstGone = move.count < 0 && top >= move.at && top < end && bottom >= end
    const first = movedArea({ ...area, right: area.left, bottom: area.top }, move)
    // How far the range now begins above its old first cell. A row put in above A3:A10 moves that
    // cell to A4 while the range still starts at A3, so the formula, moved from B3 to B4, has to
    // go back by 1.
    const before = first ? first.top - (movedArea(area, move, atEdges('around', move))?.top ?? first.top) : 0
    const further = (formula: string, by: number) =>
      move.isColumn ? copiedFormula(formula, by, 0) : copiedFormula(formula, 0, by)
    const next = change(part, formula => further(moved(isFirstGone ? further(formula, end - top) : formula), -before))
    // The prefix hides these formulas from the change of all others that follows, which would move
    // them a second time; it is taken off right after. The replacement is a function because "$"
    // in a formula would otherwise be read as a pattern.
    rest = rest.replaceAll(part, () => next.replace(/<(\/?)((?:\w+:)?(?:formula[12]?|f))>/g, '<$1done-$2>'))
  }
  // Filter columns are counted from the old left edge, so they are done before any range is
  // rewritten.
  return filterMoved(change(rest), move)
    .replace(/<(\/?)done-/g, '<$1')
    .replace(/<(?!selection)(\w+)(\s[^<>]*?)?\s(sqref|ref)="([^"]*)"/g, (_, element, before = '', name, list) => {
      // Rules take in new rows at both edges, a filter only those below it, and other ranges such
      // as merged cells none.
      const takesIn = name === 'sqref' ? 'around' : element === 'autoFilter' ? 'below' : undefined
      const next = listMoved(list, move, takesIn)
      return `<${element}${before} ${next ? `${name}="${next}"` : gone}`
    })
    .replace(
      /<xm:sqref>([^<]*)<\/xm:sqref>/g,
      (_, list) => `<xm:sqref>${listMoved(list, move, 'around') || 'A1'}</xm:sqref>`,
    )
    .replace(/<brk\s([^<>]*)id="(\d+)"/g, (all, start, id) => {
      // Breaks look the same for rows and columns, so the start of the XML tells which kind this
      // is.
      const isMoving = linked.startsWith(move.isColumn ? '<col' : '<row') && Number(id) > move.at && !move.isFree
      return isMoving ? `<brk ${start}id="${Math.max(1, Number(id) + move.count)}"` : all
    })
    .replace(/<col\s[^<>]*>/g, column => {
      const [left = 0, right = 0] = ['min', 'max'].map(name => Number(attributeOf(column.slice(4), name)) - 1)
      const area = columnsMoved(left, right, move)
      if (!area) return `<col ${gone}/>`
      return column.replace(/\smin="\d+"/, ` min="${area.left + 1}"`).replace(/\smax="\d+"/, ` max="${area.right + 1}"`)
    })
    .replace(/<(\w+)\s[^<>]*gone="1"[^<>]*(?:\/>|>(?:(?!<\/\1>)[\s\S])*<\/\1>)/g, '')
    .replace(/(<(?:mergeCells|dataValidations|hyperlinks|ignoredErrors|protectedRanges)[^<>]*?)\scount="\d+"/g, '$1')
    .replace(/<(cols|mergeCells|dataValidations|hyperlinks|ignoredErrors|protectedRanges)(?:\s[^<>]*)?>\s*<\/\1>/g, '')
}

/**
 * The area spans all rows, so that taking out some of them can't make a column vanish.
 */
const columnsMoved = (left: number, right: number, move: Move) =>
  movedArea({ left, right, top: 0, bottom: lastRow }, move)

/** A filter names its columns by their place in its range. */
function filterMoved(xml: string, move: Move): string {
  if (!move.isColumn || !xml.includes('<filterColumn')) return xml
  const { left, right } = areaOf(/\sref="([^"]*)"/.exec(xml)?.[1] ?? 'A1')
  const first = columnsMoved(left, right, move)?.left ?? 0
  return xml.replace(elementPattern('filterColumn'), column => {
    // In a filter over B1:E9, colId 2 is column D. When column C goes, D moves from place 3 to 2
    // while the range still starts at 1, so the new colId is 1.
    const place = left + Number(/\scolId="(\d+)"/.exec(column)?.[1])
    const next = columnsMoved(place, place, move)
    return next ? column.replace(/\scolId="\d+"/, ` colId="${next.left - first}"`) : ''
  })
}

/** A table has a list of its columns. A new one gets its title later, from its cell. */
function tableColumnsMoved(xml: string, move: Move): string {
  const { at, count } = move
  const { left, right } = areaOf(/\sref="([^"]*)"/.exec(xml)?.[1] ?? 'A1')
  if (!move.isColumn) return xml
  return xml.replace(/<tableColumns[^<>]*>([\s\S]*)<\/tableColumns>/, (_, inner) => {
    const columns = elementsIn(inner)
    let id = Math.max(...columns.map(column => Number(/\sid="(\d+)"/.exec(column)?.[1])))
    const kept = columns.filter((_, i) => columnsMoved(left + i, left + i, move))
    // Only a place inside the table gets new columns. At its left edge the whole table shifts
    // instead, and when columns are taken out the loop doesn't run.
    for (let i = 0; i < count && left < at && at <= right; i++) {
      // Both the id and the name must be new. If the highest id is 3 and a Column4 exists already,
      // the next is 5.
      do id++
      while (inner.includes(` name="Column${id}"`))
      kept.splice(at - left + i, 0, el('tableColumn', { id, name: `Column${id}` }))
    }
    return el('tableColumns', { count: kept.length }, ...kept)
  })
}

/** Tables, comments and pictures of the sheet, and the charts and pivot tables that read it. */
async function moveParts(
  book: WorkbookFile,
  sheet: Sheet,
  move: Move,
  moved: (formula: string, own: string) => string,
): Promise<void> {
  const placeOf = ({ column, row }: Place) => {
    const area = movedArea({ left: column, right: column, top: row, bottom: row }, move)
    return area && { column: area.left, row: area.top }
  }
  const { file, notes } = book
  const change = (part: string, next: (xml: string) => string) => changePart(file, part, next)
  if (!move.isFree) await moveNotes(file, sheet, placeOf)
  if (!move.isFree && !move.isColumn && move.count < 0) {
    const isFilled = (row: number) => sheet.xml.findRow(row + 1)?.cells.some(({ inner }) => inner)
    // The callback answers the old cell, not the new one: here pictures only stay or go, and the
    // loop below shifts the rows of those that stay. It therefore has to run before that loop. A
    // picture in an empty row that is taken out stays.
    const gone = await moveDrawings(book, sheet, cell => (placeOf(cell) || !isFilled(cell.row) ? cell : null))
    if (gone > 0 && !notes.includes(noteOnDrawings)) notes.push(noteOnDrawings)
  }
  for (const { kind, part } of await file.linksOf(sheet.part)) {
    if (kind === 'table') {
      // The columns and the filter are worked out from the old range, so both are done before it
      // is replaced.
      await change(part, xml =>
        filterMoved(tableColumnsMoved(xml, move), move)
          .replace(/(<table\s[^<>]*?)?\sref="([^"]*)"/g, (_, table = '', list) => {
            const hasTotals = table && /\stotalsRowCount="[1-9]/.test(xml) // they stay its last row
            return `${table} ref="${listMoved(list, move, hasTotals ? undefined : 'below')}"`
          })
          .replace(
            /<((?:calculatedColumn|totalsRow)Formula[^<>]*)>([^<]*)</g,
            (_, start, text) => `<${start}>${escapeXml(moved(decodeEntities(text), sheet.name))}<`,
          ),
      )
    }
    if (move.isFree) continue
    if (kind === 'drawing') {
      await change(part, xml =>
        xml.replace(
          move.isColumn ? /(<(?:\w+:)?col>)(\d+)(?=<)/g : /(<(?:\w+:)?row>)(\d+)(?=<)/g,
          (_, start, place) => {
            // The same number serves as column and row, as only the one that matches the move is
            // read. An edge whose place is gone lands on move.at, where the cells behind the gap
            // now begin.
            const next = placeOf({ column: Number(place), row: Number(place) })
            return start + ((move.isColumn ? next?.column : next?.row) ?? move.at)
          },
        ),
      )
    }
  }
  // All parts of the file are searched, since a chart or pivot table on another sheet may read
  // this one.
  for (const part of file.names) {
    if (/charts\/chart[^/]*\.xml$/i.test(part)) {
      await change(part, xml =>
        xml.replace(
          /(<(?:c|cx):f[^<>]*>)([^<]*)(?=<)/g,
          (_, start, text) => start + escapeXml(chartMoved(decodeEntities(text), sheet.name, move)),
        ),
      )
    } else if (/pivotCacheDefinition\d*\.xml$/i.test(part)) {
      await change(part, xml =>
        xml.replace(/<worksheetSource\s[^<>]*>/g, source =>
          attributeOf(source.slice(16), 'sheet') === sheet.name
            ? source.replace(/\sref="([^"]*)"/, (_, list) => ` ref="${listMoved(list, move, 'below')}"`)
            : source,
        ),
      )
    }
  }
}

const noteOnDrawings = ' Pictures in the rows that are gone went with them.'

/** What is put directly below the last point belongs to the chart, too. */
function chartMoved(formula: string, sheet: string, move: Move): string {
  // A reference that names no sheet is left alone, as a chart has no cell from which its sheet
  // would follow.
  return changeReferences(formula, area =>
    area.sheet?.toLowerCase() === sheet.toLowerCase() ? movedArea(area, move, atEdges('around', move)) : area,
  )
}

async function changePart(file: OfficePackage, part: string, change: (xml: string) => string): Promise<void> {
  // The comparison is with the text after usualXml, so a part that differs only by that step isn't
  // written.
  const xml = usualXml(await file.text(part))
  const next = change(xml)
  if (next !== xml) file.putXml(part, next)
}

/** What people wrote beside cells, and the box of each note. `placeOf`: the new place of a cell, if it still has one. */
export async function moveNotes(
  file: OfficePackage,
  { part }: Sheet,
  placeOf: (cell: Place) => Place | null,
): Promise<void> {
  for (const link of await file.linksOf(part)) {
    if (/^(?:comments|threadedComment)$/.test(link.kind)) {
      await changePart(file, link.part, xml =>
        xml.replace(/<(comment|threadedComment)\s(?:(?!<\/\1>)[\s\S])*<\/\1>/g, note => {
          const area = areaOf(/\sref="([^"]*)"/.exec(note)?.[1] ?? 'A1')
          const next = placeOf({ column: area.left, row: area.top })
          return next ? note.replace(/\sref="[^"]*"/, ` ref="${columnName(next.column)}${next.row + 1}"`) : ''
        }),
      )
    } else if (link.kind === 'vmlDrawing') {
      await changePart(file, link.part, xml =>
        xml.replace(/<(\w+:shape)\s(?:(?!<\/\1>)[\s\S])*<\/\1>/g, shape => {
          const row = Number(/:Row>(\d+)</.exec(shape)?.[1] ?? Number.NaN)
          const column = Number(/:Column>(\d+)</.exec(shape)?.[1] ?? Number.NaN)
          // Shapes that belong to no cell are kept as they are.
          if (Number.isNaN(row) || Number.isNaN(column)) return shape
          const next = placeOf({ column, row })
          if (!next) return ''
          const anchor = (all: string, list: string) => {
            // Its left, top, right and bottom, each with what is left over.
            const by = [next.column - column, 0, next.row - row, 0]
            // The list repeats column, offset, row, offset for both corners, and only columns and
            // rows shift. Two rows down, "2, 15, 3, 10, 4, 15, 6, 4" becomes "2, 15, 5, 10, 4, 15,
            // 8, 4".
            const numbers = list.split(',').map((one, i) => Number(one) + (by[i % 4] ?? 0))
            // A box may begin above its cell, so moving up could push it off the sheet; then it
            // keeps its old anchor while its row and column still change.
            return numbers.some(number => number < 0) ? all : all.replace(list, numbers.join(', '))
          }
          return shape
            .replace(/:Row>\d+</, `:Row>${next.row}<`)
            .replace(/:Column>\d+</, `:Column>${next.column}<`)
            .replace(/:Anchor>([^<]*)</, anchor)
        }),
      )
    }
  }
}
