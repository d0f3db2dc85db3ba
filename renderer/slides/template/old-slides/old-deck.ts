import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { namesHouse, namesSpeaker } from '../../../../shared/slides/names'
import { isInLogoPlace, manySlides, wholePage } from '../../../../shared/slides/old-pictures'
import { isStamp, isUnfinished } from '../../../../shared/slides/old-talk'
import { areaOf, bottomOf, liesInside, middleDown, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import type { ExampleSlide, SlidePiece } from './example-slide'
import { OldGrounds } from './grounds/old-grounds'
import { isPhotoStrip } from './grounds/photo-strips'
import {
  covers,
  isNear,
  isOfMaster,
  isSameLogo,
  isSidePanel,
  isUpright,
  isUprightInMidst,
  keyOf,
  picturesIn,
  takesPlaceOf,
} from './grounds/same-looks'
import { type SlideLook, smallPicture } from './slide-look'
import type { SlideWord } from './slide-word'
import { isContents, isHouseMark, isOfOneTalk, monogram, namesTalk, wordmark } from './words/old-words'
import { type KnownCover, SaidOnSlides } from './words/said-on-slides'

/** Of a house, in small letters: what stands behind "@" or "www.". */
const address = /(?<=@|www\.)[\p{L}\p{Nd}.-]+/gu

const roundPicture = /<(?:p:)?pic\b(?:(?!pic>).)*\sprst="ellipse"/s

/** A line at the foot that keeps a house's papers secret is no stamp on one of them. */
function isPassing({ text, isAslant, isField, box }: SlideWord, page: Box): boolean {
  const isStamped = isStamp(text) && (isUnfinished(text) || box.y < 0.85 * page.h)
  return !isField && (isAslant || isStamped || isOfOneTalk(text))
}

/** Looks at the slides side by side. */
export class OldDeck {
  private readonly looks: SlideLook[][]
  /** The drawings on each slide. */
  private readonly drawn: Map<string, Box[]>[]
  private readonly isGiven: boolean
  private readonly grounds: OldGrounds
  readonly said: SaidOnSlides
  /** What the words say that return and belong to the look: neither a stamp nor the title of the old talk. */
  private readonly names: Set<string>

  constructor(
    private readonly slides: ExampleSlide[],
    private readonly page: Box,
    cover?: KnownCover,
  ) {
    this.looks = slides.map(({ pieces }) =>
      pieces.flatMap(({ look, whole }) => [look, whole].flatMap(one => one ?? [])),
    )
    this.drawn = this.looks.map(looks => {
      const places = new Map<string, Box[]>()
      for (const look of looks) places.set(keyOf(look), [...(places.get(keyOf(look)) ?? []), look.box])
      return places
    })
    this.isGiven = slides.length > manySlides
    this.grounds = new OldGrounds(slides, this.looks)
    this.said = new SaidOnSlides(slides, page, cover)
    const talk = this.said.largest(0)?.text
    const returning = slides.flatMap(({ pieces }, i) =>
      pieces.filter(one => saidIn(one) && this.returns(one, i) && !one.words.some(word => isPassing(word, page))),
    )
    const others = this.namingHouse(returning)
    const isHouse = others.length === 0 && wordmark.test(talk ?? '')
    this.names = new Set((isHouse ? returning : others).map(saidIn))
  }

  /** Any other line that was typed on the slides of a talk may tell of its occasion, its guests or its project. */
  private namingHouse(returning: SlidePiece[]): SlidePiece[] {
    const talk = this.said.largest(0)?.text
    // A house has its own name in the margin there.
    const isInMiddle = ({ box }: SlideWord) => box.y > 0.2 * this.page.h && bottomOf(box) < 0.85 * this.page.h
    const onCover = this.said.wordsOn(0).flatMap(word => (isInMiddle(word) ? word.text : []))
    const said = this.slides.flatMap((_, i) => this.said.wordsOn(i).map(({ text }) => text.toLowerCase()))
    const addresses = said.flatMap(text => text.match(address) ?? []).join(' ')
    const isInAddress = (text: string) =>
      text.split(/[^\p{L}]+/u).some(word => word.length > 4 && addresses.includes(word.toLowerCase()))
    const isOfHouse = ({ text, ph }: SlideWord) =>
      !this.isGiven || !!ph || namesHouse(text) || wordmark.test(text) || isInAddress(text)
    const isOfTalk = (text: string) => (!!talk && namesTalk(text, talk)) || namesSpeaker(text, onCover)
    return returning.filter(({ look, words }) =>
      words.every(word => {
        const isDrawnOn = !!look && words.length === 1 && monogram.test(word.text)
        return word.isField || isDrawnOn || (isOfHouse(word) && !isOfTalk(word.text))
      }),
    )
  }

  /** Such as the company's name at the foot, which the cover and the last page may have at another place. */
  isFixture(piece: SlidePiece, slide: number): boolean {
    const { whole } = piece
    const { layout } = this.slides[slide] ?? {}
    const isStanding = this.said.isLogo(piece, slide) || (!!whole && !!layout && isOfMaster(whole, layout))
    if (isStanding && !this.said.saysMost(piece, slide)) return true
    const isOnCover = this.isGiven && this.said.isCover(slide) && !this.said.saysMost(piece, slide)
    if (isOnCover && whole && isHouseMark(saidIn(piece), whole.box, this.page)) return true
    const isPlaced = this.said.isOuter(slide) || this.returns(piece, slide)
    const isNumber = piece.words.length > 0 && piece.words.every(({ isField }) => isField)
    if (isNumber && this.returns(piece, slide)) return true
    return !!piece.whole && isPlaced && this.names.has(saidIn(piece)) && !this.said.saysMost(piece, slide)
  }

  /** The same words at the same place near an edge, or aslant: they say nothing of this slide. */
  returns(piece: SlidePiece, slide: number): boolean {
    const { whole, words } = piece
    const isAside = !!whole && ((whole.edge && whole.share < 0.1) || words.some(({ isAslant }) => isAslant))
    if (!isAside || words.length === 0 || this.said.saysMost(piece, slide)) return false
    const often = this.slides.length < 5 ? 2 : Math.max(3, this.slides.length / 2 - 1)
    return this.timesOf(whole, this.drawn) >= often
  }

  /** One of several names or marks in a row: the chapters of the old talk, of which each slide may stress another. */
  isChapter(piece: SlidePiece, slide: number): boolean {
    // They may be one drawing.
    if (piece.words.length > 2 && new Set(this.elsewhere(piece, slide)).size > 1) return true
    const row = this.slides[slide]?.pieces.filter(other => isBeside(other, piece)) ?? []
    if (new Set(row.map(one => faceOf(one)?.box.x)).size < 3) return false
    const isNamed = piece.words.length > 0 && (piece.whole?.box.y ?? Infinity) < 0.15 * this.page.h
    const returning = row.map(one => this.elsewhere(one, slide)).filter(({ length }) => length > 0)
    return returning.length >= 3 && (isNamed || returning.some(looks => new Set(looks).size > 1))
  }

  /** What the piece looks like here and on the other slides, where one with the same words stands at its place. */
  private elsewhere(piece: SlidePiece, slide: number): string[] {
    const isSame = (other: SlidePiece) =>
      isBeside(other, piece) && faceOf(other)?.box.x === faceOf(piece)?.box.x && saidIn(other) === saidIn(piece)
    const others = this.slides.flatMap(({ pieces }, i) => (i === slide ? [] : pieces.filter(isSame)))
    return others.length > 0 ? [piece, ...others].map(one => JSON.stringify(faceOf(one)?.els)) : []
  }

  keepsGround(slide: number): boolean {
    return this.grounds.keeps(slide, this.mayShowPhotographs(slide))
  }

  hasOtherGround(slide: number): boolean {
    return this.grounds.isOther(slide, this.mayShowPhotographs(slide))
  }

  /** Among the slides of a talk that was given, photographs may be as large as a ground. */
  private mayShowPhotographs(slide: number): boolean {
    return this.isGiven && !this.said.isOuter(slide)
  }

  /** What the new slide may take of this piece. */
  ownLook({ look, words }: SlidePiece, slide: number): SlideLook | undefined {
    if (!look || this.isOfGuest(look, slide) || this.isBetweenRows(look, slide)) return undefined
    if (this.isLogo(look) || this.isLargerLogo(look, slide)) return look
    const { box, share: size } = look
    // Without its words a label says nothing, while a banner, a card or the ground of a page number waits for others.
    const chapter = this.said.chapterNumber(slide)
    const isForNumber = words.some(word => this.said.isNumber(word, slide) || word === chapter)
    if (words.length > 0 && !isForNumber && this.isMessage(look, slide)) return undefined
    if (words.length > 0 && !isForNumber && size < 0.05 && box.w < 0.4 * this.page.w) return undefined
    const isOuter = this.said.isOuter(slide)
    if (isOuter ? this.isAmongLines(look, slide) : this.isEdgeOfMessage(look, slide)) return undefined
    if (isUpright(look, this.page) && isContents(this.said.wordsOn(slide)) && this.hasSidePanel(slide)) return look
    const inner = this.drawn.filter((_, i) => !this.said.isOuter(i))
    const saysMuch = this.said.wordsOn(slide).length > 4
    // From edge to edge, and low: nobody cuts a photograph so.
    const isBand = isOuter && box.x <= 2 && rightOf(box) >= this.page.w - 2 && box.h < 0.35 * this.page.h
    const isShown = look.hasPicture && !look.edge && size > 0.05 && !isBand
    if (this.isOfSpeaker(look, slide)) return undefined
    if (look.hasPicture && look.share >= wholePage && !this.grounds.isCommon(slide)) return undefined
    // Who leads a chapter may be in the corner of each of its slides.
    const isOfSome = look.hasPicture && size < wholePage && this.isGiven
    const often = isOuter ? 2 : Math.max(2, isOfSome ? inner.length / 2 : isShown || saysMuch ? inner.length / 3 : 2)
    if (this.timesOf(look, isOuter ? this.drawn : inner) >= often) return this.isHolding(look, often) ? undefined : look
    // The last slide of a template is often its only page of content, and the picture there an example.
    if (isShown && slide > 0 && !this.said.thanks(slide)) return undefined
    const fillsFrame = !isOuter && this.slides.some(({ layout }) => layout.pictures.some(frame => covers(frame, box)))
    if (look.hasPicture && fillsFrame) return undefined
    if (isPhotoStrip(look, this.looks, this.page)) return look
    if (this.changes(look, slide, isOuter) || (this.isGiven && isShown)) return undefined
    const isBetweenWords = this.said.isRead(slide) && box.y > 0.2 * this.page.h && bottomOf(box) < 0.86 * this.page.h
    const frames =
      look.edge &&
      !isBetweenWords &&
      !this.said.isUsual(slide) &&
      !(this.isGiven && (look.hasPicture || saysMuch || this.said.isRead(slide) || isUprightInMidst(look, this.page)))
    const isOwnPage = (isOuter && !this.said.isRead(slide)) || chapter
    return (isOwnPage && !this.isClipArt(look, slide)) || frames ? look : undefined
  }

  /**
   * Where the layout shows the house's logo, one that was copied onto the slides by hand is a customer's, and what is as
   * small on the cover of a talk is, too, or shows who gave it.
   */
  private isOfGuest(look: SlideLook, slide: number): boolean {
    const { layout, hidesLayout } = this.slides[slide] ?? {}
    const shown = hidesLayout ? [] : (layout?.deco ?? [])
    const hasLogo = shown.some(
      one => one.t === 'image' && isInLogoPlace(one, this.page) && !picturesIn(look).includes(one.src),
    )
    const isSmall = look.hasPicture && look.share < smallPicture && liesInside(look.box, this.page, -4)
    return hasLogo && (this.isLogo(look) || (isSmall && this.isGiven && this.said.isOuter(slide)))
  }

  /** One of several alike, of which others stand elsewhere on each slide, as the rows of a list need it. */
  private isBetweenRows({ box, hasPicture }: SlideLook, slide: number): boolean {
    const isRule = ({ h, w }: Box) => h < 4 && w > 0.3 * this.page.w
    if (hasPicture || !isRule(box)) return false
    const isSister = ({ box: other }: SlideLook) =>
      isRule(other) && Math.abs(other.x - box.x) < 3 && Math.abs(other.w - box.w) < 3 && Math.abs(other.y - box.y) > 20
    const sisters = this.looks[slide]?.filter(isSister) ?? []
    return new Set(sisters.filter(one => this.timesOf(one, this.drawn) === 1).map(one => one.box.y)).size > 1
  }

  /** Copied onto most slides by hand, in their upper or lower margin, where it stands a little elsewhere each time. */
  private isLogo(look: SlideLook): boolean {
    const middle = middleDown(look.box) / this.page.h
    const count = this.looks.filter(others => others.some(isSameLogo(look, this.page))).length
    return (middle < 0.2 || middle > 0.85) && count >= Math.max(3, 0.6 * this.slides.length)
  }

  /** Many a cover shows in large what stands in a corner of all other slides. */
  private isLargerLogo(look: SlideLook, slide: number): boolean {
    if (!look.hasPicture || look.els.length !== 1 || !this.said.isOuter(slide)) return false
    const isSame = (one: SlideElement) =>
      one.t === 'image' && isInLogoPlace(one, this.page) && picturesIn(look) === picturesIn({ els: [one] })
    const showing = this.slides.filter(({ layout, hidesLayout }) => !hidesLayout && layout.deco.some(isSame))
    return showing.length >= this.slides.length / 2
  }

  /**
   * Beside the thanks that end a talk are the face and the codes of whoever gave it. The cover may have a logo there, but
   * what is cut out round is a portrait.
   */
  private isOfSpeaker({ hasPicture, share, box, els, xml }: SlideLook, slide: number): boolean {
    const isUpright = hasPicture && share < smallPicture && box.w <= 1.1 * box.h
    const last = this.slides.length - 1
    if (!this.isGiven || !isUpright || (slide !== 0 && slide !== last)) return false
    const isOn = (looks: SlideLook[]) => looks.some(other => picturesIn(other) === picturesIn({ els }))
    if (this.looks.filter(isOn).length >= this.slides.length / 2) return false
    return roundPicture.test(xml) || (slide === last && !isOn(this.looks[0] ?? []))
  }

  /** A box for a sentence about this page. A band at an edge, and what the heading stands on, belong to the look. */
  private isMessage({ box, held }: SlideLook, slide: number): boolean {
    const isBand = box.x <= 2 && rightOf(box) >= this.page.w - 2
    const heading = this.said.headingOf(slide)
    return !isBand && box.h < 0.2 * this.page.h && !this.said.isOuter(slide) && held.every(word => word !== heading)
  }

  /** The thin bar at the start of such a box. */
  private isEdgeOfMessage({ box }: SlideLook, slide: number): boolean {
    const isAsHigh = (other: Box) => Math.abs(other.y - box.y) < 8 && Math.abs(bottomOf(other) - bottomOf(box)) < 8
    const isBar = box.w <= 6 && box.h > 20 && box.h < 0.2 * this.page.h
    return isBar && this.said.wordsOn(slide).some(word => word !== this.said.headingOf(slide) && isAsHigh(word.box))
  }

  /** A short rule between what stands under the title and who speaks: new words need another place for it. */
  private isAmongLines({ box, hasPicture }: SlideLook, slide: number): boolean {
    if (hasPicture || box.h > 6 || box.w > 0.1 * this.page.w) return false
    const near = this.said.wordsOn(slide).filter(word => word.box.x < rightOf(box) && rightOf(word.box) > box.x)
    const above = near.filter(word => middleDown(word.box) < box.y)
    return above.length >= 2 && near.length > above.length
  }

  /** Drawn into a free place of a talk that was given: neither at an edge nor thin as a rule, and no words stand on it. */
  private isClipArt({ edge, hasPicture, box }: SlideLook, slide: number): boolean {
    const isRule = Math.min(box.w, box.h) < 12 && Math.max(box.w, box.h) > 60
    const { w, h } = this.page
    const reachesOut = box.x <= 0 || box.y <= 0 || rightOf(box) >= w - 0.5 || bottomOf(box) >= h - 0.5
    if (!this.isGiven || edge || hasPicture || isRule || reachesOut) return false
    const words = this.said.wordsOn(slide)
    return !words.some(word => areaOf(overlapOf(word.box, box)) > 0.5 * areaOf(word.box))
  }

  private hasSidePanel(slide: number): boolean {
    return !!this.looks[slide]?.some(look => isSidePanel(look, this.page))
  }

  /** Whatever lies behind the thanks at its end sets a mood for any talk. */
  private isFarewell(slide: number): boolean {
    return slide > 0 && slide === this.slides.length - 1 && this.said.isOuter(slide) && this.said.thanks(slide)
  }

  /**
   * Wherever it stands, it leads to a box for what that slide says, or pins it up: without the box, a string would end in
   * the air.
   */
  private isHolding(look: SlideLook, often: number): boolean {
    if (look.hasPicture) return false
    const isBox = ({ look: other, words }: SlidePiece, slide: number) =>
      !!other &&
      !other.hasPicture &&
      other.share > 0.02 &&
      other.share < wholePage &&
      holds(look.box, other.box, this.page) &&
      words.every(word => word !== this.said.headingOf(slide)) &&
      this.timesOf(other, this.drawn) < often
    const key = keyOf(look)
    return this.drawn.every((drawn, i) => {
      const isHere = drawn.get(key)?.some(box => isNear(box, look.box))
      return !isHere || this.slides[i]?.pieces.some(piece => isBox(piece, i))
    })
  }

  private timesOf(look: SlideLook, slides: Map<string, Box[]>[]): number {
    const key = keyOf(look)
    return slides.filter(drawn => drawn.get(key)?.some(box => isNear(box, look.box))).length
  }

  /** Another slide has another picture at this place: both are what their slides show. */
  private changes(look: SlideLook, slide: number, isOuter: boolean): boolean {
    if (look.hasPicture && look.share >= wholePage)
      return !this.isFarewell(slide) && !this.grounds.belongs(slide, this.mayShowPhotographs(slide))
    if (!look.hasPicture || isOuter) return false
    return this.looks.some((others, i) => i !== slide && others.some(other => takesPlaceOf(other, look)))
  }
}

export const saidIn = ({ words }: SlidePiece) => words.flatMap(({ text, isField }) => (isField ? [] : text)).join(' ')

/** A line that ends in the box, or a dot on it. */
function holds(mark: Box, box: Box, page: Box): boolean {
  if (Math.max(mark.w, mark.h) < 0.02 * page.w) return liesInside(mark, box, 1)
  if (Math.min(mark.w, mark.h) > 3) return false
  const inside = areaOf(overlapOf({ ...mark, w: Math.max(1, mark.w), h: Math.max(1, mark.h) }, box))
  const isAcross = mark.w > mark.h
  const isStartIn = isAcross ? mark.x > box.x : mark.y > box.y
  const isEndIn = isAcross ? rightOf(mark) < rightOf(box) : bottomOf(mark) < bottomOf(box)
  return inside > 0 && isStartIn !== isEndIn
}

const faceOf = ({ whole, look }: SlidePiece) => whole ?? look

/** In one row, and of one size. */
function isBeside(one: SlidePiece, other: SlidePiece): boolean {
  const [box, next] = [faceOf(one)?.box, faceOf(other)?.box]
  return !!box && !!next && box.y === next.y && box.w === next.w && box.h === next.h
}
