// Many templates keep their look on their own slides and not in their layouts. Which slide is the cover, a content
// page, a divider or the last one has to be guessed from how it looks and what it says.
import { slideSize } from '../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template'
import { sum } from '../layouts/pieces/geometry'
import { type ExampleSlide, type SlideLook, type SlideWord, visibleShare } from './example-slide'
import { underlay } from './layouts'
import { spanOf, titleTypes } from './placeholders'

const endWords = /谢|thank|批评指正|敬请|q\s*&\s*a|questions/i
const contentsWords = /目录|contents|outline|agenda/i
const sectionNumber = /^((part|chapter|section)?\s*0?\d{1,2}|第\s*[\d一二三四五六七八九十]{1,3}\s*(部分|章|节|篇))$/i

export type Examples = Partial<Record<'cover' | 'content' | 'section' | 'end', ExampleSlide>>

export function chooseExamples(slides: ExampleSlide[]): Examples {
  const last = slides.at(-1)
  const end = slides.length >= 3 && endWords.test(last?.text ?? '') ? last : undefined
  const candidates = withoutContent(slides.slice(1).filter(slide => slide !== end && !contentsWords.test(slide.text)))
  const [content] = candidates
    .filter(({ words }) => titleWord(words, false))
    .sort((a, b) => lookCover(a, edgeLooks(a)) - lookCover(b, edgeLooks(b)) || b.words.length - a.words.length)
  const leastCover = (content ? lookCover(content) : 0) + 0.15
  const dividers = candidates.filter(
    slide => slide !== content && slide.words.length <= 4 && lookCover(slide) >= leastCover,
  )
  return { cover: slides[0], content, section: largest(dividers, slide => lookCover(slide)), end }
}

/**
 * A finished deck serves as a template too, and what it shows must not get into the new one. Cover and last page are
 * designed as a whole; of other slides a picture only counts when it is at the edge, or returns on another slide.
 */
function withoutContent(slides: ExampleSlide[]): ExampleSlide[] {
  const shown = slides.flatMap(({ looks }) => [...new Set(looks.flatMap(({ pictures }) => pictures))])
  const returns = (picture: string) => shown.indexOf(picture) !== shown.lastIndexOf(picture)
  return slides.map(slide => ({
    ...slide,
    looks: slide.looks.filter(({ edge, pictures }) => edge || pictures.every(returns)),
  }))
}

/** None when the slide adds nothing to its layout, or has no title. */
export function contentFrame(slide: ExampleSlide): TemplateFrame | undefined {
  const [title, looks] = [titleWord(slide.words, false), edgeLooks(slide)]
  if (!title || looks.length === 0) return undefined
  const { foot, num } = slide.layout
  return { ...frameOf(slide, looks), role: 'content', title: title.box, body: bodyOf(slide, title, looks), foot, num }
}

/** The frame of a page that is designed as a whole. */
export function pageFrame(slide: ExampleSlide, role: 'cover' | 'section' | 'end'): TemplateFrame | undefined {
  const mark = role === 'section' ? biggest(slide.words.filter(({ text }) => sectionNumber.test(text))) : undefined
  const words = slide.words.filter(word => word !== mark)
  const title = titleWord(words, true) ?? biggest(words)
  if (!title || (slide.looks.length === 0 && !slide.bg)) return undefined
  const below = words.filter(word => word !== title && word.box.y >= title.box.y + title.box.h / 2)
  const sub = spanOf(below.map(({ box }) => box).sort((a, b) => a.y - b.y))
  return { ...frameOf(slide, slide.looks), role, title: title.box, sub, mark: mark?.box }
}

/**
 * Some templates have a master for the cover and others for the rest; LibreOffice writes all of its own so. The layouts
 * of the first would put every slide on the cover's design. Only the slides tell which master is for what.
 */
export function framesOfMasters([first, ...later]: ExampleSlide[]): { cover?: TemplateFrame; content?: TemplateFrame } {
  const others = later.filter(({ layout }) => layout.master !== first?.layout.master)
  if (!first || others.length === 0) return {}
  const { title, sub, body } = first.places
  const roomiest = largest(others, roomOn)
  return {
    cover: title && { ...frameOf(first, first.looks), role: 'cover', title, sub: sub ?? body },
    content: roomiest && plainContentFrame(roomiest),
  }
}

/** The size of its body; without one, the plainer its layout the more. */
function roomOn({ places, layout, bg = layout.bg }: ExampleSlide): number {
  if (places.body) return visibleShare(places.body)
  const covers = layout.deco.map(element => (element.t === 'line' ? 0 : visibleShare(element)))
  return -sum(covers) - (bg?.element.t === 'image' ? 1 : 0)
}

function plainContentFrame(slide: ExampleSlide): TemplateFrame {
  const { places, layout } = slide
  const title = places.title && isNearTop(places.title) ? places.title : layout.title
  const body = places.body ?? layout.body ?? layout.masterBody
  return { ...frameOf(slide, []), role: 'content', title, body, foot: layout.foot, num: layout.num }
}

function frameOf({ part, layout, bg, bgXml }: ExampleSlide, looks: SlideLook[]): Omit<TemplateFrame, 'role'> {
  return {
    part: layout.part,
    name: layout.name,
    ...underlay(bg ?? layout.bg, [...layout.deco, ...looks.flatMap(({ els }) => els)]),
    copy: { slide: part, xml: looks.map(({ xml }) => xml).join(''), bg: bgXml },
  }
}

/** Between the title or a band at the top, and a band at the bottom. */
function bodyOf({ words, layout }: ExampleSlide, title: SlideWord, looks: SlideLook[]): FrameBox {
  const bands = looks.map(({ box }) => box).filter(({ w }) => w > 0.3 * slideSize.w)
  const titleBottom = title.box.y + title.box.h
  const top =
    Math.max(titleBottom, ...bands.filter(band => band.y < 135 && isHeader(band)).map(({ y, h }) => y + h)) + 16
  const limit = Math.min(506, ...bands.filter(({ y }) => y > 378).map(({ y }) => y - 10))
  const large = words.filter(word => word !== title && word.box.y >= titleBottom - 4 && visibleShare(word.box) >= 0.12)
  const body = words.find(({ ph }) => ph === 'body' || ph === 'obj') ?? largest(large, ({ box }) => visibleShare(box))
  if (body) {
    const y = Math.max(body.box.y, top)
    return { ...body.box, y, h: Math.max(120, Math.min(body.box.y + body.box.h, limit) - y) }
  }
  const x = title.box.x < 0.3 * slideSize.w ? title.box.x : 48
  return layout.body ?? { x, y: top, w: slideSize.w - x - Math.max(36, x), h: Math.max(120, limit - top) }
}

/** A picture or frame behind the whole page also starts at the top, but the body can't begin below it. */
function isHeader({ y, h }: FrameBox): boolean {
  return y + h <= 378
}

/** Unless it may stand `anywhere`, a title is in the upper part of the page. */
function titleWord(words: SlideWord[], anywhere: boolean): SlideWord | undefined {
  const likely = words.filter(({ size, box }) => size >= 14 && (anywhere || isNearTop(box)))
  return words.find(({ ph }) => titleTypes.includes(ph)) ?? biggest(likely.sort((a, b) => a.box.y - b.box.y))
}

const isNearTop = ({ y, h }: FrameBox) => y + h / 2 < 0.3 * slideSize.h
const edgeLooks = ({ looks }: ExampleSlide) => looks.filter(({ edge }) => edge)

/** How much of the page is decorated, 0 to 1. */
function lookCover(slide: ExampleSlide, looks = slide.looks): number {
  if (slide.bg?.element.t === 'image') return 1
  return Math.min(1, sum(looks.map(({ box }) => visibleShare(box))))
}

const biggest = (words: SlideWord[]) => largest(words, ({ size }) => size)

/** The first of equal ones. */
function largest<Item>(items: Item[], measure: (item: Item) => number): Item | undefined {
  return items.toSorted((a, b) => measure(b) - measure(a))[0]
}
