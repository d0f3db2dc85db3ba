import { commonest } from '../../../shared/basics/commonest'
import type { Box, SlideElement } from '../../../shared/slides/elements'
import { named } from '../../../shared/slides/layout-names'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template-frames'
import { tellsHowToUse } from '../../../shared/slides/usage-notes'
import { areaOf, bottomOf, boxOf, middleDown, overlapOf, rightOf, seenBox, sum } from '../layouts/pieces/geometry'
import { forLargeWords } from '../look/colors-on'
import type { Ground } from '../look/ground'
import { layoutFrame, roles } from './layout-roles'
import type { TemplateLayout } from './layouts'
import type { DesignedSlide } from './old-slides/designed-slide'
import { contentFrame, plainFrame } from './old-slides/example-frames'
import { isLike, isSameLogo, picturesIn } from './old-slides/grounds/same-looks'
import type { SlideLook } from './old-slides/slide-look'
import { type Examples, isGeneric, lookCover } from './old-slides/sort-examples'
import { headingOf, inkOnPage, usualInk, usualText } from './old-slides/words/headings'

interface Candidate {
  frame: TemplateFrame
  /** The frame to draw on, where its slide alone had been moved. */
  inLine?: TemplateFrame
  /** What speaks for it before it is looked at. */
  bonus: number
}

export function contentCandidates(layouts: TemplateLayout[], { contents, opening, closing }: Examples): Candidate[] {
  const share = (isSuch: (layout: TemplateLayout) => boolean) =>
    contents.filter(({ layout }) => isSuch(layout)).length / Math.max(1, contents.length)
  const bonusOf = (layout: TemplateLayout) => {
    const { type, name, part, master, pictures, context } = layout
    // Slides pasted from other decks bring their masters with them.
    const uses = share(layout => layout.part === part) + share(layout => layout.master === master)
    const usual = { obj: 0.15, tx: 0.1, titleOnly: 0.05, twoObj: 0.05 }[type] ?? 0
    const isNamedSpecial = named.special.test(name) || named.references.test(name) || tellsHowToUse(name)
    const isSpecial = isNamedSpecial || isDivided(layout, layouts)
    // Without the pictures that it is built around, a part of the page would stay empty.
    const ofPictures = sum(pictures.map(box => areaOf(overlapOf(box, context.page))))
    const isForPictures = ofPictures > 0.15 * areaOf(context.page)
    // Words are small there, and stand lower. Under a title alone there are none.
    const isForData = named.data.test(name) && type !== 'titleOnly'
    return usual - (isSpecial ? 0.4 : 0) - (isForData ? 0.1 : 0) - (isForPictures ? 0.4 : 0) + 0.3 * uses
  }
  const logos = logosOn(contents)
  // Without what stands on nearly all of its slides, a page isn't the house's, however much room it has.
  const lost = (looks: SlideLook[], { deco, context }: TemplateLayout) => {
    const isShown = (logo: SlideLook) =>
      looks.some(isSameLogo(logo, context.page)) || picturesIn({ els: deco }).includes(picturesIn(logo).slice(1, -1))
    return logos.every(isShown) ? 0 : 0.5
  }
  const ofLayouts = layouts
    .filter(layout => layout.title && !Object.values(roles).some(holds => holds(layout)))
    .map((layout): Candidate => ({ frame: usualPage(layout, contents), bonus: bonusOf(layout) - lost([], layout) }))
  const usual = layouts.find(({ type, body }) => type === 'obj' && body) ?? {}
  const text = usualText(contents)
  const ink = inkOnPage(contents)
  const ofSlides = contents.flatMap((slide): Candidate[] => {
    if (slide === opening || slide === closing) return []
    const bonus = bonusOf(slide.layout) + 0.05
    const placed = (frame: TemplateFrame) => ({ frame, inLine: inUsualPlace(frame, slide, contents) })
    const own = contentFrame(slide, usual, text, ink)
    const plain = { ...placed(plainFrame(slide, 'content')), bonus: bonus - lost([], slide.layout) }
    const shared = slide.looks.filter(look => contents.some(other => other !== slide && other.looks.some(isLike(look))))
    // Ornaments of a title are worth that it holds fewer words.
    const ornaments = (own?.untitled ? 0.15 : 0) - (slide.isBare ? 0.2 : 0)
    // Few slides on a colour of their own are exceptions.
    const isSoPainted = ({ bg }: DesignedSlide) => JSON.stringify(bg) === JSON.stringify(slide.bg)
    const hasPaper = !!slide.bg && 3 * contents.filter(isSoPainted).length >= contents.length
    const isDesigned = slide.looks.length > 0 || hasPaper
    const design = isDesigned ? 0.3 + 0.03 * Math.min(5, shared.length) - 0.1 * lookCover(slide) + ornaments : 0.05
    return own ? [{ ...placed(own), bonus: bonus + design - lost(slide.looks, slide.layout) }, plain] : [plain]
  })
  return [...ofLayouts, ...ofSlides]
}

/** Lines from top to bottom through the room for content part it for something of its own, such as the months of a plan. */
function isDivided({ deco, body, masterBody }: TemplateLayout, layouts: TemplateLayout[]): boolean {
  const room = body ?? masterBody
  if (!room || room.turn) return false
  const isThrough = (one: SlideElement) => {
    const { x, y, w, h } = boxOf(one)
    const shared = Math.min(y + h, bottomOf(room)) - Math.max(y, room.y)
    return w <= 3 && shared > 0.5 * room.h && x > room.x + 0.1 * room.w && x < rightOf(room) - 0.1 * room.w
  }
  // What most pages have belongs to the paper.
  const isOnPaper = (line: SlideElement) => {
    const drawn = JSON.stringify(line)
    return (
      2 * layouts.filter(other => other.deco.some(one => isThrough(one) && JSON.stringify(one) === drawn)).length >
      layouts.length
    )
  }
  return deco.some(one => isThrough(one) && !isOnPaper(one))
}

/** Small pictures that were copied onto nearly all of them, each once. */
function logosOn(contents: DesignedSlide[]): SlideLook[] {
  const logos: SlideLook[] = []
  for (const { looks, layout } of contents)
    for (const look of looks) {
      const isSame = isSameLogo(look, layout.context.page)
      const count = contents.filter(other => other.looks.some(isSame)).length
      if (count >= Math.max(3, 0.75 * contents.length) && !logos.some(isSame)) logos.push(look)
    }
  return logos
}

/** Where one slide alone has its content further to a side than its layout, it was moved by hand. */
function inUsualPlace(frame: TemplateFrame, slide: DesignedSlide, contents: DesignedSlide[]): TemplateFrame {
  const { body } = frame
  const own = slide.layout.body ?? slide.layout.masterBody
  if (!body || !own || body.turn) return frame
  const isAt = ({ x, w }: FrameBox, place = slide.places.body) =>
    !!place && Math.abs(place.x - x) + Math.abs(place.w - w) < 16
  const others = contents.flatMap(({ part, places }) => (part === slide.part ? [] : (places.body ?? [])))
  const isMoved = isAt(body) && others.some(place => isAt(own, place)) && !others.some(place => isAt(body, place))
  return isMoved ? { ...frame, body: { ...body, x: own.x, w: own.w } } : frame
}

/** Where a program made up the layout, the slides have the designer's look for titles, first those on the same master. */
function usualPage(layout: TemplateLayout, contents: DesignedSlide[]): TemplateFrame {
  const frame = layoutFrame(layout, 'content')
  if (!frame.title || !isGeneric(layout)) return frame
  const headings = contents.flatMap(slide => {
    const { box, size = 0, text = '' } = headingOf(slide) ?? {}
    // Some slides have only small words, or a sentence, in their places for titles.
    const isTitle = !!box && !box.turn && size >= 20 && text.length <= 60
    return isTitle ? { box, isNear: slide.layout.master === layout.master } : []
  })
  const near = headings.filter(({ isNear }) => isNear)
  const [usual] = commonest(near.length > 0 ? near : headings, ({ box }) => JSON.stringify(lookOfTitle(box)))
  const ink = usualInk(contents)
  const body = frame.body && ink ? { ...frame.body, color: ink } : frame.body
  if (!usual) return { ...frame, body }
  const own = { ...frame.title, ...lookOfTitle(usual.box) }
  const title = usual.isNear ? higher(own, usual.box, layout.context.page) : own
  return { ...frame, body: body && noLargerThan(title, body), title }
}

/** As high and as large as people have it on a slide of the same look, where that stands over the layout's place. */
function higher(title: FrameBox, { x, y, h, size = 28, anchor, align }: FrameBox, page: Box): FrameBox {
  const isHigher = middleDown({ y, h }) < middleDown(title) - 0.02 * page.h
  if (!isHigher || title.turn || size >= (title.size ?? 28)) return title
  const sides = align === 'l' ? { x, w: rightOf(title) - x } : {}
  return { ...title, ...sides, y, h, size, anchor, isMadeUp: false }
}

/** Points that a program made up don't outdo the titles that people wrote. */
function noLargerThan({ size: most = Infinity }: FrameBox, body: FrameBox): FrameBox {
  return (body.size ?? 0) > most ? { ...body, size: most / 1.2 } : body
}

/** A weight may also stand in the name of a typeface, which isn't there on each computer. */
const heavy = /\b(bold|black|heavy)\b/i

const lookOfTitle = ({ color, bold, italic, caps, face, align }: FrameBox) => ({
  color,
  bold: bold || heavy.test(face?.latin ?? ''),
  italic,
  caps,
  face,
  align,
})

/** How good slides will look in it, 0 to about 1: room, the place of the title, and words that can be read. */
export function suitability({ title, body, colors }: TemplateFrame, ground: Ground): number {
  if (!title || !body) return 0
  const evenness = ground.evenness(body)
  // A drawing in the midst of the words is worse than a little at their edge.
  const room = Math.min(1, body.w / 760) * Math.min(1, body.h / 300) * evenness ** (evenness < 0.9 ? 4 : 2)
  const apart = 1 - Math.min(1, (4 * areaOf(overlapOf(seenBox(title), body))) / areaOf(title))
  const inLine =
    !!title.turn ||
    Math.min(Math.abs(title.x - body.x), Math.abs(rightOf(title) + title.x - rightOf(body) - body.x)) < 80
  const heading = Math.min(1, (title.w * title.h) / (600 * 40)) * Math.min(1, title.h / 24) * apart * (inLine ? 1 : 0.7)
  const short = 0.5 + 0.5 * Math.min(1, lettersIn(title) / 40)
  return (0.6 * room + 0.4 * heading) * short * ground.readable(colors?.text ?? '', body, forLargeWords)
}

/** Where something lies in the title's own place, it was meant for other titles. */
export function titleLeft({ title: own }: TemplateFrame, { title }: TemplateFrame, ground: Ground): number {
  if (!own || !title || own.turn) return 1
  return 0.7 + 0.3 * Math.min(1, (1.3 * title.w) / own.w) * ground.evenness(title)
}

/** About how many letters a title's place holds: none where a long word would be broken, as in a place for a turned line. */
function lettersIn({ w, h, size = 28 }: FrameBox): number {
  const pitch = Math.min(28, Math.max(16, size))
  const perLine = w / (0.55 * pitch)
  return perLine < 8 ? 0 : perLine * Math.max(1, Math.floor(h / (1.2 * pitch)))
}
