import { numbered } from './slides'
import { attributeOf, walkXml } from './xml'
import { openZip, type Zip } from './zip'

export interface Sheet {
  name: string
  /** Texts of the cells, as they are stored. */
  rows: string[][]
  /** The number of each row: files may leave out empty ones. */
  numbers: number[]
  /** Number of all rows, the unread ones too. */
  total: number
}

/** The sheets of a workbook, without the empty rows at their ends; of each, at most so many rows are read. */
export function xlsxSheets(bytes: Uint8Array, most = Number.POSITIVE_INFINITY): Sheet[] {
  const zip = openZip(bytes)
  const names = sheetNames(zip)
  const strings = sharedStrings(zip.text('xl/sharedStrings.xml') ?? '')
  return numbered(zip.names, /^xl\/worksheets\/sheet(\d+)\.xml$/).map((entry, i) => {
    const { start, total } = firstRows(zip.text(entry) ?? '', most)
    const { rows, numbers } = sheetRows(start, strings)
    const last = rows.findLastIndex(row => row.some(cell => cell.trim()))
    return { name: names.get(entry) ?? `Sheet${i + 1}`, rows: rows.slice(0, last + 1), numbers, total }
  })
}

export function xlsxText(bytes: Uint8Array): string {
  return xlsxSheets(bytes)
    .map(({ name, rows }) => `--- 工作表：${name} ---\n${rows.map(row => row.join('\t')).join('\n')}`)
    .join('\n\n')
}

/** By entry. The list of names also holds sheets that are only a chart, so counting is not enough. */
function sheetNames(zip: Zip): Map<string, string> {
  const targets = new Map<string, string>()
  eachElement(zip.text('xl/_rels/workbook.xml.rels'), 'Relationship', attributes => {
    const target = attributeOf(attributes, 'Target') ?? ''
    targets.set(attributeOf(attributes, 'Id') ?? '', target.startsWith('/') ? target.slice(1) : `xl/${target}`)
  })
  const names = new Map<string, string>()
  eachElement(zip.text('xl/workbook.xml'), 'sheet', attributes => {
    const entry = targets.get(attributeOf(attributes, 'r:id') ?? '')
    if (entry) names.set(entry, attributeOf(attributes, 'name') ?? '')
  })
  return names
}

function eachElement(xml: string | undefined, element: string, take: (attributes: string) => void): void {
  walkXml(xml ?? '', {
    open(name, attributes) {
      if (name === element) take(attributes)
    },
  })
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
  return strings
}

/** Cuts a sheet after so many rows. The others are only counted, as reading all of them may take seconds. */
function firstRows(xml: string, most: number): { start: string; total: number } {
  const lastText = xml.lastIndexOf('</c>')
  let end = xml.length
  let total = 0
  for (let at = xml.indexOf('<row'); at >= 0 && at < lastText; at = xml.indexOf('<row', at + 1)) {
    if (total === most) end = at
    total++
  }
  return { start: xml.slice(0, end), total }
}

function sheetRows(xml: string, strings: string[]): Pick<Sheet, 'rows' | 'numbers'> {
  const rows: string[][] = []
  const numbers: number[] = []
  let row: string[] = []
  let shared = false
  let value: string | undefined
  let all = ''
  let inValue = false
  walkXml(xml, {
    open(name, attributes) {
      if (name === 'row') {
        row = []
        numbers.push(Number(attributeOf(attributes, 'r')) || (numbers.at(-1) ?? 0) + 1)
      } else if (name === 'v') inValue = true
      else if (name === 'c') {
        const column = columnIndex(attributeOf(attributes, 'r') ?? '')
        while (row.length < column) row.push('')
        shared = attributeOf(attributes, 't') === 's'
        value = undefined
        all = ''
      }
    },
    text(text) {
      all += text
      if (inValue) value = (value ?? '') + text
    },
    close(name) {
      if (name === 'row') rows.push(row)
      else if (name === 'v') inValue = false
      else if (name === 'c') row.push(shared ? (strings[Number(value)] ?? '') : (value ?? all))
    },
  })
  return { rows, numbers }
}

/** "C7" → 2. No sheet is wider than 16,384 columns; a larger one is a mistake, or made to fill the memory. */
function columnIndex(reference: string): number {
  let column = 0
  for (const letter of /^[A-Z]*/i.exec(reference)?.[0].toUpperCase() ?? '')
    column = column * 26 + letter.charCodeAt(0) - 64
  return column > 16_384 ? 0 : Math.max(0, column - 1)
}
