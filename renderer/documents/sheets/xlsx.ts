import { allInside, attributeOf, parseXml, walkXml } from '../../../shared/office/xml'
import { translate } from '../../../shared/texts/translate'
import { entryOfKind, mainEntry, numbered, type Relationship, relationshipsOf } from '../relationships'
import { TextBudget } from '../text-budget'
import { openZip, type Zip } from '../zip'
import { type CellLook, looksIn } from './cell-looks'
import { drawnSheet } from './drawn-sheet'
import { numberFormat } from './number-text'
import { type SheetRows, sheetRows } from './rows'
import { decodedText, linesBetween, onOneRow } from './sheet-text'

export interface Sheet extends SheetRows {
  name: string
  /** Number of all rows, the unread ones too. */
  total: number
  /** How each cell looks; only for who draws them. */
  looks?: (CellLook | undefined)[][]
  /** Of the columns that have one of their own, in letters; only for who draws them. */
  widths?: number[]
  /** The first column stands at the right; only for who draws them. */
  rightToLeft?: boolean
  /** Only for who draws them. */
  hasCharts?: boolean
}

/** The sheets of a workbook, as far as the budget goes; of each, at most so many rows are read. `marks`: "~~12~~" is struck out. `isDrawn`: as the cells look. */
export function xlsxSheets(
  bytes: Uint8Array,
  budget = new TextBudget(),
  most = Number.POSITIVE_INFINITY,
  { marks = false, isDrawn = false } = {},
): Sheet[] {
  const zip = openZip(bytes)
  const main = mainEntry(zip, 'xl/workbook.xml')
  const related = relationshipsOf(zip, main)
  const names = sheetNames(zip, main, related)
  if (names.size === 0) throw new Error(translate('无法读取这个表格'))
  const strings = sharedStrings(zip.text(entryOfKind(related, 'sharedStrings', 'xl/sharedStrings.xml')) ?? '')
  const styles = zip.text(entryOfKind(related, 'styles', 'xl/styles.xml'))
  const theme = isDrawn ? zip.text(entryOfKind(related, 'theme', 'xl/theme/theme1.xml')) : undefined
  const looks = looksIn(styles, theme)
  const formats = looks.map(({ format, ...look }) => ({ ...look, ...numberFormat(format) }))
  const workbook = parseXml(zip.text(main) ?? '')
  const says = (element: string, attribute: string) =>
    allInside(workbook, element).some(({ attributes }) => /^(?:1|true)$/.test(attributeOf(attributes, attribute) ?? ''))
  const since1904 = says('workbookPr', 'date1904')
  const isUnreckoned = says('calcPr', 'fullCalcOnLoad') && !says('calcPr', 'calcCompleted')
  return [...names].flatMap(([entry, name], i) => {
    if (budget.isSpent) return []
    const xml = zip.text(entry) ?? ''
    const { start, total } = firstRows(xml, most)
    const rows = sheetRows(start, { strings, formats, since1904, marks, isDrawn, isUnreckoned }, budget)
    const sheet = { name: name ?? `Sheet${i + 1}`, ...rows, total }
    return isDrawn ? { ...drawnSheet(sheet, looks, xml, since1904), hasCharts: hasCharts(zip, entry) } : sheet
  })
}

function hasCharts(zip: Zip, sheet: string): boolean {
  const drawings = relationshipsOf(zip, sheet).filter(({ kind }) => kind === 'drawing')
  return drawings.some(({ entry }) => relationshipsOf(zip, entry).some(({ kind }) => /^chart(?:Ex)?$/.test(kind)))
}

export function xlsxText(bytes: Uint8Array, budget?: TextBudget): string {
  return sheetsText(xlsxSheets(bytes, budget, undefined, { marks: true }))
}

export function sheetsText(sheets: Pick<Sheet, 'name' | 'rows' | 'numbers'>[]): string {
  return sheets
    .map(({ name, rows, numbers }) => {
      const lines = rows.flatMap((row, i) => [
        ...linesBetween(numbers[i - 1] ?? 0, numbers[i] ?? 0),
        row.map(onOneRow).join('\t'),
      ])
      return `--- 工作表：${name} ---\n${lines.join('\n')}`
    })
    .join('\n\n')
}

/** The names of the sheets by entry, in the order of their tabs. Sheets that are only a chart are left out. */
function sheetNames(zip: Zip, main: string, related: Relationship[]): Map<string, string | undefined> {
  const tabs = allInside(parseXml(zip.text(main) ?? ''), 'sheet').map(({ attributes }) => ({
    name: attributeOf(attributes, 'name'),
    id: attributeOf(attributes, 'r:id') ?? '',
  }))
  const entries = new Map(related.filter(({ kind }) => kind === 'worksheet').map(({ id, entry }) => [id, entry]))
  const listed = tabs.flatMap(({ id, name }) => {
    const entry = entries.get(id)
    return entry ? [[entry, name] as const] : []
  })
  if (listed.length > 0) return new Map(listed)
  return new Map(numbered(zip.names, /^xl\/worksheets\/sheet(\d+)\.xml$/).map((entry, i) => [entry, tabs[i]?.name]))
}

/** Texts that cells refer to by their place in this list. How they are spoken is left out. */
function sharedStrings(xml: string): string[] {
  const strings: string[] = []
  let reading = false
  let phonetic = false
  walkXml(xml, {
    open(name) {
      if (name === 'si') strings.push('')
      else if (name === 't') reading = !phonetic
      else if (name === 'rPh') phonetic = true
    },
    text(text) {
      if (reading) strings[strings.length - 1] += text
    },
    close(name) {
      if (name === 't') reading = false
      else if (name === 'rPh') phonetic = false
    },
  })
  return strings.map(decodedText)
}

/** Cuts a sheet after so many rows. The others are only counted, as reading all of them may take seconds. */
function firstRows(xml: string, most: number): { start: string; total: number } {
  const lastText = Math.max(xml.lastIndexOf('</c>'), xml.lastIndexOf(':c>'))
  let end = xml.length
  let total = 0
  for (const { index } of xml.matchAll(/<(?:[\w.-]+:)?row[\s/>]/g)) {
    if (index > lastText) break
    if (total === most) end = index
    total++
  }
  return { start: xml.slice(0, end), total }
}
