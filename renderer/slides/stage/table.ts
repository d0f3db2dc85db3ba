import type { TableElement, TableRow } from '../../../shared/slides/elements'
import { stressRuns } from '../../../shared/slides/paragraphs'
import { accentOnSurface, type DeckTheme } from '../../../shared/slides/themes'
import { css, placedAt, tag } from '../markup'
import { runsHtml } from './paragraphs'

/** Rules above, under the header and at the bottom, and hairlines between rows: the table of a paper. */
export function tableHtml(table: TableElement, theme: DeckTheme): string {
  const style = css({
    ...placedAt(table),
    height: undefined,
    'border-collapse': 'collapse',
    'table-layout': 'fixed',
    'font-family': theme.body.css,
    'font-size': table.size,
    'line-height': Math.round(table.size * 1.38),
    color: theme.text,
    'overflow-wrap': 'anywhere',
    'white-space': 'pre-line',
  })
  const columns = table.cols.map(width => `<col style="${css({ width })}">`)
  return tag(
    'table',
    { style },
    tag('colgroup', {}, ...columns),
    ...table.rows.map((row, i) => rowHtml(row, i, table, theme)),
  )
}

function rowHtml(row: TableRow, index: number, table: TableElement, theme: DeckTheme): string {
  const heavy = `1.5px solid ${theme.text}`
  const light = row.header ? `1px solid ${theme.accent}` : `0.75px solid ${theme.line}`
  const cellStyle = {
    padding: '0 10px', // the row's height holds the rest; with it the rules would make each row taller than laid out
    'vertical-align': 'middle',
    'font-weight': row.header || row.hi ? '700' : '400',
    color: row.hi && accentOnSurface(theme),
    'border-top': index === 0 && heavy,
    'border-bottom': index === table.rows.length - 1 ? heavy : light,
  }
  const cells = row.cells.map((cell, column) => {
    const isFirst = column === (table.rtl ? row.cells.length - 1 : 0)
    const style = css({
      ...cellStyle,
      direction: table.rtl && 'rtl',
      'text-align': isFirst ? 'start' : 'center',
    })
    return tag(row.header ? 'th' : 'td', { style }, runsHtml(stressRuns(cell), theme))
  })
  return tag('tr', { style: css({ height: row.h, background: row.hi && theme.surface }) }, ...cells)
}
