import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { ReadPlace } from './places'

/**
 * The room beside the title, between that and the foot, or over a title that stands at the foot, of a design that has no
 * place for content, but perhaps a line under the title or for a source. `usual`: where its sisters have theirs. `feet`: the
 * places for date, footer and number.
 */
export function freeRoom(
  places: ReadPlace[],
  feet: Box[],
  usual: Partial<Record<'title' | 'body', Box>>,
  { cx, cy }: TemplateParts['size'],
): Box | undefined {
  const title = places.find(({ kind }) => kind === 'title')?.box
  if (!title || !places.every(({ kind }) => /^(title|text|figure)$/.test(kind))) return undefined
  const isBeside = ({ x, w }: Box) => !!usual.body && (x >= usual.body.x + usual.body.w || x + w <= usual.body.x)
  // The title may have a few words under it in a column of its own.
  if (usual.body && usual.body.h > 0.4 * cy && places.every(({ box }) => isBeside(box))) return usual.body
  // Under a title over the whole page, nothing has to leave a column free for one.
  const body = usual.title && isBeside(usual.title) ? undefined : usual.body
  const boxes = places.map(({ box }) => box)
  // Key figures may reach down to the middle of the page.
  const isHigh = ({ y, h }: Box) => y + h < (places.length > 3 ? 0.55 : 0.35) * cy
  const isLow = ({ y }: Box) => y > 0.7 * cy
  if (boxes.every(({ y }) => y > 0.6 * cy)) return overTitle(boxes, body, { cx, cy })
  if (title.w < 0.4 * cx) return undefined
  if (!boxes.every(box => isHigh(box) || isLow(box))) return undefined
  const above = Math.max(0, ...boxes.filter(isHigh).map(({ y, h }) => y + h))
  const below = Math.min(0.94 * cy, ...[...boxes, ...feet].filter(isLow).map(({ y }) => y))
  const gap = 0.025 * cy
  // Content begins where it does on other slides, if that is free.
  const y = body && body.y > above && body.y < above + 0.15 * cy ? body.y : above + gap
  const end = body && isBetween(body.y + body.h, below - 0.1 * cy, below) ? body.y + body.h : below - gap
  // Where a house sets its words at the right, other things have the whole page.
  const isUnderTitle = !!body && body.w > 0.6 * title.w && body.x < title.x + 0.2 * title.w
  const { x, w } = isUnderTitle ? body : title
  return end - y > 0.3 * cy ? { x, y, w, h: end - y } : undefined
}

/** Where the master has its content there, else between even margins. */
function overTitle(boxes: Box[], body: Box | undefined, { cx, cy }: TemplateParts['size']): Box {
  const end = Math.min(...boxes.map(({ y }) => y))
  if (body && body.y + body.h <= end) return body
  const x = Math.min(...boxes.map(box => Math.min(box.x, cx - box.x - box.w)))
  const y = Math.min(x, 0.1 * cy)
  return { x, y, w: cx - 2 * x, h: end - 0.05 * cy - y }
}

const isBetween = (value: number, from: number, to: number) => value >= from && value <= to
