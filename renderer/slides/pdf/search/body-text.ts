// Where a page has running text, it has no figure.
import { type Area, heightOf, overlapOf, type Span, sharedPart, widthOf } from './boxes'
import { isTableRow, lengthOf, type PageText, type PdfTextLine } from './text-lines'

const hasSize = (line: PdfTextLine, size: number) => Math.abs(line.size - size) <= 0.12 * size

/** The page's columns from left to right; one across the page where there is too little text to tell. */
export function findTextColumns({ w, lines }: PageText, bodySize: number): Span[] {
  const long = lines.filter(line => hasSize(line, bodySize) && widthOf(line) > 0.18 * w && lengthOf(line) > 25)
  const groups = long.length < 4 ? [] : byLeftEdge(long, 0.08 * w)
  const columns: (Span & { weight: number })[] = []
  for (const group of groups.filter(({ length }) => length >= Math.max(2, 0.08 * long.length))) {
    const rights = group.map(({ x1 }) => x1).sort((a, b) => a - b)
    const column = {
      x0: group[0]?.x0 ?? 0,
      x1: rights[Math.round((rights.length - 1) * 0.6)] ?? w,
      weight: group.length,
    }
    const before = columns.at(-1)
    if (!before || column.x0 >= before.x1 - 0.03 * w) columns.push(column)
    else if (column.weight > before.weight) columns[columns.length - 1] = column
  }
  return columns.length > 0 ? columns : [{ x0: 0.06 * w, x1: 0.94 * w }]
}

function byLeftEdge(lines: PdfTextLine[], reach: number): PdfTextLine[][] {
  const groups: PdfTextLine[][] = []
  let edge = Number.NEGATIVE_INFINITY
  for (const line of lines.toSorted((a, b) => a.x0 - b.x0)) {
    if (line.x0 - edge >= reach) groups.push([])
    groups.at(-1)?.push(line)
    edge = line.x0
  }
  return groups
}

/** Small text at the foot of a column, under a short rule. */
export function findFootnotes<Rule extends Area>(
  { h, lines }: PageText,
  drawings: readonly Rule[],
  columns: readonly Span[],
  bodySize: number,
): { rule: Rule; lines: PdfTextLine[] } | undefined {
  const isShort = (rule: Rule) =>
    columns.some(
      column =>
        Math.abs(rule.x0 - column.x0) < 2 && sharedPart(rule, column) > 0.9 && widthOf(rule) < 0.6 * widthOf(column),
    )
  const rule = drawings.filter(one => heightOf(one) < 2 && one.y0 > 0.4 * h && widthOf(one) > 30 && isShort(one)).at(-1)
  const under = rule ? lines.filter(line => line.base > rule.y1 && overlapOf(line, rule) > 0) : []
  const isNumbered = /^[\d*†‡]/.test(under[0]?.text ?? '') // those of a table have letters
  return rule && isNumbered && under.every(({ size }) => size < 0.93 * bodySize) ? { rule, lines: under } : undefined
}

/** Lines of paragraphs: wide ones that touch another, and the short ones that end them. */
export function findBodyTextLines(
  lines: readonly PdfTextLine[],
  columns: readonly Span[],
  bodySize: number,
  codeFonts: ReadonlySet<string>,
  /** The captions of tables. */
  tables: readonly Area[],
  goesOn: boolean,
): Set<PdfTextLine> {
  const narrowest = Math.min(...columns.map(widthOf))
  function roomOf(line: PdfTextLine): number {
    const centre = (line.x0 + line.x1) / 2
    const column = columns.find(({ x0, x1 }) => centre >= x0 - 4 && centre <= x1 + 4)
    return column ? widthOf(column) : narrowest
  }
  const isNextTo = (line: PdfTextLine, other: PdfTextLine) =>
    areNeighbours(line, other) && Math.abs(line.x0 - other.x0) <= 3
  /** The first of two lines, of which the second is short. */
  const fills = (line: PdfTextLine) =>
    !goesOn &&
    lengthOf(line) > 40 &&
    /(?:\S+\s+){5}|\p{Lo}{5}/u.test(line.text) &&
    columns.some(({ x0, x1 }) => Math.abs(line.x0 - x0) < 2 && line.x1 > x1 - 2) &&
    lines.some(next => next.font === line.font && next.base > line.base && isNextTo(line, next)) &&
    !tables.some(({ y1 }) => line.y0 > y1 - 1 && line.y0 < y1 + 2 * bodySize)
  const cells = findCells(lines)
  const sized = lines.filter(
    line => hasSize(line, bodySize) && !codeFonts.has(line.font) && !isTableRow(line) && !cells.has(line),
  )
  const wide = sized.filter(line => widthOf(line) >= 0.55 * roomOf(line) && lengthOf(line) > 15)
  const long = sized.filter(line => lengthOf(line) > 15)
  const full = long.filter(line =>
    wide.includes(line)
      ? fills(line) || wide.some(other => areNeighbours(line, other))
      : long.some(other => areNeighbours(line, other) && areFlush(line, other)),
  )
  const rows = withRest([...full, ...findRaggedText(sized)], lines)
  const short = sized.filter(line => rows.some(other => isNextTo(line, other)))
  return new Set(withRest([...rows, ...short], lines))
}

/** Paragraphs beside a picture may be too narrow to tell by their width. Most of their lines end within a sentence. */
function findRaggedText(lines: readonly PdfTextLine[]): PdfTextLine[] {
  const rest = new Set(lines.toSorted((a, b) => a.base - b.base))
  return [...rest].flatMap(first => {
    const run: PdfTextLine[] = []
    for (let line = rest.has(first) ? first : undefined; line; ) {
      const last: PdfTextLine = line
      run.push(last)
      rest.delete(last)
      line = [...rest].find(
        next => next.base > last.base && areNeighbours(last, next) && Math.abs(next.x0 - last.x0) < 1,
      )
    }
    const inSentence = run.filter((line, i) => {
      const last = run[i - 1]
      return last && /^\p{Ll}+[,.]?\s/u.test(line.text) && widthOf(last) > 0.6 * widthOf(line) // a full one
    })
    return run.length > 4 && inSentence.length > 0.6 * run.length ? run : []
  })
}

/** What stands before a point of a list. */
const isPoint = /^\s*(?:[•●▪■◦‣*·–—-]|\(?\w{1,3}[.)])\s*$/

/** Rows of a table without rules: a column of short words, with longer ones beside it. */
function findCells(lines: readonly PdfTextLine[]): Set<PdfTextLine> {
  const short = new Set(lines.filter(line => lengthOf(line) <= 32 && !isPoint.test(line.text)))
  const rows = rowsByLine(lines)
  const cells = new Set<PdfTextLine>()
  for (const edge of new Set(lines.map(({ x0 }) => Math.round(x0)))) {
    const column = lines.filter(({ x0, size }) => Math.round(x0) >= edge && x0 < edge + size)
    let run: PdfTextLine[] = []
    const end = () => {
      const found = run.map(line => rows.get(line) ?? [])
      if (found.filter(row => row.length > 1).length > 2) for (const cell of found.flat()) cells.add(cell)
      run = []
    }
    for (const line of column.toSorted((a, b) => a.base - b.base)) {
      const row = rows.get(line) ?? []
      const [first] = run
      const gap = line.y0 - (run.at(-1)?.y1 ?? line.y0)
      const isAtEdge = Math.round(line.x0) === edge
      const isInRow =
        isAtEdge && row.some(other => other !== line && (short.has(line) || (short.has(other) && other.x0 < line.x0)))
      const isNextLine =
        row.length === 1 && gap < 0.4 * line.size && first && rows.get(first)?.some(({ x0 }) => x0 < first.x0)
      if (!isAtEdge && !isNextLine) continue // a cell of its own
      if (gap > 3 * line.size || !(isInRow || isNextLine)) end()
      if (isInRow || isNextLine) run.push(line)
    }
    end()
  }
  return cells
}

/** The lines on the height of each, without those of another column of text. */
function rowsByLine(lines: readonly PdfTextLine[]): Map<PdfTextLine, PdfTextLine[]> {
  const rows = new Map<PdfTextLine, PdfTextLine[]>()
  let level: PdfTextLine[] = []
  const end = () => {
    let row: PdfTextLine[] = []
    for (const line of level.sort((a, b) => a.x0 - b.x0)) {
      if (line.x0 - (row.at(-1)?.x1 ?? line.x0) > 130) row = []
      row.push(line)
      rows.set(line, row)
    }
    level = []
  }
  for (const line of lines.toSorted((a, b) => a.base - b.base)) {
    if (line.base - (level[0]?.base ?? line.base) >= 1) end()
    level.push(line)
  }
  end()
  return rows
}

/** An exponent or the mark of a footnote may have parted a line. */
function withRest(found: readonly PdfTextLine[], lines: readonly PdfTextLine[]): PdfTextLine[] {
  const isRest = (line: PdfTextLine, other: PdfTextLine) =>
    Math.abs(line.base - other.base) < 0.45 * line.size && Math.abs(overlapOf(line, other)) < 0.6 * line.size
  return [...found, ...lines.filter(line => found.some(other => isRest(line, other)))]
}

/** Set to the same width, such as beside a picture. */
const areFlush = (a: PdfTextLine, b: PdfTextLine) => Math.abs(a.x0 - b.x0) <= 1 && Math.abs(a.x1 - b.x1) <= 1

function areNeighbours(a: PdfTextLine, b: PdfTextLine): boolean {
  const gap = Math.min(Math.abs(a.y0 - b.y1), Math.abs(b.y0 - a.y1))
  return a !== b && gap <= (areFlush(a, b) ? 1.4 : 0.9) * a.size && sharedPart(a, b) > 0.6
}
