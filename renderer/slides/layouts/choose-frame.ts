import { colorDistance } from '../../../shared/slides/colors'
import type { SlideOf, SlideSpec } from '../../../shared/slides/deck'
import type { Box } from '../../../shared/slides/elements'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import type { ContentFrame } from './context'
import { sum } from './pieces/geometry'

/** Without a title they write one. */
const selfNamed: SlideSpec['layout'][] = ['agenda', 'references', 'profile']

export function chooseFrame(slide: SlideSpec, frames: TemplateFrames): TemplateFrame {
  const { layout, title, background } = slide
  const { content, cover, shapedCover, points, agenda, references, section, quote, sentence, end, blank } = frames
  const alone = background ? blank : title?.trim() ? content : sentence
  const free = title?.trim() || isForeign(blank, content) ? content : blank
  const wanted: Partial<Record<SlideSpec['layout'], TemplateFrame>> = {
    title: slide.layout === 'title' && shapedCover && holdsCover(shapedCover, slide) ? shapedCover : cover,
    bullets: points,
    agenda,
    references,
    end: end ?? cover,
    section: section ?? cover,
    image: blank,
    statement: slide.layout === 'statement' && section && holdsStatement(section, slide) ? section : alone,
    quote: !background && quote && holds(quote, slide) ? quote : alone,
    canvas: free,
    html: free,
  }
  const frame = wanted[layout] ?? content
  const isMute = !title?.trim() && !selfNamed.includes(layout)
  return isMute && frame.untitled ? { ...frame, ...frame.untitled } : frame
}

/** On the band that all other pages have, a sentence alone has the title of the talk over it: without, it would seem another house's. */
export function headedByTalk(slide: SlideSpec, talk: string, frames: TemplateFrames): SlideSpec {
  const { title, isBanded } = frames.content
  const isAlone = (slide.layout === 'statement' || slide.layout === 'quote') && !slide.title?.trim()
  if (!isAlone || !isBanded || !title || slide.background || chooseFrame(slide, frames).role !== 'content') return slide
  const isFitting = 0.55 * (title.size ?? 28) * talk.length <= title.w
  return isFitting ? { ...slide, title: talk } : slide
}

/** What is drawn around a place for quotes doesn't grow with them, and few such pages have a place for a title, too. */
const holds = ({ mostLetters = Infinity, heading }: TemplateFrame, slide: SlideSpec) =>
  (!slide.title?.trim() || !!heading) && (slide.layout !== 'quote' || slide.quote.length <= mostLetters)

/**
 * A company has large words on the pages that open its sections. One with a number on it opens nothing else, and a field that
 * is filled for a title has no room for more.
 */
function holdsStatement(
  { title, mark, plate }: TemplateFrame,
  { title: name, background, statement }: SlideOf<'statement'>,
) {
  if (!title || mark || plate || title.turn || background || name?.trim()) return false
  const size = Math.max(26, 0.6 * (title.size ?? 40))
  const rows = Math.ceil(statement.length / (title.w / (0.55 * size)))
  return rows <= 3 && 1.2 * size * rows <= title.h
}

/** A title in one line, and the small words as their place wraps them. */
function holdsCover({ title, sub }: TemplateFrame, cover: SlideOf<'title'>): boolean {
  const { subtitle, authors, affiliation, venue, date } = cover
  const lettersIn = (w: number, size: number) => w / (0.6 * size)
  const { w = 0, h = 0, size = 16 } = sub ?? {}
  const perLine = lettersIn(w, size)
  const texts = [subtitle, authors, affiliation, venue, date].flatMap(text => text?.split(/\n/) ?? [])
  const rows = sum(texts.map(({ length }) => Math.ceil(length / perLine)))
  const isWordIn = texts.every(text => text.split(/\s/).every(({ length }) => length <= perLine))
  const isOneLine = cover.title.length <= lettersIn(title?.w ?? 0, 0.75 * (title?.size ?? 40))
  return isOneLine && isWordIn && 1.25 * size * rows <= h + 4
}

/** Where the blank layout lacks the logo or the bands of the other pages, or their ground, it would seem to be another house's. */
function isForeign(blank: TemplateFrame | undefined, { under, untitled = { under }, theme }: TemplateFrame): boolean {
  if (!blank) return false
  const isOfOtherColor = !!theme && !!blank.theme && colorDistance(theme.bg, blank.theme.bg) > 60
  return isOfOtherColor || blank.under.length < untitled.under.length
}

/** Points may be indented under a title, but never begin left of it. */
const ofWords: SlideSpec['layout'][] = ['bullets', 'agenda', 'references', 'statement', 'quote']

export function contentFrameOf({ layout }: SlideSpec, frame: TemplateFrame | undefined, page: Box): ContentFrame {
  const body = frame?.body
  const isInLine = !ofWords.includes(layout) || (!!body && !!frame?.sides && body.x < frame.sides.x)
  const { x, w } = (isInLine && frame?.sides) || body || page
  return body ? { x, w, bottom: body.y + body.h } : { x: 56, w: page.w - 112, bottom: page.h - 46 }
}
