/*
 * Builds a chart from a range of cells and hangs it into the workbook's package. `addChart` writes
 * the chart part from `chartXml`, then puts an anchor for it into the sheet's drawing, and makes
 * and links that drawing if there is none. The links run from sheet to drawing to chart, and each
 * must carry the id that the XML beside it names. Places and areas count from 0, as the anchors in
 * a drawing do.
 */
import { el, escapeXml, type Markup, schemas, wrap } from '../../../shared/office/write-xml'
import { type Area, areaOf, columnName, columnOf } from '../../../shared/sheets/formula'
import { relationship } from '../../shell/disk/office-package'
import type { ChartRule } from './rules'
import { isTextCell, storedText } from './sheet-xml'
import type { Sheet, WorkbookFile } from './workbook-file'

const chartNames = { c: `${schemas}/drawingml/2006/chart`, a: `${schemas}/drawingml/2006/main` }
const drawingRoot = {
  'xmlns:xdr': `${schemas}/drawingml/2006/spreadsheetDrawing`,
  'xmlns:a': chartNames.a,
  'xmlns:r': `${schemas}/officeDocument/2006/relationships`,
}
const colors = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47']
/** Columns and rows that a chart covers. */
const size = { width: 8, height: 16 }

/** A chart that Excel draws from the sheet's own cells. */
export async function addChart(rule: ChartRule, sheet: Sheet, book: WorkbookFile): Promise<void> {
  // Takes "A1:C9" as well as "Data!A1:C9" or "'My data'!A1:C9". Without a sheet's name, or with
  // one that isn't found, the cells are those of the sheet that gets the chart.
  const [, name = '', cells = ''] = /^(?:(.+)!)?([^!]+)$/.exec(rule.data) ?? []
  const source = book.sheets.find(one => one.name === name.replace(/^'|'$/g, '')) ?? sheet
  const { file } = book
  const free = (place: (i: number) => string) => {
    for (let i = 1; ; i++) if (!file.has(place(i))) return place(i)
  }
  const chart = free(i => `xl/charts/chart${i}.xml`)
  file.putXml(chart, chartXml(rule, areaOf(cells), source, book), 'drawingml.chart+xml')
  const links = await file.linksOf(sheet.part)
  // A sheet has one drawing for all its charts and pictures, so an existing one is added to and
  // keeps its links.
  const old = links.find(({ kind }) => kind === 'drawing')?.part
  const drawing = old ?? free(i => `xl/drawings/drawing${i}.xml`)
  const inDrawing = old ? await file.linksOf(old) : []
  const xml = old
    ? await file.text(old)
    : `<xdr:wsDr ${Object.entries(drawingRoot)
        .map(([key, value]) => `${key}="${value}"`)
        .join(' ')}></xdr:wsDr>`
  const id = `chart${inDrawing.length + 1}`
  // The number is one above the highest id in the drawing, since shapes must not share one. In a
  // new drawing it is 2, which makes the name "Chart 1".
  const place = {
    ...placeFor(rule.at, sheet, old ? await file.text(old) : ''),
    id,
    number: Math.max(1, ...[...xml.matchAll(/<\w+:cNvPr\s[^<>]*?\bid="(\d+)"/g)].map(([, id]) => Number(id))) + 1,
  }
  // A root that closes itself is opened, so that the last `</` is its closing tag and the anchor
  // lands just before it.
  const open = withoutChartAt(xml, place).replace(/<(\w+:)?wsDr([^<>]*)\/>\s*$/, '<$1wsDr$2></$1wsDr>')
  const end = open.lastIndexOf('</')
  file.putXml(drawing, open.slice(0, end) + anchorXml(place) + open.slice(end), old ? undefined : 'drawing+xml', [
    ...inDrawing,
    relationship(id, 'chart', drawing, chart),
  ])
  // An older drawing is already linked from the sheet; a second `drawing` element would be one too
  // many.
  if (old) return
  const own = `drawing${links.length + 1}`
  file.setRelationships(sheet.part, [...links, relationship(own, 'drawing', sheet.part, drawing)])
  sheet.xml.put('drawing', `<drawing xmlns:r="${drawingRoot['xmlns:r']}" r:id="${own}"/>`)
}

/** Beside the table, below the charts that are there. */
function placeFor(at: string, { xml }: Sheet, drawing: string): { column: number; row: number } {
  // "D5" gives column 3 and row 4. Of a range, only the first cell counts, as the size is fixed.
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d+)/i.exec(at.trim()) ?? []
  if (letters) return { column: columnOf(letters.toUpperCase()), row: Number(digits) - 1 }
  // Only cells with content count, so formatted empty ones don't push the chart away. Two columns
  // further leaves one free between table and chart.
  const far = xml.rows.reduce(
    (most, { cells }) => cells.reduce((far, { column, inner }) => (inner ? Math.max(far, column) : far), most),
    0,
  )
  // A chart at row 1 ends at row 17, so the next one starts at 18 and a row stays free between
  // them.
  const below = [...drawing.matchAll(/<xdr:to>[\s\S]*?<xdr:row>(\d+)</g)].map(([, row]) => Number(row) + 1)
  return { column: far + 2, row: Math.max(1, ...below) }
}

/** One that is put where another stands takes its place: nobody would see the old one, or get rid of it. */
function withoutChartAt(drawing: string, { column, row }: { column: number; row: number }): string {
  return drawing.replace(/<(\w+:)?twoCellAnchor\b[\s\S]*?<\/\1?twoCellAnchor>/g, anchor => {
    const [, x, y] = /from>[\s\S]*?col>(\d+)<[\s\S]*?row>(\d+)</.exec(anchor) ?? []
    // Only anchors with a chart in them go; a picture at the same place stays. An anchor without a
    // start gives NaN, which equals nothing, so it stays too.
    return Number(x) === column && Number(y) === row && /<(?:\w+:)?chart\s/.test(anchor) ? '' : anchor
  })
}

function anchorXml({ column, row, id, number }: { column: number; row: number; id: string; number: number }): string {
  const end = (name: string, x: number, y: number) =>
    wrap(name, `<xdr:col>${x}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${y}</xdr:row><xdr:rowOff>0</xdr:rowOff>`)
  const graphic = el(
    'a:graphicData',
    { uri: chartNames.c },
    `<c:chart xmlns:c="${chartNames.c}" xmlns:r="${drawingRoot['xmlns:r']}" r:id="${id}"/>`,
  )
  // Declares its prefixes itself, so it can stand in a drawing whose root binds others.
  return el(
    'xdr:twoCellAnchor',
    { 'xmlns:xdr': drawingRoot['xmlns:xdr'], 'xmlns:a': chartNames.a },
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

function chartXml({ type, title, trend }: ChartRule, area: Area, source: Sheet, book: WorkbookFile): string {
  // Keyed by column and row, both from 0, to spare a search through the rows for each point.
  const cells = new Map(
    source.xml.rows.flatMap(row => row.cells.map(cell => [`${cell.column} ${row.number - 1}`, cell] as const)),
  )
  const cellAt = (column: number, row: number) => cells.get(`${column} ${row}`)
  const textAt = (column: number, row: number) => {
    const cell = cellAt(column, row)
    return cell ? storedText(cell, book.strings) : ''
  }
  // An empty cell counts as a label too, so a blank corner or heading doesn't pass for a number.
  const isLabel = (column: number, row: number) => {
    const cell = cellAt(column, row)
    return !cell?.inner || isTextCell(cell)
  }
  // The first row names the series, the first column what each value is of.
  const hasHead = area.right > area.left ? isLabel(area.right, area.top) : isLabel(area.left, area.top)
  const hasNames = area.right > area.left
  // For A1:C5 with a text in C1, the head is row 1 and the names are column A, so the values are
  // B2:C5. A range of one column has no names.
  const [top, left] = [area.top + (hasHead ? 1 : 0), area.left + (hasNames ? 1 : 0)]
  // A quote within a sheet's name is doubled, as formulas require.
  const sheet = `'${source.name.replaceAll("'", "''")}'!`
  const rangeOf = (column: number, from: number, to: number) =>
    `${sheet}$${columnName(column)}$${from + 1}${to > from ? `:$${columnName(column)}$${to + 1}` : ''}`
  // Writes the reference together with a copy of its present values, which a program can show
  // without reckoning. Blanks and texts among numbers get no point, but the others keep their
  // `idx` and `ptCount` counts all, so the gaps stay in place.
  const values = (column: number, from: number, to: number, isText: boolean) => {
    const points = Array.from({ length: to - from + 1 }, (_, i) => textAt(column, from + i))
    const isShown = (text: string) => text !== '' && (isText || Number.isFinite(Number(text)))
    const written = points.map((text, idx) => isShown(text) && el('c:pt', { idx }, wrap('c:v', escapeXml(text))))
    const [reference, cache] = isText ? ['c:strRef', 'c:strCache'] : ['c:numRef', 'c:numCache']
    const format = !isText && wrap('c:formatCode', 'General')
    return wrap(
      reference,
      wrap('c:f', escapeXml(rangeOf(column, from, to))),
      wrap(cache, format, el('c:ptCount', { val: points.length }), ...written),
    )
  }
  const isPoint = type === 'scatter'
  const isPie = type === 'pie'
  // The first name decides for the whole column: if it is a number, all of them are written as
  // numbers.
  const areTexts = hasNames && isLabel(area.left, top)
  const hasNumbers = (column: number) =>
    Array.from({ length: area.bottom - top + 1 }, (_, i) => top + i).some(row => !isLabel(column, row))
  const columns = Array.from({ length: area.right - left + 1 }, (_, i) => left + i)
  // Columns without a single number are left out, such as a second column of texts. If none has
  // numbers, all are kept, so that there is still a series.
  const series = (columns.some(hasNumbers) ? columns.filter(hasNumbers) : columns).map((column, i) => {
    const color = colors[i % colors.length] ?? ''
    const line = el('a:ln', { w: 28_575 }, solid(color))
    const look: Markup = isPie
      ? ''
      : wrap('c:spPr', type === 'line' ? line : isPoint ? '<a:ln w="19050"><a:noFill/></a:ln>' : solid(color))
    // Each slice needs a colour of its own, as a pie has one series. Only the first 30 get one
    // here.
    const points =
      isPie &&
      Array.from({ length: Math.min(30, area.bottom - top + 1) }, (_, idx) =>
        wrap(
          'c:dPt',
          el('c:idx', { val: idx }),
          el('c:bubble3D', { val: 0 }),
          wrap('c:spPr', solid(colors[idx % colors.length] ?? '')),
        ),
      ).join('')
    const labels =
      isPie &&
      '<c:dLbls><c:showLegendKey val="0"/><c:showVal val="0"/><c:showCatName val="0"/><c:showSerName val="0"/><c:showPercent val="1"/><c:showBubbleSize val="0"/></c:dLbls>'
    // The schema fixes the order of these children, and Excel takes a chart with another order for
    // damaged. Parts that don't suit the type are false and leave no trace.
    return wrap(
      'c:ser',
      el('c:idx', { val: i }) + el('c:order', { val: i }),
      hasHead && wrap('c:tx', values(column, area.top, area.top, true)),
      look,
      (type === 'column' || type === 'bar') && '<c:invertIfNegative val="0"/>',
      isPoint && `<c:marker><c:symbol val="circle"/><c:size val="7"/>${wrap('c:spPr', solid(color))}</c:marker>`,
      type === 'line' && '<c:marker><c:symbol val="none"/></c:marker>',
      points,
      labels,
      trend && trendXml(trend, color),
      hasNames && wrap(isPoint ? 'c:xVal' : 'c:cat', values(area.left, top, area.bottom, areTexts)),
      wrap(isPoint ? 'c:yVal' : 'c:val', values(column, top, area.bottom, false)),
      (type === 'line' || isPoint) && '<c:smooth val="0"/>',
    )
  })
  // These ids must be those that `axis` declares below: 1 for the names or x values, 2 for the
  // values.
  const axes = '<c:axId val="1"/><c:axId val="2"/>'
  const bar = type === 'bar' || type === 'column'
  // A pie shows only the first series; the other types take all of them.
  const kinds: Record<string, string> = {
    pie: wrap('c:pieChart', '<c:varyColors val="1"/>', series[0], '<c:firstSliceAng val="0"/>'),
    line: wrap(
      'c:lineChart',
      '<c:grouping val="standard"/><c:varyColors val="0"/>',
      ...series,
      '<c:marker val="1"/>',
      axes,
    ),
    area: wrap('c:areaChart', '<c:grouping val="standard"/><c:varyColors val="0"/>', ...series, axes),
    scatter: wrap('c:scatterChart', '<c:scatterStyle val="lineMarker"/><c:varyColors val="0"/>', ...series, axes),
  }
  const bars = wrap(
    'c:barChart',
    el('c:barDir', { val: type === 'bar' ? 'bar' : 'col' }),
    '<c:grouping val="clustered"/><c:varyColors val="0"/>',
    ...series,
    '<c:gapWidth val="80"/>',
    axes,
  )
  // In a bar chart the names would run from the bottom up, so their axis is turned round to put
  // the first row on top. The value axis then crosses at `max`, which is now the lower end, and so
  // stays at the bottom.
  const axis = (name: string, id: number, crosses: number, position: string, inner = '') =>
    wrap(
      name,
      el('c:axId', { val: id }),
      `<c:scaling><c:orientation val="${type === 'bar' && id === 1 ? 'maxMin' : 'minMax'}"/></c:scaling><c:delete val="0"/>`,
      el('c:axPos', { val: position }),
      inner,
      '<c:numFmt formatCode="General" sourceLinked="1"/><c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="low"/>',
      el('c:crossAx', { val: crosses }),
      `<c:crosses val="${type === 'bar' && id === 2 ? 'max' : 'autoZero'}"/>`,
    )
  const [across, up] = type === 'bar' ? ['l', 'b'] : ['b', 'l']
  const grid =
    '<c:majorGridlines><c:spPr><a:ln w="9525"><a:solidFill><a:srgbClr val="D9D9D9"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>'
  // A scatter chart has numbers on both axes, so its first is a value axis as well. A pie has no
  // axes.
  const plot = wrap(
    'c:plotArea',
    '<c:layout/>',
    bar ? bars : kinds[type],
    !isPie && axis(isPoint ? 'c:valAx' : 'c:catAx', 1, 2, across),
    !isPie && axis('c:valAx', 2, 1, up, grid),
  )
  // Without a title, a single series lends its heading. It is looked up the same way as the series
  // were chosen, so it belongs to the column that is drawn.
  const name = title || (series.length === 1 && hasHead ? textAt(columns.find(hasNumbers) ?? left, area.top) : '')
  // A pie needs the legend to name its slices; a single series of another type has nothing to tell
  // apart.
  const hasLegend = isPie || series.length > 1
  return el(
    'c:chartSpace',
    { 'xmlns:c': chartNames.c, 'xmlns:a': chartNames.a, 'xmlns:r': drawingRoot['xmlns:r'] },
    '<c:roundedCorners val="0"/>',
    wrap(
      'c:chart',
      name &&
        wrap(
          'c:title',
          wrap(
            'c:tx',
            wrap(
              'c:rich',
              '<a:bodyPr/><a:p><a:pPr><a:defRPr sz="1400" b="0"/></a:pPr>',
              wrap('a:r', '<a:rPr sz="1400" b="0"/>', wrap('a:t', escapeXml(name))),
              '</a:p>',
            ),
          ),
          '<c:overlay val="0"/>',
        ),
      el('c:autoTitleDeleted', { val: name ? 0 : 1 }),
      plot,
      hasLegend && '<c:legend><c:legendPos val="b"/><c:overlay val="0"/></c:legend>',
      '<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/>',
    ),
  )
}

/** With its formula and R² beside it. */
const trendXml = (type: string, color: string) =>
  wrap(
    'c:trendline',
    wrap('c:spPr', el('a:ln', { w: 19_050 }, `${solid(color)}<a:prstDash val="sysDash"/>`)),
    el('c:trendlineType', { val: type }),
    '<c:dispRSqr val="1"/><c:dispEq val="1"/>',
  )

const solid = (color: string) => wrap('a:solidFill', el('a:srgbClr', { val: color }))
