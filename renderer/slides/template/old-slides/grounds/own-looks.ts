// Many templates keep their look on their own slides and not in their layouts, and a finished deck serves as a template
// too. What belongs to the look has to be told from what the old slides show, which must not get into a new deck.
import { luminance } from '../../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../../shared/slides/elements'
import { isPerson, namesHouse } from '../../../../../shared/slides/names'
import { wholePage } from '../../../../../shared/slides/old-pictures'
import { isMeeting, isOfOneDay, isSecret, isStamp, isUnfinished } from '../../../../../shared/slides/old-talk'
import type { FrameBox } from '../../../../../shared/slides/template-frames'
import { areaOf, bottomOf, liesInside } from '../../../layouts/pieces/geometry'
import type { DesignedSlide } from '../designed-slide'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import { OldDeck, saidIn } from '../old-deck'
import type { SlideLook } from '../slide-look'
import type { SlideWord } from '../slide-word'
import { firstWord } from '../words/headings'
import { isLikeTitle, monogram, namesTalk, standingFooter } from '../words/old-words'
import { withMarkedTitle } from '../words/poster-strips'
import type { KnownCover } from '../words/said-on-slides'
import { isVeil } from './old-grounds'
import { labelsOf } from './plates'

export function withoutContent(old: ExampleSlide[], page: Box, cover?: KnownCover): DesignedSlide[] {
  const slides = old.map((slide, i) => (i === 0 ? withMarkedTitle(slide, old.slice(1)) : slide))
  const deck = new OldDeck(slides, page, cover)
  return slides.map((slide, i) => {
    const { pieces, bg, bgXml, ...rest } = slide
    const chapters = pieces.filter(piece => deck.isChapter(piece, i))
    const fixtures = pieces.filter(piece => deck.isFixture(piece, i) && !chapters.includes(piece))
    const words = pieces
      .filter(piece => !fixtures.includes(piece) && !deck.returns(piece, i))
      .flatMap(piece => piece.words)
    const foot = pieces
      .filter(piece => !fixtures.includes(piece) && deck.returns(piece, i))
      .flatMap(piece => {
        const word = piece.words.find(one => isTypedAtFoot(one, page))
        return word ? { piece, word } : []
      })[0]
    const others = pieces.filter(piece => !chapters.includes(piece))
    // The strip behind what each slide has at its foot waits for the new words.
    const own = others.map(piece =>
      fixtures.includes(piece) ? piece.whole : piece === foot?.piece ? piece.look : deck.ownLook(piece, i),
    )
    const looks = own.map((look, at) => look ?? plateUnder(own.slice(at + 1), others[at]))
    const content = pieces.flatMap((piece, at) => {
      const box = fixtures.includes(piece) || looks[at] ? undefined : (piece.whole ?? piece.look)?.box
      return box && box.y > 0.15 * page.h && bottomOf(box) < 0.95 * page.h && box.x > 0.03 * page.w ? box.x : []
    })
    const isLost = ({ look }: SlidePiece) => look?.hasPicture && look.share >= wholePage && !looks.includes(look)
    const isPictureLost = pieces.some(isLost)
    const labels = labelsOf(
      pieces.filter((piece, at) => !looks[at] && !fixtures.includes(piece)),
      page,
    )
    // An outline that was drawn around such a field by itself would stay there empty.
    const isAround = (look: SlideLook) =>
      !look.hasPicture && labels.some(({ box }) => liesInside(box, look.box, 1) && liesInside(look.box, box, 1))
    return {
      ...rest,
      ...(deck.keepsGround(i) && { bg, bgXml }),
      isBare: !deck.keepsGround(i) || (isPictureLost && !hasColor(bg)),
      labels,
      hasOtherGround: deck.hasOtherGround(i),
      looks: looks.flatMap(look => (look && !isAround(look) && !(isPictureLost && isVeil(look)) ? look : [])),
      start: content.length > 0 ? Math.min(...content) : undefined,
      words,
      alike: words.filter(word => deck.said.hasAlike(word, i)),
      num: numberOf(fixtures) ?? typedNumber(words.find(word => deck.said.isNumber(word, i))),
      hasFooter: fixtures.some(piece => isFooter(piece, page)),
      foot: foot?.word.box,
      text: words.map(({ text }) => text).join(' '),
    }
  })
}

/** What is drawn right under a picture that stays, and not much larger, frames it. */
function plateUnder(
  above: (SlideLook | undefined)[],
  { look, words }: Partial<SlidePiece> = {},
): SlideLook | undefined {
  if (!look || look.hasPicture || words?.length) return undefined
  const isFramed = (one?: SlideLook) =>
    !!one?.hasPicture && liesInside(one.box, look.box, 1) && areaOf(one.box) > 0.4 * areaOf(look.box)
  return above.some(isFramed) ? look : undefined
}

/** Beside the house's initials there is room for one. */
const isFooter = (piece: SlidePiece, page: Box) =>
  !!saidIn(piece) && !monogram.test(saidIn(piece)) && (piece.whole?.box.y ?? 0) > 0.85 * page.h

const isTypedAtFoot = ({ ph, isField, isAslant, text, box }: SlideWord, page: Box) =>
  !ph && !isField && !isAslant && !isStamp(text) && box.y > 0.85 * page.h

/** The place where a copied shape writes the slide's number. */
function numberOf(fixtures: SlidePiece[]): FrameBox | undefined {
  const number = fixtures.flatMap(({ words }) => words).find(({ isField }) => isField)
  return number && { ...number.box, isFilled: true }
}

function typedNumber(word: SlideWord | undefined): FrameBox | undefined {
  return word?.text.startsWith('0') ? { ...word.box, around: ['0', ''] } : word?.box
}

/** What the old slides say in their place for the footer, when that is not the title of their talk. */
export function footerOf(slides: DesignedSlide[]): Pick<FrameBox, 'words' | 'isAfterTitle'> {
  const [first, ...others] = slides.flatMap(({ words }) => words.flatMap(({ ph, text }) => (ph === 'ftr' ? text : [])))
  const isAlike = others.length > 0 && others.every(text => text === first)
  if (!first || !isAlike) return {}
  // After the house's name stands the old title or the department that gave the talk, or that all of it is secret.
  const parts = first.split(/ (?=[|·•–—] )/)
  const kept = parts.filter((part, i) => {
    const said = part.replace(/^[|·•–—] /, '').trim()
    const isOfHouse = !!standingFooter(said) && !isUnfinished(said) && !isMeeting(said) && !isOfTalk(said, slides[0])
    return isOfHouse && (i === 0 || isSecret(said))
  })
  const words = kept.join(' ').replace(/^[|·•–—] +/, '') || undefined
  const [title = ''] = parts
  return { words, isAfterTitle: !!words && !kept.includes(title) && isOfTalk(title.trim(), slides[0]) }
}

/** The title of the old talk, or who gave it: on the cover a speaker has a line. The house's name may be there, too. */
export function isOfTalk(said: string, cover: DesignedSlide | undefined): boolean {
  const title = cover && firstWord(cover.words)
  const below = cover?.words.flatMap(word => (word === title ? [] : word.text)) ?? []
  return !!cover?.words.some(word => {
    const { text } = word
    if (word === title) return text.includes(said) || namesTalk(said, text) || isLikeTitle(said, text, below)
    // A longer name goes on with another word, and lines follow each other without a space.
    if (said.includes(text)) return !/^ \p{L}/u.test(said.slice(said.indexOf(text) + text.length))
    const at = text.indexOf(said)
    const isLine = at >= 0 && !/[\s,·|–-]$/.test(text.slice(0, at)) && !/^[\s,·|–-]/.test(text.slice(at + said.length))
    // Over the day stands what it was: "Meeting of our donors", where a house has names.
    const isOccasion = /\s\p{Ll}{4,}/u.test(said) && isOfOneDay(text.replace(said, '')) && !namesHouse(said)
    return isLine && (isPerson(said) || isOccasion)
  })
}

/** A ground of its own lay under the picture. */
const hasColor = (bg?: SlideElement) => bg?.t === 'rect' && !!bg.fill && luminance(bg.fill) < 0.8
