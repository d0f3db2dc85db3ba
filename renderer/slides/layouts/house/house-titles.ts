import type { SlideLayout, SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { areaOf, liesInside, middleDown, overlapOf, rightOf } from '../pieces/geometry'
import { designWithLine, houseLine, sayingInLine } from '../pieces/line-under-title'
import type { TextMeasurer } from '../pieces/measurer'
import { numberFor, numbersIn } from '../values/title-count'

/** They stand before or after the content, or between its parts. */
export const besideContent: SlideLayout[] = [
  'title',
  'agenda',
  'section',
  'statement',
  'image',
  'quote',
  'references',
  'end',
]

export interface TitledSlide {
  slide: SlideSpec
  design?: DesignFrame
  /** What stands beside the title. */
  mark?: LayoutContext['mark']
}

/** A bar or the like is drawn for a title, which would look forgotten without one. */
export const hasSignAt = (place: Box, under: SlideElement[]) =>
  under.some(one => 'h' in one && one.h <= 2.5 * place.h && areaOf(overlapOf(one, place)) >= 0.8 * areaOf(place))

const isFree = ({ layout }: SlideSpec) => layout === 'html' || layout === 'canvas'

/** One of the company's own slides may have a place there. */
function isFilledAt(box: Box, slide: SlideSpec, { places }: DesignFrame): boolean {
  const at = places.slice(1).findIndex(({ outer }) => liesInside(box, outer, 4))
  const content = slide.layout === 'design' ? slide.places?.[at] : undefined
  return !!content && 'text' in content && !!content.text
}

/** Gives the slides of one deck, one after another, what the company's own have at their titles. */
export class HouseTitles {
  /** Slides that lack the line which the company's own have under their titles. */
  private readonly unsaid: number[] = []
  /** Of the slides in a design with a place for such a line: how many have it. */
  private said = 0
  /** Slides with an empty column under their titles, and how many others say something there. */
  private readonly bare: number[] = []
  private filled = 0
  private readonly isNumbered: boolean
  private count = 0

  constructor(
    private readonly template: TemplateFrames,
    slides: SlideSpec[],
    private readonly m: TextMeasurer,
  ) {
    // Numbers that the model wrote itself stay.
    this.isNumbered =
      !!template.count && (!!template.count.mark || slides.filter(slide => this.hasNumber(slide)).length < 3)
  }

  /** `number`: of the slide in its deck. `part`: how many parts have begun. */
  on(slide: SlideSpec, number: number, part: number, design: DesignFrame | undefined): TitledSlide {
    if (slide.layout === 'quote') return { ...this.counted(slide, part), design }
    if (number === 1 || !this.isUsualPage(slide, design)) return { slide, design }
    this.noteColumn(slide, number, design)
    const line = houseLine(this.template.content)
    const titled = this.isNumbered ? this.numbered(slide, part) : { slide }
    const subtitle = this.template.content.looks?.subtitle
    if (design?.filled) {
      if (subtitle?.isOverTitle && isFilledAt(subtitle.outer, slide, design)) this.said++
      return { slide: this.withNumber(titled.slide, design), design }
    }
    if (!line) {
      if (subtitle) this.noteSubtitle(slide, number, design, subtitle)
      return { ...titled, design: design && subtitle?.isOverTitle ? designWithLine(design, subtitle) : design }
    }
    const said = sayingInLine(titled.slide, line, this.m)
    if (!said.subtitle && !isFree(slide)) this.unsaid.push(number)
    return { ...titled, slide: said, design: design && said.subtitle ? designWithLine(design, line) : design }
  }

  private noteSubtitle(
    slide: SlideSpec,
    number: number,
    design: DesignFrame | undefined,
    { isOverTitle }: PlaceLook,
  ): void {
    const [title, next] = design?.places ?? []
    const isPlace = next?.kind === 'text' && next.outer.w > 0.8 * (title?.outer.w ?? 0)
    const [first] = slide.layout === 'design' ? (slide.places ?? []) : []
    if (slide.subtitle || (isPlace && first && 'text' in first && first.text)) this.said++
    // What is drawn freely, or in a design, needs no line under the title.
    else if (isOverTitle || (!design && !isFree(slide))) this.unsaid.push(number)
  }

  private noteColumn(slide: SlideSpec, number: number, design: DesignFrame | undefined): void {
    const place = textInColumn(this.template.content)
    if (!place) return
    if (design && isFilledAt(place, slide, design)) this.filled++
    else if (!design && !isFree(slide)) this.bare.push(number)
  }

  /** Beside its title, a quote has the field for the number that all others fill. */
  private counted(slide: SlideSpec, part: number): Pick<TitledSlide, 'slide' | 'mark'> {
    const { count, quote } = this.template
    const isOnUsualPage = !!slide.title && !quote && !('background' in slide && slide.background)
    return count?.mark && isOnUsualPage ? this.numbered(slide, part) : { slide }
  }

  /** On an old slide, the number is one of its places. A model may have left slides in other layouts out of its count. */
  private withNumber(slide: SlideSpec, { places }: DesignFrame): SlideSpec {
    const { count } = this.template
    const field = count?.mark?.outer
    const at = places.slice(1).findIndex(({ outer }) => !!field && liesInside(outer, field, 4))
    if (slide.layout !== 'design' || !count || count.isByPart || at < 0) return slide
    const all = slide.places ?? []
    const typed = all[at]
    const text = typed && 'text' in typed ? (typed.text ?? '').trim() : ''
    const number = Number(text)
    if (Number.isNaN(number)) return slide
    this.count = Math.max(this.count, number)
    const counted = { text: numberFor(this.count, count) }
    return number === this.count
      ? slide
      : { ...slide, places: places.slice(1).map((_, i) => (i === at ? counted : (all[i] ?? {}))) }
  }

  private isUsualPage({ layout, title }: SlideSpec, design: DesignFrame | undefined): boolean {
    const { content, cover, section, quote, end } = this.template
    const ends = [cover, section, quote, end].flatMap(frame => frame?.part ?? [])
    const isEnd = !!design && design.frame.part !== content.part && ends.includes(design.frame.part)
    const hasTitle = !design || design.places[0]?.kind === 'title'
    return !!title && hasTitle && !isEnd && !besideContent.includes(layout)
  }

  private numbered(slide: SlideSpec, part: number): Pick<TitledSlide, 'slide' | 'mark'> {
    const { count } = this.template
    this.count++
    if (!count || (!count.mark && this.hasNumber(slide))) return { slide }
    const text = numberFor(count.isByPart && part > 0 ? part : this.count, count)
    return count.mark
      ? { slide, mark: { text, look: count.mark, shapes: count.shapes } }
      : { slide: { ...slide, title: text + slide.title } }
  }

  private hasNumber({ title = '' }: SlideSpec): boolean {
    const { count } = this.template
    const signOf = (after = '') => after.normalize('NFKC').trim()
    return numbersIn(title).some(one => one.counting === count?.counting && signOf(one.after) === signOf(count.after))
  }

  get warnings(): string[] {
    const { content } = this.template
    // What fills the column has a place for the line, too.
    if (this.bare.length > 0 && this.filled > Math.max(1, this.bare.length))
      return [`${named(this.bare)}: the text under the title that the others have is missing — ${withDesign}`]
    const isLined = !!houseLine(content)
    if (this.unsaid.length === 0 || (!isLined && this.said < 2)) return []
    const lack = isLined
      ? "the company's own slides all say their point in a bar under the title"
      : `the line ${sideOfTitle(content)} the title that the others have is empty`
    return [`${named(this.unsaid)}: ${lack} — give subtitle`]
  }
}

const named = (slides: number[]) => `${slides.length > 1 ? 'slides' : 'slide'} ${slides.join(', ')}`

const withDesign = 'give design one that has it, and places with that text and "" where the content goes'

/** Under a title that stands beside the content, some pages have room for a few sentences. */
function textInColumn({ title, body, places = [] }: TemplateFrames['content']): Box | undefined {
  const end = body?.x ?? 0
  if (!title || rightOf(title) > end) return undefined
  const boxes = places.flatMap(({ look }) => look?.box ?? [])
  return boxes.find(box => box.y > title.y + 8 && rightOf(box) <= end && box.h > 60)
}

/** Where the house's line stands. */
function sideOfTitle({ title, looks: { subtitle } = {} }: TemplateFrames['content']): string {
  if (!title || !subtitle) return 'under'
  const { outer, isOverTitle } = subtitle
  if (isOverTitle || middleDown(outer) < title.y) return 'over'
  return rightOf(outer) <= title.x || outer.x >= rightOf(title) ? 'beside' : 'under'
}
