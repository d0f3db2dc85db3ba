// Many templates keep their look on their own slides and not in their layouts. Which slide is the cover, a content
// page, a divider or the last one has to be guessed from how it looks and what it says.
import { commonest } from '../../../shared/basics/commonest'
import type { Box } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template-frames'
import { bottomOf, grown, limited, middleDown, rightOf, spanOf, sum } from '../layouts/pieces/geometry'
import type { ExampleSlide, SlideLook, SlideWord } from './example-slide'
import { drawnShare, isNearTop, isRoomy, type TemplateLayout, visibleShare } from './layouts'
import { descendants } from './nodes'
import { measureWords } from './own-pages/fit-words'
import { copyOf, isDiagram } from './own-pages/page-tree'
import type { Sheet } from './sheet'
import { wordBox } from './word-box'

const endWords = /谢|thank|批评指正|敬请|q\s*&\s*a|questions/i
const contentsWords = /目录|contents|outline|agenda/i
const sectionNumber = /^((part|chapter|section)?\s*0?\d{1,2}|第\s*[\d一二三四五六七八九十]{1,3}\s*(部分|章|节|篇))$/i

/** A title, and lines for who speaks, where and when. */
const mostOnCover = 6

export type Examples = Partial<Record<'cover' | 'content' | 'section' | 'end', ExampleSlide>>

export function chooseExamples(all: ExampleSlide[]): Examples {
  const slides = all.filter(slide => !isDiagram(slide))
  const last = slides.at(-1)
  const end = slides.length >= 3 && endWords.test(last?.text ?? '') ? last : undefined
  const candidates = slides.slice(1).filter(slide => slide !== end && !contentsWords.test(slide.text))
  const usual = candidates.filter(isUsualPage)
  // Where somebody has typed a heading says less than where the company has a place for it.
  const placed = usual.filter(({ places }) => places.title)
  const diagrams = all.filter(slide => isDiagram(slide) && isUsualPage(slide))
  const pages = [placed, usual, diagrams].find(some => some.length > 0) ?? []
  const frameIn = (slide: ExampleSlide) =>
    JSON.stringify([
      slide.layout.part,
      !!slide.background && slide.context.ground,
      edgeLooks(slide).map(({ box }) => box),
      Math.round((titleWord(slide, false)?.box.y ?? 0) / 8),
    ])
  const plainest = pages.toSorted((a, b) => drawnOn(a) - drawnOn(b) || b.words.length - a.words.length)
  const [content] = commonest(plainest, frameIn)
  const leastCover = (content ? lookCover(content) : 0) + 0.15
  const isDivider = (slide: ExampleSlide) =>
    slide !== content && slide.words.length <= 4 && lookCover(slide) >= leastCover
  const section = candidates.filter(isDivider).find(({ words }) => words.some(({ text }) => sectionNumber.test(text)))
  return { cover: slides.slice(0, 1).find(({ words }) => words.length <= mostOnCover), content, section, end }
}

/** The slide's heading runs along the top. */
function isUsualPage(slide: ExampleSlide): boolean {
  const page = pageOf(slide)
  const title = titleWord(slide, false)?.box ?? slide.places.title
  if (!title || !isHeading(title, page) || !isWide(title, page)) return false
  return title.x < 0.25 * page.w || isInMiddle(title, page)
}

/** None when the slide adds nothing to its layout. Its places may still be empty. */
export function contentFrame(slide: ExampleSlide): TemplateFrame | undefined {
  const [word, looks, { layout, places }] = [titleWord(slide, false), edgeLooks(slide), slide]
  const title = word?.box ?? places.title
  if (!title) return undefined
  const isPlaced = !!layout.title && Math.abs(middleDown(layout.title) - middleDown(title)) < 20
  const isPlain = looks.length === 0 && !slide.background && !title.plate
  if (isPlain && isPlaced && isNearTop(title, pageOf(slide))) return undefined
  return { ...frameOf(slide, looks), role: 'content', title, body: bodyOf(slide, title) }
}

/** What most titles of usual pages have in common, and the longest texts of most: that is the company's look, whatever its layouts say. */
export function looksOn(slides: ExampleSlide[]): Record<'title' | 'body', Partial<FrameBox>> {
  const titles = slides.flatMap(slide => {
    const title = titleWord(slide, false)
    return title && isHeading(title.box, pageOf(slide)) ? title : []
  })
  const others = slides.map(slide =>
    slide.words.filter(word => !titles.includes(word) && isWide(word.box, pageOf(slide))),
  )
  const texts = others.flatMap(words => largest(words, ({ text }) => text.length) ?? [])
  return { title: commonLook(titles), body: commonLook(texts) }
}

function commonLook(words: SlideWord[]): Partial<FrameBox> {
  const looks = (['size', 'color', 'bold', 'italic', 'caps', 'align', 'typeface'] as const).map(name => {
    const alike = commonest(words, ({ box }) => box[name])
    const usual = alike[0]?.box[name]
    // One alone may be an exception.
    return usual !== undefined && alike.length > Math.max(1, words.length / 2) && { [name]: usual }
  })
  return Object.assign({}, ...looks)
}

/** The frame of a page that is designed as a whole. None when its words are no larger than `usual` ones, or in a narrow place. */
export function pageFrame(slide: ExampleSlide, role: keyof Examples, usual: number): TemplateFrame | undefined {
  const mark = role === 'section' ? biggest(slide.words.filter(({ text }) => sectionNumber.test(text))) : undefined
  const words = slide.words.filter(word => word !== mark)
  const title = titleWord({ ...slide, words }, true) ?? biggest(words)
  const frame = { ...frameOf(slide, slide.looks), role, mark: mark?.box }
  const place = title?.box ?? slide.places.title
  if (!place || !isWide(place, pageOf(slide))) return undefined
  if (!title) return { ...frame, title: place, sub: belowTitle(place, slide.places.sub ?? slide.places.body) }
  if (!titleTypes.includes(title.ph) && title.size <= usual) return undefined
  const below = words.filter(word => word !== title && bottomOf(word.box) > middleDown(title.box))
  const sub = spanOf(below.map(({ box }) => box).sort((a, b) => a.y - b.y))
  return { ...frame, title: title.box, sub }
}

/** Many programs centre only one of the two places, and nobody has seen words in them. */
export function belowTitle(title?: FrameBox, place?: FrameBox): FrameBox | undefined {
  const isMeant = !title || [title, place].some(one => one?.align === 'r')
  return place && !isMeant && place.align !== title.align
    ? { ...place, align: title.align, x: title.x, w: title.w }
    : place
}

function frameOf(slide: ExampleSlide, looks: SlideLook[]): Omit<TemplateFrame, 'role'> {
  const nodes = looks.map(({ node }) => node)
  const copy = copyOf(slide, `${slide.part} ${looks.length}`, nodes)
  return { ...boundTo(slide.layout, [...slide.under, ...looks.flatMap(({ els }) => els)]), copy }
}

/** What a frame has from its layout. */
export function boundTo({ part, name, colors }: TemplateLayout, under: Sheet['under']) {
  return { part, name, under, copy: colors ? { id: part, slide: part, xml: '', colors } : undefined }
}

/** The place for content, below the title. */
function bodyOf({ words, layout, places }: ExampleSlide, title: FrameBox): FrameBox {
  const { masterBody, context } = layout
  const [top, { page }] = [bottomOf(title), context]
  const below = words.flatMap(({ box }) => (box !== title && box.y >= top - 4 ? box : []))
  const likely = [places.body, largest(below, box => visibleShare(box, page)), layout.body]
  const body = likely.find(one => isRoomy(one, page))
  if (!body) return roomBelow(title, page, places.body ?? layout.body ?? masterBody)
  // What the old slide had beside its words leaves all of their place free, from where the title begins.
  const place = layout.body ?? masterBody ?? body
  const x = limited(body.x, Math.min(title.x, place.x), Math.max(title.x, place.x))
  const right = Math.max(rightOf(body), rightOf(place))
  const y = Math.max(body.y, top + 16)
  // On one slide, a place may have words in another colour than it gives them.
  return { ...body, color: place.color ?? body.color, x, y, w: right - x, h: Math.max(120, bottomOf(body) - y) }
}

/** Where no place is made for content. It looks as words do elsewhere. */
export function roomBelow(title: FrameBox, page: Box, look?: FrameBox): FrameBox {
  const x = isInMiddle(title, page) || title.x > 0.3 * page.w ? Math.min(title.x, 48) : title.x
  const y = bottomOf(title) + 16
  const room = { x, y, w: page.w - x - Math.max(36, x), h: Math.max(120, page.h - 48 - y) }
  return { ...look, ...room, align: 'l', anchor: 'top' }
}

/** Unless it may stand `anywhere`, a title is in the upper part of the page. */
function titleWord(slide: ExampleSlide, anywhere: boolean): SlideWord | undefined {
  const { words } = slide
  const likely = words.filter(({ size, box }) => size >= 14 && (anywhere || isNearTop(box, pageOf(slide))))
  const placed = words.find(({ ph }) => titleTypes.includes(ph))
  if (placed?.text.includes('\n') && !anywhere && !isNearTop(placed.box, pageOf(slide))) {
    // Some write all of the page there, below its heading.
    const heading = placed.shape.cloneNode(true) as Element
    const [, ...others] = descendants(heading, 'r').filter(({ textContent }) => textContent?.trim())
    for (const run of others) run.remove()
    const box = wordBox(heading, slide) ?? placed.box
    const first = measureWords(placed.shape, slide)?.lines.find(one => isNearTop(one.box, pageOf(slide)))?.box ?? box
    const inside = grown(box, box.align === 'l' ? box.x - first.x : 0, 0)
    return { ...placed, box: { ...box, ...inside, y: first.y, h: 1.2 * placed.size, anchor: 'top' } }
  }
  return placed ?? biggest(likely.sort((a, b) => a.box.y - b.box.y))
}

const pageOf = ({ layout }: ExampleSlide) => layout.context.page
/** Larger words are a cover's. */
const isHeading = (title: FrameBox, page: Box) => isNearTop({ ...title, h: 0 }, page) && (title.size ?? 0) <= 60
/** Enough for any title. */
const isWide = ({ w }: Box, page: Box) => w >= 0.4 * page.w
const isInMiddle = ({ x, w }: FrameBox, page: Box) => Math.abs(x + w / 2 - page.w / 2) < 0.05 * page.w
const edgeLooks = ({ looks }: ExampleSlide) => looks.filter(({ edge }) => edge)

const drawnOn = (slide: ExampleSlide) => lookCover(slide, edgeLooks(slide)) + drawnShare(slide.layout)

/** How much of the page is decorated, 0 to 1. */
function lookCover(slide: ExampleSlide, looks = slide.looks): number {
  if (slide.background && slide.context.ground?.kind === 'pic') return 1
  const filled = looks.filter(({ els }) => els.some(({ t }) => t !== 'line'))
  return Math.min(1, sum(filled.map(({ box }) => visibleShare(box, pageOf(slide)))))
}

const biggest = (words: SlideWord[]) => largest(words, ({ size }) => size)

/** The first of equal ones. */
function largest<Item>(items: Item[], measure: (item: Item) => number): Item | undefined {
  return items.toSorted((a, b) => measure(b) - measure(a))[0]
}
