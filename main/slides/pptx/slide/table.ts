import { clamp } from '../../../../shared/basics/values'
import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import type { TableElement } from '../../../../shared/slides/elements'
import { themeOn } from '../../../../shared/slides/own-ground'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { type ColumnLook, columnLooks } from '../../../../shared/slides/table-columns'
import { type TableRule, tableLine, tableRowLook } from '../../../../shared/slides/tables'
import { identity, type ShapeContext } from './context'
import { offsetAndExtent } from './geometry'
import { noFill, solidFill } from './paint'
import { markOfPlace, writeParagraph } from './text'
import { emu } from './units'

export function writeTable(table: TableElement, context: ShapeContext): string {
  // PowerPoint counts the columns of such a table from the right.
  const inOrder = <Part>(parts: Part[]) => (table.rtl ? parts.toReversed() : parts)
  const grid = wrap('a:tblGrid', ...inOrder(table.cols).map(width => el('a:gridCol', { w: emu(width, context) })))
  const looks = columnLooks(table)
  const rows = table.rows.map(({ h }, index) =>
    el('a:tr', { h: emu(h, context) }, ...inOrder(writeCells(index, table, looks, context))),
  )
  const settings = el('a:tblPr', { rtl: table.rtl && 1, firstRow: 1, bandRow: 0 })
  const content = wrap('a:tbl', settings, grid, ...rows)
  return wrap(
    'p:graphicFrame',
    wrap(
      'p:nvGraphicFramePr',
      el('p:cNvPr', identity('Table', context)),
      '<p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr>',
      wrap('p:nvPr', markOfPlace(table.fills)),
    ),
    wrap('p:xfrm', offsetAndExtent({ ...table, w: table.cols.reduce((sum, width) => sum + width, 0) }, context)),
    wrap('a:graphic', el('a:graphicData', { uri: `${schemas}/drawingml/2006/table` }, content)),
  )
}

function writeCells(index: number, table: TableElement, looks: ColumnLook[], context: ShapeContext): string[] {
  const theme = themeOn(table.ground, context.theme)
  const { fill, above, below, bold, color } = tableRowLook(table, index, theme)
  const look = { size: table.size, line: tableLine(table, theme), color }
  const up = clamp(table.raised ?? 0, -table.pad, table.pad)
  const room = { marT: emu(table.pad - up, context), marB: emu(table.pad + up, context) }
  const edge = (name: string, rule?: TableRule) =>
    el(name, { w: emu(rule?.width ?? 0, context) }, rule ? solidFill(rule.color) : noFill)
  const edges = [edge('a:lnL'), edge('a:lnR'), edge('a:lnT', above), edge('a:lnB', below)]
  return looks.map(({ align, left, right }, column) => {
    const free = { marL: emu(left, context), marR: emu(right, context) }
    const settings = el('a:tcPr', { ...free, ...room, anchor: 'ctr' }, ...edges, fill ? solidFill(fill) : noFill)
    const runs = stressRuns(table.rows[index]?.cells[column] ?? '', undefined, { bold })
    const words = writeParagraph({ runs, align }, look, context)
    return wrap('a:tc', wrap('a:txBody', '<a:bodyPr/><a:lstStyle/>', words), settings)
  })
}
