import { contrast } from '../../../shared/slides/colors'
import type { Box } from '../../../shared/slides/elements'
import type { OwnGround } from '../../../shared/slides/own-ground'
import type { TemplateParts } from '../../../shared/slides/template'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template-frames'
import { deckThemes } from '../../../shared/slides/themes'
import {
  areaOf,
  bottomOf,
  boxOf,
  liesInside,
  middleDown,
  rightOf,
  shareAbove,
  spanOf,
  touches,
} from '../layouts/pieces/geometry'
import { layers } from '../layouts/pieces/shapes'
import type { Ground } from '../look/ground'
import type { GroundPainter } from '../look/ground-painter'
import { groundIn } from '../look/legible'
import { seenColors } from '../look/seen-colors'
import { readTemplateFrames, roomBelow } from '../template'
import { ownLines } from '../template/own-words'

/**
 * The room for words ends where the company has drawn something. Where hardly any is left for content on the usual page, it
 * stands on another master's, where it has the most and can be read best.
 */
export async function framesWithFreeRoom(template: TemplateParts, painter: GroundPainter) {
  const { others = [], ...frames } = readTemplateFrames(template)
  const onLayouts = readTemplateFrames({ ...template, slides: [] })
  async function legible(frame?: TemplateFrame): Promise<TemplateFrame | undefined> {
    if (!frame) return undefined
    const { sub, under, part, role } = frame
    const written = role === 'content' ? ownLines(template, part) : []
    const { title, body } = role === 'content' ? asOnSlides(frame, written, painter.page) : frame
    const ground = await painter.beneathWords({ els: layers(under, title?.plate), part }, paper)
    const readable = (room?: FrameBox) => (room && ground.takesWords(room) ? room : undefined)
    // Of the usual page's titles and names, many stand on a pattern.
    const free = (place?: FrameBox) =>
      readable(place && (freeIn(place, ground) ?? (others.includes(frame) ? undefined : place)))
    const found = { title: free(title), body: readable(body && freeIn(body, ground, written.flat())), sub: free(sub) }
    if (role === 'content' && title && found.title) {
      // It is no smaller than the words below it.
      const size = Math.max(title.size ?? 28, Math.min(24, body?.size ?? 0))
      const row = wholeRow({ ...found.title, size }, ground, found.body?.y)
      const asOld = { ...row, y: title.y + (title.h - row.h) * shareAbove[title.anchor ?? 'middle'] }
      found.title = ground.evenness(asOld) > 0.95 ? asOld : row
    }
    // What is left of a place needs some width.
    const fits = (least: number, place?: Box, left?: Box) =>
      !place || (!!left && left.w >= Math.min(0.9 * place.w, least * ground.page.w))
    const isFit = fits(0.4, title, found.title) && fits(0.5, body, found.body) && fits(0, sub, found.sub)
    return isFit ? { ...frame, ...found, ground: groundOf(found, ground) } : undefined
  }
  const own = await legible(frames.content)
  const pages = own ? [own] : (await Promise.all(others.map(legible))).flatMap(page => page ?? [])
  const roomOf = ({ title, body, ground }: TemplateFrame) =>
    title && body && ground ? areaOf(title) * areaOf(body) * contrast(ground.bg, ground.text) : 0
  const [content = await onPlainPage(onLayouts.content, painter)] = pages.sort((a, b) => roomOf(b) - roomOf(a))
  const cover =
    (await legible(frames.cover)) ?? (frames.cover && (await legible(onLayouts.cover))) ?? coverLike(content)
  const page = { els: layers(content.under, content.title?.plate), part: content.part }
  const colors = seenColors(template, content, await painter.beneathWords(page, paper))
  return { ...frames, colors, content, cover, section: await legible(frames.section), end: await legible(frames.end) }
}

const paper = deckThemes.clarity

/** In the colour of the company's words, if that can be read there. */
function groundOf({ title, body = title }: Pick<TemplateFrame, 'title' | 'body'>, ground: Ground): OwnGround {
  return groundIn(body ?? ground.page, ground, { ...paper, text: body?.color ?? paper.text })
}

/** On the main colour of its background, without anything else that is drawn in the file. */
async function onPlainPage({ title, body, ...frame }: TemplateFrame, painter: GroundPainter): Promise<TemplateFrame> {
  const { page } = painter
  const els = frame.under.filter(({ name }) => name === 'Template Background')
  const ground = groundOf({ body: body && { ...body, ...page } }, await painter.beneathWords({ els, part: '' }, paper))
  const fill = `<a:solidFill><a:srgbClr val="${ground.bg.slice(1)}"/></a:solidFill><a:effectLst/>`
  const copy = { ...frame.copy, id: 'plain', slide: frame.part, xml: '', bg: `<p:bg><p:bgPr>${fill}</p:bgPr></p:bg>` }
  const room = title && roomBelow(title, page, body)
  return { ...frame, title, body: room, under: [], ground, copy: { ...copy, hidesLayout: true } }
}

/**
 * Where there is none, a cover is a page with large words in the room for content. Without a title, a band for titles would
 * look forgotten, and a thin line or a logo doesn't.
 */
function coverLike({ title, body, ...frame }: TemplateFrame): TemplateFrame | undefined {
  if (!title || !body) return undefined
  const below = { ...title, y: middleDown(title), h: body.y - middleDown(title) }
  const isBand = (box: Box) =>
    box.h > 8 && box.w > title.w / 2 && touches(box, below) && bottomOf(box) < middleDown(body)
  const isStrip = frame.under.some(one => one.t !== 'image' && one.name !== 'Template Background' && isBand(boxOf(one)))
  const large = { ...title, ...boxOf(body), h: 0.4 * body.h, plate: undefined, size: 40, anchor: 'bottom' as const }
  return { ...frame, role: 'cover', title: large, body, ...(isStrip && { heading: title }) }
}

/** A title may run as far as its row is free and even, and so may a second line of it, above what begins at `end`. */
export function wholeRow(title: FrameBox, ground: Ground, end = 0): FrameBox {
  const { x, y, w, h, align, anchor = 'middle', plate, size = 28 } = title
  const most = ground.page.w - x - Math.min(x, 48)
  const aside = align === 'c' ? Math.min(x - 48, most - w) : 0
  const row = { ...title, x: x - aside, w: align === 'c' ? w + 2 * aside : most }
  const more = Math.max(0, 2.5 * Math.min(size, 44) - h)
  const top = Math.min(y, Math.max(12, y - shareAbove[anchor] * more))
  const bottom = Math.max(y + h, Math.min(end - 8, top + h + more))
  const rooms = [{ ...row, y: top, h: bottom - top }, row].map(one => freeIn(one, ground) ?? one)
  const free = rooms.find(room => liesInside(title, room, 6) && ground.evenness(room) > 0.95)
  return (!plate && align !== 'r' && free) || title
}

/** Below its title, a page is free down to its foot. Most of the own slides may write further up and out than their places. */
export function asOnSlides({ title, body }: Pick<TemplateFrame, 'title' | 'body'>, slides: Box[][], page: Box) {
  if (!body) return { title }
  const isUnderTitle = !!title && title.y < body.y
  const top = isUnderTitle ? Math.min(title.y + title.h, body.y) : body.y
  const end = isUnderTitle ? page.h - 48 : body.y + body.h
  const rows = { x: 0, y: top, w: Number.POSITIVE_INFINITY, h: end - top }
  const spans = slides.flatMap(lines => spanOf(lines.filter(line => liesInside(line, rows, 0))) ?? [])
  const usual = (side: (box: Box) => number) => spans.map(side).sort((a, b) => a - b)[spans.length >> 1]
  const left = Math.max(0, body.x - (usual(box => box.x) ?? body.x))
  const right = Math.max(0, -(usual(box => -rightOf(box)) ?? 0) - rightOf(body))
  const y = Math.min(body.y, usual(box => box.y) ?? body.y)
  const widened = (place: FrameBox) => ({ ...place, x: place.x - left, w: left + place.w + right })
  return {
    // What begins at one line goes on to do so.
    title: title && Math.abs(title.x - body.x) < 2 ? widened(title) : title,
    body: { ...widened(body), y, h: end - y },
  }
}

function freeIn(place: FrameBox, ground: Ground, written?: Box[]): FrameBox | undefined {
  const room = ground.freeRoom(place, written)
  if (!room) return undefined
  // Words that stand in the middle stay there.
  const aside = place.align === 'c' && !written ? Math.max(room.x - place.x, rightOf(place) - rightOf(room)) : 0
  return { ...place, ...room, ...(aside && { x: place.x + aside, w: place.w - 2 * aside }) }
}
