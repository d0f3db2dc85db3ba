import { chroma, colorDistance, contrast, luminance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, liesInside, overlapOf, rowIn, seenBox } from '../../layouts/pieces/geometry'
import { clearest, colorsOn, forLargeWords, forWords, isStrong, type Palette, readableOn } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import type { DrawGround } from '../../look/ground-painter'
import { given } from '../palette'
import { besideTitle } from './beside-title'
import { aboveFoot, besideCorner, cardOf, onPlate, roomFor, underHead, within } from './body-room'
import { withBodyOverTitle } from './over-title'
import {
  aroundMiddle,
  asHeading,
  asWide,
  downTo,
  fromStart,
  inLineWithTitle,
  onLastLine,
  overRule,
  plain,
  roomier,
  startOf,
  withSpare,
} from './title-room'

/** Looks at what lies beneath a frame: its boxes keep clear of pictures and shapes, and get colours that can be read. */
export async function settle(own: TemplateFrame, palette: Palette, draw: DrawGround): Promise<TemplateFrame> {
  const inside = own.role === 'content' ? own.body : own.mark
  const plates = [own.plate, inside?.plate].flatMap(plate => plate ?? [])
  const ground = await draw([...own.under, ...plates])
  const unmarked = {
    ...own,
    title: withoutIdleMarker(asHeading(own, ground), own, ground),
    sub: withoutIdleMarker(own.sub, own, ground),
  }
  const frame = withBodyOverTitle(unmarked, ground.page)
  const place = (box: FrameBox | undefined, ratio: number, texts = palette.texts) => {
    if (!box) return undefined
    const isMarked = !!box.highlight && frame.role !== 'content'
    // A section's number stands in the middle of what is drawn for it.
    const isInPlace =
      box.h < 30 || !!box.turn || !!box.isBetween || box === frame.mark || isMarked || isOnVeil(box, frame, ground.page)
    const colors = [...given(box.color), ...texts]
    const clear = isInPlace ? box : { ...box, ...ground.clearPart(box) }
    // A line at the left is rarely full.
    const seen =
      frame.role !== 'content' && box.align === 'l' && !box.turn ? { ...clear, w: 0.6 * clear.w } : seenBox(clear)
    const { highlight } = box
    return {
      ...clear,
      color: highlight ? readableOn(highlight, colors, ratio) : clearest(colors, ground, seen, ratio, palette.isLight),
    }
  }
  // What lies beneath the template's own words and numbers, its designer has seen.
  const atFoot = (box: FrameBox | undefined, isOwn: boolean, ratio: number) => {
    if (!box || box.isFilled || box.plate || (box === frame.foot && box.around)) return box
    // Where no slide shows it, the template may have put a logo or a border.
    if (ground.evenness(box) < (box.isUnused ? 0.995 : isOwn ? 0 : plain)) return undefined
    const onPage = withWordsOnPage(box, ground.page)
    const isLeftOver = !palette.isLight && luminance(box.color ?? '#000000') < 0.02 && isStrong(ground.main(onPage))
    const isFine = !!box.color && !isLeftOver && ground.readable(box.color, onPage, ratio) > 0.5
    return isFine
      ? onPage
      : {
          ...onPage,
          color: clearest([...given(box.color), ...palette.texts], ground, onPage, forWords, palette.isLight),
        }
  }
  const card = cardOf(frame)
  const sheet =
    frame.role === 'content' && frame.body
      ? (onPlate(frame.body) ?? within(frame.body, cardOf(frame, frame.body)))
      : frame.body
  const legible = place(inClearInk(frame, palette, ground), forLargeWords, [
    ...(palette.titles ?? []),
    ...palette.texts,
  ])
  const isKept = frame.role !== 'content' && isOnPhotograph(frame.title, frame, ground)
  const free = legible && isKept ? { ...legible, color: frame.title?.color } : legible
  const isLoose = frame.role === 'content' && frame.title?.isMadeUp
  const centred = aroundMiddle(onLastLine(free, frame, ground), frame)
  const heading = isLoose ? centred : overRule(fromStart(centred, frame.title), frame)
  const title = heading?.turn || heading?.isBetween ? heading : roomier(heading, frame, ground, card)
  const foot = frame.foot?.turn ? undefined : atFoot(frame.foot, !!frame.foot?.words, atEase)
  // Nobody has seen how pale it is on a page that got another colour.
  const num = atFoot(spotOf(frame.num), true, frame.copy?.bg ? atEase : asOrnament)
  const day = atFoot(frame.date, true, atEase)
  const isClear = (line: Box) =>
    [foot, num].every(one => !one || areaOf(overlapOf(lineIn(one), line)) < 0.05 * areaOf(line))
  const date = day && isClear(lineIn(day)) ? day : undefined
  const [ownTitle, sub, room] =
    title && frame.role !== 'content' ? besideTitle(title, frame, ground, card) : [title, frame.sub]
  const whole = frame.role === 'content' ? underHead(aboveFoot(sheet, frame, ground), frame, ground) : sheet
  const body = besideCorner(place(whole, forWords), whole, ownTitle, ground)
  const isFree = (box: Box) => [ownTitle, body].every(one => !one || areaOf(overlapOf(seenBox(one), box)) === 0)
  const upright = frame.foot?.turn && isFree(seenBox(frame.foot)) ? place(frame.foot, atEase) : undefined
  const sides =
    body && frame.role === 'content'
      ? (frame.sides ?? inLineWithTitle(body, { ...frame, title: ownTitle }, ground))
      : undefined
  return {
    ...frame,
    isForFewWords: isKept && legible?.color !== frame.title?.color,
    sides,
    title:
      frame.role === 'content' && ownTitle && !ownTitle.isBetween && body && !frame.plate
        ? withSpare(downTo(body, ownTitle, frame, ground), body, frame, ground)
        : ownTitle,
    body:
      body && frame.role === 'content' ? roomFor(body, title && seenBox(title), [foot, num, date], frame.under) : body,
    sub:
      sub?.plate || isOnPhotograph(sub, frame, ground)
        ? sub
        : inTone(fromStart(place(sub && asWide(sub, ground), forWords), sub), ownTitle, palette, ground),
    room,
    mark: place(frame.mark, forLargeWords),
    foot: foot ?? upright,
    num,
    date,
    colors: colorsOn(ground, body ?? title ?? ground.page, {
      texts: [...given(body?.color ?? ownTitle?.color), ...palette.texts],
      accents: withTitle(title?.color, palette.accents, ground.main(body ?? ground.page)),
      isLight: palette.isLight,
      titles: palette.titles,
      written: palette.written,
      ofFigures: palette.ofFigures,
      isPlain: palette.isPlain,
    }),
  }
}

/** White behind words on white paper is what a program left there. On a photograph, it makes them readable. */
function withoutIdleMarker(box: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): FrameBox | undefined {
  if (!box?.highlight) return box
  const isOnPicture = under.some(one => one.t === 'image' && liesInside(box, one, 1)) && ground.evenness(box) < plain
  return !isOnPicture && colorDistance(box.highlight, ground.main(box)) < 12 ? { ...box, highlight: undefined } : box
}

/** Contrast of a footer, which is often pale on purpose. */
const atEase = 2.4

/** Contrast of a page number, which may be a pale ornament. */
const asOrnament = 1.5

/** A place may reach over the edge of the page and yet have its words on it: these stay where they are. */
function withWordsOnPage(box: FrameBox, page: Box): FrameBox {
  const { y, size = 10, anchor } = box
  const below = bottomOf(box) - page.h
  const above = anchor === 'middle' ? below : 0
  const h = box.h - above - below
  if (below > 0 && anchor !== 'bottom' && h >= 1.2 * size) return { ...box, y: y + above, h }
  return { ...box, y: Math.min(y, page.h - Math.max(box.h, 14)) }
}

/** Places at the foot reach into each other where their single lines don't. */
const lineIn = (box: FrameBox): Box => rowIn(box, box.size ?? 10, box.anchor ?? 'middle')

/** The part of its place where a page number stands: what else lies under the place doesn't touch it. */
function spotOf(box: FrameBox | undefined): FrameBox | undefined {
  if (!box || box.isFilled) return box
  const letters = 3 + 0.6 * (box.around ?? []).join('').length
  const w = Math.min(box.w, letters * (box.size ?? 12))
  return { ...box, x: box.x + { l: 0, c: 0.5, r: 1 }[box.align ?? 'r'] * (box.w - w), w }
}

/** Who writes titles in several bright colours has those too pale for a page in another of them there, and in no dull tone. */
function inClearInk({ role, title }: TemplateFrame, { titles = [] }: Palette, ground: Ground): FrameBox | undefined {
  const isRead = (color: string, ratio: number) => !!title && ground.readable(color, title, ratio) >= 0.8
  if (role !== 'content' || !title?.color || chroma(title.color) < 60 || isRead(title.color, 2.2)) return title
  const color = titles.find(other => chroma(other) > 60 && isRead(other, forLargeWords))
  return color ? { ...title, color } : title
}

/** Where the main colour hardly shows, a strong colour that the template gives its titles does. */
function withTitle(title: string | undefined, accents: string[], page: string): string[] {
  const isFaint = contrast(accents[0] ?? page, page) < 3.5
  return title && isFaint && chroma(title) >= 60 && contrast(title, page) >= 4.5 ? [title, ...accents] : accents
}

/**
 * On a photograph, which has details and tones everywhere, the designer has seen the words: a subtitle keeps its place and
 * its colour, and a title its colour. If that is pale there, the look after the layout darkens the photograph beneath it.
 */
function isOnPhotograph(words: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): boolean {
  if (!words?.color) return false
  const photograph = under.find(one => one.t === 'image' && liesInside(words, one, 1))
  const isVaried = ground.readable(ground.main(ground.page), ground.page, 1.1) > 0.6
  return (
    !!photograph && isVaried && luminance(words.color) > 0.6 && ground.readable(words.color, startOf(words), 2) >= 0.8
  )
}

/** A photograph with something translucent over all of it is there to be written on. */
function isOnVeil(box: Box, { role, under }: TemplateFrame, page: Box): boolean {
  const covers = (one: SlideElement) =>
    one.t !== 'line' && liesInside(box, one, 1) && areaOf(overlapOf(one, page)) > 0.8 * areaOf(page)
  const photograph = role === 'content' ? -1 : under.findIndex(one => one.t === 'image' && covers(one))
  return photograph >= 0 && under.slice(photograph + 1).some(one => one.t !== 'image' && covers(one))
}

/** A subtitle goes with its title, and only the start of its box matters: a line in it is rarely full. */
function inTone(sub: FrameBox | undefined, title: FrameBox | undefined, { texts, isLight }: Palette, ground: Ground) {
  if (!sub || sub.highlight) return sub
  const start = startOf(sub)
  // Black that nobody chose doesn't stand under a title that had to be light.
  const isLeftOver = luminance(sub.color ?? '#000000') < 0.02 && luminance(title?.color ?? '#000000') > 0.6
  const isClear = isLeftOver && contrast(title?.color ?? '', ground.main(start)) >= forLargeWords
  const colors = [...given(sub.color, title?.color), ...texts]
  return { ...sub, color: isClear ? title?.color : clearest(colors, ground, start, forWords, isLight) }
}

const schemas = 'http://schemas.openxmlformats.org'

const prefixes = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:p="${schemas}/presentationml/2006/main"`

export function filledWith(fill: string, page: Box, frame: TemplateFrame): TemplateFrame {
  const name = 'Template Background'
  const color = `<a:solidFill><a:srgbClr val="${fill.slice(1)}"/></a:solidFill><a:effectLst/>`
  const filled = ({ under, copy }: Pick<TemplateFrame, 'under' | 'copy'>) => ({
    under: [{ t: 'rect' as const, ...page, fill, name, tpl: true }, ...under.filter(one => one.name !== name)],
    ...(copy && { copy: { ...copy, bg: `<p:bg ${prefixes}><p:bgPr>${color}</p:bgPr></p:bg>` } }),
  })
  return { ...frame, ...filled(frame), ...(frame.untitled && { untitled: filled(frame.untitled) }) }
}
