// Many people make a table without PowerPoint's help: of words with tabs between them, or of words and lines of their own.
import { chroma, colorDistance, mixColor } from '../../../../../shared/slides/colors'
import type { Box } from '../../../../../shared/slides/elements'
import type { TableLook } from '../../../../../shared/slides/house/table-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, liesInside, overlapOf, rightOf, sum } from '../../../layouts/pieces/geometry'
import { colorOf, pageColors, textOf } from '../../drawing/text'
import { type DrawnShape, drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'
import { attribute, child, children, descendants, rootOfSlide } from '../../nodes'

type Slide = TemplateParts['slides'][number]

/** What such a one looks like, whose columns have their names underlined one by one, and no other lines. */
export function typedTableLook(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TableLook | undefined {
  for (const slide of slides) {
    // Tabs are tried before shapes, and the first slide with either decides. An empty look from
    // drawn counts as well: names with lines under them are enough.
    const look = typed(slide, layoutOf(slide.layout)) ?? drawn(slide, layoutOf)
    if (look) return { ...look, hasUnderlinedHeads: true, hasBoldTotal: true, lines: {} }
  }
  return undefined
}

/**
 * One run of a row; its count lets long runs weigh more than short ones.
 */
interface Letters {
  count: number
  color: string
  isUnderlined: boolean
}

/** Rows of words with tabs between them. */
function typed(slide: Slide, { context, body }: TemplateLayout): TableLook | undefined {
  const root = slide.xml.includes('\t') ? rootOfSlide(slide) : undefined
  const usual = body?.color ?? pageColors(context).text ?? '#000000'
  for (const shape of root ? descendants(root, 'txBody') : []) {
    // Runs are joined first, as a tab may end one run and its figure begin the next. A tab needs
    // something other than space on both sides, so a line that is only indented is no row.
    const isRow = (line: Element) => /\S[^\S\t]*\t\s*\S/.test(children(line, 'r').map(textOf).join(''))
    const rows = children(shape, 'p').filter(isRow)
    const [head, ...others] = rows.map(row =>
      children(row, 'r').map((run): Letters => {
        const look = child(run, 'rPr')
        const underline = attribute(look, 'u') ?? 'none'
        return {
          count: textOf(run).trim().length,
          color: colorOf(look, context) ?? usual,
          isUnderlined: underline !== 'none',
        }
      }),
    )
    // It takes at least three rows, with more than 60% of the letters in the first underlined;
    // otherwise the next text box gets its turn.
    if (!head || others.length < 2 || !isMostly(head, ({ isUnderlined }) => isUnderlined)) continue
    const inRows = others.flat().filter(({ count }) => count > 0)
    const [{ color = usual } = {}] = head
    // A vivid colour that few letters have: with 2 orange letters among 21, orange is a mark,
    // while a colour on 13 of them would be the usual one.
    const marked = inRows.find(one => chroma(one.color) >= 100 && !isMostly(inRows, other => other.color === one.color))
    // Names in the colour of most letters below them need no colour of their own.
    const onHead = isMostly(inRows, one => one.color === color) ? undefined : color
    return { ...(onHead && { onHead }), ...(marked && { strong: marked.color, onTotal: marked.color }) }
  }
  return undefined
}

const isMostly = (letters: Letters[], isSo: (one: Letters) => boolean) =>
  sum(letters.filter(isSo).map(({ count }) => count)) > 0.6 * sum(letters.map(({ count }) => count))

/** Words at one height with a short line under each of them. What lies behind one row marks it. */
function drawn(slide: Slide, layoutOf: (part: string) => TemplateLayout): TableLook | undefined {
  const shapes = drawnShapes({ slides: [slide] }, layoutOf).flat()
  const isRule = ({ w, h, stroke, isArrow }: DrawnShape) => h < 1 && w > 16 && w < 200 && !!stroke && !isArrow
  // Under the heading of a box, it is a part of that.
  const isInBox = (rule: Box) =>
    shapes.some(one => !!one.fill && one.w < 2 * rule.w && one.h > 60 && liesInside(rule, one, 2))
  const rules = shapes.filter(one => isRule(one) && !isInBox(one))
  const named = rules.filter(rule =>
    shapes.some(({ words, ...box }) => {
      const isOver = Math.abs(bottomOf(box) - rule.y) < 12 && box.h < 50
      // The rule is moved to the height of the words, so only the share of its width under them
      // counts.
      return !!words && isOver && overlapOf({ ...rule, y: box.y, h: 1 }, box).w > 0.6 * rule.w
    }),
  )
  const rows = named.map(one => named.filter(({ y }) => Math.abs(y - one.y) < 2))
  const [heads = []] = rows.toSorted((one, other) => other.length - one.length)
  // Rules drawn twice at one place count once. With no names at all this returns too, so the
  // minimum and maximum below are never of nothing.
  if (new Set(heads.map(({ x }) => Math.round(x))).size < 3) return undefined
  const [left, right, top] = [Math.min(...heads.map(({ x }) => x)), Math.max(...heads.map(rightOf)), heads[0]?.y ?? 0]
  const { background = '#FFFFFF' } = pageColors(layoutOf(slide.layout).context)
  const marks = shapes.flatMap(({ fill, glass, words, ...box }) => {
    const isAcross =
      overlapOf({ ...box, y: 0, h: 1 }, { x: left, y: 0, w: right - left, h: 1 }).w > 0.9 * (right - left)
    // What shows on the page counts: green at half strength over white is #80FF80.
    const color = glass ? mixColor(glass.color, background, glass.alpha) : fill
    return isAcross && !words && color && box.y > top && box.h > 12 && box.h < 60 ? color : []
  })
  // A strip nearly in the page's colour marks nothing. The empty look still tells typedTableLook
  // that there is a table, unlike undefined.
  const total = marks.find(color => colorDistance(color, background) > 20)
  return total ? { total } : {}
}
