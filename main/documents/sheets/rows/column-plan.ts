import { originsOf } from './row-plan'

/** What becomes of the columns of a sheet when its lines change. */
export interface ColumnPlan {
  /** For each column, which of the old ones it was; -1 for a new one. Those behind the last one stay beside it. */
  columns: readonly number[]
  /** Lines that are written in the new columns already. Others say what they said before. */
  written: ReadonlySet<number>
}

const widthOf = (cells: readonly string[]) => cells.findLastIndex(cell => cell.trim()) + 1
const filled = (line = '') => line.split('\t').filter(cell => cell.trim()).length

/**
 * Where rows get a cell more or less at the same place, a column comes or goes there. Null where none does: cells at the end
 * of rows have nothing behind them that would move. Titles count for more than all that stands below them, and of a row
 * alone nobody can say, unless it is one of titles. `reckons`: whether there is a formula behind a cell of an old line.
 */
export function columnPlan(
  old: readonly string[],
  next: readonly string[],
  reckons: (line: number, column: number) => boolean,
): ColumnPlan | null {
  const origins = originsOf(old, next)
  const rows = origins.flatMap((from, line) => {
    const [before, after] = [old[from], next[line]]
    if (before === undefined || after === undefined || before === after) return []
    return { from, line, before: before.split('\t'), after: after.split('\t') }
  })
  const [first] = rows
  if (!first || (rows.length === 1 && (filled(old[first.from - 1]) > 1 || filled(old[first.from + 1]) < 2))) return null
  const [width, nextWidth] = [
    Math.max(...rows.map(({ before }) => widthOf(before))),
    Math.max(...rows.map(({ after }) => widthOf(after))),
  ]
  const isMore = nextWidth > width
  const [count, more] = [Math.min(width, nextWidth), Math.abs(nextWidth - width)]
  const titles = rows.find(({ before }) => widthOf(before) > 1)
  const pairs = rows.map(row => ({ ...row, weight: row === titles ? rows.length : 1 }))
  /** Of the narrower side, a cell and the one so many places further on the other. A formula takes the place of another one. */
  const isSame = ({ from, before, after }: (typeof pairs)[number], i: number, by: number) => {
    const [column, place] = isMore ? [i, i + by] : [i + by, i]
    const [was, is] = [before[column]?.trim(), after[place]?.trim()]
    return Boolean(was && is) && (was === is || (is?.startsWith('=') === true && reckons(from, column)))
  }

  // How many places each column of the narrower side moves, so that as much as possible stays the same.
  const best = Array.from({ length: count + 1 }, () => Array<number>(more + 2).fill(0))
  const staying = (i: number, by: number) =>
    pairs.reduce((sum, pair) => sum + (isSame(pair, i, by) ? pair.weight : 0), best[i + 1]?.[by] ?? 0)
  for (let i = count - 1; i >= 0; i--) {
    const row = best[i] ?? []
    for (let by = more; by >= 0; by--) row[by] = Math.max(staying(i, by), by < more ? (row[by + 1] ?? 0) : 0)
  }
  let by = 0
  const moves = Array.from({ length: count }, (_, i) => {
    while (by < more && staying(i, by) < (best[i]?.[by] ?? 0)) by++
    return by
  })
  const start = moves.findIndex(by => by > 0)
  if (start < 0) return null

  // Most rows have to say so. Where one says neither, its length tells.
  let votes = 0
  const unmoved = new Set<number>()
  for (const pair of pairs) {
    const { line, before, after, weight } = pair
    const gain = moves.reduce((sum, by, i) => sum + Number(isSame(pair, i, by)) - Number(isSame(pair, i, 0)), 0)
    const grown = (widthOf(after) - widthOf(before)) * (isMore ? 1 : -1)
    votes += weight * Math.sign(gain || (grown > 0 ? 1 : widthOf(after) > start ? -1 : 0))
    if (gain < 0) unmoved.add(line)
  }
  if (votes <= 0) return null
  const places = moves.map((by, i) => i + by)
  const columns = isMore
    ? Array.from({ length: (places.at(-1) ?? 0) + 1 }, (_, column) => places.indexOf(column))
    : places
  const written = next.flatMap((text, line) => (text === old[origins[line] ?? -1] || unmoved.has(line) ? [] : line))
  return { columns, written: new Set(written) }
}

/** An old line as it reads in the new columns. */
export function inColumns(line: string, columns: readonly number[]): string {
  const cells = line.split('\t')
  const last = columns.at(-1) ?? -1
  return [...columns.map(from => cells[from] ?? ''), ...cells.slice(last + 1)].join('\t')
}
