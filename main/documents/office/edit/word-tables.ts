/** Tables that an edit brings into a Word file. Models write them as Markdown has them. */

import { el, wrap } from '../../../../shared/office/write-xml'
import { areNumbers } from '../../../../shared/tables/numbers'
import { attributesOf, withProperties } from '../restyle/word-properties'
import type { Kept } from './line-fates'
import type { Revisions } from './revisions'
import { inBold, paragraphMarkup, withMark, wordMarkup } from './word-runs'

/** A table is one line of the new text, in which these stand between its rows. */
const rowEnd = '\v'

export const isTable = (line: string | undefined) => line?.includes(rowEnd) === true

/** With the blank lines around them, which are no paragraphs. */
const tables = /(?:^[ \t]*\n)?^[ \t]*\|.*\n[ \t]*\|(?=.*-)[-:| \t]+$(?:\n[ \t]*\|.*)*(?:\n[ \t]*$)?/gm

/** Makes one line of each table that an edit has brought. */
export function withWholeTables(text: string, { above, below }: Kept): string {
  const lines = text.split('\n')
  const end = lines.length - below
  if (above >= end) return text
  const own = lines.slice(above, end).join('\n')
  const whole = own.replaceAll(rowEnd, ' ').replace(tables, table => table.replaceAll('\n', rowEnd))
  return [...lines.slice(0, above), whole, ...lines.slice(end)].join('\n')
}

/** Its cells. The second row tells their sides. */
export const tableRows = (table: string) =>
  table
    .split(rowEnd)
    .filter(line => line.trim())
    .map(cellsIn)

const isRow = (line: string) => /^[ \t]*\|.*\|[ \t]*$/.test(line)
const isRule = (line: string) => isRow(line) && /-/.test(line) && !/[^-:| \t]/.test(line)

/** An edit that quotes rows as Markdown has them, as they are read: each cell on its line. A table of other columns is new. */
export function withCellsAsRead(old: string, next: string): [old: string, next: string] {
  const columnsOf = (text: string) => cellsIn(text.split('\n').find(isRow) ?? '').length
  const asRead = (text: string) =>
    text
      .split('\n')
      .filter(line => !isRule(line))
      .flatMap(line => (isRow(line) ? cellsIn(line) : line))
      .join('\n')
  const isNew = next.split('\n').some(isRule) && columnsOf(next) !== columnsOf(old)
  return [asRead(old), isNew ? next : asRead(next)]
}

/** The settings of a cell, of its paragraph and of its words, as they are written. */
interface CellLook {
  settings: string
  paragraph: string
  run: string
}

export interface TableLook {
  settings: string
  /** In twentieths of a point. */
  width: number
  /** The head, and one or two others that take turns. */
  rows: { settings: string; cells: CellLook[] }[]
  /** Which of its columns hold numbers. */
  numbers: boolean[]
}

/** Whether one has lines or colours, be it by its style. */
export const isDrawn = (table: string) =>
  /<w:(?:top|bottom|left|start|insideH)\s[^<>]*w:val="(?!nil|none)\w+"[^<>]*w:sz=|<w:shd\s[^<>]*w:fill="(?!auto|FFFFFF)/i.test(
    table,
  ) ||
  (/<w:tblStyle\s/.test(table) && !table.includes('<w:tblBorders>'))

/** `start` is what a table has before its rows. */
export function tableSettings(start: string): Pick<TableLook, 'settings' | 'width'> {
  const [settings = ''] =
    /<w:tblPr>.*?<\/w:tblPr>/s.exec(start.replace(/<w:tblPrChange.*?<\/w:tblPrChange>/s, '')) ?? []
  const columns = Array.from(start.matchAll(/<w:gridCol w:w="(\d+)/g), ([, width]) => Number(width))
  return {
    settings: settings.replace(/<w:(?:tblpPr|tblOverlap|tblCaption|tblDescription)\b[^<>]*>/g, ''),
    width: columns.reduce((sum, width) => sum + width, 0),
  }
}

/** `start` is what a row of the `table` has before its cells. It may only be higher than others for its long texts. */
export function rowSettings(start: string, table: string): string {
  const [settings = ''] = /<w:trPr>.*?<\/w:trPr>/s.exec(start) ?? []
  const heightOf = (tag: string) => Number(attributesOf(tag)['w:val'])
  const heights: string[] = table.match(/<w:trHeight\b[^<>]*>/g) ?? []
  const [height = ''] = heights.sort((one, other) => heightOf(one) - heightOf(other))
  return settings
    .replace(/<w:trHeight\b[^<>]*>/, height)
    .replace(/<w:(?:ins|del|gridBefore|gridAfter|wBefore|wAfter)\b[^<>]*>/g, '')
    .replace('"exact"', '"atLeast"')
}

/** `start` is what a cell has before its text. */
export function cellSettings(start: string): string {
  const [, settings = ''] = /<w:tcPr>(.*?)<\/w:tcPr>/s.exec(start) ?? []
  return settings.replace(/<w:(?:tcW|gridSpan|hMerge|vMerge|cellIns|cellDel)\b[^<>]*>/g, '')
}

/** How wide the text is at this place, in twentieths of a point. */
export function textWidth(xml: string, at: number): number {
  const section = xml.slice(xml.indexOf('<w:sectPr', at))
  const number = (element: string, name: string, usual: number) => {
    return Number(attributesOf(new RegExp(`<w:${element}\\b[^<>]*>`).exec(section)?.[0])[`w:${name}`] ?? usual)
  }
  const columns = number('cols', 'num', 1)
  const room = number('pgSz', 'w', 11906) - number('pgMar', 'left', 1440) - number('pgMar', 'right', 1440)
  return Math.round((room - (columns - 1) * number('cols', 'space', 720)) / columns)
}

/** Where the document has no table: thin lines, and its own typeface. */
export function plainTable(paragraph: string, run: string): TableLook {
  const lines = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(side =>
    el(`w:${side}`, { 'w:val': 'single', 'w:sz': 4, 'w:space': 0, 'w:color': 'A6A6A6' }),
  )
  const inCell = withProperties('pPr', unlisted(paragraph), {
    spacing: { 'w:before': 40, 'w:after': 40, 'w:line': 240, 'w:lineRule': 'auto' },
    jc: { 'w:val': 'left' },
  })
  const cell = { settings: '', paragraph: inCell, run }
  const head = {
    settings: '<w:shd w:val="clear" w:color="auto" w:fill="F2F2F2"/>',
    paragraph: withProperties('pPr', inCell, { keepNext: {} }),
    run: inBold(run),
  }
  return {
    settings: wrap(
      'w:tblPr',
      /<w:bidi\s*\/>/.test(paragraph) && '<w:bidiVisual/>',
      '<w:tblW w:w="0" w:type="auto"/>',
      wrap('w:tblBorders', ...lines),
    ),
    width: Infinity,
    rows: [
      { settings: '<w:trPr><w:cantSplit/><w:tblHeader/></w:trPr>', cells: [head] },
      { settings: '<w:trPr><w:cantSplit/></w:trPr>', cells: [cell] },
    ],
    numbers: [false],
  }
}

/** Neither a part of a list nor pushed in. */
const unlisted = (paragraph: string) =>
  withProperties('pPr', paragraph, {
    numPr: /<w:(?:numPr|pStyle)\b/.test(paragraph) ? '<w:numPr><w:numId w:val="0"/></w:numPr>' : null,
    ind: '<w:ind w:left="0" w:right="0" w:firstLineChars="0" w:firstLine="0"/>',
  })

/** `room` is the width of the text around it, which has this `paragraph` look. */
export function tableMarkup(
  table: string,
  look: TableLook,
  room: number,
  paragraph: string,
  revisions: Revisions | undefined,
): string {
  const [first = ''] = table.split(rowEnd)
  const lines = tableRows(table)
  const [rules = []] = lines.splice(1, 1)
  const columns = Array.from({ length: Math.max(...lines.map(cells => cells.length)) }, (_, column) => {
    const texts = lines.map(cells => cells[column] ?? '')
    const rule = rules[column] ?? ''
    const isNumber = rule.endsWith(':') ? !rule.startsWith(':') : column > 0 && areNumbers(texts.slice(1))
    const side = rule.endsWith(':') && (isNumber ? 'right' : 'center')
    return { texts, isNumber, side }
  })
  const widths = widthsOf(columns, look.width, room)
  const rows = lines.map((_, row) => {
    const model = look.rows[row === 0 ? 0 : 1 + ((row - 1) % (look.rows.length - 1))]
    const cells = columns.map(({ texts, isNumber, side }, column) => {
      const own = model?.cells ?? []
      const place = column === columns.length - 1 ? own.length - 1 : Math.min(column, Math.max(0, own.length - 2))
      const alike = look.numbers[place] === isNumber ? place : look.numbers.indexOf(isNumber)
      const { paragraph = '' } = own[alike] ?? own[place] ?? {}
      // What is readable on one cell's colour may not be on another's.
      const { settings = '', run = '' } = own[place] ?? {}
      const asked = side || (alike < 0 && (isNumber ? 'right' : 'left'))
      const aligned = asked ? withProperties('pPr', paragraph, { jc: { 'w:val': asked } }) : paragraph
      const runs = (texts[row] ?? '').split(/\*\*(\S[^*]*)\*\*/).map((words, i) => {
        return words && wrap('w:r', i % 2 === 1 ? inBold(run) : run, wordMarkup(words))
      })
      const size = el('w:tcW', { 'w:w': widths[column], 'w:type': 'dxa' })
      return wrap('w:tc', wrap('w:tcPr', size, settings), paragraphMarkup(aligned, runs.join(''), revisions))
    })
    const start = `<w:tr>${model?.settings ?? ''}`
    return `${revisions ? withMark(start, revisions.mark('ins')) : start}${cells.join('')}</w:tr>`
  })
  const gap = (after?: number) => {
    const spacing = { 'w:before': 0, 'w:after': after, 'w:line': 120, 'w:lineRule': 'exact' }
    return paragraphMarkup(withProperties('pPr', unlisted(paragraph), { spacing }), '', revisions)
  }
  const grid = wrap('w:tblGrid', ...widths.map(width => el('w:gridCol', { 'w:w': width })))
  const settings = look.settings.replace(
    /<w:tblW\b[^<>]*>/,
    el('w:tblW', { 'w:w': widths.reduce((sum, width) => sum + width), 'w:type': 'dxa' }),
  )
  return `${first.trim() ? '' : gap(0)}${wrap('w:tbl', settings, grid, ...rows)}${gap()}`
}

const cellsIn = (line: string) =>
  line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map(cell =>
      cell
        .trim()
        .replaceAll('\\|', '|')
        .replace(/\s*<br\s*\/?>\s*/gi, '\n'),
    )

/** What a letter takes, in twentieths of a point. Chinese ones take two of them. */
const letter = 120

/** No word is to be broken, and what is left goes to those with long texts. */
function widthsOf(columns: readonly { texts: readonly string[] }[], usual: number, room: number): number[] {
  const longest = (parts: readonly string[]) =>
    (Math.max(...parts.map(part => part.replace(/[\u2e80-\uffef]/g, 'xx').length)) + 2) * letter
  const needs = columns.map(({ texts }) => {
    const least = longest(texts.flatMap(text => text.split(/\s+|(?<=[/\u2e80-\uffef])/)))
    return { least, more: longest(texts) - least + letter }
  })
  const sum = (name: 'least' | 'more') => needs.reduce((sum, need) => sum + need[name], 0)
  const width = Math.min(room, Math.max(usual, sum('least') + sum('more')))
  const tight = Math.min(1, width / sum('least'))
  const free = Math.max(0, width - sum('least')) / sum('more')
  return needs.map(({ least, more }) => Math.round(least * tight + more * free))
}
