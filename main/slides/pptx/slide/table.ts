import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import type { TableElement, TableRow } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { accentOnSurface } from '../../../../shared/slides/themes'
import { identity, type ShapeContext } from './context'
import { offsetAndExtent } from './geometry'
import { noFill, solidFill } from './paint'
import { writeParagraph } from './text'
import { emu } from './units'

export function writeTable(table: TableElement, context: ShapeContext): string {
  const grid = wrap('a:tblGrid', ...table.cols.map(width => el('a:gridCol', { w: emu(width, context) })))
  const rows = table.rows.map((row, index) => writeRow(row, index, table, context))
  const content = wrap('a:tbl', '<a:tblPr firstRow="1" bandRow="0"/>', grid, ...rows)
  return wrap(
    'p:graphicFrame',
    wrap(
      'p:nvGraphicFramePr',
      el('p:cNvPr', identity('Table', context)),
      '<p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/>',
    ),
    wrap('p:xfrm', offsetAndExtent({ ...table, w: table.cols.reduce((sum, width) => sum + width, 0) }, context)),
    wrap('a:graphic', el('a:graphicData', { uri: `${schemas}/drawingml/2006/table` }, content)),
  )
}

function writeRow(row: TableRow, index: number, table: TableElement, context: ShapeContext): string {
  const { theme } = context
  const look = { size: table.size, line: Math.round(table.size * 1.38), color: theme.text }
  const base = { bold: row.header || row.hi, color: row.hi ? accentOnSurface(theme) : undefined }
  const [side, pad] = [emu(10, context), emu(table.pad, context)]
  const settings = el(
    'a:tcPr',
    { marL: side, marR: side, marT: pad, marB: pad, anchor: 'ctr' },
    rules(index, table, context),
    row.hi ? solidFill(theme.surface) : noFill,
  )
  const cells = table.cols.map((_, column) => {
    const runs = stressRuns(row.cells[column] ?? '', undefined, base)
    const isFirst = column === (table.rtl ? table.cols.length - 1 : 0)
    const words = writeParagraph({ runs, align: isFirst ? (table.rtl ? 'r' : 'l') : 'c' }, look, context)
    return wrap('a:tc', wrap('a:txBody', '<a:bodyPr/><a:lstStyle/>', words), settings)
  })
  return el('a:tr', { h: emu(row.h, context) }, ...cells)
}

type Rule = [width: number, color: string]

/** Heavy above and below the table, the accent under its header, hairlines between rows. */
function rules(index: number, { rows }: TableElement, context: ShapeContext): string {
  const { theme } = context
  const under = (row: number): Rule => {
    if (row < 0 || row === rows.length - 1) return [1.5, theme.text]
    return rows[row]?.header ? [1, theme.accent] : [0.75, theme.line]
  }
  const edge = (name: string, [width, color]: Rule = [0, '']) =>
    el(name, { w: emu(width, context) }, color ? solidFill(color) : noFill)
  return (
    edge('a:lnL') + edge('a:lnR') + edge('a:lnT', index === 0 ? under(-1) : undefined) + edge('a:lnB', under(index))
  )
}
