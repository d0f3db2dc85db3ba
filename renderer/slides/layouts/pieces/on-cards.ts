// Some houses never have content on the bare page: it stands in boxes there.
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TableElement, TextElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { bottomOf, boxOf, columnsIn, liesInside, middleDown, rightOf, shareAbove, spanOf, sum } from './geometry'
import { panelAt } from './panels'
import { layers, movedDown } from './shapes'

type Content = Extract<SlideElement, { t: 'text' | 'table' | 'chart' }>

/** From the edge of a box to what is in it. */
const inset = 22
/** Below an arrow, boxes are small. */
const small = 12

const wanted: SlideSpec['layout'][] = ['bullets', 'two-column', 'table', 'chart', 'pipeline', 'timeline', 'design']

/** A table can't be made lower afterwards, as a chart can: its box has its room from the start. */
export function withRoomForCard({ layout }: SlideSpec, context: LayoutContext): LayoutContext {
  const { theme, contentFrame } = context
  if (!theme.panel?.holdsAll || layout !== 'table') return context
  return { ...context, contentFrame: { ...contentFrame, bottom: contentFrame.bottom - 2 * small } }
}

/** Puts boxes behind what stands on the bare page, and moves it into them. Without the room for that, all stays. */
export function onCards(els: SlideElement[], { layout }: SlideSpec, context: LayoutContext): SlideElement[] {
  const { theme, page, contentFrame } = context
  const title = els.find(one => one.t === 'text' && isTitle(one))
  const isUnderTitle = !!title && 'h' in title && middleDown(title) < 0.3 * page.h
  if (!theme.panel?.holdsAll || !wanted.includes(layout) || !isUnderTitle || els.some(({ tpl }) => tpl)) return els
  const shapes = els.flatMap(one => (one.t === 'rect' || one.t === 'ellipse' || one.t === 'path' ? [one] : []))
  const bare = els.filter(
    (one): one is Content =>
      (one.t === 'table' || one.t === 'chart' || (one.t === 'text' && !isTitle(one))) &&
      !shapes.some(shape => liesInside({ ...one, h: Math.min(one.h, 10) }, shape, 4)),
  )
  const [first] = bare
  const columns = columnsOf(bare)
  const steps = shapes.filter(({ name }) => name === 'Step')
  const arrows = spanOf<Box>(steps)
  const isBelowSteps = !!arrows && columns.length === steps.length && bare.every(one => one.y >= bottomOf(arrows))
  // Among other drawings, words belong to these.
  if (!first || ((layout === 'pipeline' || layout === 'timeline') && !isBelowSteps)) return els

  const others = els.filter(one => !bare.some(other => other === one))
  const lowest = layout === 'design' ? 0.9 * page.h : contentFrame.bottom
  for (const pad of isBelowSteps ? [small] : [inset, small]) {
    const { w, left } = columnsIn(arrows ?? page, columns.length, 16)
    const cards = columns.map((column, i) => {
      const slot = spanOf(column.map(one => seenOf(one, context))) ?? page
      return inCard(column, isBelowSteps ? { ...slot, x: left(i), w } : slot, pad, context)
    })
    const row = spanOf<Box>(cards) ?? page
    // What sums it up.
    const below = others.flatMap(one =>
      one.t !== 'line' && one.y > row.y + pad && cards.some(card => overlapsAcross(one, card)) ? [one] : [],
    )
    const down = Math.max(0, bottomOf(row) + 16 - Math.min(...below.map(({ y }) => y)))
    if (Math.max(bottomOf(row), ...below.map(one => bottomOf(one) + down)) > lowest + 1) continue
    const moved = new Map<SlideElement, SlideElement>([
      ...cards.flatMap(({ moved }) => moved),
      ...below.map((one): [SlideElement, SlideElement] => [one, movedDown(one, down)]),
    ])
    const boxes = cards.map(({ x, w }, i) => {
      const step = Math.min(...(columns[i] ?? []).map(({ step = 0 }) => step))
      return layers(panelAt({ ...row, x, w }, 0, theme, 12)).map(box => ({ ...box, ...(step > 0 && { step }) }))
    })
    const at = els.indexOf(first)
    const isBetween = (one: SlideElement) => one.t === 'line' && one.x1 === one.x2 && columns.length > 1
    const placed = els.map(one => moved.get(one) ?? one)
    return layers(placed.slice(0, at), boxes, placed.slice(at)).filter(one => !isBetween(one))
  }
  return els
}

const overlapsAcross = (one: Box, other: Box) => one.x < rightOf(other) && rightOf(one) > other.x

const isTitle = ({ name = '', fills }: SlideElement) => /^(Title|Subtitle)$/.test(name) || fills?.type === 'title'

/** What stands under each other is together. */
function columnsOf(contents: Content[]): Content[][] {
  const columns: Content[][] = []
  for (const one of contents.toSorted((a, b) => a.x - b.x)) {
    const last = columns.at(-1)
    if (last && one.x < Math.max(...last.map(rightOf)) - 1) last.push(one)
    else columns.push([one])
  }
  return columns.map(column => column.toSorted((a, b) => a.y - b.y))
}

function inCard(column: Content[], { x, y, w }: Box, pad: number, context: LayoutContext) {
  let [down, bottom] = [pad, y]
  const moved = column.map((one): [SlideElement, SlideElement] => {
    const width = Math.min(one.w, w - 2 * pad)
    const at = { x: x + pad, y: one.y + down, w: width }
    if (one.t === 'chart') {
      const h = one.h - 2 * pad
      down -= 2 * pad
      bottom = at.y + h
      return [one, { ...one, ...at, h }]
    }
    if (one.t === 'table') {
      bottom = at.y + one.h
      return [one, narrower(one, at)]
    }
    const seen = seenOf(one, context)
    const { h } = context.m.text(one.paras, width, one)
    const top = seen.y + down
    down += h - seen.h
    bottom = top + h
    return [one, inPlace({ ...one, ...at, y: top, h }, one, context)]
  })
  return { x, y, w, h: bottom + pad - y, moved }
}

/** Where words are in their place, which may be much higher. */
function seenOf(one: Content, { m }: LayoutContext): Box {
  if (one.t !== 'text') return boxOf(one)
  const { h } = m.text(one.paras, one.w, one)
  return { ...boxOf(one), y: one.y + shareAbove[one.valign ?? 'top'] * Math.max(0, one.h - h), h }
}

/** Its columns give what they have to spare. Where that is too little, it reaches the sides of its box. */
export function narrower(table: TableElement, at: Omit<Box, 'h'>): TableElement {
  const { cols, spare = [], w } = table
  const [less, free] = [w - at.w, sum(spare)]
  if (less <= 0) return { ...table, ...at }
  if (free < less) return { ...table, y: at.y }
  const left = (width: number, i: number) => width - ((spare[i] ?? 0) * less) / free
  return { ...table, ...at, cols: cols.map(left), spare: spare.map(width => width * (1 - less / free)) }
}

/** Words that have their looks from the template's place say where they stand. */
function inPlace(text: TextElement, { x, y, w, h }: TextElement, { design, frame }: LayoutContext): TextElement {
  const { inherits, fills } = text
  const looks = [...(design?.places ?? []), ...(frame?.points ? [frame.points] : [])]
  const look = looks.find(({ mark }) => mark.idx === fills?.idx && mark.type === fills?.type)
  if (!inherits || !look) return text
  const { outer } = look
  const moved = { x: outer.x + text.x - x, y: outer.y + text.y - y, w: outer.w + text.w - w, h: outer.h + text.h - h }
  return { ...text, inherits: { ...inherits, outer: moved } }
}
