import type { Box, SlideElement, TextElement, TextPara } from '../../../../shared/slides/elements'
import { hasChinese } from '../../../../shared/slides/fonts'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { uprightTitle } from '../values/upright-words'
import { fitPlaceholder, headingLetters, type PlaceholderOptions, reserve } from './fit'
import {
  bottomOf,
  boxOf,
  isUpright,
  liesInside,
  limited,
  overlapOf,
  rightOf,
  seenBox,
  shareAbove,
  topOfWords,
} from './geometry'
import { ownTitle } from './own-title'
import { type Layer, layers, rect } from './shapes'
import { headingIn, type TextBlock, textAt } from './text'

export interface SlideTitle {
  els: SlideElement[]
  /** Content may start below this. */
  bottom: number
}

/** On such a page, everything else that could be told of its content would be beside the point. */
export const noRoom = 'the template leaves no room for content there — choose another layout or design'

export const tooLongForTemplate = 'the title is too long for its place in the template — shorten it'

/**
 * The title's elements, and the room from `usual` below it to the bottom of the content frame. On a company's template all
 * content begins where its words do.
 */
export function underTitle(text: string, usual: number, context: LayoutContext): [title: SlideElement[], room: Box] {
  const gap = context.frame ? 24 : usual
  const { x, w, bottom } = context.contentFrame
  if (context.top !== undefined) return [[], { x, y: context.top, w, h: bottom - context.top }]
  const title = slideTitle(text, context)
  const y = clearOfBand(title.bottom + gap, context)
  if (context.frame && bottom - y < leastRoom) context.warn(noRoom)
  return [title.els, { x, y, w, h: bottom - y }]
}

/** Two lines under a heading. */
const leastRoom = 60

/** Words may begin close to a band or a line above them, where a box would seem to hang on it. */
function clearOfBand(top: number, { frame, page }: LayoutContext): number {
  const edges = drawnOn(frame).flatMap(({ t, y, w, h }) => {
    // A head of the page may be higher than what lies further down.
    const isBand = t !== 'text' && w > 0.4 * page.w && h < (y < 4 ? 0.5 : 0.3) * page.h
    return isBand && y + h < top + 6 ? y + h + 0.045 * page.h : []
  })
  return Math.max(top, ...edges)
}

/** What a template draws around a slide's content. */
function drawnOn(frame: LayoutContext['frame']): (Box & Pick<SlideElement, 't'>)[] {
  return [...(frame?.under ?? []), ...(frame?.plate ? [frame.plate] : [])].map(one => ({ t: one.t, ...boxOf(one) }))
}

/** Between the edge of a panel in the page's picture and a box on it. */
const inPanel = 12

/** Some templates leave much free between a title and the words below it, which would make a chart or a diagram flat. */
export function upToTitle(room: Box, title: SlideElement[], { frame, m, page }: LayoutContext): Box {
  const words = title.find(({ name }) => name === 'Title')
  if (frame?.isOnPanel) return { ...room, y: room.y + inPanel, h: room.h - inPanel }
  if (!frame || words?.t !== 'text' || words.turn || isUpright(room)) return room
  const { h } = m.text(words.paras, words.w, words)
  const end = topOfWords(words, h, words.valign) + h
  const drawn = drawnOn(frame).filter(one => one.x < rightOf(room) && rightOf(one) > room.x)
  // What hangs down from a band may go on to where the content begins.
  const hangs = (one: Box) => one.y <= end && one.y + one.h >= room.y && one.y + one.h < 0.5 * page.h
  if (drawn.some(hangs)) return room
  const between = drawn
    .filter(one => one.y + one.h > end && one.y < room.y && (one.y > end || one.y + one.h < room.y))
    .map(one => one.y + one.h)
  const y = Math.min(room.y, Math.max(Math.max(end, ...between) + 26, frame.freeFrom ?? 0))
  return { ...room, y, h: room.h + room.y - y }
}

export function slideTitle(text: string, context: LayoutContext): SlideTitle {
  const box = context.frame?.title
  if (!box) return ownTitle(text, context)
  return titleInTemplate(text, box, context)
}

function titleInTemplate(text: string, place: FrameBox, context: LayoutContext): SlideTitle {
  const { theme, frame, page } = context
  const own = (place.turn ?? 0) % 90 === 0 ? onLongerTag(text, place, context) : onSlant(text, place, context)
  // Beside the content, a title has a narrow column of its own, or stands upright there.
  const lines = own.w < 300 || own.downwards ? 7 : isUpright(page) ? 3 : 2
  const written = own.downwards ? uprightTitle(text, own.w / (own.size ?? 28)) : text
  const paras = [headingIn(own, written, theme.accent)]
  const [box, block, fits] = fitLongTitle(context, paras, own, {
    size: 28,
    min: 16,
    max: 44,
    lines,
    keepsSize: true,
  })
  // Some houses write a title as one column of Chinese letters, beside the content.
  const inColumn = own.w < 2.6 * (own.size ?? 0) && hasChinese(text) ? Math.floor(own.h / (1.45 * (own.size ?? 1))) : 0
  if (inColumn && text.trim().length > inColumn)
    context.warn(`the title stands in one column here, which has room for ${inColumn} letters — shorten it`)
  else if (!fits || block.size < leastTitle(frame?.title?.size ?? 0, own !== place)) context.warn(tooLongForTemplate)
  const color = box.color ?? theme.titleColor ?? theme.text
  const title = textAt(
    'Title',
    { ...block, valign: box.anchor ?? 'middle', turn: box.turn, downwards: box.downwards, onPlate: !!frame?.plate },
    box.x,
    box.y,
    color,
  )
  const top = frame?.body && title ? clearOf(title, frame.body, context) : 0
  // Below its content, a title takes no room from where that begins.
  const takesMore = box !== own && !!frame?.body && box.y < frame.body.y
  return {
    els: layers(frame?.plate ? { ...frame.plate } : restOfTag(own), title),
    bottom: frame?.body ? Math.max(top - 24, takesMore ? bottomOf(box) - 6 : 0) : bottomOf(box) + 2,
  }
}

/** Smaller ones are no larger than the points below them, and nobody sees what is the title. */
const leastTitle = (own: number, isAslant: boolean) => (isAslant ? 0.6 * own : Math.min(20, 0.75 * own))

/**
 * Where content begins: at the top of its place, unless the words of a large title above would nearly touch it, or the second
 * line of a long one comes nearer than a single line does.
 */
function clearOf(title: TextElement, body: Box, { m }: LayoutContext): number {
  const { y, w, h, size, turn, valign } = title
  const isAbove = !turn && y + h < body.y + 12 && overlapOf({ ...title, y: body.y, h: body.h }, body).w > 0
  if (!isAbove) return body.y
  const words = m.text(title.paras, w, title).h
  const footOf = (words: number) => topOfWords(title, words, valign) + words
  const isLong = words > 1.5 * title.line
  const apart = isLong ? Math.max(0.5 * size, Math.min(body.y - footOf(title.line), 20)) : 0.5 * size
  const isNear = body.y - footOf(words) < (isLong ? apart : 0.3 * size)
  return isNear ? Math.max(body.y, footOf(words) + apart) : body.y
}

/** As much longer as the title needs, where the tag holds one line. */
function onLongerTag(text: string, title: FrameBox, { m, theme }: LayoutContext): FrameBox {
  const { tag, size = 28 } = title
  if (!tag || tag.box.h >= 2.4 * size) return title
  const words = m.width([headingIn(title, text, theme.accent)], { size, ...headingLetters(title, theme) })
  const w = limited(words / reserve + 1, title.w, tag.most - title.x)
  return { ...title, w }
}

/** Under the words, so that it looks like one piece with the tag of the template. */
function restOfTag({ x, w, tag }: FrameBox): Layer {
  const end = x + w + tagEnd
  if (!tag || end <= rightOf(tag.box) + 1) return undefined
  return rect({ ...tag.box, x: x - 4, w: end - x + 4 }, tag.fill, { name: 'Title Tag' })
}

/** Between the last letter and the end of the tag. */
const tagEnd = 12

/** Rather than come out hardly larger than the points below it, a long title takes a line more of the page. */
function fitLongTitle(
  context: LayoutContext,
  paras: TextPara[],
  own: FrameBox,
  options: PlaceholderOptions,
): [box: FrameBox, block: TextBlock, fits: boolean] {
  const wanted = limited(own.size ?? options.size, options.min, options.max)
  // Where the place is for one line, two would stand close to the page's edge.
  if (own.h < 1.9 * wanted) {
    const [line, isOne] = fitPlaceholder(context, paras, own, { ...options, lines: 1, keepsSize: false })
    if (isOne && line.size >= 0.86 * wanted) return [own, line, true]
  }
  const [usual, fits] = fitPlaceholder(context, paras, own, options)
  const { above, below } = own.spare ?? { above: 0, below: 0 }
  if (usual.size >= 0.95 * wanted || above + below < 4) return [own, usual, fits]
  const [larger, isFound] = fitPlaceholder(context, paras, { ...own, h: own.h + above + below }, options)
  if (!isFound || larger.size < 1.08 * usual.size) return [own, usual, fits]
  const more = Math.max(0, context.m.text(paras, reserve * own.w, larger).h - own.h)
  const up = limited(shareAbove[own.anchor ?? 'middle'] * more, more - below, above)
  const box = { ...own, y: own.y - up, h: own.h + up + Math.min(below, more - up) }
  return [box, { ...larger, h: box.h }, true]
}

/** A title that slants is one line. Smaller than its own size, it stands lower in its place: there the page ends later. */
function onSlant(text: string, title: FrameBox, { m, theme, page, frame }: LayoutContext): FrameBox {
  const { size: wanted = 28, anchor = 'middle' } = title
  const own = frame?.title?.size ?? wanted
  const share = { top: -0.5, middle: 0, bottom: 0.5 }[anchor]
  const lineAt = (size: number) => withinPage({ ...title, size }, size < own ? Math.max(share, 0.35) : share, page)
  const isFitting = ({ size = wanted, ...line }: FrameBox) =>
    m.width([headingIn(title, text, theme.accent)], { size, ...headingLetters(title, theme) }) <= reserve * line.w
  const tries = Array.from({ length: Math.ceil(0.5 * wanted) }, (_, less) => lineAt(wanted - less))
  return tries.find(isFitting) ?? lineAt(wanted)
}

/** One line of a slanting place, so far below its middle, which ends where it would leave the page. */
function withinPage(title: FrameBox, below: number, page: Box): FrameBox {
  const { turn = 0, size = 28, align = 'l' } = title
  const h = Math.min(title.h, 1.3 * size)
  const angle = (turn * Math.PI) / 180
  const down = below * (title.h - h)
  const line = {
    ...title,
    x: title.x - down * Math.sin(angle),
    y: title.y + (title.h - h) / 2 + down * Math.cos(angle),
    h,
  }
  // It is turned about its middle, which moves when its far end is taken away.
  const shorter = (by: number): FrameBox => {
    const shift = { l: -0.5, c: 0, r: 0.5 }[align] * by
    return {
      ...line,
      x: line.x + by / 2 + shift * Math.cos(angle),
      y: line.y + shift * Math.sin(angle),
      w: line.w - by,
    }
  }
  const tries = Array.from({ length: 24 }, (_, i) => shorter((i * title.w) / 40))
  // Over its letters a line is empty.
  return tries.find(one => liesInside(seenBox(one), page, 0.2 * size)) ?? line
}
