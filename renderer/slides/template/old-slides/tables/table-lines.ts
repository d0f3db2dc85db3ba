import type { TableLines, TableRule } from '../../../../../shared/slides/house/table-look'
import { colorChild } from '../../drawing/colors'
import type { PartContext } from '../../drawing/theme'
import { child, type Node, whole } from '../../nodes'

/** `none`: it says that there is no line. Without an answer, another place may tell. */
type Said = TableRule | 'none' | undefined

/** What is thinner hardly shows. */
const thinnest = 0.5

/** The lines that its cells have, else those of its style. None where neither of them tells. */
export function linesOf(
  rows: Element[][],
  style: Node,
  { pal, k }: PartContext,
  hasSums = false,
): TableLines | undefined {
  const read = (line: Node, place: Node = line): Said => {
    const color = colorChild(child(line, 'solidFill') ?? place, pal)?.c
    const width = whole(line, 'w') ?? 12_700
    return line && (color && width > 0 ? { width: Math.max(thinnest, width * k), color } : 'none')
  }
  const inStyle = (part: string, ...sides: string[]) =>
    sides.map(side => {
      const place = child(style, part, 'tcStyle', 'tcBdr', side)
      return read(child(place, 'ln') ?? child(place, 'lnRef'))
    })
  const at = (cell: Node, side: string) => read(child(cell, 'tcPr', side))
  // One of two neighbours may draw the line between them.
  const chosen = (own: Said[], ...usual: Said[]) => {
    const known = own.some(Boolean) ? own : usual
    return known.find(one => typeof one === 'object') ?? known.find(Boolean)
  }
  // Over the names of columns may stand those of groups of them.
  const isOfColumns = (cells: Element[]) => cells.every(cell => !whole(cell, 'gridSpan'))
  const groups = Math.max(0, rows.findIndex(isOfColumns))
  const [names = [], ...others] = rows.slice(groups)
  const starts = others.map(([first]) => first)
  const [head, last, middle = []] = [names[0], starts.at(-1), others[0]]
  const between = [...starts.slice(0, -1).map(cell => at(cell, 'lnB')), ...starts.slice(1).map(cell => at(cell, 'lnT'))]
  const inside = inStyle('wholeTbl', 'insideH')
  const [left, right] = [at(middle[0], 'lnL'), at(middle.at(-1), 'lnR')]
  const found = {
    above: chosen([at(rows[0]?.[0], 'lnT')], ...inStyle('firstRow', 'top'), ...inStyle('wholeTbl', 'top')),
    underHead: chosen([at(head, 'lnB'), at(starts[0], 'lnT')], ...inStyle('firstRow', 'bottom'), ...inside),
    rows: chosen(between, ...inside, ...inStyle('band1H', 'top', 'bottom')),
    below: chosen([at(last, 'lnB')], ...inStyle('wholeTbl', 'bottom')),
    columns: chosen([at(middle[0], 'lnR'), at(middle[1], 'lnL')], ...inStyle('wholeTbl', 'insideV')),
    // What is only at one side marks the row.
    sides: typeof left === typeof right ? chosen([left, right], ...inStyle('wholeTbl', 'left', 'right')) : 'none',
  }
  const said = Object.entries(found).flatMap(([place, rule]) => (rule ? [[place, rule] as const] : []))
  if (said.length === 0) return undefined
  const lines: TableLines = Object.fromEntries(said.filter(([, rule]) => rule !== 'none'))
  const isOther = (rule: Said) => typeof rule === 'object' && JSON.stringify(rule) !== JSON.stringify(lines.rows)
  const overSums = [at(last, 'lnT'), at(starts.at(-2), 'lnB'), ...inStyle('lastRow', 'top')].find(isOther)
  return hasSums && typeof overSums === 'object' ? { ...lines, overSums } : lines
}
