import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { bottomOf, boxOf, liesInside, rightOf, spanOf } from '../../layouts/pieces/geometry'
import type { DrawGround } from '../../look/ground-painter'
import { layoutFrame } from '../layout-roles'
import type { TemplateLayout } from '../layouts'
import { isGeneric } from '../old-slides/sort-examples'
import type { House } from './house'

/** From what is drawn between the halves of a page to the words beside it, as a share of the page. */
const besideLine = 0.02

/** The usual page as the template has it for two texts: with a line, a gap between panels or the like down its middle. */
export async function halvedPage(
  { layouts, slides, sistersOf }: House,
  usual: TemplateFrame,
  ready: (plain: TemplateFrame) => Promise<TemplateFrame>,
  draw: DrawGround,
): Promise<TemplateFrame | undefined> {
  const { title, body, isOnPanel, colors } = usual
  if (!title || !body || title.turn) return undefined
  // Other masters are for other talks, unless a finished slide shows one.
  const known = new Set([...slides.map(({ layout }) => layout), ...sistersOf(usual.part)].map(({ part }) => part))
  for (const layout of layouts.filter(({ part }) => known.has(part))) {
    const sides = sidesOf(layout)
    if (!sides || !(isGeneric(layout) || hasTitleAt(title, layout))) continue
    const frame = await ready(layoutFrame(layout, 'content'))
    const halves = await halvesOn(frame, usual, inRowOf(body, sides), draw)
    if (halves) return { ...frame, title, body, isOnPanel, colors, sides: undefined, points: undefined, halves }
  }
  return undefined
}

/** Its two places, where it has no others, side by side and equally large. */
function sidesOf({ texts, pictures }: TemplateLayout): [Box, Box] | undefined {
  const places = texts.flatMap(({ type = 'obj', look }) => (/title/i.test(type) ? [] : [look?.box]))
  const [left, right] = places.flatMap(box => box ?? []).toSorted((one, other) => one.x - other.x)
  if (!left || !right || places.length !== 2 || pictures.length > 0 || rightOf(left) > right.x) return undefined
  const isEven = [left.y - right.y, left.w - right.w, left.h - right.h].every(by => Math.abs(by) < 12)
  return isEven ? [left, right] : undefined
}

const hasTitleAt = (usual: Box, { title }: TemplateLayout) =>
  !!title && !title.turn && liesInside(title, usual, 12) && liesInside(usual, title, 12)

/** The same in the room that the usual page has for its content. */
function inRowOf({ x, y, w, h }: Box, [left, right]: [Box, Box]): [Box, Box] {
  const [from, to] = [Math.max(x, left.x), Math.min(x + w, rightOf(right))]
  return [
    { x: from, y, w: rightOf(left) - from, h },
    { x: right.x, y, w: to - right.x, h },
  ]
}

/** What lies free at both sides of what is drawn there, if the page is else like the usual one. */
async function halvesOn(
  { under }: TemplateFrame,
  usual: TemplateFrame,
  [left, right]: [Box, Box],
  draw: DrawGround,
): Promise<TemplateFrame['halves']> {
  const [ground, plain] = await Promise.all([draw(under), draw(usual.under)])
  const { w } = ground.page
  const from = rightOf(left) - 0.04 * w
  const middle = { ...left, x: from, w: right.x + 0.04 * w - from }
  const lines = under.filter(one => !usual.under.some(other => JSON.stringify(other) === JSON.stringify(one)))
  const seen = ground.changesFrom(plain, middle)
  const drawn = spanOf([...lines.flatMap(one => uprightIn(middle, one)), ...(seen ? [{ ...middle, ...seen }] : [])])
  if (!drawn) return undefined
  const end = Math.min(rightOf(left), drawn.x - besideLine * w)
  // On two panels, both texts are as far in. Without any, the next edge at the left is the page's own.
  const { left: inset } = ground.marginsOf(left)
  const isOnPanel = inset < Math.min(left.x - 6, 0.05 * w)
  const start = Math.max(right.x, rightOf(drawn) + Math.max(besideLine * w, isOnPanel ? inset : 0))
  const halves = [
    { ...left, w: end - left.x },
    { ...right, x: start, w: rightOf(right) - start },
  ] as const
  return halves.some(half => ground.changesFrom(plain, half)) ? undefined : [...halves]
}

/** A hairline is too thin to be seen in the ground. */
function uprightIn(middle: Box, one: SlideElement): Box[] {
  const box = boxOf(one)
  const isBetween = box.x > middle.x && rightOf(box) < rightOf(middle)
  const shared = Math.min(bottomOf(box), bottomOf(middle)) - Math.max(box.y, middle.y)
  return isBetween && one.t !== 'text' && shared > 0.6 * middle.h ? [box] : []
}
