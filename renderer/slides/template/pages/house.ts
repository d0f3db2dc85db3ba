import type { Box } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { CoverText, MovingMark } from '../../../../shared/slides/template-frames'
import { isMainColorUsed, isWrittenPlainly } from '../../../../shared/slides/used-colors'
import { readLayouts, type TemplateLayout } from '../layouts'
import type { DesignedSlide } from '../old-slides/designed-slide'
import { type ExampleSlide, readExampleSlide } from '../old-slides/example-slide'
import { movingMark, withoutMark } from '../old-slides/grounds/moving-mark'
import { withoutContent } from '../old-slides/grounds/own-looks'
import { type Examples, isGeneric, sortExamples } from '../old-slides/sort-examples'
import { coverTexts, opensTalk } from '../old-slides/words/cover-texts'

/** All that a template shows of its house: its layouts and its own slides. */
export interface House {
  page: Box
  parts: TemplateParts
  layouts: TemplateLayout[]
  /** The one at a path, or else the first. */
  layoutOf(part: string): TemplateLayout
  /** That one and all others of its master. */
  sistersOf(part: string): TemplateLayout[]
  /** As they are, but for what moves on from slide to slide. */
  oldSlides: ExampleSlide[]
  /** The same without what they were about. */
  slides: DesignedSlide[]
  examples: Examples
  /** All that its people wrote on their cover, where they have built that by hand. */
  cover?: CoverText[]
  moving?: MovingMark
  /** The masters whose themes have the colours that the house draws in, and not those that some program left there. */
  colored: Set<string>
  /** None of its slides has a word in a colour. */
  isPlain: boolean
}

export function readHouse(parts: TemplateParts, page: Box): House {
  const designs = [parts, ...parts.others]
  const layouts = withUsualBody(designs.flatMap(design => readLayouts(design, parts.size, page)))
  const [first] = layouts
  if (!first) throw new Error('the template has no slide layout')
  const layoutOf = (part: string) =>
    layouts.find(layout => layout.part === part) ?? { ...first, part: part || first.part }
  const isOuter = (i: number) => i === 0 || i === parts.slides.length - 1
  const read = parts.slides.map((slide, i) => readExampleSlide(slide, layoutOf(slide.layout), isOuter(i)))
  const moving = movingMark(read, parts)
  const oldSlides = withoutMark(read, moving)
  const [opening, ...others] = parts.slides
  const cover = opening && others.length >= 4 ? coverTexts(opening, layoutOf(opening.layout)) : undefined
  const [seen] = oldSlides
  const hasCover = !!cover || (!!opening && !!seen && others.length >= 4 && opensTalk(opening, seen))
  // Among the texts of a cover that was written by hand, the house's name is one of them.
  const slides = withoutContent(oldSlides, page, { hasCover, houseNames: [] })
  const colored = designs.filter(design => isMainColorUsed(design, parts))
  return {
    page,
    parts,
    layouts,
    layoutOf,
    sistersOf: part => layouts.filter(({ master }) => master === layoutOf(part).master),
    oldSlides,
    slides,
    examples: sortExamples(slides, hasCover),
    cover,
    moving,
    colored: new Set(colored.map(({ master }) => master.part)),
    isPlain: isWrittenPlainly(designs, parts),
  }
}

/** A layout for a title alone leaves its slides the room that others of its master have, and not what that began with. */
function withUsualBody(layouts: TemplateLayout[]): TemplateLayout[] {
  return layouts.map(layout => {
    const usual = layouts.find(
      ({ type, master, body, pictures }) => type === 'obj' && master === layout.master && body && pictures.length === 0,
    )
    return isGeneric(layout) ? layout : { ...layout, masterBody: usual?.body ?? layout.masterBody }
  })
}
