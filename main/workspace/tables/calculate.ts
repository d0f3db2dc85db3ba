import { basename, join } from 'node:path'
import { anyOf } from '../../../shared/basics/any-of'
import { ellipsize, valueText } from '../../../shared/basics/values'
import { fileFacts } from '../../../shared/formats/file-kinds'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { csvRows } from '../../../shared/tables/csv'
import { type NumberStyle, numberStyles, plainNumber } from '../../../shared/tables/numbers'
import { type Table, tablesIn } from '../../../shared/tables/read-tables'
import { translate } from '../../../shared/texts/translate'
import { modeOf } from '../../../shared/tools/leave'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import type { FileChangeMeta } from '../../../shared/workspace'
import { readAttachment, type ToolFamily, type ToolRun, type Turn } from '../../chat'
import { copiedTable, pastedText } from '../../models'
import { entriesIn, inThread, type Program } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { fileAt } from '../disk/file-at'
import { largestText, type Reader } from '../disk/guarded-file'
import { failureText } from '../failure-text'
import { type ChatFile, denied } from '../file-tool'
import { withLeave } from '../files/with-leave'
import { onOneLine } from '../on-one-line'
import { lastNamed } from '../plain-name'
import type { CalculationWorks, Cell, Outcome } from './calculate-thread'
import { rowsIn, tableFile } from './table-file'

const { text, list } = toolArgument

const calculateToolDef = (files: string) =>
  functionTool(
    'calculate',
    'Run JavaScript, also over tables: to add up, count, compare or sort more than a few numbers. Never do that in your head.',
    {
      files: list(text(), files),
      code: text(
        'tables[0] has the rows of the first sheet, with its titles: arrays of numbers, texts and nulls. The value of the last expression is the answer.',
      ),
    },
    ['code'],
  )

/** Numbers that stand in bills and notes are added up, too. */
const sumIntent = anyOf(
  /加起来|合计|汇总|总共|一共|总额|总数/,
  /\b(add|adds|added|sum|tot) (it |them |these |this )?up\b|\b(in )?total\b|\bhow much\b/,
)

const isTable = (name: string) => fileFacts(name)?.office === 'xlsx'

/** Typed or pasted: more than anybody reckons in the head. */
const holdsManyNumbers = (question: string) => (question.match(/(?<![\w.,])\d[\d.,]*/g)?.length ?? 0) >= 12

/** By this name the code gets what the user has pasted: a model would have to write all of it again. */
const message = 'message'

/** In a long chat the message itself may no longer be sent. */
const pastedIn = ({ request }: Turn) => pastedText(request.messages) || (request.earlier?.pasted ?? '')

interface Source extends Table {
  /** A row for each line of a text, which stays as it is. */
  isText?: true
}

/** The table in it, or a row for each line. */
function tableInMessage(text: string): Source {
  const table = copiedTable(text)
  if (!table) return { name: message, rows: text.split('\n').map(line => [line]), isText: true }
  const rows = csvRows(table, '\t')
  return { name: message, rows, styles: numberStyles(rows, '\t') }
}

/** Commands run only in folders. */
const runsCommands = ({ roots, settings }: Turn) => roots.length > 0 && settings.workspace.commands

/** Reckons over tables, where no command can. It reads only what the model may read. */
export function calculationTools(program: Program): ToolFamily {
  return {
    owns: name => name === 'calculate',
    neededFor: ['files', 'figures'],
    offer(turn) {
      const { request, roots, question, needs } = turn
      const addsUp = sumIntent.test(question) && (roots.length > 0 || request.pdfs?.length || request.documents?.length)
      const isAsked = needs.has('files') || needs.has('figures')
      const isWanted = isAsked || addsUp || holdsManyNumbers(question) || roots.some(holdsTables)
      const tables = request.tables ?? []
      const isPasted = holdsManyNumbers(pastedIn(turn))
      if (tables.length === 0 && !isPasted && (runsCommands(turn) || !isWanted)) return null
      const takesTexts = isAsked || tables.some(({ name }) => !isTable(name))
      const files = `Names of attached tables${takesTexts ? ' or long texts (a row for each line)' : ''}, or paths${isPasted ? `; "${message}": the long text that the user pasted` : ''}.`
      return { tools: [calculateToolDef(files)], run: call => calculate(call, turn, program) }
    },
  }
}

/** In itself or one level below. */
function holdsTables(folder: string): boolean {
  const entries = entriesIn(folder).slice(0, 500)
  const below = entries.filter(entry => entry.isDirectory() && !entry.name.startsWith('.')).slice(0, 50)
  const all = [...entries, ...below.flatMap(({ name }) => entriesIn(join(folder, name)).slice(0, 500))]
  return all.some(entry => entry.isFile() && isTable(entry.name))
}

async function calculate({ args, approve }: ToolRun, turn: Turn, program: Program): Promise<ToolResult> {
  const code = valueText(args.code)
  const named = [args.files].flat().map(valueText).filter(Boolean)
  const sent = [...(turn.request.tables ?? []).map(({ name }) => name), ...(pastedIn(turn) ? [message] : [])]
  // Models forget to name the table that they see before them.
  const names = named.length === 0 && sent.length === 1 && /\btables\b/.test(code) ? sent : named
  const paths = names.filter(name => name !== message)
  const isSent = names.every(name => sent.includes(name))
  const meta: FileChangeMeta = { kind: 'fs', op: 'read', path: paths.join(', '), ...(isSent && { sent: true }) }
  try {
    const asker = { mode: modeOf(turn), roots: turn.roots, signal: turn.signal, approve }
    const read = await withLeave(asker, reader => Promise.all(names.map(name => tablesOf(name, turn, reader, program))))
    if (!read) return denied(meta)
    const tables = read.flat()
    const engineFile = join(program.appDir, 'engines/quickjs.wasm')
    const calculation = { engineFile, code, tables: tables.map(cellsOf) }
    const late = AbortSignal.timeout(longestRun)
    const stop = AbortSignal.any([turn.signal, late])
    const outcome = await workOnTables('calculate', calculation, stop).catch((error): Outcome => {
      if (late.aborted) return { error: 'it ran for too long' }
      throw error
    })
    if ('error' in outcome) throw new ToolInputError(`${ellipsize(outcome.error, 1000)}\n${legend(tables)}`)
    const value =
      outcome.value ||
      'The code has no value: end it with an expression. Before a line that begins with ( or [ there has to be a semicolon.'
    const left = value.length - longestAnswer
    const cut = left > 0 ? `\n…(${left} characters left out)` : ''
    const told = `${value.slice(0, longestAnswer)}${cut}${keepResult(outcome.value, turn)}`
    return { ok: true, text: `${told}\n\n${legend(tables)}`, meta }
  } catch (caught) {
    const error = failureText(caught)
    const isUnnamed = sent.length > 0 && !names.some(name => sent.includes(name))
    const hint = isUnnamed ? `\nfiles can name: ${sent.map(onOneLine).join(', ')}` : ''
    return { ok: false, text: `Error: ${error}${hint}`, meta: { ...meta, error: error.split('\n', 1)[0] } }
  }
}

const workOnTables = inThread<CalculationWorks>(() => import('./calculate-thread?thread-file'))

/** The last long table or text that the code of a turn came to. */
const results = new WeakMap<Turn, ChatFile>()

/** What the file tools know as "result", so that the model needs not write it all again. */
export function resultOf(turn: Turn): ChatFile | null {
  return results.get(turn) ?? null
}

/** Says how a long table or text becomes a file. */
function keepResult(value: string, turn: Turn): string {
  const rows = rowsIn(value)
  const count = rows.length || value.split('\n').length
  if (count < 20) return ''
  const isTable = rows.length > 0
  const bytes = isTable ? tableFile(rows, { commands: runsCommands(turn) }) : Buffer.from(value)
  results.set(turn, { bytes, ext: isTable ? 'csv' : 'txt', name: 'result' })
  const name = `….${isTable ? 'xlsx' : 'txt'}`
  const call =
    turn.roots.length > 0
      ? `write_file {path: "${name}", file: "result"}`
      : `make_file {path: "${name}", file: "result"}`
  return `\n\nFor a file of all ${count} lines: ${call}, in this turn.`
}

const longestAnswer = 20_000
/** The engine has a limit of its own, but its built-in functions don't look at it. */
const longestRun = 15_000

async function tablesOf(name: string, turn: Turn, reader: Reader, { attachments }: Program): Promise<Source[]> {
  const sent = lastNamed(turn.request.tables ?? [], name)
  const pasted = !sent && name === message && pastedIn(turn)
  if (pasted) return [tableInMessage(pasted)]
  const file = await (sent ? readAttachment(sent.src, attachments) : fileAt(name, reader, largestText))
  if (!file) throw new ToolInputError(translate('文件不存在或已被移动'))
  const { bytes } = file
  if (!isTable(name) && !looksBinary(bytes)) {
    const lines = decodeTextBytes(bytes).trimEnd().split(/\r?\n/)
    return [{ name, rows: lines.map(line => [line]), isText: true }]
  }
  const isPlain = /\.[ct]sv$/i.test(name)
  const tables = tablesIn(name, isPlain ? decodeTextBytes(bytes) : await turn.readDocument(basename(name), bytes))
  if (tables.length === 0) throw new ToolInputError(translate('{0} 不是表格', name))
  return tables.map(table => ({ ...table, rows: table.rows.filter(row => row.some(cell => cell.trim())) }))
}

function cellsOf({ rows, styles, isText }: Source): Cell[][] {
  if (isText) return rows
  return rows.map(row => row.map((cell, column) => cellOf(cell.trim(), styles?.[column] ?? 'either')))
}

function cellOf(text: string, style: NumberStyle): Cell {
  const number = plainNumber(text, style)
  return number === null ? text || null : Number(number)
}

/** What the code was about. The last row may hold totals, which are not to be added up again. */
function legend(tables: Source[]): string {
  return tables
    .slice(0, 20)
    .map(table => {
      const last = ellipsize(JSON.stringify(cellsOf({ ...table, rows: table.rows.slice(-1) })[0] ?? []), 1000)
      return `tables[${tables.indexOf(table)}]: ${onOneLine(table.name)}, ${table.rows.length} rows, the last: ${last}`
    })
    .join('\n')
}
