/*
 * Carries out the rules of a sheet on its XML. `arrange` applies looks, merges, choices and sizes,
 * then the page's panes, filter and print setup, then charts; `fillValues` writes the values that
 * rules carry, and `notesOn` tells in which rows a condition holds. All of them cut whole rows and
 * columns down with `within` first. Areas count rows and columns from 0, while rows in the XML are
 * numbered from 1, hence the many `+ 1` and `- 1`.
 */
import { el, elementPattern, escapeXml, wrap } from '../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../shared/office/xml'
import { type Area, areaOf, columnName, columnOf, lastColumn, lastRow } from '../../../shared/sheets/formula'
import type { Reckoner, SheetCells } from '../../../shared/sheets/reckon'
import { cellsText, changeReferences, copiedFormula } from '../../../shared/sheets/references'
import { onOneRow } from '../../../shared/sheets/sheet-text'
import { CellError, type Scalar } from '../../../shared/sheets/values'
import { translate } from '../../../shared/texts/translate'
import { ellipsize } from '../../../shared/values'
import { ToolInputError } from '../tool-failure'
import { setWidth } from './cells/fill-sheet'
import { writeCell, writeResult } from './cells/written-cell'
import { addChart } from './chart'
import { formulasIn, renewResults } from './formulas/results'
import type { SheetPage, SheetRule, SheetWishes } from './rules'
import { type Cell, type SheetXml, setStyle, styleOf } from './sheet-xml'
import type { Sheet, WorkbookFile } from './workbook-file'

/** Cells that get a look of their own at most. What is wider goes as far as the table does. */
const mostCells = 200_000

/** Gives a sheet what its rules ask for. */
export async function arrange(sheet: Sheet, { rules, page, charts }: SheetWishes, book: WorkbookFile): Promise<void> {
  // The order counts. A look adds empty cells where a range has none, and `within` measures these
  // too for later rules and the filter. Charts are awaited in turn, as each reads the drawing that
  // the one before may have written.
  for (const rule of rules) applyRule(rule, sheet, book)
  arrangePage(page, sheet, book)
  for (const chart of charts) await addChart(chart, sheet, book)
}

/** As far as the sheet has cells, where whole rows or columns are meant. */
function within(area: Area, { rows }: SheetXml): Area {
  // Both are counted from 0 and are 0 for an empty sheet. B:B on a sheet whose last row is 9
  // becomes B1:B9. An area that starts beyond the last cell keeps its first row or column, so it
  // never turns inside out.
  const width = rows.reduce((most, { cells }) => cells.reduce((far, { column }) => Math.max(far, column), most), 0)
  const height = rows.reduce((most, { number }) => Math.max(most, number - 1), 0)
  return {
    ...area,
    right: area.right === lastColumn ? Math.max(area.left, width) : area.right,
    bottom: area.bottom === lastRow ? Math.max(area.top, height) : area.bottom,
  }
}

/** For which rows each condition holds for now. */
export function notesOn({ rules }: SheetWishes, { name, xml }: Sheet, reckoner: Reckoner): string[] {
  const sheet = reckoner.sheets.find(sheet => sheet.name === name)
  return rules.flatMap(({ areas, condition, value }) => {
    // Only the first area of a rule is told. Rules with a value are passed over, as `contentsOf`
    // writes a note of its own for them.
    const [area] = areas.map(area => within(area, xml))
    if (!condition || value !== undefined || !area || !sheet) return []
    const rows = Array.from({ length: area.bottom - area.top + 1 }, (_, i) => area.top + i)
    // The condition is written for the top row of the area and moved down for the others: `$C2>5`
    // on A2:D10 is asked as `$C5>5` for row 5.
    const met = rows.filter(row =>
      isTrue(reckoner.valueOf(copiedFormula(condition, 0, row - area.top), sheet, area.left, row)),
    )
    return ` \`${cellsText(area)} if ${condition}\` is true in ${told(met, rows.length, sheet)}.`
  })
}

function applyRule(
  { areas, condition, value, look, width, height, merge, choices }: SheetRule,
  { xml, name }: Sheet,
  { styles, tables }: WorkbookFile,
): void {
  const bounded = areas.map(area => within(area, xml))
  const range = bounded.map(cellsText).join(' ')
  const isLook = Object.keys(look).length > 0
  // Three cases: a condition with a look alone becomes a conditional format that Excel keeps
  // judging. A look without a condition is set on the cells themselves. With both a condition and
  // a value, nothing happens here, as `fillValues` gives the look to the cells that it fills.
  if (condition && isLook && value === undefined) {
    // One more than the rules that are there. Excel lets the lower number win, so an earlier rule
    // goes before this one where both set the same thing.
    const priority = (xml.rest.match(/<cfRule\s/g)?.length ?? 0) + 1
    const rule = el(
      'cfRule',
      { type: 'expression', dxfId: styles.rule(look), priority },
      wrap('formula', escapeXml(condition)),
    )
    xml.add('conditionalFormatting', el('conditionalFormatting', { sqref: range }, rule))
  } else if (!condition && isLook) {
    // The areas of a rule share this one allowance; cells reached after it is used up get no look.
    let left = mostCells
    for (const { left: from, right, top, bottom } of bounded) {
      for (let number = top + 1; number <= bottom + 1; number++) {
        const row = xml.rowAt(number)
        // Looked up by column, so that a wide row isn't searched again for each of its cells.
        const cells = new Map(row.cells.map(cell => [cell.column, cell]))
        for (let column = from; column <= right && left-- > 0; column++) {
          const cell: Cell = cells.get(column) ?? { column, attributes: '', inner: '' }
          if (!cells.has(column)) row.cells.push(cell)
          setStyle(cell, styles.with(styleOf(cell), look))
        }
      }
    }
  }
  if (merge) {
    // Checked for all areas before the first merge, so a refusal leaves no part of them merged.
    if (tables.some(table => table.sheet === name && bounded.some(area => meets(area, table.area))))
      throw new ToolInputError(translate('Excel 的表格区域里不能合并单元格'))
    mergeCells(xml, bounded)
  }
  if (choices) {
    // The old lists give up these cells first, or a cell would end up with two.
    clearChoices(xml, bounded)
    addToList(xml, 'dataValidations', validation(choices, range))
  }
  for (const { left, right, top, bottom } of bounded) {
    if (width) for (let column = left; column <= right; column++) setWidth(xml, column, width)
    for (let number = top + 1; height && number <= bottom + 1; number++) {
      const row = xml.rowAt(number)
      // The old height goes first, since an attribute that stands twice makes the XML invalid.
      // `customHeight` marks the height as set by hand.
      row.attributes = `${row.attributes.replace(/\s(?:ht|customHeight)="[^"]*"/g, '')} ht="${height}" customHeight="1"`
    }
  }
}

/** Excel takes a file in which merged cells meet for a damaged one: a new piece takes the place of those that it meets. */
function mergeCells(xml: SheetXml, areas: readonly Area[]): void {
  for (const area of areas) {
    if (area.left === area.right && area.top === area.bottom) continue
    // Read anew for each area, because the pass before may have added a merge: where two areas of
    // one rule meet, the later one stays. A single cell is no merge and is skipped.
    const old = xml.element('mergeCells') ?? ''
    const left = old.replace(/<mergeCell\s[^<>]*?ref="([^"]*)"[^<>]*?(?:\/>|><\/mergeCell>)/g, (all, cells) =>
      meets(areaOf(cells), area) ? '' : all,
    )
    if (old) xml.put('mergeCells', left)
    addToList(xml, 'mergeCells', el('mergeCell', { ref: cellsText(area) }))
  }
}

/** A cell has one list to choose from. */
function clearChoices(xml: SheetXml, areas: readonly Area[]): void {
  const old = xml.element('dataValidations')
  if (!old) return
  const next = old.replace(elementPattern('dataValidation'), (all, _, attributes) => {
    const own = (attributeOf(attributes, 'sqref') ?? '').split(/\s+/).filter(Boolean).map(areaOf)
    // Each area is cut out of what the ones before it left: A1:A10 without A3:A4 leaves A1:A2 and
    // A5:A10. If nothing is left, the whole element goes.
    const left = areas.reduce((rest, area) => rest.flatMap(one => outside(one, area)), own)
    const [first, start] = [own[0], left[0]]
    if (!first || !start) return ''
    // Its formulas speak of the first cell.
    return all
      .replace(/\ssqref="[^"]*"/, () => ` sqref="${left.map(cellsText).join(' ')}"`)
      .replace(/(<formula[12]>)([^<]*)/g, (_, name, formula) => {
        // If the list began at A1 and now begins at A5, a relative B1 in its formula has to become
        // B5, or each cell would look four rows too high. The formula is decoded before and
        // escaped after, as it stands in XML.
        const moved = copiedFormula(decodeEntities(formula), start.left - first.left, start.top - first.top)
        return name + escapeXml(moved)
      })
  })
  xml.put('dataValidations', next)
}

/** What is left of a range without another one. */
function outside(area: Area, other: Area): Area[] {
  if (!meets(area, other)) return [area]
  // The pieces above and below keep the full width, and those to the left and right only the
  // shared rows, so no two overlap. B2:D4 without C3 gives B2:D2, B3, D3 and B4:D4. Pieces without
  // any cells are filtered out.
  const [top, bottom] = [Math.max(area.top, other.top), Math.min(area.bottom, other.bottom)]
  return [
    { ...area, bottom: other.top - 1 },
    { ...area, top, bottom, right: other.left - 1 },
    { ...area, top, bottom, left: other.right + 1 },
    { ...area, top: other.bottom + 1 },
  ].filter(({ left, right, top, bottom }) => left <= right && top <= bottom)
}

function addToList(xml: SheetXml, list: string, ...items: string[]): void {
  // Only the items of the old list are kept. Its opening tag goes with its attributes, as a
  // `count` in it would be wrong with one more item.
  const old = xml.element(list)?.replace(/^<[^<>]*>|<\/\w+>$/g, '') ?? ''
  xml.put(list, wrap(list, old, ...items))
}

/** Letters of a list that stands in the rule itself. */
const mostChoices = 255

/** "a, b", or the cells that hold the choices: "=Lists!A2:A9". */
function validation(choices: string, sqref: string): string {
  // A range is known by a leading "=", by a cell with a colon behind it, or by a "!" for another
  // sheet. Anything else is a list of texts, parted by Western or Chinese commas.
  const isRange = /^=|^\$?[A-Z]{1,3}\$?\d+:|!/.test(choices)
  const texts = choices
    .split(/\s*[,，、]\s*/)
    .filter(Boolean)
    .join(',')
  if (!isRange && texts.length > mostChoices) {
    const told = translate('可选的内容太多，Excel 放不下。请把它们写在一列格子里，再用 list: =表名!A2:A99')
    throw new ToolInputError(told)
  }
  // Texts stand in the formula as one quoted string, so a quote within them is doubled. "a, b"
  // becomes `"a,b"`, and the limit above counts it without the outer quotes.
  const formula = isRange ? choices.replace(/^=/, '') : `"${texts.replaceAll('"', '""')}"`
  return el(
    'dataValidation',
    { type: 'list', allowBlank: 1, showInputMessage: 1, showErrorMessage: 1, sqref },
    wrap('formula1', escapeXml(formula)),
  )
}

function arrangePage({ freeze, filter, landscape, fit }: SheetPage, { xml, name }: Sheet, book: WorkbookFile): void {
  if (freeze) {
    // Names the first cell that still scrolls. "B3" holds one column and two rows, with `xSplit` 1
    // and `ySplit` 2; "2" holds only the first row. "A1", or text that doesn't match, gives 0 and
    // 0, so no pane is written and an old one is taken away.
    const [, letters = '', digits = ''] = /^([A-Z]*)(\d*)$/i.exec(freeze) ?? []
    const [xSplit, ySplit] = [letters ? columnOf(letters.toUpperCase()) : 0, digits ? Number(digits) - 1 : 0]
    const activePane = xSplit ? (ySplit ? 'bottomRight' : 'topRight') : 'bottomLeft'
    const topLeftCell = `${columnName(xSplit)}${ySplit + 1}`
    const pane =
      xSplit || ySplit
        ? el('pane', { ...(xSplit && { xSplit }), ...(ySplit && { ySplit }), topLeftCell, activePane, state: 'frozen' })
        : ''
    if (!xml.element('sheetViews')) xml.put('sheetViews', '<sheetViews><sheetView workbookViewId="0"/></sheetViews>')
    // Selections go together with the pane, because they may name a part of it that the new one
    // doesn't have.
    const views = (xml.element('sheetViews') ?? '').replace(/<pane\s[^<>]*\/>|<selection\s[^<>]*\/>/g, '')
    // The pane has to be the first child of the view, so it goes right behind the opening tag. A
    // view that closes itself is opened for it.
    xml.put(
      'sheetViews',
      views.replace(/(<sheetView\s[^<>]*?)(?:\/>|>)/, (all, start) =>
        all.endsWith('/>') ? `${start}>${pane}</sheetView>` : all + pane,
      ),
    )
  }
  if (filter) {
    // The first row with more than one filled cell is taken for the head, so a title that stands
    // alone above the table is passed over. If there is no such row, the first one serves.
    const head = xml.rows.find(({ cells }) => cells.filter(({ inner }) => inner).length > 1) ?? xml.rows[0]
    const filled = (head?.cells ?? []).filter(({ inner }) => inner).map(({ column }) => column)
    const whole = {
      left: Math.min(...filled),
      right: Math.max(...filled),
      top: (head?.number ?? 1) - 1,
      bottom: lastRow,
    }
    // Without filled cells, `Math.min` and `Math.max` above give infinities, so `whole` must not
    // be used then.
    if (filled.length > 0) {
      const area = within(/^[A-Z]+\d+:[A-Z]+\d+$/i.test(filter) ? areaOf(filter) : whole, xml)
      const range = cellsText(area)
      // What Excel calls a table has its own, and a file with both is damaged for it.
      if (!book.tables.some(table => table.sheet === name && meets(table.area, area))) {
        // A filter over the same range is left alone, with whatever it has been set to.
        if (!xml.element('autoFilter')?.includes(`"${range}"`)) xml.put('autoFilter', el('autoFilter', { ref: range }))
        book.hideName('_xlnm._FilterDatabase', name, range)
      }
    }
  }
  if (landscape !== undefined || fit) {
    const old =
      xml
        .element('pageSetup')
        ?.replace(/^<pageSetup|\/?>$|<\/pageSetup>|\s(?:orientation|fitTo\w+|scale)="[^"]*"/g, '') ?? ' paperSize="9"'
    // A `fitToHeight` of 0 leaves the number of pages downwards open, so only the width is fitted.
    const fitting = fit ? ` fitToWidth="1" fitToHeight="${fit === 'page' ? 1 : 0}"` : ''
    const way = landscape === undefined ? '' : ` orientation="${landscape ? 'landscape' : 'portrait'}"`
    xml.put('pageSetup', `<pageSetup${old}${way}${fitting}/>`)
  }
  // Excel heeds the `fitTo` numbers only if the sheet's properties say `fitToPage`. An older
  // `pageSetUpPr` is taken out first, and the new one goes last, where the schema wants it.
  if (fit) {
    const inner = xml.element('sheetPr') ?? '<sheetPr/>'
    const open = inner.replace(/\/>$/, '></sheetPr>').replace(/<pageSetUpPr[^<>]*\/>/, '')
    xml.put('sheetPr', open.replace('</sheetPr>', '<pageSetUpPr fitToPage="1"/></sheetPr>'))
  }
}

/** Writes the values that rules give to whole ranges, where their conditions are true. Answers their cells. */
export function fillValues(sheet: Sheet, { rules }: SheetWishes, book: WorkbookFile): Set<Cell> {
  const changed = new Set<Cell>()
  for (const rule of rules) {
    const { condition, value, look } = rule
    if (value === undefined) continue
    // Worked out in full before this rule writes anything. The next rule already sees what this
    // one wrote.
    const filled = contentsOf(value, rule, sheet, book)
    for (const { column, row, text, result } of filled) {
      const target = sheet.xml.rowAt(row + 1)
      const cell: Cell = target.cells.find(cell => cell.column === column) ?? { column, attributes: '', inner: '' }
      if (!target.cells.includes(cell)) {
        // `row` counts from 0, so the row with this number is the one above. A new cell looks like
        // the cell above if that was filled here too, otherwise like its left neighbour without
        // its number format.
        const above = sheet.xml.rows.find(({ number }) => number === row)?.cells.find(cell => cell.column === column)
        const beside = target.cells.find(cell => cell.column === column - 1)
        if (above && changed.has(above)) setStyle(cell, styleOf(above))
        else if (beside && styleOf(beside)) setStyle(cell, book.styles.with(styleOf(beside), { format: 'General' }))
        target.cells.push(cell)
      }
      if (result === undefined) writeCell(cell, target, text, book.styles)
      else writeResult(cell, result)
      // Without a condition, `applyRule` sets the look on the whole range instead.
      if (condition && Object.keys(look).length > 0) setStyle(cell, book.styles.with(styleOf(cell), look))
      changed.add(cell)
    }
  }
  return changed
}

interface Content {
  column: number
  row: number
  text: string
  /** Of a formula that can't stay in the cell, as it needs what was there. */
  result?: Scalar
}

/**
 * What a rule puts into which cells, worked out before the first of them changes. "10 % on all prices" names the very cells
 * that it is to change: no program can reckon that there, so it is done here, with what stands in them.
 */
function contentsOf(value: string, { areas, condition }: SheetRule, sheet: Sheet, book: WorkbookFile): Content[] {
  const bounded = areas.map(area => within(area, sheet.xml))
  // A formula is written for the top left cell of the first area and moved for every other place:
  // `=B2*2` on C2:C4 becomes `=B4*2` in C4.
  const [{ left, top } = { left: 0, top: 0 }] = bounded
  const places = bounded.flatMap(placesIn).slice(0, mostCells)
  const copied = (text: string, { column, row }: Place) => copiedFormula(text, column - left, row - top)
  const isHere = (area: Area) => area.sheet === undefined || area.sheet.toLowerCase() === sheet.name.toLowerCase()
  // Uses `changeReferences` only to visit the references: each is handed back as it was, and the
  // rewritten formula is dropped.
  const needs = (formula: string, isMeant: (area: Area) => boolean) => {
    let isFound = false
    changeReferences(formula, area => {
      isFound ||= isHere(area) && isMeant(area)
      return area
    })
    return isFound
  }
  const formula = value.startsWith('=') ? value.slice(1) : ''
  // What is copied speaks of its own cell everywhere or nowhere, but for a "$".
  const isOwn =
    formula !== '' &&
    places
      .slice(0, formula.includes('$') ? undefined : 1)
      .some(place => needs(copied(formula, place), area => holds(area, place)))
  // Nothing has to be reckoned here: the formula itself goes into the cells and Excel works it
  // out.
  if (!isOwn && !condition)
    return places.map(place => ({ ...place, text: formula ? `=${copied(formula, place)}` : value }))

  const reckoner = renewResults(book, [])
  const view = reckoner.sheets.find(({ name }) => name === sheet.name)
  if (!view) return []
  const resultOf = (text: string, place: Place) => reckoner.valueOf(copied(text, place), view, place.column, place.row)
  const met = condition ? places.filter(place => isTrue(resultOf(condition, place))) : places
  if (condition) {
    // Counts rows, not cells, so that a row with several columns in the range is told once.
    const rowsOf = (places: readonly Place[]) => [...new Set(places.map(({ row }) => row))]
    const cells = bounded.map(cellsText).join(', ')
    book.notes.push(
      ` ${cells} changed where \`${condition}\` was true: ${told(rowsOf(met), rowsOf(places).length, view)}.`,
    )
  }
  // A formula that doesn't name its own cell stays a formula, also where a condition chose the
  // cells.
  if (!isOwn) return met.map(place => ({ ...place, text: formula ? `=${copied(formula, place)}` : value }))
  const formulas = formulasIn(sheet.xml.rows)
  // Formula cells that read any of the changed range. If B2:B10 is raised and B10 holds
  // `SUM(B2:B9)`, B10 keeps its formula; raising it as well would count the change twice.
  const total = new Set(
    [...formulas].flatMap(([cell, { text }]) =>
      needs(text, area => bounded.some(changed => meets(area, changed))) ? [cell] : [],
    ),
  )
  return met.flatMap(place => {
    const cell = sheet.xml.rowAt(place.row + 1).cells.find(({ column }) => column === place.column)
    if (cell && total.has(cell)) return [] // a sum of what changes follows by itself
    const result = resultOf(formula, place)
    // Thrown while the contents are still being worked out, so no cell of this rule has changed
    // yet.
    if (result === undefined || result instanceof CellError) {
      const name = `${columnName(place.column)}${place.row + 1}`
      throw new ToolInputError(translate('{0}：公式用到了自己的格子，算不出来', name))
    }
    // An empty cell whose result is 0 or blank stays empty, so raising a column by 10 % doesn't
    // fill its gaps with zeros.
    return cell?.inner || result ? { ...place, text: '', result } : []
  })
}

interface Place {
  column: number
  row: number
}

function placesIn({ left, right, top, bottom }: Area): Place[] {
  const width = right - left + 1
  // Goes row by row and is cut off before the list is built, so that a huge range doesn't take up
  // memory. With a width of 3, place 4 is the second column of the second row.
  const count = Math.min(mostCells, width * (bottom - top + 1))
  return Array.from({ length: count }, (_, i) => ({ column: left + (i % width), row: top + Math.floor(i / width) }))
}

/**
 * Edges count as inside. The sheets of the areas aren't compared, so callers have to do that.
 */
const meets = (one: Area, other: Area) =>
  one.left <= other.right && one.right >= other.left && one.top <= other.bottom && one.bottom >= other.top

const holds = (area: Area, { column, row }: Place) =>
  meets(area, { left: column, right: column, top: row, bottom: row })

/**
 * Numbers other than 0 and a plain true count; texts, errors and blanks don't.
 */
const isTrue = (value: Scalar | undefined) => typeof value !== 'object' && typeof value !== 'string' && Boolean(value)

/** "2 of 9 rows: Gas, Water": a model that has misread the sheet sees it here. */
function told(rows: readonly number[], all: number, sheet: SheetCells): string {
  // A row is named by its first text that isn't blank, or else by its number as Excel shows it.
  const names = rows.slice(0, mostNamed).map(row => {
    const own = Array.from({ length: sheet.columns }, (_, column) => sheet.at(column, row))
    const name = own.find(value => typeof value === 'string' && value.trim())
    return typeof name === 'string' ? ellipsize(onOneRow(name), 30) : `row ${row + 1}`
  })
  const more = rows.length > names.length ? ' …' : ''
  return `${rows.length} of ${all} rows${names.length > 0 ? `: ${names.join(', ')}${more}` : ''}`
}

const mostNamed = 5
