// What is left for the content of a slide.
import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  boxOf,
  isAlongSide,
  liesInside,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
  rowIn,
} from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/** From the edge of a card or a band. */
export const inCard = 10

/** Between the content and what the template draws below it. */
export const footGap = 14

/** Between the content and a footer, which might be read on from it. */
const overWords = 20

/** The smallest shape on which the title stands. A pale one hardly shows as an edge, but words may not run over it. */
export function cardOf({ title, under }: TemplateFrame, body?: Box): Box | undefined {
  const holds = (box: Box, one: Box, share: number) => areaOf(overlapOf(box, one)) >= share * areaOf(one)
  const isAround = (box: Box) => !!title && holds(box, title, 0.9) && (!body || holds(box, body, 0.6))
  const shapes = under.flatMap(one => (one.t === 'rect' || one.t === 'ellipse' || one.t === 'draw' ? [one] : []))
  return shapes.filter(isAround).toSorted((a, b) => areaOf(a) - areaOf(b))[0]
}

/** What is left of a box on a card, which may have round corners. */
export function within(box: FrameBox, card: Box | undefined): FrameBox {
  if (!card) return box
  const round = 'radius' in card && typeof card.radius === 'number' ? 0.3 * card.radius : 0
  const x = Math.max(box.x, card.x + inCard + round)
  const w = Math.min(rightOf(box), rightOf(card) - inCard - round) - x
  return { ...box, x, w, h: Math.min(bottomOf(box), bottomOf(card) - inCard - round) - box.y }
}

/** The same well inside what its place is filled with, if anything. */
export function onPlate(body: FrameBox): FrameBox | undefined {
  if (!body.plate) return undefined
  const plate = boxOf(body.plate)
  const y = Math.max(body.y, plate.y + inCard)
  return within({ ...body, y, h: bottomOf(body) - y }, plate)
}

/** What stands right below the body, such as the company's name, would be touched by its last line. */
export function aboveFoot(body: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): FrameBox | undefined {
  if (!body) return undefined
  const clear = ground.clearPart({ ...body, h: body.h + 10 })
  // A hairline is too thin to be seen in the ground.
  const drawn = under.flatMap(one => {
    const { x, y, w } = boxOf(one)
    const [from, gap] = one.t === 'text' ? [body.y + 0.75 * body.h, overWords] : [bottomOf(body) - 6, footGap]
    const isBelow = y > from && y < bottomOf(body) + gap
    return isBelow && x < rightOf(body) && x + w > body.x ? y - gap : []
  })
  return { ...body, h: Math.min(bottomOf(body), bottomOf(clear), ...drawn) - body.y }
}

/**
 * A small cloud over the content may be too pale to disturb words, but a card that covers its foot would seem to be one
 * piece with it.
 */
export function underHead(body: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): FrameBox | undefined {
  if (!body) return undefined
  const paper = ground.main(body)
  const feet = under.flatMap(one => {
    const box = boxOf(one)
    const reach = bottomOf(box) - body.y
    const isSmall = one.t !== 'text' && one.t !== 'line' && box.w < 0.3 * ground.page.w && box.h < 0.3 * ground.page.h
    if (!isSmall || box.y >= body.y || reach <= 0 || reach > largestReach) return []
    const covered = overlapOf(box, body)
    return covered.w > footGap && colorDistance(ground.main(covered), paper) > 6 ? bottomOf(box) + inCard : []
  })
  const y = Math.max(body.y, ...feet)
  return { ...body, y, h: bottomOf(body) - y }
}

/** What reaches further into the content is drawn behind it on purpose. */
const largestReach = 24

/**
 * A drawing that reaches a little into one corner takes from the height of the content, so that it ends as far from both
 * edges of the page. Under a title in the middle it stands in the middle, whatever that takes from its height or its sides.
 */
export function besideCorner(
  clear: FrameBox | undefined,
  own: FrameBox | undefined,
  title: FrameBox | undefined,
  ground: Ground,
): FrameBox | undefined {
  if (!clear || !own || !title || title.turn) return clear
  const [left, right] = [clear.x - own.x, rightOf(own) - rightOf(clear)]
  const most = Math.max(left, right)
  const isInMiddle = title.align === 'c' && Math.abs(middleAcross(title) - middleAcross(own)) < 12
  if (Math.abs(left - right) < 8 || most > 0.25 * own.w) return clear
  const rows = ground.clearRows({ ...boxOf(own), y: clear.y, h: clear.h })
  if (rows.h >= (isInMiddle ? 0.75 : 0.9) * own.h) return { ...clear, ...rows }
  if (!isInMiddle) return clear
  // Beside a band that runs down the page, its middle is another one.
  return rows.h > 0.3 * own.h ? { ...clear, x: own.x + most, w: own.w - 2 * most } : clear
}

/** The same with its content as far from the edge of a panel or a band at the right as from what is at the left. */
export function withEvenMargins(frame: TemplateFrame, ground: Ground): TemplateFrame {
  const { title, body } = frame
  // Beside a title that runs down a strip, content stands as near to it as to a picture.
  if (!body || title?.turn || (title && isAlongSide(title))) return frame
  const evenly = <Sides extends Pick<Box, 'x' | 'w'>>(one: Sides): Sides => {
    // Words of talks that grew by hand may end anywhere, but a table or a box at the very edge of the page looks cut.
    const toPage = ground.page.w - one.x - one.w
    const usual = (left: number) => (toPage < 0.03 * ground.page.w ? toPage : left)
    const { left, right = usual(left) } = ground.marginsOf({ ...boxOf(body), x: one.x, w: one.w })
    const lacking = Math.min(left, 0.08 * ground.page.w) - right
    // What is further in is a line between columns, or a drawing on which words are meant to stand.
    return lacking > 4 && lacking < 0.15 * one.w ? { ...one, w: one.w - lacking } : one
  }
  return narrowed(frame, body, evenly)
}

/** `within`: what is left of a column. All that stands in that of the content goes with it. */
function narrowed(
  frame: TemplateFrame,
  body: FrameBox,
  within: <Sides extends Pick<Box, 'x' | 'w'>>(one: Sides) => Sides,
): TemplateFrame {
  const { sides } = frame
  const inner = within(body)
  return {
    ...frame,
    body: inner,
    sides: sides && within(sides),
  }
}

/** The least between words and the edge of what a picture has drawn around them, as a share of the page. */
const inPanel = 0.03

/** The same with its content well within the panel on which the page's picture has it, under a title in the middle. */
export function withinPanel(frame: TemplateFrame, ground: Ground): TemplateFrame {
  const { title, body } = frame
  if (!body || title?.align !== 'c' || title.turn) return frame
  const { left, right = 0 } = ground.marginsOf(boxOf(body))
  const nearest = Math.min(left, right)
  const more = inPanel * ground.page.w - nearest
  // Without a panel, the next edge at the left is the page's own.
  if (nearest <= 0 || left > body.x - 6 || more < 4) return frame
  const inner = { x: body.x + more, w: body.w - 2 * more }
  return { ...frame, body: { ...body, ...inner } }
}

/** The same with its content in the middle of the page where the title stands there: a little beside it looks like a slip. */
export function inMiddleAsTitle(frame: TemplateFrame, page: Box): TemplateFrame {
  const { title, body } = frame
  const offOf = (one: Pick<Box, 'x' | 'w'>) => middleAcross(one) - middleAcross(page)
  if (!body || title?.align !== 'c' || title.turn || Math.abs(offOf(title)) > 12) return frame
  const centred = <Sides extends Pick<Box, 'x' | 'w'>>(one: Sides): Sides => {
    const off = offOf(one)
    const isSlip = Math.abs(off) > 12 && Math.abs(off) < 0.07 * page.w
    return isSlip ? { ...one, x: one.x + Math.max(0, -2 * off), w: one.w - 2 * Math.abs(off) } : one
  }
  return narrowed(frame, body, centred)
}

/** Right above the body, an edge runs across the picture of the page. */
export function isOnPanel({ title, body, under }: TemplateFrame, ground: Ground): boolean {
  const isPicture = under.some(one => one.t === 'image' && liesInside(ground.page, one, 4))
  if (!isPicture || !title || !body || title.turn || bottomOf(title) > body.y) return false
  const y = Math.max(middleDown(title), body.y - 24)
  return ground.hasLevelEdge({ ...boxOf(body), y, h: body.y - y })
}

/** How far up the ground of the body reaches in all its width. */
export function freeFrom({ body, sides }: TemplateFrame, ground: Ground): number | undefined {
  if (!body) return undefined
  const { y } = ground.withRoomAbove({ ...boxOf(body), ...sides }, body.y, 0, 0.999)
  return y > 0 ? Math.min(body.y, y + footGap) : undefined
}

/** What is left for the content, under the title or beside it. */
export function roomFor(
  body: FrameBox,
  title: Box | undefined,
  feet: (FrameBox | undefined)[],
  under: SlideElement[],
): FrameBox {
  const isBeside = !!title && isAlongSide(title)
  return isBeside ? between(beside(body, title, under), undefined, feet) : between(body, title, feet)
}

/** What is left of the body beside a title that stands upright along one side of the page, and the line between them. */
function beside(body: FrameBox, title: Box, under: SlideElement[]): FrameBox {
  const isLeft = middleAcross(title) < middleAcross(body)
  const lines = under.flatMap(one => (one.t === 'line' && Math.abs(one.x1 - one.x2) < 1 ? one.x1 : []))
  const near = lines.filter(at => Math.abs(at - (isLeft ? body.x : rightOf(body))) < footGap)
  // The strip on which it stands is wider than its words.
  const strip = under.flatMap(one => ('x' in one && isAlongSide(one) && liesInside(title, one, 4) ? one : []))
  const [from, to] = [Math.min(title.x, ...strip.map(one => one.x)), Math.max(...[title, ...strip].map(rightOf))]
  const x = isLeft ? Math.max(body.x, to + 20, ...near.map(at => at + footGap)) : body.x
  const right = isLeft ? rightOf(body) : Math.min(rightOf(body), from - 20, ...near.map(at => at - footGap))
  return { ...body, x, w: right - x }
}

/** A title that is higher than the body may not reach into it, nor may the foot. */
function between(body: FrameBox, title: Box | undefined, feet: (FrameBox | undefined)[]): FrameBox {
  const meets = (box: Box) => rightOf(box) > body.x && box.x < rightOf(body)
  const top = title && title.y < body.y && meets(title) ? Math.min(bottomOf(title), body.y + 0.3 * body.h) : body.y
  const below = feet.flatMap(foot =>
    foot && foot.y > body.y + 0.7 * body.h && meets(foot)
      ? Math.min(foot.y - 8, rowIn(foot, 1.2 * (foot.size ?? 12), foot.anchor ?? 'middle').y - overWords)
      : [],
  )
  const y = Math.max(body.y, top)
  return { ...body, y, h: Math.min(bottomOf(body), ...below) - y }
}
