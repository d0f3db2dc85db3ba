import { commonest } from '../../../../shared/basics/commonest'
import type { Box } from '../../../../shared/slides/elements'
import { footTypes } from '../../../../shared/slides/own-layouts'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { bottomOf, boxOf, isAlongSide, rightOf, spanOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import type { TemplateLayout } from '../layouts'
import { isFree } from '../settle/title-room'
import type { DesignedSlide } from './designed-slide'
import type { ExampleSlide } from './example-slide'
import { headingOf } from './words/headings'

/**
 * From where to where people draw on layouts that have no place for content: what these inherit from their master is
 * often what a program began with. None where the slides don't agree.
 */
export function usualRoom(contents: DesignedSlide[], oldSlides: ExampleSlide[], page: Box): Box | undefined {
  const spans = contents.flatMap(slide => {
    const isInPlace = piecesOf(slide, oldSlides).some(({ words }) => words.some(({ ph }) => /^(body|obj)$/.test(ph)))
    return slide.layout.body || isInPlace ? [] : (contentOf(slide, oldSlides, page) ?? [])
  })
  const agreed = (read: (box: Box) => number, before = slack) => {
    const values = spans.map(read)
    const timesOf = (value: number) => values.filter(other => other > value - before && other < value + slack).length
    const [most] = values.toSorted((a, b) => timesOf(b) - timesOf(a) || a - b)
    return most !== undefined && timesOf(most) >= Math.max(3, 0.6 * withUsualTitle(contents).length) ? most : undefined
  }
  const [x, y, right] = [agreed(box => box.x), agreed(box => box.y), agreed(rightOf, 3 * slack)]
  if (x === undefined || right === undefined || x < 0.02 * page.w || right > 0.98 * page.w) return undefined
  return right - x > 0.6 * page.w ? { x, y: y ?? page.h, w: right - x, h: 0 } : undefined
}

/** People don't draw quite to the same edge, and their words end before it. */
const slack = 8

/** Without those that open a part or show a picture. */
function withUsualTitle(contents: DesignedSlide[]): DesignedSlide[] {
  const places = contents.map(slide => headingOf(slide)?.box)
  const alike = places.map(place =>
    contents.filter((_, i) => {
      const other = places[i]
      return !!place && !!other && Math.abs(other.x - place.x) < 8 && Math.abs(other.y - place.y) < 8
    }),
  )
  return alike.toSorted((one, other) => other.length - one.length)[0] ?? contents
}

const piecesOf = ({ part }: DesignedSlide, oldSlides: ExampleSlide[]) =>
  oldSlides.find(slide => slide.part === part)?.pieces ?? []

/** What a slide has besides its title and its feet. */
function contentOf(slide: DesignedSlide, oldSlides: ExampleSlide[], page: Box): Box | undefined {
  const heading = headingOf(slide)
  const drawn = piecesOf(slide, oldSlides).flatMap(({ look, whole, words }) => {
    const isOther = words.some(word => word === heading || footTypes.includes(word.ph))
    const isKept = slide.looks.some(kept => kept === look || kept === whole)
    const box = isOther || isKept ? undefined : (whole ?? look)?.box
    // A small mark in the margin beside the title, as on a ruler along the page, is no content.
    const isBeside = !!box && !!heading && rightOf(box) <= heading.box.x && box.w < 0.12 * page.w
    // Nor are the chapters of the talk, or its date, over a title at the top.
    const isOver = !!box && !!heading && heading.box.y < 0.3 * page.h && bottomOf(box) <= heading.box.y + 4
    return box && box.y < 0.9 * page.h && !isBeside && !isOver ? box : []
  })
  return spanOf(drawn)
}

/** Boxes and tables end where those on most slides of the house do, though its lines of words may be shorter. */
export function withUsualEnd(
  frame: TemplateFrame,
  contents: DesignedSlide[],
  oldSlides: ExampleSlide[],
  ground: Ground,
): TemplateFrame {
  const { title, body, sides = body, under } = frame
  if (!title || !body || !sides || title.turn || isAlongSide(title)) return frame
  const ends = contents.flatMap(slide => {
    const content = contentOf(slide, oldSlides, ground.page)
    return content ? Math.round(rightOf(content)) : []
  })
  const [end = 0, ...others] = commonest(ends)
  const more = { ...boxOf(body), x: sides.x + sides.w, w: end - sides.x - sides.w }
  const isFine = Math.abs(more.w) < slack || (more.w > 0 && isFree(more, under, ground))
  return others.length >= Math.max(2, 0.4 * ends.length) && isFine
    ? { ...frame, sides: { x: sides.x, w: end - sides.x } }
    : frame
}

/** The same with its content as far below the title as most of the house’s slides have it. */
export function withUsualAir(frame: TemplateFrame, contents: DesignedSlide[], oldSlides: ExampleSlide[], page: Box) {
  const { title, body } = frame
  if (!title || !body || title.turn || bottomOf(title) > body.y + 12) return frame
  const tops = contents.flatMap(slide => {
    const heading = headingOf(slide)?.box
    const content = contentOf(slide, oldSlides, page)
    const isUsual = !!heading && Math.abs(bottomOf(heading) - bottomOf(title)) < 0.05 * page.h
    return isUsual && content && content.y > heading.y ? content.y : []
  })
  const start = tops.toSorted((one, other) => one - other)[Math.floor(tops.length / 3)] ?? 0
  const more = Math.min(start - body.y, 0.07 * page.h)
  if (tops.length < 4 || more < 8) return frame
  return { ...frame, body: { ...body, y: body.y + more, h: body.h - more } }
}

/** Words begin where the title does, and what has visible edges at those of the room. */
export function inUsualRoom(frame: TemplateFrame, layout: TemplateLayout, room: Box | undefined): TemplateFrame {
  const { title, body } = frame
  const { body: own, masterBody } = layout
  const isInherited = !own && !!body && body.x === masterBody?.x && body.w === masterBody.w
  if (room && body && !own && !isInherited && frame.copy) return { ...frame, body: upToEdge(body, room) }
  if (!room || !isInherited || !title || title.turn || room.w < body.w - slack) return frame
  const inset = Math.abs(title.x - room.x) < 12 ? Math.max(0, title.x - room.x) : 0
  // A title may also stand at the foot of the page, or beside its content.
  const isOver = title.y < body.y && title.x < rightOf(room) && rightOf(title) > room.x
  const y = Math.max(isOver ? bottomOf(title) : 0, Math.min(body.y, room.y))
  return {
    ...frame,
    sides: { x: room.x, w: room.w },
    body: { ...body, x: room.x + inset, w: room.w - 2 * inset, y, h: bottomOf(body) - y },
  }
}

/** How far to the right a place goes that no layout has is only a guess. */
function upToEdge(body: FrameBox, room: Box): FrameBox {
  const isInLine = Math.abs(body.x - room.x) < 12 && rightOf(room) > rightOf(body)
  return isInLine ? { ...body, w: rightOf(room) - body.x } : body
}
