// What a template's own slide is for has to be guessed from how it looks and what it says.

import { commonest } from '../../../../shared/basics/commonest'
import { isFarewell } from '../../../../shared/slides/old-talk'
import { bottomOf, sum } from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import type { DesignedSlide } from './designed-slide'
import { firstWord, headingOf } from './words/headings'
import { isContents, isCredits, sectionNumber } from './words/old-words'

/** Slides by what they are for. Contents and dividers are no content pages. */
export interface Examples {
  cover?: DesignedSlide
  dividers: DesignedSlide[]
  contents: DesignedSlide[]
  /** One of them that opens the deck and looks like no other: a cover on which much is said. */
  opening?: DesignedSlide
  /** One of them that closes the deck on a paper of its own. */
  closing?: DesignedSlide
  end?: DesignedSlide
}

/** `hasCover`: the first slide is one, however much it says. */
export function sortExamples(slides: DesignedSlide[], hasCover = false): Examples {
  const [first, last] = [slides[0], slides.at(-1)]
  const cover = first && (hasCover || saysLittle(first, 6)) ? first : undefined
  const words = last && firstWord(last.words)
  // At the place of any other heading, they stand on a usual page, and so they do under one.
  const isOnPaper = !!last && last.looks.length === 0 && slides.slice(1, -1).some(one => paperOf(one) === paperOf(last))
  const isAtTop = !!last && !!words && bottomOf(words.box) < 0.3 * last.layout.context.page.h
  const isUsual =
    (isAtTop && isOnPaper) || last?.alike.some(word => word === words || word.box.y < 0.3 * last.layout.context.page.h)
  const isThanks = words && !isUsual && isFarewell(last.text) && saysLittle(last, 6)
  const thanks = slides.length >= 3 && isThanks ? last : undefined
  // Small thanks are for those whose pictures the template shows.
  const end = words && words.size >= 24 ? thanks : undefined
  const inner = slides.filter(
    slide => slide !== cover && slide !== thanks && !isContents(slide.words) && !isCredits(slide.text),
  )
  const [paper] = commonest(inner.map(paperOf))
  // A picture that lies behind all of them tells nothing of a single one.
  const coverOf = (slide: DesignedSlide) => lookCover(paperOf(slide) === paper ? { ...slide, bg: undefined } : slide)
  const usual = Math.min(1, ...inner.filter(headingOf).map(coverOf))
  const dividers = inner.filter(
    // Dozens of drawings are a collection to choose from.
    slide =>
      saysLittle(slide, 4) &&
      slide.looks.length < 20 &&
      (slide.layout.type === 'secHead' ||
        slide.hasOtherGround ||
        (coverOf(slide) >= usual + 0.15 && !isHeaded(slide)) ||
        (isTitleAlone(slide) && paperOf(slide) !== paper) ||
        isLargeInMiddle(slide) ||
        isNumbered(slide)),
  )
  const contents = inner.filter(slide => !dividers.includes(slide))
  // What ends a talk, in whatever words, may name who drew the template.
  const isLast = (slide: DesignedSlide) => Number(slide === last)
  return {
    cover,
    // What is drawn beside a table would be left without it, and lie under the words of any other page.
    dividers: dividers
      .filter(({ hasTableOrChart }) => !hasTableOrChart)
      .toSorted((a, b) => isLast(a) - isLast(b) || lookCover(b) - lookCover(a)),
    contents,
    opening: first && contents.includes(first) && opensOnly(first) ? first : undefined,
    closing: last && closesOnly(last, contents) ? last : undefined,
    end,
  }
}

const opensOnly = ({ alike, layout }: DesignedSlide) => alike.length === 0 || layout.type === 'title'

/** Whatever else it says, such as who gave money, nobody goes on where the paper has changed for the farewell. */
function closesOnly(last: DesignedSlide, contents: DesignedSlide[]): boolean {
  const others = contents.filter(slide => slide !== last).map(paperOf)
  const [usual] = commonest(others)
  return others.filter(paper => paper === usual).length > 1 && !others.includes(paperOf(last))
}

/** Its heading stands where those of the other pages do. */
const isHeaded = ({ alike, layout }: DesignedSlide) =>
  alike.some(({ size, box }) => size >= 14 && bottomOf(box) < 0.25 * layout.context.page.h)

const isTitleAlone = ({ words, looks, layout }: DesignedSlide) =>
  words.length === 1 && looks.length === 0 && !!layout.title && !isGeneric(layout)

/** Large words in the middle and nothing else: Impress gives each slide a layout of its own, which tells nothing. */
const isLargeInMiddle = ({ words, layout }: DesignedSlide) =>
  isGeneric(layout) &&
  [1, 2].includes(words.length) &&
  words.every(({ size, box, text }) => size >= 20 && box.y > 0.3 * layout.context.page.h && !/\d/.test(text))

/** A chapter's number beside its title, both large. */
const isNumbered = ({ words, layout }: DesignedSlide) =>
  (isGeneric(layout) || !layout.title) &&
  words.some(({ text, size }) => size >= 40 && sectionNumber.test(text)) &&
  words.some(({ text, size }) => size >= 40 && text.length > 3 && !/\d/.test(text))

const paperOf = ({ bg, layout }: DesignedSlide) => JSON.stringify(bg ?? layout.bg)

const saysLittle = ({ words, text }: DesignedSlide, most: number) => words.length <= most && text.length <= 200

/** How much of the page is decorated, 0 to 1. */
export function lookCover({ bg, looks }: DesignedSlide): number {
  return bg?.t === 'image' ? 1 : Math.min(1, sum(looks.map(({ share }) => share)))
}

/** LibreOffice makes up the layouts of its templates: where words stand, only the slides tell. */
export const isGeneric = ({ context }: TemplateLayout) => !context.textStyles
