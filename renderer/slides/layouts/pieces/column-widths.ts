// How the columns of a table share its width.
import type { TextPara } from '../../../../shared/slides/elements'
import { type ColumnLook, columnLooks, comparesColumns } from '../../../../shared/slides/table-columns'
import { reserve } from './fit'
import { limited, sum } from './geometry'
import type { TextMeasurer } from './measurer'
import { besideWords, type ColumnNeeds, piecesOfCell, type Row, runsOfCell } from './table-cells'
import { withAirBetweenScripts } from './text'
import { withFewestLines } from './wrapped-cells'

/** Of the letters' size: how much further than others those columns are apart whose words would end and begin side by side. */
export const gapAfterFigures = 0.8

export interface SharedWidth extends Record<'natural' | 'calm' | 'narrowest', number> {
  cols: number[]
  /** By how much each is wider than its words. */
  spare: number[]
}

/** `isWhole`: no sentence goes on below while other columns have room to spare. What is compared rather stays alike. */
export function shareWidth(rows: Row[], size: number, w: number, m: TextMeasurer, isWhole = false): SharedWidth {
  const own = (rows[0]?.cells ?? []).map((_, column) => widthsOf(rows, column, size, m))
  const table = { cols: own.map(({ natural }) => natural), rows }
  const looks = columnLooks(table)
  const compared = comparesColumns(table)
  const areWhole = isWhole && !compared && sum(own.map(({ whole }) => whole + gapAfterFigures * size)) <= w
  const needs = own.map(({ whole, natural, calm, narrowest }, i): ColumnNeeds => {
    const gap = looks[i]?.align === 'r' && looks[i + 1]?.align === 'l' ? gapAfterFigures * size : 0
    return { natural: (areWhole ? whole : natural) + gap, calm: calm + gap, narrowest, gap }
  })
  // The width of a column shows where its words stand in its middle.
  const isSeen = compared && looks.every(({ align }, i) => i === 0 || align === 'c')
  const columns = alikeInWidth(needs, compared ? [0, 1] : startsOfKinds(looks), isSeen, w)
  const natural = sum(columns.map(column => column.natural))
  const narrowest = sum(columns.map(column => column.narrowest))
  const calm = sum(columns.map(column => column.calm))
  const between = (least: number, most: number, all: [number, number]) =>
    least + ((most - least) * (w - all[0])) / (all[1] - all[0])
  const usual = columns.map(column => {
    if (natural <= w) return column.natural + (w - natural) / columns.length
    if (narrowest > w) return (column.narrowest * w) / narrowest
    return calm <= w
      ? between(column.calm, column.natural, [calm, natural])
      : between(column.narrowest, column.calm, [narrowest, calm])
  })
  const isWrapped = natural > w && narrowest <= w
  const cols = isWrapped ? withFewestLines(rows, usual, columns, size, m) : usual
  const spare = cols.map((width, i) => Math.max(0, width - (own[i]?.natural ?? width)))
  return { cols, spare, natural, calm, narrowest }
}

/**
 * Columns of one kind are as wide as the widest of them, if the table has room for that. Where it is seen, the names
 * of things that are compared rather take a second line.
 */
function alikeInWidth(columns: ColumnNeeds[], starts: number[], isSeen: boolean, w: number): ColumnNeeds[] {
  const asWide = (widthOf: (column: ColumnNeeds) => number) =>
    starts.flatMap((start, i) => {
      const group = columns.slice(start, starts[i + 1])
      const natural = Math.max(...group.map(widthOf))
      return group.map(column => ({ ...column, natural }))
    })
  const ways = [
    asWide(({ natural }) => natural),
    ...(isSeen ? [asWide(({ natural, calm }) => Math.max(calm, 0.56 * natural))] : []),
  ]
  return ways.find(alike => sum(alike.map(({ natural }) => natural)) <= w) ?? columns
}

const startsOfKinds = (looks: ColumnLook[]) => looks.flatMap((_, i) => (isLikeLast(looks, i) ? [] : [i]))

/** What begins a row is none of them. */
export const isLikeLast = (looks: ColumnLook[], column: number) =>
  column > 1 && looks[column]?.align !== 'l' && looks[column]?.align === looks[column - 1]?.align

function widthsOf(rows: Row[], column: number, size: number, m: TextMeasurer) {
  const cells = rows.map(row => runsOfCell(row, column))
  const pieces = cells.flatMap(runs => {
    const look = { bold: runs[0]?.bold, mono: runs.some(run => run.mono) }
    return piecesOfCell(runs).map(text => [{ ...look, text }])
  })
  // Where the typeface is missing, another and wider one may take its place.
  const widest = (lines: TextPara['runs'][]) =>
    m.width(
      lines.map(runs => ({ runs: runs.map(run => ({ ...run, text: withAirBetweenScripts(run.text) })) })),
      { size },
    ) /
      reserve +
    besideWords
  const isHead = (_: unknown, i: number) => !!rows[i]?.header
  const [heads, others] = [cells.filter(isHead), cells.filter((cell, i) => !isHead(cell, i))]
  const ofOthers = widest(others)
  const whole = Math.max(48, widest(heads), ofOthers)
  const natural = Math.min(whole, 360)
  const narrowest = limited(widest(pieces), 24, natural)
  return { whole, natural, narrowest, calm: limited(ofOthers, narrowest, natural) }
}
