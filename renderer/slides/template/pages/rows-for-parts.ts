// Some companies draw the lines and numbers for the parts of a talk on the page itself: as many as their own talks have.
// Another talk has others, so these go, and its parts are listed in their place.
import type { Box } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, boxOf, overlapOf, rightOf, spanOf, touches } from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import type { SlideLook } from '../old-slides/slide-look'
import { drawnOn, hiding } from '../old-slides/untitled'

/** The same frame without them, and with its body where they were. None where there are no such rows. */
export function withRoomForParts(frame: TemplateFrame, layout: TemplateLayout): TemplateFrame | undefined {
  const drawn = drawnOn(layout)
  const rows = rowsIn(
    drawn.flatMap(({ look }) => look ?? []),
    layout,
  )
  const room = roomOf(rows, layout)
  if (!room || frame.copy?.instead || (frame.title && areaOf(overlapOf(frame.title, room)) > 0)) return undefined
  const bare = hiding(frame, rows, drawn, { slide: layout.part, id: `${frame.copy?.id ?? layout.part} without rows` })
  return { ...frame, ...bare, body: { ...frame.body, ...room } }
}

/** Numbers or lines below each other in even steps, where the layout has places for words. */
function rowsIn(looks: SlideLook[], { context: { page }, ...layout }: TemplateLayout): SlideLook[] {
  const places = placesIn(layout)
  const isRow = ({ box, hasPicture }: SlideLook) =>
    !hasPicture && box.h < 0.15 * page.h && box.w < 0.8 * page.w && box.x > 2 && rightOf(box) < page.w - 2
  const isBeside = (column: Box) => places.some(place => touches({ ...column, x: 0, w: page.w }, place))
  const small = looks.filter(isRow)
  return small.filter(({ box }) => {
    const column = small.flatMap(({ box: one }) => (isBelow(one, box) ? one : []))
    const span = spanOf(column)
    return !!span && span.h > 0.25 * page.h && areEven(column) && isBeside(span)
  })
}

const isBelow = (one: Box, other: Box) =>
  [one.x - other.x, one.w - other.w, one.h - other.h].every(apart => Math.abs(apart) < 1)

function areEven(column: Box[]): boolean {
  const ys = column.map(({ y }) => y).sort((a, b) => a - b)
  const steps = ys.slice(1).map((y, i) => y - (ys[i] ?? 0))
  return steps.length > 1 && Math.max(...steps) - Math.min(...steps) < 3
}

const placesIn = ({ texts }: Pick<TemplateLayout, 'texts'>) =>
  texts.flatMap(({ type = 'obj', look }) => (type === 'obj' || type === 'body' ? (look?.box ?? []) : []))

/** All that they and the words beside them took. */
function roomOf(rows: SlideLook[], layout: TemplateLayout): Box | undefined {
  const drawn = spanOf(rows.map(({ box }) => boxOf(box)))
  if (!drawn) return undefined
  const isOnRow = (place: Box) => rows.some(({ box }) => touches(box, place) || isNextTo(box, place))
  return spanOf([drawn, ...placesIn(layout).filter(isOnRow)])
}

/** A place right after a number. */
const isNextTo = (row: Box, place: Box) =>
  place.x >= row.x && place.x - rightOf(row) < 40 && place.y < bottomOf(row) && bottomOf(place) > row.y
