import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { namesHouse, namesSpeaker } from '../../../../shared/slides/names'
import { isGround, isInLogoPlace, manySlides } from '../../../../shared/slides/old-pictures'
import { isStamp, isUnfinished } from '../../../../shared/slides/old-talk'
import {
  areaOf,
  bottomOf,
  liesInside,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
} from '../../layouts/pieces/geometry'
import { type ExampleSlide, type SlideLook, type SlidePiece, type SlideWord, smallPicture } from './example-slide'
import { isContents, isFarewell, isHouseMark, isOfOneTalk, sectionNumber, wordmark } from './old-words'

/** From this share on, a picture lies behind the whole slide. */
export const wholePage = 0.8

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
  /** By slide: the picture behind all of it, as its background or as a shape of that size. */
  private readonly grounds: (string | undefined)[]
  /** What the words say that return and belong to the look: neither a stamp nor the title of the old talk. */
  private readonly names: Set<string>

  constructor(
    private readonly slides: ExampleSlide[],
    private readonly page: Box,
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
    this.grounds = slides.map(({ bg }, i) => {
      const whole = this.looks[i]?.filter(({ hasPicture, share }) => hasPicture && share >= wholePage) ?? []
      return [...whole.flatMap(({ els }) => els), bg].flatMap(one => (one?.t === 'image' ? one.src : []))[0]
    })
    const talk = this.largest(0)?.text
    const returning = slides.flatMap(({ pieces }, i) =>
      pieces.filter(one => saidIn(one) && this.returns(one, i) && !one.words.some(word => isPassing(word, page))),
    )
    const others = this.namingHouse(returning)
    const isHouse = others.length === 0 && wordmark.test(talk ?? '')
    this.names = new Set((isHouse ? returning : others).map(saidIn))
  }

  /** Any other line that was typed on the slides of a talk may tell of its occasion, its guests or its project. */
  private namingHouse(returning: SlidePiece[]): SlidePiece[] {
    const talk = this.largest(0)?.text
    // A house has its own name in the margin there.
    const isInMiddle = ({ box }: SlideWord) => box.y > 0.2 * this.page.h && bottomOf(box) < 0.85 * this.page.h
    const onCover = this.wordsOn(0).flatMap(word => (isInMiddle(word) ? word.text : []))
    const said = this.slides.flatMap((_, i) => this.wordsOn(i).map(({ text }) => text.toLowerCase()))
    const addresses = said.flatMap(text => text.match(address) ?? []).join(' ')
    const isInAddress = (text: string) =>
      text.split(/[^\p{L}]+/u).some(word => word.length > 4 && addresses.includes(word.toLowerCase()))
    const isOfHouse = ({ text, ph }: SlideWord) =>
      !this.isGiven || !!ph || namesHouse(text) || wordmark.test(text) || isInAddress(text)
    const isOfTalk = (text: string) => (!!talk && text.includes(talk)) || namesSpeaker(text, onCover)
    return returning.filter(({ words }) =>
      words.every(word => word.isField || (isOfHouse(word) && !isOfTalk(word.text))),
    )
  }

  /** Such as the company's name at the foot, which the cover and the last page may have at another place. */
  isFixture(piece: SlidePiece, slide: number): boolean {
    const { whole } = piece
    const isMark = slide === 0 && this.isGiven && !!whole && isHouseMark(saidIn(piece), whole.box, this.page)
    if (isMark && !this.saysMost(piece, slide)) return true
    const isPlaced = this.isOuter(slide) || this.returns(piece, slide)
    const isNumber = piece.words.length > 0 && piece.words.every(({ isField }) => isField)
    if (isNumber && this.returns(piece, slide)) return true
    return !!piece.whole && isPlaced && this.names.has(saidIn(piece)) && !this.saysMost(piece, slide)
  }

  /** The same words at the same place near an edge, or aslant: they say nothing of this slide. */
  returns(piece: SlidePiece, slide: number): boolean {
    const { whole, words } = piece
    const isAside = !!whole && ((whole.edge && whole.share < 0.1) || words.some(({ isAslant }) => isAslant))
    if (!isAside || words.length === 0 || this.saysMost(piece, slide)) return false
    const often = this.slides.length < 5 ? 2 : Math.max(3, this.slides.length / 2 - 1)
    return this.timesOf(whole, this.drawn) >= often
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
  private chapterNumber(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    const isLarge = (word: SlideWord) => word.size >= 20 && !word.isField && !this.isNumber(word, slide)
    const [number, ...others] = words.filter(word => sectionNumber.test(word.text) && isLarge(word))
    return words.length <= 4 && others.length === 0 && !this.isOuter(slide) ? number : undefined
  }

  /** One of several names or marks in a row: the chapters of the old talk, of which each slide may stress another. */
  isChapter(piece: SlidePiece, slide: number): boolean {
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

  private thanks(slide: number): boolean {
    return !!this.slides[slide]?.pieces.some(({ words }) => words.some(({ text }) => isFarewell(text)))
  }

  /** The cover or the last page, which has a design of its own. Many templates end with a usual page. */
  private isOuter(slide: number): boolean {
    return slide === 0 || (slide === this.slides.length - 1 && !this.isUsual(slide))
  }

  /** Its heading stands where the others have theirs, or where a layout for content that is drawn itself has it. */
  private isUsual(slide: number): boolean {
    const { layout, pieces } = this.slides[slide] ?? {}
    const title = pieces?.flatMap(({ words }) => words).find(({ ph }) => ph === 'title')
    const isForContent = !!layout && layout.deco.length > 0 && !/^(title|secHead)$/.test(layout.type)
    const place = isForContent ? layout.title : undefined
    const isInPlace = !!title && !!place && isNear(title.box, place)
    const heading = title ?? this.largest(slide)
    return slide > 0 && (isInPlace || (!!heading && this.hasAlike(heading, slide)))
  }

  private saysMost({ words }: SlidePiece, slide: number): boolean {
    const largest = this.largest(slide)
    return !!largest && words.includes(largest)
  }

  /** The first of a slide's largest words. */
  private largest(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    return words.toSorted((a, b) => b.size - a.size)[0]
  }

  keepsGround({ bg }: ExampleSlide, slide: number): boolean {
    const isSame = (other: SlideElement | undefined) =>
      other?.t === 'image' && bg?.t === 'image' && other.src === bg.src
    const returns = this.slides.some((other, i) => i !== slide && isSame(other.bg))
    return bg?.t !== 'image' || (returns && this.isOnGround(slide)) || this.hasGround(slide)
  }

  private isOnGround(slide: number): boolean {
    const shown = this.grounds.flatMap((ground, i) => (ground === this.grounds[slide] ? i : []))
    return isGround(shown, this.slides.length)
  }

  /**
   * Pictures behind whole slides are what these show when each has another. Where one of them returns, all are grounds:
   * sections and quotes have their own. Only among the slides of a talk that was given, photographs may be as large.
   */
  private hasGround(slide: number): boolean {
    const isOfDesign = (!!this.usualGround() || this.isVeiled(slide)) && (!this.isGiven || this.isOuter(slide))
    return (
      isOfDesign || (this.isOnGround(slide) && this.grounds.every(other => !other || other === this.grounds[slide]))
    )
  }

  /** Something lies over the whole picture, so that words can stand on it. */
  private isVeiled(slide: number): boolean {
    const over = this.looks[slide]?.filter(({ hasPicture, share }) => !hasPicture && share >= wholePage) ?? []
    return over.some(({ els }) => /"alpha":0?\.\d|(fill|stop)-opacity/.test(JSON.stringify(els)))
  }

  hasOtherGround(slide: number): boolean {
    const [own, usual] = [this.grounds[slide], this.usualGround()]
    return !!own && !!usual && own !== usual && this.hasGround(slide)
  }

  /** The one behind most inner slides that have any, if it returns. */
  private usualGround(): string | undefined {
    const inner = this.grounds.slice(1, -1).flatMap(ground => ground ?? [])
    const timesOf = (ground: string) => inner.filter(other => other === ground).length
    const [usual] = inner.toSorted((a, b) => timesOf(b) - timesOf(a))
    return usual && timesOf(usual) > 1 ? usual : undefined
  }

  /** What the new slide may take of this piece. */
  ownLook({ look, words }: SlidePiece, slide: number): SlideLook | undefined {
    if (!look || this.isOfGuest(look, slide) || this.isBetweenRows(look, slide)) return undefined
    if (this.isLogo(look)) return look
    const { box, share: size } = look
    // Without its words a label says nothing, while a banner, a card or the ground of a page number waits for others.
    const chapter = this.chapterNumber(slide)
    const isForNumber = words.some(word => this.isNumber(word, slide) || word === chapter)
    if (words.length > 0 && !isForNumber && this.isMessage(look, slide)) return undefined
    if (words.length > 0 && !isForNumber && size < 0.05 && box.w < 0.4 * this.page.w) return undefined
    const isOuter = this.isOuter(slide)
    if (isOuter ? this.isAmongLines(look, slide) : this.isEdgeOfMessage(look, slide)) return undefined
    if (isUpright(look, this.page) && isContents(this.wordsOn(slide)) && this.hasSidePanel(slide)) return look
    const inner = this.drawn.filter((_, i) => !this.isOuter(i))
    const saysMuch = this.wordsOn(slide).length > 4
    const isShown = look.hasPicture && !look.edge && size > 0.05
    if (this.isOfSpeaker(look, slide)) return undefined
    if (look.hasPicture && look.share >= wholePage && !this.isOnGround(slide)) return undefined
    // Who leads a chapter may be in the corner of each of its slides.
    const isOfSome = look.hasPicture && size < wholePage && this.isGiven
    const often = isOuter ? 2 : Math.max(2, isOfSome ? inner.length / 2 : isShown || saysMuch ? inner.length / 3 : 2)
    if (this.timesOf(look, isOuter ? this.drawn : inner) >= often) return look
    // The last slide of a template is often its only page of content, and the picture there an example.
    if (isShown && slide > 0 && !this.thanks(slide)) return undefined
    const fillsFrame = this.slides.some(({ layout }) => layout.pictures.some(frame => covers(frame, box)))
    if (look.hasPicture && fillsFrame) return undefined
    if (this.changes(look, slide, isOuter) || (this.isGiven && isShown)) return undefined
    const isBetweenWords = this.isRead(slide) && box.y > 0.2 * this.page.h && bottomOf(box) < 0.86 * this.page.h
    const frames =
      look.edge &&
      !isBetweenWords &&
      !this.isUsual(slide) &&
      !(this.isGiven && (look.hasPicture || saysMuch || this.isRead(slide) || isUprightInMidst(look, this.page)))
    const isOwnPage = (isOuter && !this.isRead(slide)) || chapter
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
    return hasLogo && (this.isLogo(look) || (isSmall && this.isGiven && this.isOuter(slide)))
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
    const { w, h } = this.page
    const isAlike = ({ hasPicture, share, box }: SlideLook, other: SlideLook) =>
      hasPicture &&
      share < 0.08 &&
      picturesIn(look) === picturesIn(other) &&
      Math.abs(box.x - other.box.x) < 0.06 * w &&
      Math.abs(box.y - other.box.y) < 0.06 * h &&
      Math.abs(box.w - other.box.w) < 0.2 * box.w
    const middle = middleDown(look.box) / h
    const count = this.looks.filter(others => others.some(other => isAlike(look, other))).length
    return (middle < 0.2 || middle > 0.85) && count >= Math.max(3, 0.6 * this.slides.length)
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

  /** More is said there than on a cover: what is drawn between the words belongs to them. */
  private isRead(slide: number): boolean {
    const words = this.wordsOn(slide)
    const heading = this.headingOf(slide)
    // On many a cover stand its speakers with all that they are.
    const isCover = slide === 0 && !!heading && !this.hasAlike(heading, slide)
    return words.length > 8 || words.map(({ text }) => text).join('').length > (isCover ? 450 : 250)
  }

  /** A box for a sentence about this page. A band at an edge, and what the heading stands on, belong to the look. */
  private isMessage({ box, held }: SlideLook, slide: number): boolean {
    const isBand = box.x <= 2 && rightOf(box) >= this.page.w - 2
    const heading = this.headingOf(slide)
    return !isBand && box.h < 0.2 * this.page.h && !this.isOuter(slide) && held.every(word => word !== heading)
  }

  /** The thin bar at the start of such a box. */
  private isEdgeOfMessage({ box }: SlideLook, slide: number): boolean {
    const isAsHigh = (other: Box) => Math.abs(other.y - box.y) < 8 && Math.abs(bottomOf(other) - bottomOf(box)) < 8
    const isBar = box.w <= 6 && box.h > 20 && box.h < 0.2 * this.page.h
    return isBar && this.wordsOn(slide).some(word => word !== this.headingOf(slide) && isAsHigh(word.box))
  }

  /** A short rule between what stands under the title and who speaks: new words need another place for it. */
  private isAmongLines({ box, hasPicture }: SlideLook, slide: number): boolean {
    if (hasPicture || box.h > 6 || box.w > 0.1 * this.page.w) return false
    const near = this.wordsOn(slide).filter(word => word.box.x < rightOf(box) && rightOf(word.box) > box.x)
    const above = near.filter(word => middleDown(word.box) < box.y)
    return above.length >= 2 && near.length > above.length
  }

  private wordsOn(slide: number): SlideWord[] {
    return this.slides[slide]?.pieces.flatMap(piece => piece.words) ?? []
  }

  private headingOf(slide: number): SlideWord | undefined {
    const words = this.wordsOn(slide)
    return words.find(({ ph }) => ph === 'title' || ph === 'ctrTitle') ?? this.largest(slide)
  }

  /** Drawn into a free place of a talk that was given: neither at an edge nor thin as a rule, and no words stand on it. */
  private isClipArt({ edge, hasPicture, box }: SlideLook, slide: number): boolean {
    const isRule = Math.min(box.w, box.h) < 12 && Math.max(box.w, box.h) > 60
    const { w, h } = this.page
    const reachesOut = box.x <= 0 || box.y <= 0 || rightOf(box) >= w - 0.5 || bottomOf(box) >= h - 0.5
    if (!this.isGiven || edge || hasPicture || isRule || reachesOut) return false
    const words = this.wordsOn(slide)
    return !words.some(word => areaOf(overlapOf(word.box, box)) > 0.5 * areaOf(word.box))
  }

  private hasSidePanel(slide: number): boolean {
    return !!this.looks[slide]?.some(look => isSidePanel(look, this.page))
  }

  private timesOf(look: SlideLook, slides: Map<string, Box[]>[]): number {
    const key = keyOf(look)
    return slides.filter(drawn => drawn.get(key)?.some(box => isNear(box, look.box))).length
  }

  /** Another slide has another picture at this place: both are what their slides show. */
  private changes(look: SlideLook, slide: number, isOuter: boolean): boolean {
    if (look.hasPicture && look.share >= wholePage) return !this.hasGround(slide)
    if (!look.hasPicture || isOuter) return false
    return this.looks.some((others, i) => i !== slide && others.some(other => takesPlaceOf(other, look)))
  }
}

export const saidIn = ({ words }: SlidePiece) => words.flatMap(({ text, isField }) => (isField ? [] : text)).join(' ')

const isNear = (one: Box, other: Box) => Math.abs(one.x - other.x) < 3 && Math.abs(one.y - other.y) < 3

const faceOf = ({ whole, look }: SlidePiece) => whole ?? look

/** In one row, and of one size. */
function isBeside(one: SlidePiece, other: SlidePiece): boolean {
  const [box, next] = [faceOf(one)?.box, faceOf(other)?.box]
  return !!box && !!next && box.y === next.y && box.w === next.w && box.h === next.h
}

/** The drawing without its place, which a hand never hits exactly. */
function keyOf({ els, box }: SlideLook): string {
  const origin: Record<string, number> = { x: box.x, x1: box.x, x2: box.x, y: box.y, y1: box.y, y2: box.y }
  return JSON.stringify(els, (name, value) => {
    if (typeof value !== 'number') return value
    const own = value - (origin[name] ?? 0)
    return own > 2 || name in origin ? Math.round(own) : own
  })
}

export const isLike = (look: SlideLook) => (other: SlideLook) =>
  keyOf(look) === keyOf(other) && isNear(look.box, other.box)

const picturesIn = ({ els }: Pick<SlideLook, 'els'>) =>
  JSON.stringify(els.map(one => (one.t === 'image' ? one.src : '')))

function takesPlaceOf(other: SlideLook, look: SlideLook): boolean {
  return other.hasPicture && picturesIn(other) !== picturesIn(look) && covers(other.box, look.box)
}

/** Two boxes are much the same. */
function covers(one: Box, other: Box): boolean {
  return areaOf(overlapOf(one, other)) > 0.6 * Math.max(areaOf(one), areaOf(other))
}

/** A thin line up and down within the content, as it marks a time in a chart. */
function isUprightInMidst({ box }: SlideLook, { w, h }: Box): boolean {
  const isInside = box.x > 0.1 * w && rightOf(box) < 0.9 * w && box.y > 0.1 * h && bottomOf(box) < 0.86 * h
  return isInside && box.w < 4 && box.h > 0.35 * h
}

/** It goes along one side of the page, from edge to edge. */
export function isSidePanel(look: SlideLook, page: Box): boolean {
  const { box } = look
  const isAtSide = box.x <= 2 !== rightOf(box) >= page.w - 2
  return isUpright(look, page) && isAtSide && box.w >= 0.15 * page.w
}

/** From the upper edge of the page to the lower one, as a panel and the stripe beside it. */
function isUpright({ box, held, hasPicture }: SlideLook, page: Box): boolean {
  return !hasPicture && held.length === 0 && box.y <= 2 && bottomOf(box) >= page.h - 2 && box.w < 0.6 * page.w
}
