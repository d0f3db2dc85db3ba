import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'
import type { TextBudget } from './text-budget'
import { openZip } from './zip'

/** What stands in these is no text of the document: remarks, deleted passages, numbers of notes, and notes for the speaker. */
const hidden = new Set(['office:annotation', 'text:tracked-changes', 'text:note-citation', 'presentation:notes'])
/** LibreOffice fills a sheet to its end with one cell, repeated a million times. */
const mostRepeated = 50
/** No sheet has more. */
const mostRows = 2 ** 20

/** The text of what LibreOffice writes: paragraphs, rows with tabs between the cells, and a heading for each sheet and slide. */
export function openDocumentText(bytes: Uint8Array, budget: TextBudget): { text: string; pages?: number } {
  const zip = openZip(bytes)
  if (/[<:]encryption-data\b/.test(zip.text('META-INF/manifest.xml') ?? ''))
    throw new ClosedFile(translate('这个文件有密码保护，打不开'))
  const xml = zip.text('content.xml')
  if (xml === undefined) throw new Error(translate('文件已损坏'))
  const lines: string[] = []
  /** Of the open rows; a cell may hold a table of its own. */
  const rows: string[][] = []
  /** How often each of them stands there: programs write rows that are alike only once. */
  const times: number[] = []
  /**
   * Those that are open. One may hold a note or a text box with others, its `inner` ones, which come below it. `rows`: how
   * many rows were open at its start.
   */
  const paragraphs: { text: string; inner: string[]; rows: number }[] = []
  let deep = 0
  let sheets = 0
  let slides = 0
  let repeated = 1
  /** What the open cell of a sheet holds, however it is shown. */
  let stored: string | undefined
  const add = (line: string) => {
    budget.take(line.length)
    const row = rows.at(-1)
    if (row) row[row.length - 1] += (row.at(-1) ? ' ' : '') + line
    else lines.push(line)
  }
  const write = (text: string) => {
    const paragraph = paragraphs.at(-1)
    if (paragraph) paragraph.text += text
  }
  const heading = (text: string) => lines.push(...(lines.length > 0 ? ['', text] : [text]))
  const isSpreadsheet = /<office:spreadsheet[\s>]/.test(xml)
  walkXml(xml, {
    open(name, attributes) {
      const number = (attribute: string) => Number(attributeOf(attributes, attribute)) || 1
      if (hidden.has(name)) deep++
      else if (deep > 0) return
      else if (name === 'text:p' || name === 'text:h') paragraphs.push({ text: '', inner: [], rows: rows.length })
      else if (name === 'text:s') write(' '.repeat(Math.min(80, number('text:c'))))
      else if (name === 'text:tab') write('\t')
      else if (name === 'text:line-break') write('\n')
      else if (name === 'table:table-row') {
        rows.push([])
        times.push(Math.min(mostRows, number('table:number-rows-repeated')))
      } else if (name === 'table:table-cell' || name === 'table:covered-table-cell') {
        repeated = Math.min(mostRepeated, number('table:number-columns-repeated'))
        rows.at(-1)?.push('')
        stored = isSpreadsheet ? storedValue(attributes) : undefined
      } else if (name === 'table:table' && isSpreadsheet) {
        heading(`--- 工作表：${attributeOf(attributes, 'table:name') ?? `Sheet${++sheets}`} ---`)
      } else if (name === 'draw:page') heading(`--- 幻灯片 ${++slides} ---`)
    },
    text(text) {
      if (deep === 0) write(text)
    },
    close(name) {
      if (hidden.has(name)) deep--
      else if (deep > 0) return
      else if (name === 'text:p' || name === 'text:h') {
        const { text = '', inner = [] } = paragraphs.pop() ?? {}
        const outer = paragraphs.at(-1)
        for (const line of [text, ...inner]) {
          if (outer?.rows === rows.length) outer.inner.push(line)
          else add(line)
        }
      } else if (name === 'table:table-cell' || name === 'table:covered-table-cell') {
        const row = rows.at(-1)
        const isPostcode = /^0\d+$/.test(row?.at(-1) ?? '') && Number(row?.at(-1)) === Number(stored)
        if (row && stored !== undefined && !isPostcode) row[row.length - 1] = stored
        stored = undefined
        for (let i = 1; i < repeated; i++) row?.push(row.at(-1) ?? '')
        repeated = 1
      } else if (name === 'table:table-row') {
        const line = rows.pop()?.join('\t').trimEnd()
        for (let left = times.pop() ?? 1; line && left > 0 && !budget.isSpent; left--) add(line)
      }
    },
    isDone: () => budget.isSpent,
  })
  const text = lines.join('\n').trim()
  return slides > 0 ? { text, pages: slides } : { text }
}

/** A number or day as Excel's files have it: 1.200 is a thousand in one country, and little more than one in others. */
function storedValue(attributes: string): string | undefined {
  const value = attributeOf(attributes, 'office:value')
  if (value) return String(Number(Number(value).toPrecision(15)))
  return attributeOf(attributes, 'office:date-value')
    ?.replace('T', ' ')
    .replace(/(?: 00:00:00|(?<=:\d\d):00)(?:\.0+)?$/, '')
}
