// A template's own tables say what a new one should look like: with cells filled one by one, or by a style with a number.
import { commonest } from '../../../../../shared/basics/commonest'
import { contrast, luminance } from '../../../../../shared/slides/colors'
import type { Box } from '../../../../../shared/slides/elements'
import type { HeadLook, TableLook } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, liesInside, limited, rightOf } from '../../../layouts/pieces/geometry'
import { colorChild, type TemplatePalette } from '../../drawing/colors'
import type { PartContext } from '../../drawing/theme'
import type { TemplateLayout } from '../../layouts'
import {
  attribute,
  child,
  children,
  descendants,
  firstOf,
  flag,
  type Node,
  rootOf,
  rootOfSlide,
  whole,
} from '../../nodes'
import { columnInBox } from './column-in-box'
import { pickedIn } from './picked'
import { edgesOfTables } from './table-edges'
import { linesOf } from './table-lines'
import { noteUnder } from './table-notes'
import { endsFigures, isSchedule, wordsOf } from './table-words'

/** PowerPoint's usual style, which many programs name without writing it into the file. */
const usualStyle = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}'

/** Those that give a table nothing, or only lines. */
const withoutLook = /^\{(2D5ABB26-0587-4C30-8999-92F81FD0307C|5940675A-B579-460E-94D1-54222C63F5DA)\}$/i

const filled = (by: number) =>
  `<fill><solidFill><schemeClr val="accent1"><tint val="${by}"/></schemeClr></solidFill></fill>`

const sides = ['left', 'right', 'top', 'bottom', 'insideH', 'insideV']
const line = '<ln w="12700"><solidFill><schemeClr val="lt1"/></solidFill></ln>'

const usualLook = `<tblStyle>
  <wholeTbl><tcStyle><tcBdr>${sides.map(side => `<${side}>${line}</${side}>`).join('')}</tcBdr>${filled(20_000)}</tcStyle></wholeTbl>
  <band1H><tcStyle>${filled(40_000)}</tcStyle></band1H>
  ${['firstRow', 'lastRow', 'firstCol', 'lastCol'].map(part => `<${part}><tcTxStyle b="on"><schemeClr val="lt1"/></tcTxStyle><tcStyle>${filled(100_000)}</tcStyle></${part}>`).join('')}
</tblStyle>`

export function tableStyle(styles: Node, id: string | undefined): Node {
  const own = children(styles, 'tblStyle').find(one => attribute(one, 'styleId') === id)
  return own ?? (id === usualStyle ? rootOf(usualLook) : undefined)
}

/** The look that most of them have, first those with a coloured header. Where there are none, the layouts may tell. */
export function tableLookOf(
  { slides, tableStyles }: TemplateParts,
  layoutOf: (part: string) => TemplateLayout,
  layouts: TemplateLayout[],
): TableLook | undefined {
  const styles = rootOf(tableStyles ?? '')
  const styled = (id: string | undefined) => tableStyle(styles, id)
  const all = slides.flatMap(slide => {
    const root = slide.xml.includes('<a:tbl>') ? rootOfSlide(slide) : undefined
    const { context } = layoutOf(slide.layout)
    // One without words is only a drawing.
    const tables = root
      ? descendants(root, 'tbl').filter(table => descendants(table, 't').some(words => !!words.textContent?.trim()))
      : []
    return tables.flatMap(table => {
      const look = lookOf(table, styled, context)
      const count = descendants(table, 'tc').length
      const hasHeads = flag(child(table, 'tblPr'), 'firstRow') === true
      return look ? { ...look, count, hasHeads, isAtEnds: endsFigures(table), isBare: isSchedule(table) } : []
    })
  })
  const filled = all.filter(({ isBare }) => !isBare)
  const found = filled.length > 0 ? filled : all
  // A house may have a style of its own for the tables to come.
  const own = attribute(styles, 'def')
  const first = slides[0] ? layoutOf(slides[0].layout) : layouts[0]
  const toCome = found.length === 0 && first && own !== usualStyle && lookOfStyle(styled(own), first.context)
  if (toCome) return toCome
  if (!slides.some(({ xml }) => xml.includes('<a:tbl>')))
    return colorsOfBars(layouts) ?? (slides.length === 0 ? asInserted(layouts) : undefined)
  const timesOf = ({ head }: TableLook) => (head ? found.filter(other => other.head === head).length : 0)
  // New ones have names over their columns. A list of contents is a table only to the program, and a few lines beside a chart are no model.
  const [chosen, ...others] = found.toSorted(
    (a, b) => timesOf(b) - timesOf(a) || Number(b.hasHeads) - Number(a.hasHeads) || b.count - a.count,
  )
  if (!chosen) return undefined
  const { hasHeads, count: _, isAtEnds: __, isBare: ___, ...usual } = chosen
  const alike = [chosen, ...others.filter(other => other.hasHeads === hasHeads)]
  const picked =
    usual.total || usual.hasBoldTotal
      ? undefined
      : (alike.find(({ total }) => total) ?? alike.find(({ hasBoldTotal }) => hasBoldTotal))
  const { overSums } = picked?.lines ?? {}
  const atEnds = alike.filter(({ isAtEnds }) => isAtEnds).length
  // Where figures end in one of them, they don't begin with the words elsewhere for a reason.
  const centred = alike.flatMap(({ centred }) => (centred === 'none' && atEnds > 0 ? [] : (centred ?? [])))
  const [airiest] = alike.toSorted((one, other) => (other.pitch ?? 0) - (one.pitch ?? 0))
  const isBold = 2 * alike.filter(({ hasBoldNames }) => hasBoldNames).length > alike.length
  return {
    ...usual,
    ...(picked && {
      total: picked.total,
      onTotal: picked.onTotal,
      hasBoldTotal: picked.hasBoldTotal,
      hasPlainTotal: picked.hasPlainTotal,
      hasBareSums: picked.hasBareSums,
      ...(usual.lines && overSums && { lines: { ...usual.lines, overSums } }),
    }),
    hasBoldNames: isBold || undefined,
    names: usual.hasBoldNames && !isBold ? undefined : usual.names,
    centred: centred.length >= atEnds ? centred[0] : undefined,
    pitch: airiest?.pitch,
    headHeight: airiest?.headHeight,
    column: alike.flatMap(({ column }) => column ?? [])[0] ?? columnInBox({ slides }, layoutOf),
    edges: edgesOfTables({ slides }, layoutOf),
    note: noteUnder('table', { slides }, layoutOf),
  }
}

/** Where a template has no designs beside the usual pages, its people have tables as PowerPoint makes them. */
function asInserted(layouts: TemplateLayout[]): TableLook | undefined {
  const [first] = layouts
  const isPlain = layouts.every(({ type, plates }) => usualTypes.test(type) && plates.length === 0)
  if (!first || !isPlain) return undefined
  const { pal } = first.context
  const { head, onHead, ...bands } = colorsOfStyle(rootOf(usualLook), pal) ?? {}
  const pale = pal.scheme.lt2
  return { head, onHead, ...(pale && luminance(pale) > 0.7 ? { band: pale } : bands) }
}

const usualTypes = /^(title|obj|secHead|two(Obj|TxTwoObj)|titleOnly|blank|(obj|pic)Tx|vertTx|vertTitleAndTx)$/

function colorsOfBars(layouts: TemplateLayout[]): Pick<TableLook, 'head' | 'onHead'> | undefined {
  const { head, onHead } = barsOfLayouts(layouts) ?? {}
  return head ? { head, onHead } : undefined
}

/** Places for the names of columns that are dark bars with light words. */
export function barsOfLayouts(layouts: TemplateLayout[]): HeadLook | undefined {
  const [first] = layouts.flatMap(({ plates, deco, texts, body }) => {
    const names = [...plates, ...deco].flatMap(bar => {
      if (bar.t !== 'rect' || !bar.fill || !body || !isHeading(bar, body)) return []
      const {
        color,
        align = 'l',
        bold = false,
      } = texts.find(({ look }) => look?.box && liesInside(look.box, bar, 1))?.look ?? {}
      const isLight = !!color && luminance(color) > luminance(bar.fill) && contrast(color, bar.fill) >= 3
      return isLight ? { x: bar.x, head: bar.fill, onHead: color, words: { align, bold } } : []
    })
    const [name, ...others] = names.toSorted((one, other) => one.x - other.x)
    // A single one is for a line under the title.
    if (!name || others.length === 0) return []
    const { head, onHead, words } = name
    const fills = [head, ...others.map(other => other.head)]
    return { head, onHead, words, ...(new Set(fills).size === fills.length && { inTurns: fills }) }
  })
  return first
}

/** Wide, flat, and over most of the content, of which a line under the title may be a part. */
function isHeading(bar: Box, content: Box): boolean {
  const isOver = bar.x > content.x - 12 && rightOf(bar) < rightOf(content) + 12
  return bar.w > 3 * bar.h && bar.h < 0.3 * content.h && isOver && bottomOf(bar) < content.y + 0.4 * content.h
}

function lookOf(table: Element, styled: (id: string | undefined) => Node, context: PartContext): TableLook | undefined {
  const rows = children(table, 'tr').map(row => children(row, 'tc'))
  const id = child(table, 'tblPr', 'tableStyleId')?.textContent?.trim()
  const style = styled(id)
  const colors = colorsOf(table, styled, context.pal)
  const size = sizeIn(rows.slice(1))
  const headSize = sizeIn(rows.slice(0, 1))
  const [headRow = 0, ...heights] = children(table, 'tr').map(row => context.k * (whole(row, 'h') ?? 0))
  const pitch = size && heights.length > 1 ? Math.min(...heights) / size : undefined
  const headHeight = pitch ? limited(headRow / Math.min(...heights), 0.6, 1) : undefined
  const isNamed = flag(child(table, 'tblPr'), 'firstCol') === true && isBoldIn(style, 'firstCol')
  // Nearly every style has them bold.
  const isPlain =
    (!id || withoutLook.test(id)) && !rows[0]?.some(cell => descendants(cell, 'rPr').some(run => flag(run, 'b')))
  const words = {
    ...wordsOf(rows, context.pal),
    ...(flag(child(table, 'tblPr'), 'lastRow') && { hasBoldTotal: true }),
    ...(isNamed && { hasBoldNames: true }),
    ...(isPlain && { hasPlainHeads: true }),
  }
  const picked = pickedIn(rows, context)
  const lines = rows.length > 2 ? linesOf(rows, style, context, words.hasBoldTotal) : undefined
  const headShare = size && headSize && headSize < size ? Math.max(0.75, headSize / size) : undefined
  const inset = insetIn(rows, context)
  return colors || lines
    ? { ...words, ...picked, ...colors, lines, size, headShare, headHeight, inset, pitch }
    : undefined
}

/** Without a table in it. */
function lookOfStyle(style: Node, context: PartContext): TableLook | undefined {
  const inkOf = (part: string) => colorChild(child(style, part, 'tcTxStyle'), context.pal)?.c
  const onHead = inkOf('firstRow')
  const colors = colorsOfStyle(style, context.pal) ?? (onHead && onHead !== inkOf('wholeTbl') ? { onHead } : undefined)
  const lines = style && linesOf([[], [], []], style, context)
  return colors || lines ? { ...colors, lines } : undefined
}

const isBoldIn = (style: Node, part: string) => attribute(child(style, part, 'tcTxStyle'), 'b') === 'on'

/** What most rows have free before their first words. */
function insetIn(rows: Element[][], { k }: PartContext): number {
  const free = rows.map(([first]) => k * (whole(child(first, 'tcPr'), 'marL') ?? 91_440)).toSorted((a, b) => a - b)
  return free[Math.floor(free.length / 2)] ?? 0
}

/** Of most of its letters. */
function sizeIn(rows: Element[][]): number | undefined {
  const runs = rows.flatMap(cells => cells.flatMap(cell => descendants(cell, 'r')))
  const sizes = runs.map(run => Number(attribute(child(run, 'rPr'), 'sz') ?? 1800) / 100).toSorted((a, b) => a - b)
  return sizes[Math.floor(sizes.length / 2)]
}

function colorsOf(
  table: Element,
  styled: (id: string | undefined) => Node,
  pal: TemplatePalette,
): TableLook | undefined {
  const settings = child(table, 'tblPr')
  const id = child(settings, 'tableStyleId')?.textContent?.trim()
  const isHeaded = flag(settings, 'firstRow') === true
  const style = isHeaded ? colorsOfStyle(styled(id), pal, flag(settings, 'bandRow') === true) : undefined
  const ofSums = isHeaded && flag(settings, 'lastRow') ? sumsOfStyle(styled(id), pal) : undefined
  const [first, ...rows] = children(table, 'tr').map(row => children(row, 'tc'))
  // A cell that another one covers may still have a colour.
  const isCovered = (cell: Node) => flag(cell, 'hMerge') || flag(cell, 'vMerge')
  const fillOf = (cell: Node) => (isCovered(cell) ? undefined : colorChild(child(cell, 'tcPr', 'solidFill'), pal)?.c)
  // A coloured cell without words is the key to a chart.
  const names = first?.filter(cell => !!cell.textContent?.trim()) ?? []
  // A colour of only one of the others is that of the column that counts.
  const isFilled = !!fillOf(names[0]) || names.filter(fillOf).length > 1
  // One of several columns may be stressed.
  const head = (isFilled && commonest(first?.flatMap(cell => fillOf(cell) ?? []) ?? [])[0]) || style?.head
  // What begins each row may have that colour, too.
  const fills = rows.map(([name, next = name]) => fillOf(next))
  const last = fills.length > 2 ? fills.at(-1) : undefined
  // So may the sums that end a table.
  const above = last ? fills.slice(0, -1) : fills
  if (!first || !head || rows.length === 0 || above.includes(head)) return undefined
  const inkIn = (cells: Element[] = []) =>
    firstOf(
      cells.flatMap(cell => descendants(cell, 'rPr')),
      run => colorChild(child(run, 'solidFill'), pal)?.c,
    )
  const onHead = inkIn(first) ?? style?.onHead ?? '#FFFFFF'
  const usual = [style?.between, style?.band]
  // The sums stand out from its bands.
  const rest = last && !above.includes(last) ? above : fills
  const [between, band] = [0, 1].map(turn => stripeOf(rest.filter((_, i) => i % 2 === turn)) ?? usual[turn])
  const total = last && ![between, band].includes(last) ? last : undefined
  const onTotal = total && inkIn(rows.at(-1))
  const ownSums = { ...(total && { total }), ...(onTotal && { onTotal }) }
  const [corner] = first
  const isBare = !corner?.textContent?.trim() && !fillOf(corner) && (!style?.head || !!child(corner, 'tcPr', 'noFill'))
  const ofHead = { head, onHead, ...(isBare && { hasBareCorner: true }) }
  return { ...ofHead, band, ...(between && { between }), ...ofSums, ...ownSums }
}

/** What only some of every other row have marks those that count. */
function stripeOf(fills: (string | undefined)[]): string | undefined {
  const alike = commonest(fills.flatMap(fill => fill ?? []))
  return 2 * alike.length > fills.length ? alike[0] : undefined
}

/** Those of the row that ends a table. */
function sumsOfStyle(style: Node, pal: TemplatePalette): Pick<TableLook, 'total' | 'onTotal'> | undefined {
  const total = colorChild(child(style, 'lastRow', 'tcStyle', 'fill', 'solidFill'), pal)?.c
  return total ? { total, onTotal: colorChild(child(style, 'lastRow', 'tcTxStyle'), pal)?.c } : undefined
}

function colorsOfStyle(style: Node, pal: TemplatePalette, isBanded = true): TableLook | undefined {
  const fillOf = (part: string) => {
    const look = child(style, part, 'tcStyle')
    return colorChild(child(look, 'fill', 'solidFill') ?? child(look, 'fillRef'), pal)?.c
  }
  const head = fillOf('firstRow')
  const onHead = colorChild(child(style, 'firstRow', 'tcTxStyle'), pal)?.c ?? '#FFFFFF'
  const [between, band] = ['band1H', 'band2H'].map(part => (isBanded && fillOf(part)) || fillOf('wholeTbl'))
  return head ? { head, onHead, band, ...(between && { between }) } : undefined
}
