/*
 * Writes a table of a slide as an HTML table. `standingTable` scales columns and rows and asks
 * `partsFor` which parts of the style apply to each cell, the nearest first. `cellHtml` then looks
 * for fill, letters and borders in the cell itself and after that in those parts, so the order of
 * the list decides what wins. `k` turns the file's units into pixels throughout.
 */
import type { Box } from '../../../shared/slides/elements'
import { css, placedAt, tag } from '../markup'
import { colorChild } from '../template/drawing/colors'
import { fillChild } from '../template/drawing/paint'
import { anchorOf } from '../template/drawing/text'
import type { PartContext } from '../template/drawing/theme'
import { attribute, child, children, flag, type Node, whole } from '../template/nodes'
import { paragraphsOf } from './words'

/** A table as its people filled it. `style`: what it refers to for all that its cells don't say. */
export function standingTable(
  table: Element,
  { x, y, w, h }: Box,
  style: Node,
  context: PartContext,
  media: Record<string, string>,
): string {
  const { k } = context
  const columns = children(child(table, 'tblGrid'), 'gridCol').map(column => k * (whole(column, 'w') ?? 0))
  const rows = children(table, 'tr')
  const settings = child(table, 'tblPr')
  const written = rows.map((row, i) => {
    const cells = children(row, 'tc').map((cell, column) => {
      // A cell swallowed by a merged one is not written, since the colspan or rowspan of that one
      // covers it. It still counts in `column`, so the cells after it keep their place in the
      // grid.
      if (flag(cell, 'hMerge') || flag(cell, 'vMerge')) return ''
      const at = { row: i, column, rows: rows.length, columns: columns.length }
      return cellHtml(cell, partsFor(at, settings, style), at, context, media)
    })
    return tag('tr', { style: css({ height: k * (whole(row, 'h') ?? 0) }) }, ...cells)
  })
  // `height` has to come after the spread to take back the one from `placedAt`: the rows make the
  // height, and the table can grow with its words.
  const look = css({
    ...placedAt({ x, y, w, h }),
    height: undefined,
    'border-collapse': 'collapse',
    'table-layout': 'fixed',
  })
  const grid = columns.map(width => `<col style="${css({ width })}">`)
  return tag('table', { style: look }, tag('colgroup', {}, ...grid), ...written)
}

interface Place {
  row: number
  column: number
  rows: number
  columns: number
}

/** The parts of a table's style that tell of a cell, the nearest first. */
function partsFor({ row, column, rows, columns }: Place, settings: Node, style: Node): Element[] {
  const isOn = (name: string) => flag(settings, name) === true
  const hasHead = isOn('firstRow')
  // In the corner the first row comes before the first column. Bands are counted from below the
  // head: with one, row 1 is `band1H` and row 2 `band2H`; without, row 0 is `band1H`.
  const names = [
    hasHead && row === 0 && 'firstRow',
    isOn('lastRow') && row === rows - 1 && 'lastRow',
    isOn('firstCol') && column === 0 && 'firstCol',
    isOn('lastCol') && column === columns - 1 && 'lastCol',
    isOn('bandRow') && ((row - Number(hasHead)) % 2 === 0 ? 'band1H' : 'band2H'),
    'wholeTbl',
  ]
  return names.flatMap(name => (name && child(style, name)) || [])
}

function cellHtml(
  cell: Element,
  parts: Element[],
  at: Place,
  context: PartContext,
  media: Record<string, string>,
): string {
  const { pal, k } = context
  const own = child(cell, 'tcPr')
  // The cell's own fill, then one for each part, as a fill or a reference to one. Parts without
  // either leave a gap that `find` skips.
  const fills = [
    fillChild(own),
    ...parts.map(part => fillChild(child(part, 'tcStyle', 'fill')) ?? child(part, 'tcStyle', 'fillRef')),
  ]
  const fill = colorChild(fills.find(Boolean), pal)
  const inset = (name: string, usual: number) => k * (whole(own, name) ?? usual)
  // Whether letters are bold is decided by the nearest part with a text style, even if it doesn't
  // mention it. The colour below is looked for further, up to the first part that has one.
  const [words] = parts.flatMap(part => child(part, 'tcTxStyle') ?? [])
  const from = {
    bodies: [child(cell, 'txBody', 'bodyPr')],
    near: (level: string) => [child(cell, 'txBody', 'lstStyle', level)],
    far: (level: string) => [child(context.textStyles, 'otherStyle', level)],
    color: parts.flatMap(part => colorChild(child(part, 'tcTxStyle'), pal)?.c ?? [])[0],
    bold: words && attribute(words, 'b') === 'on',
  }
  const lines = Object.entries(edges).map(([edge, name]) => [
    `border-${edge}`,
    lineAt(own, parts, at, edge, name, context),
  ])
  // A fill that is partly clear is mixed with transparent: an alpha of 0.4 gives 40% of the
  // colour. That way the words keep their full strength, which an opacity on the cell would take
  // from them.
  const look = css({
    ...Object.fromEntries(lines),
    padding: [inset('marT', 45_720), inset('marR', 91_440), inset('marB', 45_720), inset('marL', 91_440)]
      .map(length => `${length}px`)
      .join(' '),
    background: fill && fill.a < 1 ? `color-mix(in srgb, ${fill.c} ${100 * fill.a}%, transparent)` : fill?.c,
    'vertical-align': anchorOf(own) ?? 'top',
    'white-space': 'pre-wrap',
  })
  const spans = { colspan: attribute(cell, 'gridSpan'), rowspan: attribute(cell, 'rowSpan') }
  return tag('td', { ...spans, style: look }, paragraphsOf(cell, from, context, media).html)
}

const edges = { top: 'lnT', right: 'lnR', bottom: 'lnB', left: 'lnL' }

function lineAt(
  own: Node,
  parts: Element[],
  { row, column, rows, columns }: Place,
  edge: string,
  name: string,
  { pal, k }: PartContext,
): string | undefined {
  // The edges of the cell that are also edges of the table.
  const isOuter = { top: row === 0, right: column === columns - 1, bottom: row === rows - 1, left: column === 0 }
  const inner = /top|bottom/.test(edge) ? 'insideH' : 'insideV'
  // For the whole table, "top" means its outer edge, and lines between cells have names of their
  // own: in a table of three rows, the top of row 1 is `insideH`. The other parts are asked for
  // the edge by its name.
  const styled = parts.flatMap(part => {
    const borders = child(part, 'tcStyle', 'tcBdr')
    const isWhole = part.localName === 'wholeTbl' && !isOuter[edge as keyof typeof isOuter]
    const place = child(borders, isWhole ? inner : edge)
    return child(place, 'ln') ?? child(place, 'lnRef') ?? []
  })
  // A line of the cell's own hides the style's, even if it has no colour. Then nothing is returned
  // and the edge stays bare.
  const line = child(own, name) ?? styled[0]
  const color = (
    colorChild(child(line, 'solidFill'), pal) ?? (line?.localName === 'lnRef' ? colorChild(line, pal) : undefined)
  )?.c
  // A line without a width, such as a reference, counts as 12_700. Where `k` is 1/12700 that is
  // 1px, and one of 3175 would be 0.25px and is raised to 0.5px.
  return color && `${Math.max(0.5, k * (whole(line, 'w') ?? 12_700))}px solid ${color}`
}
