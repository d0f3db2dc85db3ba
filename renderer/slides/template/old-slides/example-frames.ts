// Frames out of a template's own slides.
import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  boxOf,
  isAlongSide,
  liesInside,
  middleDown,
  overlapOf,
  rightOf,
  seenBox,
  spanOf,
} from '../../layouts/pieces/geometry'
import { pageColors } from '../drawing/text'
import { type TemplateLayout, underlay } from '../layouts'
import type { Places } from '../placeholders'
import type { DesignedSlide } from './designed-slide'
import { type SlideLook, visibleShare } from './slide-look'
import type { SlideWord } from './slide-word'
import { isGeneric } from './sort-examples'
import { plateOf, withoutTitle } from './untitled'
import { biggest, firstWord, headingOf, longest } from './words/headings'
import { sectionNumber } from './words/old-words'

/**
 * None when the slide adds nothing to its layout. `usual`: where words stand when the slide doesn't tell, `text`: their
 * look, `ink`: the colour of most words on all slides.
 */
export function contentFrame(
  slide: DesignedSlide,
  usual: Places,
  text?: FrameBox,
  ink?: string,
): TemplateFrame | undefined {
  if (addsNothing(slide) && !placesWords(slide)) return undefined
  const title = headingOf(slide)
  const { page } = slide.layout.context
  const plate = title && plateOf(slide.looks, title, page)
  const heading = title && headingBox(title, slide, plate)
  const places = heading ? { title: heading, body: bodyOf(slide, heading, text, ink) } : usual
  const plain = title ? withoutTitle(slide.looks, title, page, slide.layout.deco) : slide.looks
  const { under, copy } = frameOf({ ...slide, looks: plain })
  return {
    ...frameOf(slide),
    isBare: slide.isBare,
    role: 'content',
    title: places.title,
    body: places.body,
    ...feetOf(slide),
    ...(plain.length < slide.looks.length && {
      untitled: { under, copy: copy && { ...copy, id: `${copy.id} untitled` } },
    }),
  }
}

/** Where the slide has its footer and its number, else the places of its layout, which may never have been used. */
function feetOf({ hasFooter, foot, num, layout }: DesignedSlide): Pick<TemplateFrame, 'foot' | 'num'> {
  return { foot: hasFooter ? undefined : (foot ?? layout.foot), num: num ?? layout.num }
}

/** A layout without a place for the title leaves that to its slides. */
function addsNothing({ looks, words, bg, layout }: DesignedSlide): boolean {
  return looks.length === 0 && !bg && (!!layout.title || words.length === 0)
}

/** The slide's words show where a layout that nobody designed would have them. */
function placesWords({ words, layout }: DesignedSlide): boolean {
  return isGeneric(layout) && words.some(({ isField, ph }) => !isField && !footTypes.includes(ph))
}

/** The frame of a page that is designed as a whole. */
export function pageFrame(slide: DesignedSlide, role: 'cover' | 'section' | 'end'): TemplateFrame | undefined {
  const isNumber = (word: SlideWord) => sectionNumber.test(word.text) || isBesideLonger(word, slide.words)
  const mark = role === 'section' ? biggest(slide.words.filter(isNumber)) : undefined
  // A cover may count its course in letters that are larger than all others.
  const isTelling = ({ text }: SlideWord) => role !== 'cover' || /\p{L}/u.test(text)
  const words = slide.words.filter(word => word !== mark && !word.isField && isTelling(word))
  const title = firstWord(words)
  // Many a layout leaves the number of a section to its slides.
  const isCounted = !!mark && !mark.ph
  const isPlain = addsNothing(slide) && !slide.isBare && !isCounted && !(role !== 'end' && placesWords(slide))
  if (!title || isPlain) return undefined
  const labels = role === 'section' ? [] : slide.labels.filter(({ box }) => box.y >= bottomOf(title.box) - 4)
  const isUnder = (word: SlideWord) => word !== title && word.box.y >= middleDown(title.box)
  const under = words.filter(word => isUnder(word) && !labels.some(label => label.words === word.box))
  const inMargin = ({ box }: SlideWord) => box.y > 0.9 * slide.layout.context.page.h
  const seen = under.every(inMargin) ? under : under.filter(word => !inMargin(word))
  const second = secondLine(title, seen)
  const below = seen.filter(word => word !== second)
  const own = isGeneric(slide.layout) ? (slide.places.sub ?? slide.layout.sub) : undefined
  const isBelow = !!own && own.y >= title.box.y
  const sub = spanOf(below.map(({ box }) => box).sort((a, b) => a.y - b.y)) ?? (isBelow ? own : undefined)
  const { typeface, isInParts } = title
  const box = second ? { ...title.box, ...boxOf(spanOf([title.box, second.box]) ?? title.box) } : title.box
  // Many a cover has the title, the speaker and the day in one text.
  const hasSpeaker = isInParts && below.length === 0 && labels.length === 0 && !box.turn
  const heading = role === 'cover' ? { ...box, typeface, ...(hasSpeaker && { hasSpeaker }) } : box
  const places = title.ph ? { title: heading, sub } : inOneLine(heading, sub, slide.layout.context.page)
  return {
    ...frameOf(slide),
    isBare: slide.isBare,
    role,
    ...places,
    mark: mark && { ...mark.box, words: mark.text, ...(mark.alpha && { alpha: mark.alpha }) },
    labels,
  }
}

/** LibreOffice has titles in several parts: one that is nearly as large goes on above the small words. */
function secondLine(title: SlideWord, below: SlideWord[]): SlideWord | undefined {
  const isNext = ({ ph, size, box }: SlideWord) =>
    titleTypes.includes(ph) && size > 0.5 * title.size && box.y < bottomOf(title.box) + 0.5 * size
  const next = below.find(isNext)
  return next && below.some(({ size }) => size < 0.5 * next.size) ? next : undefined
}

/** A hand that draws text boxes seldom lets them begin at one edge. */
function inOneLine(title: FrameBox, sub: FrameBox | undefined, { w }: Box): Pick<TemplateFrame, 'title' | 'sub'> {
  const isRagged = !!sub && !title.turn && title.align === 'l' && sub.align === 'l' && title.x !== sub.x
  if (!isRagged || Math.abs(title.x - sub.x) > 0.08 * w) return { title, sub }
  const from = <Place extends FrameBox>(box: Place, x: number): Place => ({ ...box, x, w: rightOf(box) - x })
  const x = Math.min(title.x, sub.x)
  return { title: from(title, x), sub: from(sub, x) }
}

/** However a section is counted, its number is short and stands for itself beside the title. */
function isBesideLonger({ text, box }: SlideWord, words: SlideWord[]): boolean {
  const isInRow = (other: FrameBox) => other.y < bottomOf(box) && bottomOf(other) > box.y
  return (
    text.length <= 4 &&
    words.some(other => other.text.length > text.length && other.box.w > 2 * box.w && isInRow(other.box))
  )
}

/** The slide's layout as it is, with the slide's own places for words. */
export function plainFrame(slide: DesignedSlide, role: 'cover' | 'content'): TemplateFrame {
  const { places, layout } = slide
  // Among a cover's drawings, only the slide knows where there is room.
  const isPlaced = role === 'cover' && isGeneric(layout)
  const placed = places.title ? (isPlaced ? places.title : withOwnRoom(places.title, slide)) : layout.title
  const title = role === 'cover' && placed && !isPlaced ? asOnCover(placed, slide) : placed
  const body = inUsualInk(places.body ?? layout.body ?? layout.masterBody, layout)
  const { num = slide.num } = layout
  const foot = slide.foot ?? layout.foot
  // A layout that nobody called a cover has a place for points under its title.
  const sub =
    places.sub ?? layout.sub ?? places.body ?? layout.body ?? (isPlaced ? textBelow(title, layout) : undefined)
  const boxes = role === 'cover' ? sub && { sub } : { body, foot, num }
  return { ...frameOf({ ...slide, looks: [], hidesLayout: false }), role, title, ...boxes }
}

/** What a chart has around it is smaller and paler than the words of other pages, and no model for these. */
function inUsualInk(body: FrameBox | undefined, { masterBody, context }: TemplateLayout): FrameBox | undefined {
  const { text, background = '#FFFFFF' } = pageColors(context)
  const ink = masterBody?.color ?? text
  const isPaler = !!body?.color && !!ink && contrast(body.color, background) < 0.8 * contrast(ink, background)
  return isPaler && (body.size ?? 18) < 0.8 * (masterBody?.size ?? 18) ? { ...body, color: ink } : body
}

/** Where the cover has a title alone, its words begin as high as the master's text, in line with the title. */
function textBelow(title: FrameBox | undefined, { masterBody }: TemplateLayout): FrameBox | undefined {
  if (!title || title.turn || !masterBody || masterBody.y < bottomOf(title)) return undefined
  const { x, w, align } = title
  return { ...masterBody, x, w, align }
}

/** Many people set the title of their cover on the slide, larger or in another colour than the layout's. */
function asOnCover(title: FrameBox, { words, layout }: DesignedSlide): FrameBox {
  const { box: own, typeface } = words.find(({ ph }) => titleTypes.includes(ph)) ?? {}
  if (!own || own.turn || title.turn) return title
  const { color, bold, align, size = 0 } = own
  // A long one was made smaller.
  return {
    ...title,
    ...boxOf(own),
    typeface,
    color,
    bold,
    align,
    size: Math.max(size, layout.title?.size ?? 0) || undefined,
  }
}

type Drawn = Pick<DesignedSlide, 'part' | 'layout' | 'bg' | 'bgXml' | 'looks' | 'hidesLayout'>

export function frameOf({ part, layout, bg, bgXml, looks, hidesLayout }: Drawn): Omit<TemplateFrame, 'role'> {
  return {
    part: layout.part,
    name: layout.name,
    under: underlay(bg ?? layout.bg, [...(hidesLayout ? [] : layout.deco), ...looks.flatMap(({ els }) => els)]),
    copy: {
      id: part,
      slide: part,
      xml: looks.map(({ xml }) => xml).join(''),
      bg: bgXml,
      ...(hidesLayout && { instead: [] }),
    },
  }
}

/** Beside a picture that one slide showed, its title had less room than the layout gives to titles. */
function withOwnRoom(title: FrameBox, { alike, layout }: DesignedSlide): FrameBox {
  const own = layout.title
  const isUsual = alike.some(({ ph }) => titleTypes.includes(ph))
  const isMoved = !!own && (title.w < 0.85 * own.w || title.x > own.x + 0.15 * own.w)
  if (!isMoved || own.turn || title.turn || isUsual) return title
  // How high titles stand, a program that made the layout up doesn't know.
  const { x, w, h, align } = own
  if (isGeneric(layout)) return { ...title, x, w, h: Math.max(h, title.h), align, isMadeUp: true }
  // Its letters were as large as that room needed.
  return { ...title, ...boxOf(own), align, anchor: own.anchor, size: own.size ?? title.size }
}

/** The box of a heading that is no placeholder is often only as wide as its words were. */
function headingBox({ box, ph, text }: SlideWord, slide: DesignedSlide, plate: SlideLook | undefined): FrameBox {
  const { page } = slide.layout.context
  // Somebody wrote all of the slide into the place for its title, which is only the first of the lines there.
  const { size = 18 } = box
  if (ph && isGeneric(slide.layout) && text.length > 100 && box.h > 3 * size)
    return { ...withOwnRoom(box, slide), y: box.y, h: 2.6 * size, anchor: 'top' }
  if (plate) return { ...box, w: Math.max(box.w, rightOf(plate.box) - box.x - Math.max(8, box.x - plate.box.x)) }
  if (ph) return withOwnRoom(box, slide)
  if (box.align !== 'l') return box
  const x = chapterNumber(box, slide)?.x ?? box.x
  return { ...box, x, w: Math.max(rightOf(box), page.w - Math.min(x, 56)) - x }
}

/** What counts the chapters right before a heading. The new one begins in its place, if nothing is drawn for it. */
function chapterNumber(heading: FrameBox, { words, looks }: DesignedSlide): FrameBox | undefined {
  const isBefore = ({ text, box }: SlideWord) =>
    sectionNumber.test(text) && Math.abs(box.y - heading.y) < 8 && Math.abs(rightOf(box) - heading.x) < 40
  const number = words.find(isBefore)?.box
  const isOn = ({ box }: SlideLook) => !!number && box.w < 3 * number.w && areaOf(overlapOf(box, number)) > 0
  return looks.some(isOn) ? undefined : number
}

/** All that is left between the title and the foot: what stands there on the ground is found by looking at it. */
function bodyOf(slide: DesignedSlide, title: FrameBox, text?: FrameBox, ink?: string): FrameBox {
  const { words, looks, layout } = slide
  const { page } = layout.context
  const heading = seenBox(title)
  // A title may stand upright along the side of the page.
  const own = words.find(({ ph }) => ph === 'body' || ph === 'obj')?.box ?? layout.body
  const isBeside = isAlongSide(heading) || (!!own && rightOf(heading) < own.x + 20)
  const top = isBeside ? heading.y : bottomOf(heading) + 16
  const isLarge = (box: FrameBox | undefined, least: number) => !!box && visibleShare(box, page) >= least
  // Where the slide's words fill little, the layout knows whether half of the page is for something else.
  const body = isLarge(own, 0.35) ? own : isLarge(layout.body, 0.15) ? layout.body : undefined
  if (body) return { ...body, y: Math.max(body.y, top), h: Math.max(120, bottomOf(body) - Math.max(body.y, top)) }
  const look = longest(words.filter(word => word !== headingOf(slide)))?.box ?? text
  // A title in the middle says little of where the text begins.
  const aligned = title.align === 'c' && look ? Math.max(36, Math.min(heading.x, look.x)) : heading.x
  // After a number or a mark, a heading begins further in than what stands under it.
  const isBefore = ({ box }: SlideLook) => {
    const gap = heading.x - rightOf(box)
    return gap > -8 && gap < 48 && box.y < bottomOf(heading) && bottomOf(box) > heading.y
  }
  const margin = looks.some(isBefore) ? Math.min(aligned, slide.start ?? aligned) : aligned
  const left = isBeside ? Math.max(rightOf(heading) + 24, layout.masterBody?.x ?? 0) : margin
  const x = left < 0.3 * page.w ? left : 48
  const near = Math.max(top, Math.min(look?.y ?? top, top + 12))
  // Under a band for the title, the slide's own words keep more distance.
  const drawn = [...looks.map(({ box }) => box), ...layout.deco.flatMap(one => ('x' in one ? one : []))]
  const isOver = (box: Box) => bottomOf(box) < near + 4 || (bottomOf(box) < 0.4 * page.h && liesInside(heading, box, 4))
  const bands = drawn.flatMap(box => (box.w > 0.5 * page.w && isOver(box) ? bottomOf(box) : []))
  const start = Math.max(near, Math.min(look?.y ?? near, Math.max(0, ...bands) + 24))
  return {
    ...look,
    // The longest line of a slide may be one that it stresses.
    color: ink ?? look?.color,
    x,
    y: start,
    w: page.w - x - (x > 0.15 * page.w ? 48 : Math.max(36, x)),
    h: Math.max(120, page.h - 34 - start),
    align: 'l',
    anchor: 'top',
  }
}
