// Layouts that no slide uses are often as their program made them, beside what the company's people have moved since.
import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, liesInside, overlapOf, rightOf, shareAbove, spanOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import { plain } from '../settle/title-room'
import type { Correction } from './correct-place'

/** The places with the title where the usual page has it, and all others in the room that this has for its content. */
export function likeUsualPage(
  places: PlaceLook[],
  { body }: TemplateFrame,
  usualTitle: Pick<PlaceLook, 'box' | 'outer'> | undefined,
  ground: Ground,
): PlaceLook[] {
  const title = places.find(({ kind }) => kind === 'title')
  if (!title || !usualTitle || !body) return places
  const size = title.levels[0]?.size ?? 0
  const aside = usualTitle.outer.x - title.outer.x
  const lower = lineIn(usualTitle.box, size) - lineIn(title.box, size)
  const alongTitle = <Place extends Box>(box: Place) => ({ ...box, x: box.x + aside, y: box.y + lower })
  // A line between the title and the content.
  const lines = places.filter(({ kind, box }) => kind === 'text' && bottomOf(alongTitle(box)) < body.y + 4)
  const others = places.filter(one => one !== title && !lines.includes(one))
  const own = spanOf(others.map(({ box }) => box))
  if (!own || own.w < 0.7 * body.w || own.h < 0.5 * body.h) return places
  if ([usualTitle, ...places].some(({ box }) => box.turn)) return places
  // On a page that is drawn for something else, the title has another place for good.
  const isAlike =
    Math.abs(title.box.y - usualTitle.box.y) < 0.08 * ground.page.h &&
    title.box.w > 0.75 * usualTitle.box.w &&
    // Over the whole page, it is another kind than one in a column beside the content.
    usualTitle.box.w > 0.5 * title.box.w &&
    title.box.h < 2 * usualTitle.box.h &&
    others.every(({ box }) => box.y > title.box.y + 0.5 * title.box.h)
  if (!isAlike || ground.evenness(usualTitle.box) < plain - 0.25) return places
  // Words on a panel of their own stay there with it.
  if (others.some(({ box, plate }) => plate || isOnPanel(box, body, ground))) return places
  // What begins right under the title stays there.
  const isUnderTitle = Math.abs(own.x - usualTitle.box.x) < 6
  const room = isUnderTitle ? { ...body, x: own.x, w: own.w } : body
  // Over such a line, it has room for fewer lines than elsewhere.
  const newTitle = lines.length > 0 ? { box: alongTitle(title.box), outer: alongTitle(title.outer) } : usualTitle
  const isTitleInPlace = liesInside(title.outer, newTitle.outer, 6) && liesInside(newTitle.outer, title.outer, 6)
  const isInRoom = Math.abs(own.x - room.x) < 12 && own.y > room.y - 8
  if (isTitleInPlace && isInRoom) return places
  const [across, down] = [room.w / own.w, (bottomOf(own) - room.y) / own.h]
  const moved = (box: Box) => ({
    x: room.x + (box.x - own.x) * across,
    y: room.y + (box.y - own.y) * down,
    w: box.w * across,
    h: box.h * down,
  })
  const settled = others.map(look => ({ look, box: moved(look.box) }))
  if (rightOf(room) > ground.page.w || settled.some(({ box }) => ground.evenness(box) < plain)) return places
  return places.map(look => {
    if (look === title)
      return { ...title, box: { ...title.box, ...boxWithin(newTitle) }, outer: newTitle.outer, isShared: true }
    const box = lines.includes(look) ? alongTitle(look.box) : settled.find(one => one.look === look)?.box
    return box ? { ...look, box: { ...look.box, ...box }, outer: around(box, look), isShared: true } : look
  })
}

/** Such columns may still have the sizes of a program's own: they have no larger letters than content as wide as the page. */
export function columnsInUsualSize(places: PlaceLook[], { body }: Pick<TemplateFrame, 'body'>): PlaceLook[] {
  const sizeOf = ({ levels: [first] }: PlaceLook) => first?.size ?? 0
  const columns = places.filter(({ kind }) => kind === 'content')
  const largest = Math.max(...columns.map(sizeOf))
  const { size = largest } = body ?? {}
  if (columns.length < 2 || largest <= size) return places
  return places.map(look => {
    const isLarge = /^(text|content)$/.test(look.kind) && sizeOf(look) > size
    const levels = look.levels.map(level => ({ ...level, size: (level.size * size) / largest }))
    return isLarge ? { ...look, levels, own: { ...look.own, isSized: true } } : look
  })
}

/** Panels may take most of the room, so that their colour is that of all of it: then they end at both sides of the words. */
function isOnPanel(box: Box, room: Box, ground: Ground): boolean {
  const { left, right } = ground.marginsOf(box)
  const isBetweenEdges = right !== undefined && left < box.x - 4
  return isBetweenEdges || colorDistance(ground.main(box), ground.main(room)) > 8
}

const boxWithin = ({ box: { x, y, w, h, anchor } }: Pick<PlaceLook, 'box'>) => ({ x, y, w, h, anchor })

/** With the margins that its words have now. */
function around({ x, y, w, h }: Box, { box, outer }: PlaceLook): Box {
  return {
    x: x - (box.x - outer.x),
    y: y - (box.y - outer.y),
    w: w + outer.w - box.w,
    h: h + outer.h - box.h,
  }
}

/** The middle of the only line there. */
function lineIn({ y, h, anchor = 'top' }: FrameBox, size: number): number {
  return y + (h - 1.2 * size) * shareAbove[anchor] + 0.6 * size
}

/** On an old slide, the title's place may be as wide as its old words were, and a little elsewhere than on the others. */
export function shiftToUsual(
  places: PlaceLook[],
  behind: SlideElement[],
  { title: usual, under }: TemplateFrame,
  ground: Ground,
): Correction | undefined {
  const title = places.find(({ kind }) => kind === 'title')
  const [look] = title?.levels ?? []
  if (!title || !look || !usual || usual.turn || title.box.turn || (look.align ?? 'l') !== (usual.align ?? 'l'))
    return undefined
  const { page } = ground
  const { x, y, w, h } = title.box
  // On a banner of its own, it is another kind of title.
  const drawnAt = (drawn: SlideElement[]) =>
    JSON.stringify(drawn.filter(one => 'y' in one && areaOf(overlapOf(one, title.box)) > 0))
  const isAlike =
    Math.abs(look.size - (usual.size ?? look.size)) < 0.25 * look.size && drawnAt(behind) === drawnAt(under)
  const isNear = Math.abs(y - usual.y) < 0.08 * page.h && Math.abs(x - usual.x) < 0.3 * page.w
  const isFree = places.every(({ box }) => box === title.box || areaOf(overlapOf(box, usual)) === 0)
  // Beside a picture that only the usual page has, titles begin further in than what stands below this one.
  const left = Math.min(...places.flatMap(({ box }) => (box.y > y ? box.x : [])))
  const isIndented = (look.align ?? 'l') === 'l' && usual.x > Math.max(x, left) + 0.05 * page.w
  if (!isAlike || !isNear || !isFree || isIndented || ground.evenness(usual) < plain) return undefined
  // Words at the top of a high place may stand as high as those in the middle of a low one.
  const isAnchoredSo = usual.anchor === title.box.anchor
  const down = isAnchoredSo ? usual.y - y : lineIn(usual, look.size) - lineIn(title.box, look.size)
  const shift = { across: usual.x - x, down, wider: usual.w - w, taller: isAnchoredSo ? usual.h - h : 0 }
  return Object.values(shift).some(by => Math.abs(by) > 4) ? shift : undefined
}
