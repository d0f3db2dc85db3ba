/*
 * Turns an old workbook into rows of cell text. A first pass over the workbook's opening part
 * gathers shared strings, number formats and the start of each sheet; then each sheet is walked
 * from its start, and its cells look up what the first pass gathered. Records that go on in
 * further ones are joined before they are read, so fields can be taken as if they lay in one run.
 * They must be taken in the order they lie, as reading moves only forward.
 */
import { viewOf } from '../../../shared/basics/bytes'
import { damaged, isCompoundFile, openCompoundFile } from '../../../shared/office/compound-file'
import { translate } from '../../../shared/texts/translate'
import { ClosedFile } from '../closed-file'
import { decodeText } from '../plain-text'
import { usualFormats } from '../sheets/cell-looks'
import { type NumberFormat, numberFormat, numberText } from '../sheets/number-text'
import { truthText } from '../sheets/sheet-text'
import { Table } from '../sheets/table'
import { type Sheet, sheetsText, xlsxSheets } from '../sheets/xlsx'
import type { TextBudget } from '../text-budget'
import { isZip } from '../zip'
import { writtenSheets } from './written-sheets'

/** Kinds of records, by the names that their format has for them. */
const kinds = {
  ...{ formula: 0x06, eof: 0x0a, date1904: 0x22, filePass: 0x2f, continue: 0x3c, boundSheet: 0x85, mulRk: 0xbd },
  ...{ rString: 0xd6, xf: 0xe0, sst: 0xfc, labelSst: 0xfd, number: 0x203, label: 0x204, boolErr: 0x205 },
  ...{ string: 0x207, rk: 0x27e, format: 0x41e, bof: 0x809 },
}
const errors: Record<number, string> = {
  ...{ 0: '#NULL!', 7: '#DIV/0!', 15: '#VALUE!', 23: '#REF!', 29: '#NAME?', 36: '#NUM!', 42: '#N/A' },
}

interface XlsRecord {
  kind: number
  /** What is too long for a record goes on in further ones. */
  parts: Uint8Array[]
}

/** The text of an Excel file of before 2007. Web pages and plain tables go by the same name. */
export function xlsText(bytes: Uint8Array, budget: TextBudget): string {
  if (isZip(bytes) || isCompoundFile(bytes)) return sheetsText(xlsSheets(bytes, budget))
  const text = decodeText(bytes)
  // Where no table text comes out, the decoded text itself is the answer.
  return sheetsText(writtenSheets(text, budget)) || text
}

/** Its sheets, as far as the budget goes; of each, at most so many rows are read. */
export function xlsSheets(
  bytes: Uint8Array,
  budget: TextBudget,
  most = Number.POSITIVE_INFINITY,
  options: { isDrawn?: boolean } = {},
): Sheet[] {
  if (isZip(bytes)) return xlsxSheets(bytes, budget, most, options)
  const book = openCompoundFile(bytes)('workbook')
  if (!book) throw new Error(translate('这个 Excel 文件太旧了（Excel 97 之前），读不出来'))
  const shared = { strings: [] as string[], looks: [] as NumberFormat[], since1904: false }
  const codes = new Map<number, string>()
  const formats: number[] = []
  const places: { name: string; start: number }[] = []
  for (const { kind, parts } of recordsFrom(book, 0, budget)) {
    const reader = new Reader(parts)
    if (kind === kinds.filePass) throw new ClosedFile(translate('这个文件有密码保护，打不开'))
    if (kind === kinds.date1904) shared.since1904 = reader.number(2) === 1
    else if (kind === kinds.format) codes.set(reader.number(2), reader.text(reader.number(2)))
    else if (kind === kinds.xf) formats.push(reader.number(4) >>> 16)
    else if (kind === kinds.sst) shared.strings = sharedStrings(reader, budget)
    else if (kind === kinds.boundSheet) {
      const start = reader.number(4)
      // The upper byte is the kind of sheet, and 0 is a worksheet; charts and macros are left out.
      // The lower byte, which tells whether it is hidden, is not looked at.
      if (reader.number(2) >> 8 === 0) places.push({ start, name: reader.text(reader.number(1)) })
    }
  }
  // Waits for the end of the loop, so that a format may stand behind the forms that name it. The
  // file's own code goes before the usual one.
  shared.looks = formats.map(id => numberFormat(codes.get(id) ?? usualFormats[id]))
  return places.flatMap(({ name, start }) =>
    budget.isSpent ? [] : { name, ...rowsFrom(book, start, shared, budget, most) },
  )
}

/** The records of one part of the workbook. */
function* recordsFrom(book: Uint8Array, start: number, budget: TextBudget): Generator<XlsRecord> {
  const view = viewOf(book)
  let deep = 0 // charts stand in the middle of their sheet
  for (let at = start; at + 4 <= book.length; ) {
    budget.take(1) // many sheets may begin at the same place
    const kind = view.getUint16(at, true)
    const parts: Uint8Array[] = []
    do {
      const end = at + 4 + view.getUint16(at + 2, true)
      parts.push(book.subarray(at + 4, end))
      at = end
    } while (at + 4 <= book.length && view.getUint16(at, true) === kinds.continue)
    // Counts how many parts are open. Only records at depth 1 go out: a chart's bof makes it 2,
    // and its eof brings it back to 1. That inner eof goes out, too, but both callers pass over
    // it.
    if (kind === kinds.bof) deep++
    else if (kind === kinds.eof && --deep <= 0) return
    else if (deep === 1) yield { kind, parts }
  }
}

function sharedStrings(reader: Reader, budget: TextBudget): string[] {
  reader.number(4)
  const count = reader.number(4)
  const strings: string[] = []
  // The count is only what the file claims; the end of the bytes stops the loop, too.
  while (strings.length < count && !reader.isDone) {
    strings.push(reader.text(reader.number(2)))
    budget.take(1)
  }
  return strings
}

interface Shared {
  strings: string[]
  /** By the forms that cells name. */
  looks: NumberFormat[]
  since1904: boolean
}

function rowsFrom(
  book: Uint8Array,
  start: number,
  { strings, looks, since1904 }: Shared,
  budget: TextBudget,
  most: number,
) {
  const table = new Table(budget)
  let row = -1
  let total = 0
  let waiting: number | undefined // the column of a formula whose text follows
  // Rows beyond the limit still count in the total, but their cells must not land in the last row
  // that was opened.
  const add = (column: number, text: string) => total <= most && table.addCell(column, text)
  const addNumber = (column: number, form: number, value: number) => {
    // Fifteen digits drop the noise of binary fractions: 0.30000000000000004 becomes 0.3.
    add(column, numberText(String(Number(value.toPrecision(15))), looks[form], since1904))
  }
  for (const { kind, parts } of recordsFrom(book, start, budget)) {
    if (budget.isSpent) break
    const reader = new Reader(parts)
    if (kind === kinds.string && waiting !== undefined) add(waiting, reader.text(reader.number(2)))
    if (!cellKinds.has(kind)) continue // the formula itself may stand before its text
    // The next cell ends the wait, so a late text can't land in the column of an earlier formula.
    waiting = undefined
    const place = reader.number(2)
    if (place !== row) {
      if (++total <= most) {
        table.closeRow()
        table.openRow(place + 1)
      }
      row = place
    }
    const column = reader.number(2)
    if (kind === kinds.mulRk) {
      // Each number takes 6 bytes, and the last 2 of the record name the last column. With three
      // numbers, 20 bytes are left, then 14, then 8; the loop stops at 2.
      for (let next = column; reader.left >= 8; next++) addNumber(next, reader.number(2), rkNumber(reader.number(4)))
      continue
    }
    const form = reader.number(2)
    if (kind === kinds.number) addNumber(column, form, reader.double())
    else if (kind === kinds.rk) addNumber(column, form, rkNumber(reader.number(4)))
    else if (kind === kinds.labelSst) add(column, strings[reader.number(4)] ?? '')
    else if (kind === kinds.boolErr) add(column, truthOrError(reader.number(1), reader.number(1) === 1))
    else if (kind === kinds.formula) {
      const [low, high] = [reader.number(4), reader.number(4)]
      // A result whose top 16 bits are all ones is no number. Its lowest byte then tells the kind:
      // 0 for a text in a later record, 1 for a truth value, 2 for an error. A low half of
      // 0x00070002 is error 7, "#DIV/0!". Other kinds add nothing.
      if (high >>> 16 !== 0xffff) addNumber(column, form, doubleOf(low, high))
      else if ((low & 0xff) === 0) waiting = column
      else if ((low & 0xff) < 3) add(column, truthOrError((low >> 16) & 0xff, (low & 0xff) === 2))
    } else add(column, reader.text(reader.number(2)))
  }
  table.closeRow()
  return { rows: table.rows, numbers: table.numbers, total }
}

const cellKinds: ReadonlySet<number> = new Set([
  ...[kinds.formula, kinds.mulRk, kinds.rString, kinds.labelSst, kinds.number, kinds.label, kinds.boolErr, kinds.rk],
])

const truthOrError = (value: number, isError: boolean) => (isError ? (errors[value] ?? '#N/A') : truthText(value === 1))

/**
 * Shared by all calls: both halves are overwritten before each reading. The high half goes first,
 * as DataView takes the big end first by default.
 */
const buffer = new DataView(new ArrayBuffer(8))
function doubleOf(low: number, high: number): number {
  buffer.setUint32(0, high)
  buffer.setUint32(4, low)
  return buffer.getFloat64(0)
}

/** Numbers in four bytes: whole ones, or the first half of a double; and some stand for their hundredth part. */
function rkNumber(stored: number): number {
  // Bit 1 marks a whole number, bit 0 a hundredth. 4819 has both: shifted by two it is 1204, and
  // so 12.04. "| 0" brings back the sign that the unsigned reading lost.
  const value = stored & 2 ? (stored | 0) >> 2 : doubleOf(0, stored & ~3)
  return stored & 1 ? value / 100 : value
}

/** Reads a record through all of its parts. */
class Reader {
  private part = 0
  private at = 0

  constructor(private readonly parts: Uint8Array[]) {}

  get isDone(): boolean {
    return this.left === 0 && this.part >= this.parts.length - 1
  }

  /** Of this part. */
  get left(): number {
    return (this.parts[this.part]?.length ?? 0) - this.at
  }

  /** Of so many bytes. */
  number(size: 1 | 2 | 4): number {
    let value = 0
    // Powers instead of shifts keep four bytes unsigned; a shift by 24 could turn them negative.
    for (let i = 0; i < size; i++) value += this.byte() * 256 ** i
    return value
  }

  double(): number {
    const low = this.number(4)
    return doubleOf(low, this.number(4))
  }

  /** With the facts before and behind it. Where a text goes on in another part, that says anew how wide its letters are. */
  text(length: number): string {
    let flags = this.byte()
    // Both sizes stand before the letters, but what they measure lies behind them, and is skipped
    // at the end.
    const forms = flags & 8 ? this.number(2) : 0
    const spoken = flags & 4 ? this.number(4) : 0
    let text = ''
    for (let missing = length; missing > 0; ) {
      if (this.left === 0) {
        // A text that is cut off at the end of its record is returned as far as it goes.
        if (this.isDone) break
        flags = this.byte()
      }
      const size = flags & 1 ? 2 : 1
      const count = Math.min(missing, Math.floor(this.left / size))
      // A wide letter can't be split between parts: a single byte left over would otherwise keep
      // the loop from moving on.
      if (count === 0) throw damaged()
      const bytes = this.parts[this.part]?.subarray(this.at, this.at + count * size)
      text += (size === 2 ? wide : narrow).decode(bytes)
      this.at += count * size
      missing -= count
    }
    // Without this, the next shared string would be read from the middle of these facts.
    this.skip(4 * forms + spoken)
    return text
  }

  private skip(count: number): void {
    // Stops quietly at the end of the record, while reading a byte there throws.
    for (let missing = count; missing > 0 && !this.isDone; ) {
      if (this.left === 0) this.next()
      const step = Math.min(missing, this.left)
      this.at += step
      missing -= step
    }
  }

  private byte(): number {
    // A loop, since a part may be empty.
    while (this.left === 0) this.next()
    return this.parts[this.part]?.[this.at++] ?? 0
  }

  private next(): void {
    if (this.part >= this.parts.length - 1) throw damaged()
    this.part++
    this.at = 0
  }
}

const wide = new TextDecoder('utf-16le')
const narrow = new TextDecoder('latin1')
