import { colorDistance } from '../../../shared/slides/colors'
import type { SlideLayout, SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide, Size, TextElement } from '../../../shared/slides/elements'
import type { DesignFrame } from '../../../shared/slides/template-designs'
import { medianOf, topOfWords } from './pieces/geometry'
import type { TextMeasurer } from './pieces/measurer'

export interface TitledPage {
  slide: SlideSpec
  design?: DesignFrame
  laid: LaidSlide
}

/** What a long title loses so that the others still look like it: with less, all would be small for one's sake. */
const leastShare = 0.8

/** The same where titles slant: there a long one can't take two lines. */
const leastOnSlant = 0.65

/**
 * The titles that are larger than others on a deck's usual pages, and the size of these. Long ones are set smaller, and
 * the designs of one template have several sizes: side by side, they look as if several hands had set them.
 */
export function largerTitles(pages: TitledPage[], page: Size, m: TextMeasurer): { pages: TitledPage[]; size: number } {
  const usual = usualTitles(pages, page, m)
  const sizes = usual.map(({ size }) => size).toSorted((one, other) => other - one)
  const countOf = (size: number) => sizes.filter(other => other === size).length
  const [most = 0] = sizes.toSorted((one, other) => countOf(other) - countOf(one))
  const least = most * (usual[0]?.isAslant ? leastOnSlant : leastShare)
  const size = sizes.findLast(size => size >= least) ?? most
  return { size, pages: usual.flatMap(title => (title.size > size ? title.on : [])) }
}

/**
 * By how much some titles have to go down to stand as high as those on the template's old slides, which stay where people
 * typed them, or else as those of our own layouts.
 */
export function titlesAside(pages: TitledPage[], page: Size, m: TextMeasurer): Map<TitledPage, number> {
  const lines = usualTitles(pages, page, m).filter(({ isLine }) => isLine)
  const typed = lines.filter(({ on }) => on.design?.filled).map(({ middle }) => middle)
  const own = typed.length > 0 ? medianOf(typed) : lines.find(({ on }) => !on.design)?.middle
  const aside = lines.flatMap(({ on, middle }): [TitledPage, number][] => {
    const down = own === undefined ? 0 : own - middle
    const isFree = !on.design?.filled && !on.design?.places[0]?.plate
    return isFree && Math.abs(down) > 1 && Math.abs(down) < 12 ? [[on, down]] : []
  })
  return new Map(aside)
}

/** The largest number of titles that stand in the same place. */
function usualTitles(pages: TitledPage[], page: Size, m: TextMeasurer): SeenTitle[] {
  const isCover = ({ slide, design }: TitledPage) =>
    slide === pages[0]?.slide && !!design && !pages.some(other => other.slide !== slide && other.design === design)
  const titles = pages.flatMap(one => (isCover(one) ? [] : (seenTitle(one, m) ?? [])))
  const groups = titles.map(title => titles.filter(other => areAlike(title, other, page)))
  return groups.toSorted((one, other) => other.length - one.length)[0] ?? []
}

/** They have titles of their own, and no usual ones. */
const ownTitles: SlideLayout[] = ['title', 'section', 'image', 'end']

/** Of a page between the first and the last that has its title over its content. */
function titleOn({ slide, design, laid }: TitledPage): TextElement | undefined {
  if (ownTitles.includes(slide.layout) || (design && !slide.title) || design?.frame.isForTitle) return undefined
  const texts = laid.els.filter(element => element.t === 'text')
  if (!design) return texts.find(({ name }) => name === 'Title')
  return design.places[0]?.kind === 'title' && !isSentence(design) ? texts.find(({ inherits }) => inherits) : undefined
}

/** With room for three lines, and only a few words beside it, a title is all that its page says. */
function isSentence({ places: [title, ...others] }: DesignFrame): boolean {
  const { h = 0, size = 28 } = title?.box ?? {}
  return h >= 3.5 * size && others.length < 2 && others.every(({ kind }) => kind === 'text')
}

function seenTitle(on: TitledPage, m: TextMeasurer) {
  const title = titleOn(on)
  const isAslant = (title?.turn ?? 0) % 90 !== 0
  if (!title || (title.turn && !isAslant) || title.downwards) return undefined
  const { size, color, paras, valign } = title
  // It is turned about its middle, which tells nothing of where it begins.
  const { x, y, w, h } = isAslant ? { x: 0, y: 0, w: 0, h: 0 } : title
  const align = paras[0]?.inherited?.align ?? paras[0]?.align ?? 'l'
  const used = m.text(paras, w, title).h
  const start = { l: x, c: x + w / 2, r: x + w }[align]
  const middle = topOfWords({ y, h }, used, valign) + title.line / 2
  const isLine = !isAslant && used < 1.5 * title.line
  return { on, align, start, middle, size, color, paper: paperOf(on.laid), isLine, isAslant }
}

/** The colour or the picture that fills its page. */
function paperOf({ els }: LaidSlide): string {
  const [first] = els
  if (!first?.tpl || (first.t !== 'rect' && first.t !== 'image') || first.x > 0 || first.y > 0) return '#FFFFFF'
  return (first.t === 'image' ? first.src : first.fill) || '#FFFFFF'
}

const isSamePaper = (one: string, other: string) =>
  one === other || (one.startsWith('#') && other.startsWith('#') && colorDistance(one, other) < 60)

type SeenTitle = NonNullable<ReturnType<typeof seenTitle>>

/** A title in another place or colour, or on another ground, belongs to a page of its own kind. */
const areAlike = (one: SeenTitle, other: SeenTitle, { w, h }: Size) =>
  one.align === other.align &&
  Math.abs(one.start - other.start) < 0.02 * w &&
  Math.abs(one.middle - other.middle) < 0.06 * h &&
  colorDistance(one.color, other.color) < 60 &&
  isSamePaper(one.paper, other.paper) &&
  Math.max(one.size, other.size) < 1.75 * Math.min(one.size, other.size)
