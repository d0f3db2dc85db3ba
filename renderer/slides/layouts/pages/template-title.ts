import { chroma, contrast, luminance } from '../../../../shared/slides/colors'
import type { Box, SlideElement, TextElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox, FrameLabel } from '../../../../shared/slides/template-frames'
import { inTwoLines } from '../../look/title-lines'
import type { LayoutContext, Placed } from '../context'
import { type Fitted, fitPlaceholder, headingLetters, type PlaceholderOptions, reserve } from '../pieces/fit'
import {
  bottomOf,
  boxOf,
  isAlongSide,
  liesInside,
  limited,
  middleAcross,
  middleDown,
  rightOf,
  seenBox,
  shareAbove,
  spanOf,
  topOfWords,
  touches,
} from '../pieces/geometry'
import { onPlate, plateAt } from '../pieces/plates'
import { type Layer, layers } from '../pieces/shapes'
import { tooLongForTemplate } from '../pieces/slide-title'
import { headingIn, plain, spaced, type TextBlock, textAt } from '../pieces/text'
import { fitSmallWords, type SmallWords, sizeUnder } from './small-words'

export interface TitleWords {
  title: string
  subtitle?: string
  /** Names, place and date, under the subtitle. */
  lines?: string[]
  /** The number of a section. */
  number?: string
  /** The most lines of the title: 3 unless it says another. */
  mostLines?: number
}

/** A title, section or end slide in the boxes that the template has for it. */
export function templateTitleSlide(given: TitleWords, box: FrameBox, context: LayoutContext): Placed {
  const { theme, frame } = context
  const labels = labelled(given.lines ?? [], frame?.labels ?? [], context)
  const words = labels ? { ...given, lines: [] } : given
  const color = box.color ?? theme.titleColor ?? theme.text
  // A dark number beside a pale title, or one that hardly shows, would look like a fault.
  const isPaleTitle = luminance(color) > 0.6
  const goesAlong =
    contrast(theme.accent, theme.bg) >= 2.5 && !(isPaleTitle && luminance(theme.accent) < luminance(theme.bg))
  const numberColor = goesAlong ? theme.accent : color
  const para = headingIn(box, words.title, theme.accent)
  if (words.number && !frame?.mark) para.runs.unshift({ text: `${words.number}  `, color: numberColor })
  const sizes = { size: 40, min: 22, max: 80, lines: words.mostLines ?? 3 }
  const [title, fits] = fitCoverTitle(context, para, box, sizes)
  // A title that is too long moves the words below it down.
  const { h } = context.m.text(title.paras, box.w, title)
  const over = Math.max(0, h - box.h)
  const own = subtitleBox(box, context)
  const up = own.plate ? 0 : spareAbove(own, box, h, frame?.under ?? [])
  const end = Math.min(...(labels ?? []).map(({ box }) => box.y)) - 8
  const isAsWritten = title.size >= (box.size ?? Infinity)
  const most = Math.round(Math.max((box.hasSpeaker ? 1 : 0.7) * title.size, Math.min(22, 0.9 * title.size)))
  const place = {
    ...own,
    y: own.y + (own.y > box.y && !own.turn ? over : 0) - up,
    h: Math.min(own.h, end - own.y),
    // Under a title that had to be set smaller, words as large as the template's would be one, too.
    size: own.size && (isAsWritten && own.size < title.size ? own.size : Math.min(own.size, most)),
    highlight: isLikeSelected(own, box, !!words.lines?.length) ? undefined : own.highlight,
  }
  const sub = { ...place, size: sizeUnder(title.size, words, place, context) }
  const small = fitSmallWords(words, sub, context)
  const isCramped =
    !fits || over > 0 || title.size < 0.75 * (box.size ?? 0) || small.size < Math.min(16, sub.size ?? 16) || !small.fits
  const shared =
    (isCramped || box.hasSpeaker) && frame?.room && !labels
      ? inOneRoom(words, title, { box, sub, room: frame.room }, context)
      : undefined
  if (!fits && !shared) context.warn(tooLongForTemplate)
  const { turn, downwards } = box
  const heading = {
    ...title,
    h: box.h + over,
    valign: box.anchor ?? 'bottom',
    turn,
    downwards,
    onPlate: !!frame?.plate,
  }
  const at = onSlant(box, own, { h, line: title.line, over })
  const hasWords = !!words.subtitle?.trim() || !!words.lines?.length
  const els = layers(
    frame?.plate && { ...frame.plate },
    !shared && hasWords && own.plate && { ...own.plate },
    words.number && frame?.mark && numberIn(clearOf(box, frame.mark), words.number, numberColor, context),
    shared ? textAt('Title', shared.title, box.x, shared.y, color) : textAt('Title', heading, at.x, at.y, color),
    shared ? drawSmallWords(shared.small, shared.sub, context) : drawSmallWords(small, sub, context),
    labels?.map(({ box, plate, fill, text }) => [
      plateAt(plate, { ...box, y: box.y + over }, fill),
      { ...text, y: text.y + over },
    ]),
  )
  return { els, bare: true }
}

/** White strips look so, and not like a marker pen, where several have other lengths, and grey ones where the title has none. */
function isLikeSelected({ highlight = '#FFFFFF' }: FrameBox, title: FrameBox, areSeveral: boolean): boolean {
  return chroma(highlight) < 40 && (!title.highlight || (areSeveral && luminance(highlight) > 0.5))
}

/** In two lines of its own size, if it has to be made smaller for one. On a slant, the second would run into what follows. */
function fitCoverTitle(
  context: LayoutContext,
  para: TextPara,
  box: FrameBox,
  sizes: PlaceholderOptions,
): Fitted<TextBlock> {
  const usual = fitPlaceholder(context, [para], box, sizes)
  const [{ size, line }] = usual
  if (context.m.text([para], reserve * box.w, usual[0]).h > 1.5 * line) {
    // Nor is it broken for letters that are hardly larger.
    const [single, isSingle] = fitPlaceholder(context, [para], { ...box, h: line }, { ...sizes, lines: 1 })
    return isSingle && single.size >= 0.88 * size ? [{ ...single, h: box.h }, true] : usual
  }
  const broken = box.turn ? undefined : inTwoLines(para)
  if (size >= (box.size ?? 0) || !broken) return usual
  const larger = fitPlaceholder(context, [broken], box, sizes)
  return larger[1] && larger[0].size > size ? larger : usual
}

interface Labelled extends FrameLabel {
  text: TextElement
}

/** Each line on one of the template's fields, which grow with them. None where they don't fit. */
function labelled(lines: string[], labels: FrameLabel[], context: LayoutContext): Labelled[] | undefined {
  if (lines.length === 0 || labels.length === 0) return undefined
  const surplus = Math.max(0, lines.length - labels.length)
  const said = [lines.slice(0, surplus + 1).join('  ·  '), ...lines.slice(surplus + 1)]
  const { w } = context.page
  const isNear = ({ box }: Labelled, i: number) =>
    rightOf(box) < rightOf(labels[i]?.box ?? box) + 0.15 * w && box.x > Math.min(0.04 * w, labels[i]?.box.x ?? 0) - 1
  return [1, 0.9, 0.8].map(share => onLabels(said, labels, share, context)).find(placed => placed.every(isNear))
}

/** `share`: of the size that the words there had. */
function onLabels(said: string[], labels: FrameLabel[], share: number, { m, frame }: LayoutContext): Labelled[] {
  let moved = 0
  return said.flatMap((line, i): Labelled[] => {
    const label = labels[i]
    if (!label) return []
    const { words, box } = label
    const look = { ...spaced(limited(share * (words.size ?? 14), 12, 20), 1.3), bold: words.bold }
    const paras = plain(line, 'c')
    const more = Math.max(0, 1.06 * m.width(paras, look) - words.w)
    const before = labels[i - 1]
    if (before?.box.y !== box.y) moved = 0
    const isAlone = labels.every(other => other === label || other.box.y !== box.y)
    const x = isAlone && hasOrnamentBelow(box, frame?.under ?? []) ? box.x - more / 2 : box.x + moved
    moved += more
    const text = { t: 'text' as const, font: 'body' as const, ...look, paras, color: words.color ?? '#FFFFFF' }
    const wide = { ...box, x, w: box.w + more }
    return [{ ...label, box: wide, text: { ...text, ...wide, name: onPlate, valign: 'middle', nowrap: true } }]
  })
}

/** Dots or a short line are drawn under its middle, where they have to stay. */
function hasOrnamentBelow(label: Box, under: SlideElement[]): boolean {
  const near = under.flatMap(one => {
    const box = boxOf(one)
    const isNear = box.y >= bottomOf(label) && bottomOf(box) < bottomOf(label) + label.h
    return isNear && box.x > label.x && rightOf(box) < rightOf(label) ? box : []
  })
  const ornament = spanOf(near)
  return !!ornament && Math.abs(middleAcross(ornament) - middleAcross(label)) < 4
}

/** Under a slanting title, words that slant with it stay where they are: its last line does, too, and the others go over that. */
function onSlant(box: FrameBox, sub: FrameBox, { h, line, over }: { h: number; line: number; over: number }) {
  const { turn, anchor = 'bottom', x, y } = box
  if (!turn || !sub.turn || h < 1.5 * line || isAlongSide(seenBox(box))) return box
  const above = shareAbove[anchor]
  const up = (h - line) * (1 - above) + over * above
  const angle = (turn * Math.PI) / 180
  return { x: x + Math.sin(angle) * up, y: y - Math.cos(angle) * up }
}

/** Words that stand in a place, turned with it. */
function turnedIn(box: FrameBox, text: TextElement | undefined): TextElement | undefined {
  const { turn, downwards } = box
  if (!text || !turn) return text
  const right = middleAcross(text) - middleAcross(box)
  const down = middleDown(text) - middleDown(box)
  const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)]
  const [x, y] = [text.x - right + cos * right - sin * down, text.y - down + sin * right + cos * down]
  return { ...text, x, y, turn, downwards }
}

interface Places {
  box: FrameBox
  sub: FrameBox
  room: Box
}

/** Where one of their boxes is too small, a title and the words below it share the room of both. */
function inOneRoom(words: TitleWords, { paras }: TextBlock, { box, sub, room }: Places, context: LayoutContext) {
  const from = limited(box.size ?? 40, 22, 80)
  for (const share of [1, 0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.6, 0.5]) {
    const size = Math.round(share * from)
    // Only giant letters are still a title's at half their size.
    if (share < 0.7 && size < 40) break
    const look = { ...spaced(size, 1.22), ...headingLetters(box, context.theme) }
    const title = context.m.text(paras, reserve * box.w, look)
    // What is nearly one line would leave a hole where another program sets it as one.
    if (context.m.text(paras, 1.04 * box.w, look).h < title.h) continue
    const gap = box.hasSpeaker ? title.line : Math.round(0.2 * size)
    const small = fitSmallWords(words, { ...sub, h: room.h - title.h - gap }, context, 0.3)
    if (title.h > 3 * title.line + 1 || small.size < 15 || !small.fits) continue
    const last = bottomOf(room) - small.h
    // Both stay as close to their places as they can.
    const held = box.hasSpeaker ? title.h + gap + small.h : title.h
    const top = topOfWords(box, held, box.anchor ?? 'bottom')
    const y = limited(top, room.y, last - gap - title.h)
    const own = topOfWords(sub, small.h, sub.anchor)
    const below = { ...sub, y: limited(own, y + title.h + gap, last), h: small.h, anchor: 'top' as const }
    return { title: { ...title, w: box.w, valign: 'top' as const }, y, small, sub: below }
  }
}

/** Before a title beside it, a number leaves free what parts two words. */
function clearOf(title: FrameBox, number: FrameBox): FrameBox {
  const free = title.x - 0.25 * (title.size ?? 40) - number.x
  const isBeside = number.y < bottomOf(title) && title.y < bottomOf(number) && free > 0.5 * number.w
  return isBeside && !title.turn && !number.turn && !number.plate ? { ...number, w: Math.min(number.w, free) } : number
}

function numberIn(box: FrameBox, number: string, color: string, context: LayoutContext): Layer {
  // Some companies have it nearly as high as the page.
  const options = { size: 60, min: 18, max: 400, lines: 1 }
  const [block] = fitPlaceholder(context, [headingIn({ ...box, align: box.align ?? 'c' }, number)], box, options)
  const words = { ...block, valign: box.anchor ?? 'middle', nowrap: true, alpha: box.alpha }
  // Words may lie on one that hardly shows.
  const name = (box.alpha ?? 1) > 0.5 ? 'Number' : 'Watermark'
  return [box.plate && { ...box.plate }, textAt(name, words, box.x, box.y, box.color ?? color)]
}

/** What stands below a title stands close to its last line, where its box has room for more and nothing is drawn between. */
function spareAbove(sub: FrameBox, title: FrameBox, h: number, under: SlideElement[]): number {
  const spare = (title.h - h) * (1 - shareAbove[title.anchor ?? 'bottom'])
  const [gap, line] = [sub.y - bottomOf(title), 1.22 * (title.size ?? 40)]
  const isNext = !title.turn && !sub.turn && gap >= -4 && gap < line && (sub.anchor ?? 'top') === 'top'
  if (!isNext || spare < line) return 0
  const between = { ...boxOf(sub), y: bottomOf(title) - spare, h: sub.y - bottomOf(title) + spare }
  const isDrawn = under.map(boxOf).some(one => !liesInside(between, one, 1) && touches(one, between))
  return isDrawn ? 0 : spare
}

function subtitleBox(title: FrameBox, { page, frame, contentFrame }: LayoutContext): FrameBox {
  const seen = seenBox(title)
  const y = bottomOf(seen) + 14
  const below = { x: seen.x, y, w: seen.w, h: limited(contentFrame.bottom - y, 60, 160) }
  const beside = { x: rightOf(seen) + 24, y: page.h / 2, w: page.w - rightOf(seen) - 80, h: 160 }
  const free = title.downwards ? columnBefore(title, seen) : isAlongSide(seen) ? beside : below
  const box: FrameBox = frame?.sub ?? free
  const align = box.align ?? title.align
  // Beside letters of the template's size, the edges of both boxes may have been a little apart.
  const isNear = align === 'l' && title.align === 'l' && !title.turn && !box.turn && Math.abs(box.x - title.x) < 14
  return isNear ? { ...box, x: title.x, w: rightOf(box) - title.x, align } : { ...box, align }
}

/** Lines that run downwards go on at the left. */
function columnBefore({ color, align }: FrameBox, title: Box): FrameBox {
  const column = { x: title.x - 110, y: title.y + 0.15 * title.h, w: 90, h: 0.85 * title.h }
  return { ...seenBox({ ...column, turn: 90 }), turn: 90, downwards: true, color, align, anchor: 'top' }
}

function drawSmallWords({ subtitle, names, h }: SmallWords, box: FrameBox, { theme, warn }: LayoutContext): Layer {
  if (h > box.h + 40) warn("the subtitle and the names are long for the template's box — shorten them")
  const y = box.y + Math.max(-20, (box.h - h) * shareAbove[box.anchor ?? 'top'])
  return [
    turnedIn(box, textAt('Subtitle', { ...subtitle, w: box.w }, box.x, y, box.color ?? theme.text)),
    turnedIn(box, textAt('Authors', { ...names, w: box.w }, box.x, y + h - names.h, box.color ?? theme.muted)),
  ]
}
