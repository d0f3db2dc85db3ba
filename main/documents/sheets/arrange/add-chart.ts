import { el, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'
import { columnOf } from '../../../../shared/sheets/formula'
import { relationship } from '../../../shell/disk/office-package'
import { type ChartRule, chartSource } from '../rules'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { ChartCells } from './chart-cells'
import { chartNamespace, chartXml } from './chart-xml'

const drawingRoot = {
  'xmlns:xdr': `${schemas}/drawingml/2006/spreadsheetDrawing`,
  'xmlns:a': namespaces.a,
  'xmlns:r': namespaces.r,
}
/** Columns and rows that a chart covers. */
const size = { width: 8, height: 16 }

/** A chart that Excel draws from the sheet's own cells. */
export async function addChart(rule: ChartRule, sheet: Sheet, book: WorkbookFile): Promise<void> {
  const { name, areas } = chartSource(rule.data)
  const source = book.sheets.find(one => one.name === name) ?? sheet
  const cells = new ChartCells(areas, source, book)
  if (!cells.hasNames)
    book.notes.push(
      ` The chart of ${rule.data} has no labels. They come from the first column of its data, as in A1:A9,E1:E9.`,
    )
  const { file } = book
  const free = (place: (i: number) => string, isTaken = (name: string) => file.has(name)) => {
    for (let i = 1; ; i++) if (!isTaken(place(i))) return place(i)
  }
  const chart = free(i => `xl/charts/chart${i}.xml`)
  file.putXml(chart, chartXml(rule, cells), 'drawingml.chart+xml')
  const links = await file.linksOf(sheet.part)
  const old = links.find(({ kind }) => kind === 'drawing')?.part
  const drawing = old ?? free(i => `xl/drawings/drawing${i}.xml`)
  const inDrawing = old ? await file.linksOf(old) : []
  const xml = old
    ? await file.text(old)
    : `<xdr:wsDr ${Object.entries(drawingRoot)
        .map(([key, value]) => `${key}="${value}"`)
        .join(' ')}></xdr:wsDr>`
  const id = free(
    i => `chart${i}`,
    name => inDrawing.some(link => link.id === name),
  )
  const place = {
    ...placeFor(rule.at, sheet, old ? await file.text(old) : ''),
    id,
    number: Math.max(1, ...[...xml.matchAll(/<\w+:cNvPr\s[^<>]*?\bid="(\d+)"/g)].map(([, id]) => Number(id))) + 1,
  }
  const open = withoutChartAt(xml, place).replace(/<(\w+:)?wsDr([^<>]*)\/>\s*$/, '<$1wsDr$2></$1wsDr>')
  const end = open.lastIndexOf('</')
  const isUsed = ({ id }: { id: string }) => open.includes(`"${id}"`)
  for (const { part } of inDrawing.filter(link => !isUsed(link))) file.delete(part)
  file.putXml(drawing, open.slice(0, end) + anchorXml(place) + open.slice(end), old ? undefined : 'drawing+xml', [
    ...inDrawing.filter(isUsed),
    relationship(id, 'chart', drawing, chart),
  ])
  if (old) return
  const own = `drawing${links.length + 1}`
  file.setRelationships(sheet.part, [...links, relationship(own, 'drawing', sheet.part, drawing)])
  sheet.xml.put('drawing', `<drawing xmlns:r="${namespaces.r}" r:id="${own}"/>`)
}

/** Beside the table, below the charts that are there. */
function placeFor(at: string, { xml }: Sheet, drawing: string): { column: number; row: number } {
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d+)/i.exec(at.trim()) ?? []
  if (letters) return { column: columnOf(letters.toUpperCase()), row: Number(digits) - 1 }
  const far = xml.rows.reduce(
    (most, { cells }) => cells.reduce((far, { column, inner }) => (inner ? Math.max(far, column) : far), most),
    0,
  )
  const below = [...drawing.matchAll(/<xdr:to>[\s\S]*?<xdr:row>(\d+)</g)].map(([, row]) => Number(row) + 1)
  return { column: far + 2, row: Math.max(1, ...below) }
}

/** One that is put where another stands takes its place: nobody would see the old one, or get rid of it. */
function withoutChartAt(drawing: string, { column, row }: { column: number; row: number }): string {
  return drawing.replace(/<(\w+:)?twoCellAnchor\b[\s\S]*?<\/\1?twoCellAnchor>/g, anchor => {
    const [, x, y] = /from>[\s\S]*?col>(\d+)<[\s\S]*?row>(\d+)</.exec(anchor) ?? []
    return Number(x) === column && Number(y) === row && /<(?:\w+:)?chart\s/.test(anchor) ? '' : anchor
  })
}

function anchorXml({ column, row, id, number }: { column: number; row: number; id: string; number: number }): string {
  const end = (name: string, x: number, y: number) =>
    wrap(name, `<xdr:col>${x}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${y}</xdr:row><xdr:rowOff>0</xdr:rowOff>`)
  const graphic = el(
    'a:graphicData',
    { uri: chartNamespace },
    `<c:chart xmlns:c="${chartNamespace}" xmlns:r="${namespaces.r}" r:id="${id}"/>`,
  )
  return el(
    'xdr:twoCellAnchor',
    { 'xmlns:xdr': drawingRoot['xmlns:xdr'], 'xmlns:a': namespaces.a },
    end('xdr:from', column, row),
    end('xdr:to', column + size.width, row + size.height),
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
