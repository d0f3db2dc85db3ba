import type { Box } from '../../../../../shared/slides/elements'
import { isInLogoPlace } from '../../../../../shared/slides/old-pictures'
import { isFarewell } from '../../../../../shared/slides/old-talk'
import { middleAcross } from '../../../layouts/pieces/geometry'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import { isNear } from '../grounds/same-looks'
import type { SlideWord } from '../slide-word'
import { isOneOfNames, monogram, sectionNumber } from './old-words'

export interface KnownCover {
  /** The first slide is one, however much it says. */
  hasCover?: boolean
  /** As they stand beside its title. */
  houseNames?: string[]
}

/** What the slides of a finished deck say, seen side by side. */
export class SaidOnSlides {
  constructor(
    private readonly slides: ExampleSlide[],
    private readonly page: Box,
    private readonly cover: KnownCover = {},
  ) {}

  wordsOn(slide: number): SlideWord[] {
    return this.slides[slide]?.pieces.flatMap(piece => piece.words) ?? []
  }

  /** The first of a slide's largest words. */
  largest(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    return words.toSorted((a, b) => b.size - a.size)[0]
  }

  headingOf(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    return words.find(({ ph }) => ph === 'title' || ph === 'ctrTitle') ?? this.largest(slide)
  }

  saysMost({ words }: SlidePiece, slide: number): boolean {
    const largest = this.largest(slide)
    return !!largest && words.includes(largest)
  }

  /** Most inner slides have such words. */
  hasAlike({ box, size }: SlideWord, slide: number): boolean {
    const isAlike = (other: SlideWord) => other.size === size && isNear(other.box, box)
    const others = this.slides.filter((_, i) => i !== slide && i > 0 && i < this.slides.length - 1)
    const count = others.filter(({ pieces }) => pieces.some(({ words }) => words.some(isAlike))).length
    return count > 0 && count >= others.length / 2
  }

  /** In the margin, and others have another number there. */
  isNumber({ text, box }: SlideWord, slide: number): boolean {
    const isCount = (words: string) => /^\d{1,3}$/.test(words)
    const [x, y] = [middleAcross(box) / this.page.w, box.y / this.page.h]
    const isInMargin = y <= 0.12 || y >= 0.85 || x <= 0.06 || x >= 0.94
    if (!isCount(text) || !isInMargin) return false
    // Where the page has its number at its foot, another one over it counts the chapters.
    const isAtFoot = (other: SlideWord) => (other.isField || isCount(other.text)) && other.box.y >= 0.85 * this.page.h
    if (y <= 0.12 && this.wordsOn(slide).some(isAtFoot)) return false
    return this.slides.some(({ pieces }, i) => {
      const others = i === slide ? [] : pieces.flatMap(({ words }) => words)
      return others.some(one => isCount(one.text) && one.text !== text && isNear(one.box, box))
    })
  }

  /** A number that stands alone with the title of a chapter, and perhaps a line under it. */
  chapterNumber(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    const isLarge = (word: SlideWord) => word.size >= 20 && !word.isField && !this.isNumber(word, slide)
    const [number, ...others] = words.filter(word => sectionNumber.test(word.text) && isLarge(word))
    return words.length <= 4 && others.length === 0 && !this.isOuter(slide) ? number : undefined
  }

  /** The cover or the last page, which has a design of its own. Many templates end with a usual page. */
  isOuter(slide: number): boolean {
    return slide === 0 || (slide === this.slides.length - 1 && !this.isUsual(slide))
  }

  /** Its heading stands where the others have theirs, or where a layout for content that is drawn itself has it. */
  isUsual(slide: number): boolean {
    const { layout, pieces } = this.slides[slide] ?? {}
    const title = pieces?.flatMap(({ words }) => words).find(({ ph }) => ph === 'title')
    const isForContent = !!layout && layout.deco.length > 0 && !/^(title|secHead)$/.test(layout.type)
    const place = isForContent ? layout.title : undefined
    const isInPlace = !!title && !!place && isNear(title.box, place)
    const heading = title ?? this.largest(slide)
    return slide > 0 && (isInPlace || (!!heading && this.hasAlike(heading, slide)))
  }

  /** More is said there than on a cover: what is drawn between the words belongs to them. */
  isRead(slide: number): boolean {
    const words = this.wordsOn(slide)
    // On many a cover stand its speakers with all that they are.
    const isCover = this.cover.hasCover && slide === 0
    const [most, longest] = isCover ? [12, 450] : [8, 250]
    return words.length > most || words.map(({ text }) => text).join('').length > longest
  }

  isCover(slide: number): boolean {
    const words = this.wordsOn(0)
    const isShort = words.length <= 6 && words.map(({ text }) => text).join(' ').length <= 200
    return slide === 0 && (!!this.cover.hasCover || isShort)
  }

  /** The house's name in the margin of its cover, perhaps with its initials on a plate: its logo, however it was drawn. */
  isLogo({ whole, words }: SlidePiece, slide: number): boolean {
    const names = words.filter(({ text }) => !monogram.test(text) || words.length === 1)
    const isNamed = names.length > 0 && names.every(({ text }) => isOneOfNames(text, this.cover.houseNames))
    return isNamed && this.isCover(slide) && !!whole && isInLogoPlace(whole.box, this.page)
  }

  thanks(slide: number): boolean {
    return !!this.slides[slide]?.pieces.some(({ words }) => words.some(({ text }) => isFarewell(text)))
  }
}
