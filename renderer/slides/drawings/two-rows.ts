// A flow chart that runs to the right, in two rows: its labels then have room on a page that is hardly wider than high.
import type { Box, Size } from '../../../shared/slides/elements'
import { bottomOf, boxOfRect, middleAcross, rightOf, spanOf } from '../layouts/pieces/geometry'
import { whileUnseen } from '../stage/unseen'
import { svgSize } from './svg'

const margin = 8
const betweenRows = 56
/** The size of an arrow's tip, and how far it ends before its box. */
const tip = { w: 8, h: 8, before: 2 }

interface Part {
  node: SVGGraphicsElement
  box: Box
}

/** The diagram's drawing, or nothing where more than one line leads from one half to the other. */
export function inTwoRows(drawing: string): string | undefined {
  const size = svgSize(drawing)
  return whileUnseen(drawing, holder => {
    const svg = holder.querySelector('svg')
    return (size && svg && !svg.querySelector('.cluster') && fold(svg, size)) || undefined
  })
}

function fold(svg: SVGSVGElement, { w, h }: Size): string | undefined {
  // A point of the page is then one of the drawing.
  const look = svg.style.cssText
  Object.assign(svg.style, { width: `${w}px`, height: `${h}px`, maxWidth: 'none' })
  svg.setAttribute('viewBox', `0 0 ${w} ${h}`)
  const partsOf = (selector: string) =>
    [...svg.querySelectorAll<SVGGraphicsElement>(selector)].map(
      (node): Part => ({ node, box: boxOfRect(node.getBoundingClientRect()) }),
    )
  const [boxes, lines, labels] = ['.node', '.edgePaths > .edge', '.edgeLabels > .edgeLabel'].map(partsOf)
  if (!boxes || !lines || !labels) return undefined
  const cuts = boxes.flatMap(({ box }): Cut[] => {
    const x = rightOf(box) + 4
    const isCut = (part: Part) => part.box.x < x && rightOf(part.box) > x
    const [line, ...others] = lines.filter(isCut)
    if (!line || others.length > 0 || [...boxes, ...labels].some(isCut)) return []
    const [first, second] = [boxes.filter(one => one.box.x < x), boxes.filter(one => one.box.x > x)]
    const [from, to] = [alone(first, 'last'), alone(second, 'first')]
    const isBetween = !!from && !!to && line.box.x > rightOf(from) - 4 && rightOf(line.box) < to.x + 4
    return isBetween && line.node.querySelectorAll('path').length < 3 ? [{ x, line, from, to }] : []
  })
  const widthAt = ({ x }: Cut) => Math.max(x, w - x)
  const cut = cuts.toSorted((one, other) => widthAt(one) - widthAt(other))[0]
  svg.style.cssText = look
  return cut && drawnInRows(svg, [...boxes, ...lines, ...labels], cut)
}

interface Cut {
  x: number
  /** What leads from one row to the other, and the boxes at its ends. */
  line: Part
  from: Box
  to: Box
}

/** The box at that end of a row, where nothing stands above or below it. */
function alone(boxes: Part[], end: 'first' | 'last'): Box | undefined {
  const [found] = boxes
    .map(({ box }) => box)
    .toSorted((one, other) => (end === 'first' ? one.x - other.x : rightOf(other) - rightOf(one)))
  const isBeside = ({ box }: Part) => box !== found && !!found && box.x < rightOf(found) && rightOf(box) > found.x
  return boxes.some(isBeside) ? undefined : found
}

function drawnInRows(svg: SVGSVGElement, parts: Part[], { x, line, from, to }: Cut): string {
  /** Moves a row to its place. Answers where the box at its end then stands, and the row's size. */
  function place(end: Box, isFirst: boolean, top: number) {
    const row = parts.filter(part => part !== line && part.box.w > 0 && middleAcross(part.box) < x === isFirst)
    const { w, h, ...at } = spanOf(row.map(({ box }) => box)) ?? end
    const [across, down] = [margin - at.x, top - at.y]
    for (const { node } of row)
      node.setAttribute('transform', `translate(${across}, ${down}) ${node.getAttribute('transform') ?? ''}`)
    return { middle: middleAcross(end) + across, top: end.y + down, bottom: bottomOf(end) + down, w, h }
  }
  const first = place(from, true, margin)
  const second = place(to, false, margin + first.h + betweenRows)
  const between = margin + first.h + betweenRows / 2
  const below = second.top - tip.before
  const [path, arrow] = line.node.querySelectorAll('path')
  path?.setAttribute('d', `M${first.middle},${first.bottom}V${between}H${second.middle}V${below - (arrow ? tip.h : 0)}`)
  arrow?.setAttribute('d', `M${second.middle},${below}l${-tip.w / 2},${-tip.h}h${tip.w}Z`)
  const size = { w: Math.max(first.w, second.w) + 2 * margin, h: first.h + betweenRows + second.h + 2 * margin }
  svg.setAttribute('viewBox', `0 0 ${size.w} ${size.h}`)
  return new XMLSerializer().serializeToString(svg)
}
