/*
 * Finds out how the slides of a template are numbered, so that new ones can go on in the same way.
 * Titles are read either for a number at their start or for a small box beside them that holds
 * nothing else. Both ways end in countIn, which takes the possible readings of each title in slide
 * order and accepts a style only if enough titles share it and its numbers never fall. For a box,
 * its look and what is drawn over it are returned too.
 */
import type { Box } from '../../../../../shared/slides/elements'
import { titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TitleCount } from '../../../../../shared/slides/template-frames'
import { bottomOf, liesInside, overlapOf } from '../../../layouts/pieces/geometry'
import { type NumberedTitle, numbersAlone, numbersIn } from '../../../layouts/values/title-count'
import type { DesignedSlide } from '../designed-slide'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import { asOwnShapes } from '../grounds/own-shapes'
import type { SlideLook } from '../slide-look'
import type { SlideWord } from '../slide-word'
import { looseLook } from '../tables/line-look'
import { headingOf } from './headings'

/** How the house numbers its slides, where nearly all titles of content begin with a number that counts up. */
export function titleCount(slides: DesignedSlide[]): TitleCount | undefined {
  // A slide without a heading drops out here, while a heading without a number stays and lowers
  // the share that countIn measures.
  const titles = slides.flatMap(slide => headingOf(slide)?.text ?? [])
  return countIn(titles.map(numbersIn))
}

/** The same, where the number stands beside the title in a box of its own. `num`: where a slide's own number is. */
export function countBeside(
  slides: ExampleSlide[],
  { slides: parts }: Pick<TemplateParts, 'slides'>,
  page: Box,
  num: Box | undefined,
): TitleCount | undefined {
  // One list for each slide after the first that has a title. It may be empty, and then still
  // counts as a title without a number.
  const marks = slides.flatMap((slide, i) => {
    const title = slide.pieces.flatMap(({ words }) => words).find(({ ph }) => titleTypes.includes(ph))
    const own = title && slide.pieces.flatMap(piece => markIn(piece, title, page) ?? [])
    return own && i > 0 ? [own.map(mark => ({ ...mark, slide }))] : []
  })
  const isAt = (place: Box) => (one: Mark) => Math.abs(one.place.x - place.x) < 4 && Math.abs(one.place.y - place.y) < 4
  for (const first of marks.flat()) {
    if (num && overlapOf(num, first.place).w > 0 && overlapOf(num, first.place).h > 0) continue
    // Only marks within 4 of the first one's corner belong to its row, at most one from each
    // slide.
    const count = countIn(marks.map(all => all.find(isAt(first.place))?.numbers ?? []))
    const part = parts.find(one => one.part === first.slide.part)
    const shapes = first.look && part ? asOwnShapes(plateWithGloss(first.look, first.slide), part) : undefined
    if (count) return { ...count, mark: looseLook('Number', first.word, first.look, first.place), shapes }
  }
  return undefined
}

/** What its number stands on, with what is drawn over that: many a ball shines. */
function plateWithGloss(plate: SlideLook, { pieces }: ExampleSlide): Pick<SlideLook, 'els' | 'xml'> {
  // The plate is found by identity, so it must be the very look from these pieces: for a copy the
  // index would be -1 and the search would start at the first piece.
  const above = pieces.slice(pieces.findIndex(({ look }) => look === plate) + 1)
  const gloss = above.flatMap(({ look, words }) =>
    look && words.length === 0 && liesInside(look.box, plate.box, 2) ? look : [],
  )
  const all = [plate, ...gloss]
  return { els: all.flatMap(({ els }) => els), xml: all.map(({ xml }) => xml).join('') }
}

interface Mark {
  word: SlideWord
  look?: SlideLook
  place: Box
  numbers: NumberedTitle[]
}

function markIn({ words: [word, ...more], look, whole }: SlidePiece, title: SlideWord, page: Box): Mark | undefined {
  const place = look?.box ?? whole?.box
  if (!word || !place || more.length > 0 || word.ph || word.isField) return undefined
  // With a title from 40 to 100, the box must start above 108 and end below 0, and take less than
  // a fifth of the page each way.
  const isNear = place.w < 0.2 * page.w && place.h < 0.2 * page.h && place.y < bottomOf(title.box) + 8
  const numbers = numbersAlone(word.text)
  return isNear && bottomOf(place) > title.box.y - 40 && numbers.length > 0 ? { word, look, place, numbers } : undefined
}

/** `titles`: what each of them may begin with. */
function countIn(titles: NumberedTitle[][]): TitleCount | undefined {
  const numbers = titles.flat()
  const styleOf = ({ counting, before, after }: NumberedTitle) => JSON.stringify([counting, before, after.trim()])
  // One title may be read in several ways, and each style is tried by itself, in the order in
  // which it first turns up. Spaces after the number make no other style.
  const ways = [...new Set(numbers.map(styleOf))].map(style => numbers.filter(one => styleOf(one) === style))
  for (const way of ways) {
    const different = new Set(way.map(({ number }) => number)).size
    const isRising = way.every(({ number }, i) => number >= (way[i - 1]?.number ?? 1))
    const [{ counting, before, after } = {}] = way
    // Up to three numbered titles must all differ, while from four on two different numbers are
    // enough, as slides of one part may share theirs. For 01, 01, 02, 02, 02, 03 there are 3
    // different ones, under 0.7 * 6 = 4.2, so the count goes by part.
    const isClear = different >= (way.length < 4 ? 3 : 2)
    if (counting && isRising && isClear && way.length >= 0.7 * titles.length)
      return { counting, before: before ?? '', after: after ?? '', isByPart: different < 0.7 * way.length }
  }
  return undefined
}
