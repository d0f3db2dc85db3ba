/*
 * Carries a workbook through rows being put into or taken out of one sheet: cell formulas, names,
 * the XML around the rows, and the parts for tables, notes, drawings, charts and pivot caches.
 * moveRows first lets refuseUnsafe stop what cannot be moved. References then go through
 * changeReferences and movedArea, with takesIn deciding whether a range grows at its edge. Rows in
 * an Area count from 0, those in a Row from 1. The rows themselves get their new numbers last,
 * because takesIn still looks them up by the old ones.
 */
import { escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type Area, areaOf, lastRow } from '../../../../shared/sheets/formula'
import {
  cellsText,
  changeReferences,
  copiedFormula,
  movedArea,
  type RowMove,
  type TakesIn,
} from '../../../../shared/sheets/references'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { type CellFormula, formulaOf, rewordFormula } from '../formulas/cell-formulas'
import { formulasAbout } from '../formulas/results'
import { type Cell, isTextCell, type Row } from '../sheet-xml'
import { type Sheet, usualXml, type WorkbookFile } from '../workbook-file'

/**
 * Puts rows into a sheet or takes them out, as Excel does: all that speaks of cells further down speaks of their new
 * places. Answers the formulas that have others in their ranges now.
 */
export async function moveRows(book: WorkbookFile, sheet: Sheet, move: RowMove): Promise<Set<Cell>> {
  // Stands before the first change because it throws: a refused move leaves the workbook as it
  // was.
  await refuseUnsafe(book, sheet, move)
  // Counted from 0, with the end left out. Taking out rows 5 and 6 is at 4, count -2, and gives 4
  // to 6. Putting rows in at 4 gives 3 to 5, the rows on both sides of the gap.
  const [first, end] = move.count < 0 ? [move.at, move.at - move.count] : [move.at - 1, move.at + 1]
  const changed = formulasAbout(book, sheet, first, end)
  // A reference without a sheet belongs to the sheet that it is written in. Sheet names are
  // compared without regard to case.
  const isMeant = (area: Area, own: string) => (area.sheet ?? own).toLowerCase() === sheet.name.toLowerCase()
  const moved = (formula: string, own: string) =>
    changeReferences(formula, (area, cells) =>
      isMeant(area, own) ? movedArea(area, move, takesIn(area, cells, undefined, move, sheet.xml.rows)) : area,
    )
  for (const other of book.sheets) {
    for (const row of other.xml.rows) {
      for (const cell of row.cells) {
        const formula = formulaOf(cell)
        if (formula && moveFormula(cell, formula, row)) changed.add(cell)
      }
    }
    // Other sheets have just their formulas and links changed here. The moved sheet also gets the
    // move itself, since its merged cells, rules and page breaks shift with the rows.
    other.xml.changeRest(xml =>
      restMoved(xml, formula => moved(formula, other.name), other === sheet ? move : undefined),
    )
    /** Whether it speaks of more or fewer cells now. */
    function moveFormula(cell: Cell, { text, array }: CellFormula, row: Row): boolean {
      // A range that merely shifts covers the same cells, so its formula need not join the changed
      // ones. B2:B5 turning into B3:B6 leaves this false, turning into B2:B6 sets it.
      let isOther = false
      const next = changeReferences(text, (area, cells) => {
        if (!isMeant(area, other.name)) return area
        // A formula on another sheet has no place that could be compared with the range, so the
        // rules for sums and running sums do not apply to it.
        const own = other === sheet ? row.number - 1 : undefined
        const place = movedArea(area, move, takesIn(area, cells, own, move, sheet.xml.rows))
        if (!place || place.bottom - place.top !== area.bottom - area.top) isOther = true
        return place
      })
      // The block of an array formula shifts along with its own cells, so it stays put when the
      // formula is on another sheet.
      const place = array && (other === sheet ? movedArea(areaOf(array), move) : areaOf(array))
      rewordFormula(cell, { text: next, ...(place && { array: cellsText(place) }) })
      return isOther
    }
  }
  // A name belongs to no sheet here: with an empty own sheet, references that state no sheet are
  // left as they are.
  book.changeNames(formula => moved(formula, ''))
  // Has to come before the rows are renumbered below, as moved asks takesIn, which finds titles
  // and empty rows by their old numbers.
  await moveParts(book, sheet, move, moved)
  await book.readTables()
  if (!move.isFree) {
    // With at 4 and count -2 this is 6: rows 5 and 6 drop out and row 7 becomes 5. With count 2 it
    // is 4, nothing drops out and row 5 becomes 7. A free move renumbers nothing.
    const end = move.at - Math.min(0, move.count)
    const { rows } = sheet.xml
    const left = rows.filter(({ number }) => number <= move.at || number > end)
    // The Row objects are changed in place, so whoever holds one, as RowWriter does, reads its new
    // number afterwards.
    for (const row of left) if (row.number > move.at) row.number += move.count
    // Empty ones at the very end have no place any more.
    rows.splice(0, rows.length, ...left.filter(({ number }) => number - 1 <= lastRow))
  }
  return changed
}

/**
 * Whether new rows at the edge of a range belong to it: where that is a whole list, from its titles on, or all that stands
 * above its sum. `place`: the formula's own row, if it is on the same sheet. A range that ends there is a running sum, and
 * grows only where "$" holds it.
 */
function takesIn(
  { top, bottom, left, right }: Area,
  cells: string,
  place: number | undefined,
  { at }: RowMove,
  rows: readonly Row[],
): TakesIn {
  const [first = '', last = ''] = cells.split(':')
  // Take a formula in row 5 that sums B$2:B5. Its place equals the bottom, and the end "B5" has no
  // "$", so rows put in below do not stretch it. The end "B$2" may give way to rows above.
  const mayGrow = (end: string) => place !== bottom || /\$\d/.test(end)
  // B2:B5 has top 1 and bottom 4. Rows put in at 1 touch it from above, rows at 5 from below. A
  // range of one row is never met.
  const isMet = top < bottom && ((top === at && mayGrow(first)) || (bottom === at - 1 && mayGrow(last)))
  if (!isMet) return
  // Looks at row numbers above from, up to and including to. Rows that the sheet does not store
  // pass, and so does a span without rows.
  const isEvery = (from: number, to: number, isMeant: (cell: Cell) => boolean) =>
    rows.every(({ number, cells }) => number <= from || number > to || cells.every(isMeant))
  const isTitle = (cell: Cell) => cell.column < left || cell.column > right || !cell.inner || isTextCell(cell)
  // For B2:B5 with its sum in row 8, rows 6 and 7 must be empty in all columns. A sum right below
  // the range has nothing in between and passes.
  const isSum = place !== undefined && place > bottom && isEvery(bottom + 1, place, ({ inner }) => !inner)
  // The second test looks at the one row right above the range. A range that begins in row 1 has
  // none there and counts as a whole list.
  return isSum || isEvery(top - 1, top, isTitle) ? 'around' : undefined
}

async function refuseUnsafe(
  { file }: WorkbookFile,
  { part, xml }: Sheet,
  { at, count, isFree }: RowMove,
): Promise<void> {
  if (isFree) return
  const end = at - Math.min(0, count)
  const refuse = (what: string) => {
    throw new ToolInputError(translate('这里不能加减行：表里有{0}。请用户在 Excel 里改', what))
  }
  // Putting rows in cuts a block that has rows on both sides of the gap. Taking rows out cuts one
  // that loses a part but not all: a block in rows 3 to 6 is cut when rows 5 and 6 go, but not
  // when rows 3 to 8 go.
  const cuts = ({ top, bottom }: Area) =>
    top < end && bottom >= at && (count > 0 ? top < at : !(top >= at && bottom < end))
  for (const cell of xml.rows.flatMap(({ cells }) => cells)) {
    const { array } = formulaOf(cell) ?? {}
    if (array && cuts(areaOf(array))) refuse(translate('数组公式'))
    // Refused wherever on the sheet it stands, as its range is not compared with the move.
    if (/<f\b[^<>]*\st="dataTable"/.test(cell.inner)) refuse(translate('模拟运算表'))
  }
  for (const link of await file.linksOf(part)) {
    const written = /pivotTable|^table$/.test(link.kind) ? await file.text(link.part) : ''
    const area = areaOf(/\sref="([^"]*)"/.exec(written)?.[1] ?? 'A1')
    // A pivot table counts as soon as it reaches the place of the move or lies below it. An
    // ordinary table counts only when rows are taken out and its first row is one of them.
    if (link.kind === 'pivotTable' && area.bottom >= at) refuse(translate('数据透视表'))
    if (link.kind === 'table' && count < 0 && area.top >= at && area.top < end) refuse(translate('表头在其中的表格'))
  }
}

/** Each range in "A1:B2 D4"; empty when nothing is left of them. */
function listMoved(list: string, move: RowMove, takesIn?: TakesIn): string {
  const areas = list
    .split(/\s+/)
    .filter(Boolean)
    .map(cells => movedArea(areaOf(cells), move, takesIn))
  return areas.flatMap(area => (area ? cellsText(area) : [])).join(' ')
}

/**
 * Marks an element whose ranges are all gone. restMoved sets it in place of the range and drops
 * the marked elements near its end.
 */
const gone = 'gone="1"'

/** What stands around the rows of a sheet. `move`: only in the one whose rows move. */
function restMoved(xml: string, moved: (formula: string) => string, move: RowMove | undefined): string {
  const formulas = /<((?:\w+:)?(?:formula[12]?|f))>([^<]*)<\/\1>/g
  // Formulas stand escaped in the XML, so they are decoded before their references are changed and
  // escaped again after.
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
  // Blocks with the same text are worked out once, because replaceAll puts the result in for all
  // of them.
  for (const part of new Set(parts)) {
    const list =
      attributeOf(/^<[\w:]+([^<>]*)>/.exec(part)?.[1] ?? '', 'sqref') ?? /<xm:sqref>([^<]*)</.exec(part)?.[1] ?? ''
    const area = areaOf(list.split(/\s/)[0] || 'A1')
    const { top, bottom } = area
    const end = move.at - move.count
    // A rule on B5:B9 loses its first cell when rows 5 and 6 go. Its formula is first reworded as
    // it would read in row 7, the first that stays, so that it does not speak of cells that
    // vanish.
    const isFirstGone = move.count < 0 && top >= move.at && top < end && bottom >= end
    const first = movedArea({ ...area, bottom: top }, move)
    // How many new rows now stand in the range above its old first one. With two rows put in right
    // above a rule on B2:B9, the first cell goes to B4 while the range still begins at B2, so the
    // formula goes back up by 2.
    const before = first ? first.top - (movedArea(area, move, 'around')?.top ?? first.top) : 0
    const next = change(part, formula =>
      copiedFormula(moved(isFirstGone ? copiedFormula(formula, 0, end - top) : formula), 0, -before),
    )
    // The "done-" in the tag keeps the last pass of change from moving these formulas a second
    // time. The replacement is a function, so a "$" in a formula is not taken for a pattern.
    rest = rest.replaceAll(part, () => next.replace(/<(\/?)((?:\w+:)?(?:formula[12]?|f))>/g, '<$1done-$2>'))
  }
  return change(rest)
    .replace(/<(\/?)done-/g, '<$1')
    .replace(/<(\w+)(\s[^<>]*?)?\s(sqref|ref)="([^"]*)"/g, (_, element, before = '', name, list) => {
      // Rules grow at both edges, a filter just at its lower one, and other ranges, such as merged
      // cells, at neither.
      const takesIn = name === 'sqref' ? 'around' : element === 'autoFilter' ? 'below' : undefined
      const next = listMoved(list, move, takesIn)
      return `<${element}${before} ${next ? `${name}="${next}"` : gone}`
    })
    .replace(
      /<xm:sqref>([^<]*)<\/xm:sqref>/g,
      (_, list) => `<xm:sqref>${listMoved(list, move, 'around') || 'A1'}</xm:sqref>`,
    )
    .replace(
      /<brk\s([^<>]*)id="(\d+)"/g,
      (_, start, id) =>
        `<brk ${start}id="${Math.max(1, Number(id) + (Number(id) > move.at && !move.isFree ? move.count : 0))}"`,
    )
    .replace(/<(\w+)\s[^<>]*gone="1"[^<>]*(?:\/>|>(?:(?!<\/\1>)[\s\S])*<\/\1>)/g, '')
    .replace(/(<(?:mergeCells|dataValidations|hyperlinks|ignoredErrors|protectedRanges)[^<>]*?)\scount="\d+"/g, '$1')
    .replace(/<(mergeCells|dataValidations|hyperlinks|ignoredErrors|protectedRanges)(?:\s[^<>]*)?>\s*<\/\1>/g, '')
}

/** Tables, comments and pictures of the sheet, and the charts and pivot tables that read it. */
async function moveParts(
  { file }: WorkbookFile,
  sheet: Sheet,
  move: RowMove,
  moved: (formula: string, own: string) => string,
): Promise<void> {
  // Takes and answers rows counted from 0, and undefined for a row that is taken out.
  const placeOf = (row: number) => movedArea({ left: 0, right: 0, top: row, bottom: row }, move)?.top
  const change = (part: string, next: (xml: string) => string) => changePart(file, part, next)
  if (!move.isFree) await moveNotes(file, sheet, placeOf)
  for (const { kind, part } of await file.linksOf(sheet.part)) {
    if (kind === 'table') {
      await change(part, xml =>
        xml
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
    // In a free move the cells stay where they are, so drawings do too. Tables are handled before
    // this, as they may still grow over the new lines.
    if (move.isFree) continue
    if (kind === 'drawing') {
      // A picture whose row is gone is fastened to the place of the move, where the next remaining
      // row comes to stand.
      await change(part, xml =>
        xml.replace(/(<(?:\w+:)?row>)(\d+)(?=<)/g, (_, start, row) => start + (placeOf(Number(row)) ?? move.at)),
      )
    }
  }
  // Goes through the whole package and not just the links of the sheet, since a chart on another
  // sheet can read this one.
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

/** What is put directly below the last point belongs to the chart, too. */
function chartMoved(formula: string, sheet: string, move: RowMove): string {
  // References that name no sheet are left alone: a chart formula has no own sheet to fall back on
  // here.
  return changeReferences(formula, area =>
    area.sheet?.toLowerCase() === sheet.toLowerCase() ? movedArea(area, move, 'around') : area,
  )
}

async function changePart(file: OfficePackage, part: string, change: (xml: string) => string): Promise<void> {
  const xml = usualXml(await file.text(part))
  const next = change(xml)
  // A part is put back only if the change altered something beyond what usualXml does to it.
  if (next !== xml) file.putXml(part, next)
}

/** What people wrote beside cells, and the box of each note. `placeOf`: the new place of a row, if it still has one. */
export async function moveNotes(
  file: OfficePackage,
  { part }: Sheet,
  placeOf: (row: number, column: number) => number | undefined,
): Promise<void> {
  for (const link of await file.linksOf(part)) {
    if (/^(?:comments|threadedComment)$/.test(link.kind)) {
      await changePart(file, link.part, xml =>
        xml.replace(/<(comment|threadedComment)\s(?:(?!<\/\1>)[\s\S])*<\/\1>/g, note => {
          const area = areaOf(/\sref="([^"]*)"/.exec(note)?.[1] ?? 'A1')
          const top = placeOf(area.top, area.left)
          return top === undefined
            ? ''
            : note.replace(/\sref="[^"]*"/, ` ref="${cellsText({ ...area, top, bottom: top })}"`)
        }),
      )
    } else if (link.kind === 'vmlDrawing') {
      await changePart(file, link.part, xml =>
        xml.replace(/<v:shape\s(?:(?!<\/v:shape>)[\s\S])*<\/v:shape>/g, shape => {
          const row = Number(/<x:Row>(\d+)</.exec(shape)?.[1] ?? Number.NaN)
          const column = Number(/<x:Column>(\d+)</.exec(shape)?.[1])
          // A shape that names no row gets NaN here, which is not undefined, so it is kept and
          // answered unchanged. Only a note whose row has no new place is dropped.
          const next = Number.isNaN(row) ? row : placeOf(row, column)
          if (next === undefined) return ''
          const anchor = (all: string, list: string) => {
            // The third and seventh numbers of an anchor are its upper and lower row. Both shift
            // as far as the note does, so the box keeps its height. If that made a number
            // negative, the old anchor stays.
            const numbers = list.split(',').map((one, i) => Number(one) + (i === 2 || i === 6 ? next - row : 0))
            return numbers.some(number => number < 0) ? all : all.replace(list, numbers.join(', '))
          }
          return Number.isNaN(row)
            ? shape
            : shape.replace(/<x:Row>\d+</, `<x:Row>${next}<`).replace(/<x:Anchor>([^<]*)</, anchor)
        }),
      )
    }
  }
}
