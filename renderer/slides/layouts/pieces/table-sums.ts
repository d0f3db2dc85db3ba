import { numberOf } from '../../../../shared/slides/amounts'
import { sum } from './geometry'
import type { Row } from './table-cells'

/** Marks the rows that the ones above them come to, whatever they are called: the last one, or others that are stressed. */
export function withSums(rows: Row[]): Row[] {
  const sums: Row[] = []
  let parts: Row[] = []
  for (const row of rows) {
    // What is stressed right below a sum is what remains of it.
    const isSet = row.hi || row.cells.every(isStressed)
    const isResult = sums.length > 0 && parts.length === 0 && isSet
    const isSum = isResult || ((isSet || row === rows.at(-1)) && addsUp(row, parts))
    if (isSum) sums.push(row)
    parts = isSum || row.header ? [] : [...parts, row]
  }
  // What is stressed like them from end to end looks like them, too, whatever it comes to.
  const isLikeSum = ({ header, cells }: Row) =>
    !header && cells.every(isStressed) && cells.slice(1).some(cell => amountIn(cell) !== undefined)
  const areStressed = sums.some(isLikeSum)
  return rows.map(row => (sums.includes(row) || (areStressed && isLikeSum(row)) ? { ...row, isSum: true } : row))
}

const isStressed = (cell: string) => /^(\*\*[^*]+\*\*)?$/.test(cell.trim())

/** Most figures do, and all that count the same: days in one column come to their sum by chance. Of two rows, all have to. */
function addsUp({ cells }: Row, parts: Row[]): boolean {
  if (parts.length < 2) return false
  const [, ...columns] = cells.map((cell, column) => {
    const [total, ...numbers] = [cell, ...parts.map(part => part.cells[column] ?? '')].map(amountIn)
    return { total, numbers: numbers.flatMap(number => number ?? []), unit: /\p{L}{3,}/u.exec(cell)?.[0] }
  })
  const counted = columns.flatMap(({ total, numbers, unit }) =>
    total !== undefined && numbers.length > 1 ? { total, numbers, unit } : [],
  )
  const isRight = ({ total, numbers }: (typeof counted)[number]) =>
    total >= 10 && Math.abs(sum(numbers) - total) < 0.004 * total
  const right = counted.filter(isRight)
  const isByChance = counted.some(one => !isRight(one) && right.some(({ unit }) => !!unit && unit === one.unit))
  return !isByChance && right.length > 0 && right.length >= (parts.length > 2 ? 0.5 : 1) * counted.length
}

/** "1,435", "1.435", "£38.6" and "12,5 %" */
function amountIn(cell: string): number | undefined {
  const [digits] = /^[^\p{L}\p{Nd}]*(\p{Lu}{2,3} )?[\d.,’ \u00a0\u202f]*\d/u.exec(cell.replaceAll('**', '')) ?? []
  if (!digits) return undefined
  const amount = numberOf(digits.replace(/^\D+/, ''))
  return /^[−–-]/.test(digits) ? -amount : amount
}
