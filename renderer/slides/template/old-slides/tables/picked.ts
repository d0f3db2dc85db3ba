// What a house does with the row or the column that counts most in one of its tables.
import { mixColor } from '../../../../../shared/slides/colors'
import type { TableLook, TableRule } from '../../../../../shared/slides/house/table-look'
import { colorChild, type TemplatePalette } from '../../drawing/colors'
import { pageColors } from '../../drawing/text'
import type { PartContext } from '../../drawing/theme'
import { child, descendants, flag, whole } from '../../nodes'

type PickedLook = Pick<TableLook, 'total' | 'onTotal' | 'hasPlainTotal' | 'hasBareSums' | 'column'>

/**
 * The first row is taken as the names of the columns and is used by columnOf alone; the shares and
 * places below count the rows after it. A row and a column can both be found in one table, as
 * neither search looks at what the other gives.
 */
export function pickedIn([names = [], ...rows]: Element[][], context: PartContext): PickedLook {
  const { pal } = context
  const usual = rows.map(cells => fillOfAll(cells, context))
  // Once the last row has a look of its own, the fills of the others are blanked, not removed, so
  // that indexes still match those of rows. With #F0E8D8 right above a bold #103050 at the end,
  // just #103050 stays; otherwise the two colours would fail areTogether and there would be no
  // total.
  const fills = hasOwnSum(rows, usual) ? usual.map((fill, i) => (i === rows.length - 1 ? fill : undefined)) : usual
  const filled = rows.filter((_, i) => fills[i])
  // Two filled rows of five are picked out, as 4 < 5. Two of four are not: half of the rows is too
  // many.
  const [total] =
    filled.length > 0 && areTogether(fills) && 2 * filled.length < rows.length ? fills.filter(Boolean) : []
  const column = columnOf(names, rows, context)
  const onTotal = inkOfAll(filled.flat(), pal)
  const isOther = onTotal !== inkOfAll(rows.filter(cells => !filled.includes(cells)).flat(), pal)
  // The first cell of the filled rows is left out of the test for bold words, so a bold name
  // beside figures that aren't bold still gives hasPlainTotal. hasBareSums says that the filled
  // row stands further up, with a last row that has no common ground.
  return {
    ...(total && {
      total,
      ...(onTotal && isOther && { onTotal }),
      ...(!filled.flat().slice(1).filter(isWritten).every(isBold) && { hasPlainTotal: true }),
      ...(!fills.at(-1) && { hasBareSums: true }),
    }),
    ...(column && { column }),
  }
}

/** Its last row is bold on a ground that none of the others has, whatever their own are. */
function hasOwnSum(rows: Element[][], fills: (string | undefined)[]): boolean {
  const fill = fills.at(-1)
  const areBold = rows.map(cells => cells.every(isBold))
  return !!fill && fills.indexOf(fill) === rows.length - 1 && areBold.indexOf(true) === rows.length - 1
}

/** Stripes aren't. */
function areTogether(fills: (string | undefined)[]): boolean {
  const [first, last] = [fills.findIndex(Boolean), fills.findLastIndex(Boolean)]
  return fills.slice(first, last + 1).every(fill => fill === fills[first])
}

/** The only one with another ground than the rest. */
function columnOf(names: Element[], rows: Element[][], context: PartContext): TableLook['column'] {
  const { pal } = context
  const [first = []] = rows
  if (rows.length < 3 || first.length < 3) return undefined
  // Cells are gathered by their index in the first body row; a shorter row adds nothing to the
  // columns that it lacks.
  const columns = first.map((_, column) => rows.flatMap(cells => cells[column] ?? []))
  const fills = columns.map(cells => fillOfAll(cells, context))
  const filled = columns.flatMap((cells, column) => {
    const fill = fills[column]
    return fill && fills.indexOf(fill) === fills.lastIndexOf(fill) ? [{ cells, fill, column }] : []
  })
  const [picked, ...others] = filled
  // Grounds of white, white and blue leave blue alone, since white occurs twice. Two columns with
  // a ground of their own cancel each other, and the first column is never picked.
  if (!picked || others.length > 0 || picked.cells === columns[0]) return undefined
  const frame = ruleAt(picked.cells[0], 'lnL', context)
  // A line at the left counts as a frame only if the body's first cell has none there.
  const isFramed = !!frame && !ruleAt(first[0], 'lnL', context)
  const ink = inkOfAll(picked.cells, pal)
  const isOther = ink !== inkOfAll(columns.filter(cells => cells !== picked.cells).flat(), pal)
  const [head, ...heads] = [names[picked.column], ...names.toSpliced(picked.column, 1)].map(
    name => name && fillOfAll([name], context),
  )
  return {
    fill: picked.fill,
    ...(ink && isOther && { ink }),
    ...(isFramed && { frame }),
    ...(head && !heads.includes(head) && { head }),
  }
}

function inkOfAll(cells: Element[], pal: TemplatePalette): string | undefined {
  const runs = cells.flatMap(cell => descendants(cell, 'r').slice(0, 1))
  // A run without a colour puts undefined into the set, so coloured and uncoloured cells together
  // have no common ink. A cell without runs adds nothing.
  const [ink, ...more] = new Set(runs.map(run => colorChild(child(run, 'rPr', 'solidFill'), pal)?.c))
  return more.length === 0 ? ink : undefined
}

function ruleAt(cell: Element | undefined, side: string, { pal, k }: Pick<PartContext, 'pal' | 'k'>) {
  const line = child(cell, 'tcPr', side)
  const color = colorChild(child(line, 'solidFill'), pal)?.c
  const width = k * (whole(line, 'w') ?? 12_700)
  return color && width > 0 ? ({ color, width } satisfies TableRule) : undefined
}

/** As it is seen on the page, where that shines through. */
function fillOfAll(cells: Element[], context: PartContext): string | undefined {
  const { background = '#FFFFFF' } = pageColors(context)
  const fills = cells.map(cell => {
    const color = colorChild(child(cell, 'tcPr', 'solidFill'), context.pal)
    return color && mixColor(color.c, background, color.a)
  })
  const [fill, ...more] = new Set(fills)
  return more.length === 0 ? fill : undefined
}

const isWritten = (cell: Element) => descendants(cell, 't').some(text => text.textContent?.trim())

const isBold = (cell: Element) => descendants(cell, 'rPr').some(run => flag(run, 'b'))
