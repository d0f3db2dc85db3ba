/*
 * Adds a chart to a sheet as two pieces: a chart part with the data and a drawing anchor that
 * points to it. The data may come from another sheet than the one that shows the chart. Where the
 * rule names no cell, the place follows from the filled cells and from what the drawing holds
 * already.
 */
import { el, namespaces, wrap } from '../../../../shared/office/write-xml'
import { columnOf } from '../../../../shared/sheets/formula'
import { type ChartRule, chartSource } from '../rules'
import type { Sheet, WorkbookFile } from '../workbook-file'
import type { Place } from './areas'
import { ChartCells } from './chart-cells'
import { chartNamespace, chartXml } from './chart-xml'
import { anchorNames, draw, edge, firstFree } from './drawing'

/** Columns and rows that a chart covers. */
const size = { width: 8, height: 16 }

/** A chart that Excel draws from the sheet's own cells. */
export async function addChart(rule: ChartRule, sheet: Sheet, book: WorkbookFile): Promise<void> {
  const { name, areas } = chartSource(rule.data)
  // A name that no sheet bears falls back to the sheet that gets the chart.
  const source = book.sheets.find(one => one.name === name) ?? sheet
  const cells = new ChartCells(areas, source, book)
  if (!cells.hasNames)
    book.notes.push(
      ` The chart of ${rule.data} has no labels. They come from the first column of its data, as in A1:A9,E1:E9.`,
    )
  const { file } = book
  const part = firstFree(i => `xl/charts/chart${i}.xml`, file.has.bind(file))
  file.putXml(part, chartXml(rule, cells), 'drawingml.chart+xml')
  await draw(book, sheet, { kind: 'chart', part }, (drawn, id, number) =>
    anchorXml(placeFor(rule.at, sheet, drawn), id, number),
  )
}

/** Beside the table, below the charts that are there. */
function placeFor(at: string, { xml }: Sheet, drawing: string): Place {
  // Places count from 0: "B3" gives column 1 and row 2. Of a range, the first cell counts.
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d+)/i.exec(at.trim()) ?? []
  if (letters) return { column: columnOf(letters.toUpperCase()), row: Number(digits) - 1 }
  // Cells with a style but no content don't push the chart away. If D is the last filled column,
  // far is 3 and the chart starts at column 5, which is F, with E left empty.
  const far = xml.rows.reduce(
    (most, { cells }) => cells.reduce((far, { column, inner }) => (inner ? Math.max(far, column) : far), most),
    0,
  )
  // Pictures in the drawing count, too. A chart that ends at row 17 puts the next one at 18.
  const below = [...drawing.matchAll(/<xdr:to>[\s\S]*?<xdr:row>(\d+)</g)].map(([, row]) => Number(row) + 1)
  return { column: far + 2, row: Math.max(1, ...below) }
}

function anchorXml({ column, row }: Place, id: string, number: number): string {
  const graphic = el(
    'a:graphicData',
    { uri: chartNamespace },
    `<c:chart xmlns:c="${chartNamespace}" xmlns:r="${namespaces.r}" r:id="${id}"/>`,
  )
  return el(
    'xdr:twoCellAnchor',
    anchorNames,
    edge('from', { column, row }),
    edge('to', { column: column + size.width, row: row + size.height }),
    el(
      'xdr:graphicFrame',
      { macro: '' },
      wrap(
        'xdr:nvGraphicFramePr',
        el('xdr:cNvPr', { id: number, name: `Chart ${number - 1}` }),
        '<xdr:cNvGraphicFramePr/>',
      ),
      '<xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>',
      wrap('a:graphic', graphic),
    ),
    '<xdr:clientData/>',
  )
}
