/*
 * Writes a laid table as an HTML table whose columns and rows keep the sizes they were given. The
 * looks of the columns are worked out once and handed to each row, which adds its own fill, rules
 * and weight and writes its cells as runs.
 */
import type { TableElement, TableRow } from '../../../shared/slides/elements'
import { stressRuns } from '../../../shared/slides/paragraphs'
import { type ColumnLook, columnLooks } from '../../../shared/slides/table-columns'
import { type TableRule, tableLine, tableRowLook } from '../../../shared/slides/tables'
import type { DeckTheme } from '../../../shared/slides/themes'
import { alignments, css, placedAt, tag } from '../markup'
import { runsHtml } from './paragraphs'

export function tableHtml(table: TableElement, theme: DeckTheme): string {
  // The height comes from the rows alone, so it is taken out after the place has set it. Fixed
  // layout makes the widths below hold whatever the cells say, and long words break rather than
  // widen a column.
  const style = css({
    ...placedAt(table),
    height: undefined,
    'border-collapse': 'collapse',
    'table-layout': 'fixed',
    'font-family': theme.body.css,
    'font-size': table.size,
    'line-height': tableLine(table, theme),
    color: theme.text,
    'overflow-wrap': 'anywhere',
    'white-space': 'pre-wrap',
  })
  const looks = columnLooks(table)
  const columns = table.cols.map(width => `<col style="${css({ width })}">`)
  return tag(
    'table',
    { style },
    tag('colgroup', {}, ...columns),
    ...table.rows.map((row, i) => rowHtml(row, i, table, looks, theme)),
  )
}

function rowHtml(row: TableRow, index: number, table: TableElement, looks: ColumnLook[], theme: DeckTheme): string {
  const { fill, above, below, bold, color } = tableRowLook(table, index, theme)
  const ruled = (rule: TableRule | undefined) => rule && `${rule.width}px solid ${rule.color}`
  const cells = row.cells.map((cell, column) => {
    // A row may have more cells than there are looks; those are centred without padding.
    const { align, left, right } = looks[column] ?? { align: 'c', left: 0, right: 0 }
    const style = css({
      padding: `0 ${right}px 0 ${left}px`, // the row's height holds the rest; with it the rules would make each row taller than laid out
      'vertical-align': 'middle',
      'font-weight': bold ? '700' : '400',
      color,
      'border-top': ruled(above),
      'border-bottom': ruled(below),
      'box-shadow': !!fill && overSeams(fill, column > 0, column < row.cells.length - 1),
      direction: table.rtl && 'rtl',
      'text-align': alignments[align],
    })
    return tag(row.header ? 'th' : 'td', { style }, runsHtml(stressRuns(cell), theme))
  })
  return tag('tr', { style: css({ height: row.h, background: fill }) }, ...cells)
}

/** Else the page shows between two cells as a hairline. A single shadow only covers a part of its width. */
function overSeams(fill: string, isAfter: boolean, isBefore: boolean): string | false {
  // Two shadows a side, and none at the table's outer edges, where the fill would stick out. A
  // middle cell gets -1, -1, 1, 1, the first of several only 1, 1, and a lone cell no shadow.
  const sides = [...(isAfter ? [-1, -1] : []), ...(isBefore ? [1, 1] : [])]
  return sides.length > 0 && sides.map(side => `${side}px 0 ${fill}`).join(', ')
}
