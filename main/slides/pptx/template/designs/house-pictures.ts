// On the slides of a finished deck are pictures of its house and others of what it told.
import type { Box, Size } from '../../../../../shared/slides/elements'
import { isPerson } from '../../../../../shared/slides/names'
import {
  isGround,
  isInLogoPlace,
  isNameOnly,
  isOfficeIcon,
  manySlides,
  namesCustomer,
  namesLogo,
  showsOldTalk,
  showsOrnament,
  wholePage,
} from '../../../../../shared/slides/old-pictures'
import { isFarewell } from '../../../../../shared/slides/old-talk'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { type Leaf, leavesOf, treeOf } from './leaves'
import { overlaps } from './places'

export interface ReadSlide {
  slide: TemplateParts['slides'][number]
  leaves: Leaf[]
}

export class HousePictures {
  /** Those that some slide shows as a master or a layout does: with the same name. Other slides may have them without one. */
  private readonly logos: ReadonlySet<string>
  /** What a master or a layout shows: a slide that hides these may have some of it itself. */
  private readonly onSheets: ReadonlySet<string>
  /** What each master and layout says within one group. */
  private readonly groupedOnSheets: ReadonlySet<string>
  /** On each slide, its pictures once. */
  private readonly shown: string[]
  /** By slide: the picture behind all of it. */
  private readonly behind: (string | undefined)[]

  constructor(
    private readonly slides: ReadSlide[],
    private readonly size: TemplateParts['size'],
    private readonly sheets: TemplateDesign[],
    /** The number of the last slide, where what lies at the edges frames the page, too. */
    private readonly last: number,
  ) {
    const onSheets = sheets
      .flatMap(({ master, layouts }) => [master, ...layouts])
      .map(({ xml, rels }) => ({ leaves: leavesOf(treeOf(xml)), rels }))
    const drawn = onSheets.flatMap(({ leaves, rels }) => leaves.flatMap(leaf => (leaf.picture ? { leaf, rels } : [])))
    this.groupedOnSheets = new Set(onSheets.flatMap(({ leaves }) => leaves.map(leaf => saidInGroup(leaf, leaves))))
    const named = drawn.flatMap(({ leaf }) => (isNameOnly(leaf.told) ? leaf : []))
    const isLogo = (leaf: Leaf) => !!leaf.picture && this.isSmall(leaf) && named.some(logo => isSameLogo(logo, leaf))
    this.logos = new Set(slides.flatMap(({ leaves }, i) => leaves.filter(isLogo).map(leaf => this.partOf(leaf, i))))
    this.onSheets = new Set(drawn.flatMap(({ leaf, rels }) => rels[leaf.picture ?? ''] ?? []))
    this.shown = slides.flatMap(({ slide, leaves }) => [
      ...new Set(leaves.flatMap(({ picture }) => (picture === undefined ? [] : (slide.rels[picture] ?? [])))),
    ])
    this.behind = slides.map(({ slide, leaves }) => {
      const whole = leaves.flatMap(leaf => (this.shareOf(leaf) >= wholePage && leaf.picture) || [])
      return [...whole, groundPicture(slide.xml)].map(id => slide.rels[id])[0]
    })
  }

  has(leaf: Leaf, i: number): boolean {
    const { slide, leaves = [] } = this.slides[i] ?? {}
    const part = this.partOf(leaf, i)
    if (this.isOnSheet(part)) return true
    const [isSmall, isWhole] = [this.isSmall(leaf), this.shareOf(leaf) >= wholePage]
    if (isSmall && this.logos.has(part)) return true
    if (!isWhole && showsOldTalk(leaf.said, isSmall)) return false
    if (this.isAmongLogos(leaf, i) || this.isLoneLogo(leaf, i)) return true
    if (this.timesOf(leaf, i) > 1 && (this.isNamedAsHouse(leaf) || this.isEmblem(leaf, i))) return true
    const isFrame = ([0, this.last].includes(i) && !this.showsThing(leaf, i)) || this.isFarewell(i)
    if (isFrame && isAtEdges(leaf.box, this.size)) return true
    if (this.last > 0 && !leaf.told && isBand(leaf.box, this.size)) return true
    if (isWhole && this.isSoft(part, i)) return true
    if (isWhole && !this.isOnGround(i)) return false
    const page = { w: this.size.cx, h: this.size.cy }
    if (!slide || (isInLogoPlace(leaf.box, page) && showsLogo(slide, this.sheets, page))) return false
    if (isOfficeIcon(leaf.told)) return false
    // On a few slides of a talk that was given is what these tell of, unless it lies behind all of them.
    const often = this.slides.length > manySlides && !isWhole ? this.slides.length / 2 : 2
    const times = this.timesOf(leaf, i)
    return times >= often || (i === 0 && times > 1 && isProduct(leaf, slide, leaves, this.size))
  }

  /**
   * It lies behind all of its page or fills one side of it, belongs to what the cover or the last page shows, or is of what the
   * house makes: there it is part of the design, though a slide may have another in its place. Answers its path.
   */
  partOfPage(leaf: Leaf, i: number): string | undefined {
    if (leaf.kind !== 'picture' || showsOldTalk(leaf.said, true) || isPerson(leaf.told)) return undefined
    const isOfDesign =
      edgesOf(leaf.box, this.size) > 2 || this.isOfEnd(leaf, i) || (!this.isSmall(leaf) && this.isThingOfHouse(leaf, i))
    return isOfDesign ? this.partOf(leaf, i) || undefined : undefined
  }

  /** Several with words of their own are people or steps. A small one may be a face, unless the cover shows it as well. */
  private isOfEnd(leaf: Leaf, i: number): boolean {
    if (!this.isOuter(i)) return false
    const { leaves = [] } = this.slides[i] ?? {}
    const isLarge = (one: Leaf) => one.kind === 'picture' && !this.isSmall(one) && edgesOf(one.box, this.size) <= 2
    const isAlone = leaves.filter(isLarge).length === 1
    const isOnBoth = i > 0 && Object.values(this.slides[0]?.slide.rels ?? {}).includes(this.partOf(leaf, i))
    return isLarge(leaf) ? isAlone || !this.isCaptioned(leaf, leaves) : leaf.isPlaced && isOnBoth
  }

  /**
   * What a house makes has a name, and stands elsewhere on each slide that shows it. Stamps and customers' logos have one
   * place on all of them.
   */
  isThingOfHouse(leaf: Leaf, i: number): boolean {
    const { cx, cy } = this.size
    const { told, box } = leaf
    const part = this.partOf(leaf, i)
    if (!isNameOnly(told) || showsOldTalk(told, true) || isPerson(told) || namesCustomer(told)) return false
    if (isOfficeIcon(told) || (isPhotograph(part) && this.isSmall(leaf)) || isInLogoPlace(box, { w: cx, h: cy }))
      return false
    const all = this.slides.flatMap(({ slide, leaves }, other) =>
      other === i ? [] : leaves.filter(one => slide.rels[one.picture ?? ''] === part),
    )
    return all.length > 0 && all.every(one => Math.hypot(one.box.x - box.x, one.box.y - box.y) > 0.03 * cx)
  }

  /**
   * Who pays for its work or takes part in it stands on a house's cover or last page, each with a logo that needs no words.
   * Faces and steps have some beside them.
   */
  private isAmongLogos(leaf: Leaf, i: number): boolean {
    if (!this.isOuter(i)) return false
    const { leaves = [] } = this.slides[i] ?? {}
    const isLogo = (one: Leaf) =>
      one.kind === 'picture' &&
      this.isSmall(one) &&
      !isPerson(one.told) &&
      (namesLogo(one.said) || !isPhotograph(this.partOf(one, i))) &&
      !this.isCaptioned(one, leaves, 0.02 * this.size.cx)
    return isLogo(leaf) && leaves.filter(isLogo).length >= leastLogos
  }

  /**
   * The only one on a cover, on a last page or on each slide of a layout that has none itself: the house's own, of which
   * another version suits the dark panels there.
   */
  private isLoneLogo(leaf: Leaf, i: number): boolean {
    const { slide, leaves = [] } = this.slides[i] ?? {}
    const page = { w: this.size.cx, h: this.size.cy }
    const part = this.partOf(leaf, i)
    const isSmallPicture = (one: Leaf) => one.kind === 'picture' && !one.isPlaced && this.isSmall(one)
    const isLogo = namesLogo(leaf.told) || (!leaf.told && !isPhotograph(part) && isInLogoPlace(leaf.box, page))
    const isAlone = isSmallPicture(leaf) && leaves.filter(isSmallPicture).length === 1
    if (!slide || !isLogo || !isAlone || namesCustomer(leaf.said) || showsLogo(slide, this.sheets, page)) return false
    const alike = this.slides.filter(other => other.slide.layout === slide.layout)
    const showing = alike.filter(other => Object.values(other.slide.rels).includes(part))
    return this.isOuter(i) || (alike.length > 1 && showing.length === alike.length)
  }

  /** With words on it or right under it, or as near as this at its sides. */
  private isCaptioned({ box: { x, y, w, h } }: Leaf, leaves: Leaf[], aside = 0): boolean {
    const around = { x: x - aside, y, w: w + 2 * aside, h: h + 0.02 * this.size.cx }
    // A wide line under several is about all of them.
    const isOwn = (words: Box) => words.w < 2 * w || words.y + words.h / 2 < y + h
    return leaves.some(({ words, box }) => words && isOwn(box) && overlaps(box, around))
  }

  /** Whatever lies behind the thanks at its end sets a mood for any talk. */
  private isFarewell(i: number): boolean {
    return i > 0 && i === this.slides.length - 1 && !!this.slides[i]?.leaves.some(({ words }) => isFarewell(words))
  }

  /**
   * A machine, an animal or the like that comes again on the cover or the last page. Somebody drew it, and it is on both, or
   * the house says there that it works with such. Photographs stay only where a talk ends.
   */
  private isEmblem(leaf: Leaf, i: number): boolean {
    const end = this.slides.length - 1
    const { slide, leaves = [] } = this.slides[i] ?? {}
    const part = this.partOf(leaf, i)
    if (!this.isOuter(i) || this.isSmall(leaf) || !isNameOnly(leaf.told) || isPerson(leaf.told)) return false
    if (namesCustomer(leaf.told) || leaves.filter(({ picture }) => picture === leaf.picture).length > 1) return false
    const isOn = (at: number) => Object.values(this.slides[at]?.slide.rels ?? {}).includes(part)
    const isDrawn = !!slide?.drawings?.includes(part)
    return (isDrawn && isOn(0) && isOn(end)) || ((isDrawn || i === end) && this.isWhatHouseDoes(leaf.told))
  }

  /** "crane" at "Miller Crane Rental", as the cover has it in smaller letters than its title. */
  private isWhatHouseDoes(told: string): boolean {
    const cover = this.slides[0]?.leaves.filter(({ words }) => words) ?? []
    const largest = Math.max(...cover.map(({ size }) => size))
    const starts = told.toLowerCase().match(/(?<!\p{L})\p{L}{5}/gu) ?? []
    const said = cover.flatMap(({ size, words }) => (size < largest ? words.toLowerCase().split(/[^\p{L}]+/u) : []))
    return starts.some(start => said.some(word => word.startsWith(start)))
  }

  /** An animal or the like that the house is named after, as its last page says whom to call. */
  private isNamedAsHouse({ told }: Leaf): boolean {
    const isWhole = new RegExp(`(?<!\\p{L})${told.replace(/[^\p{L}\p{N} ]/gu, '.')}(?!\\p{L})`, 'u')
    const end = this.slides.at(-1)?.leaves ?? []
    return (
      isNameOnly(told) && !namesCustomer(told) && end.some(({ words }) => isWhole.test(words) && contact.test(words))
    )
  }

  /** Its name, where that is typed and grouped with an emblem: a layout has the same. */
  isInLogo(leaf: Leaf, i: number): boolean {
    const { cx, cy } = this.size
    const [group] = leaf.groups
    const said = saidInGroup(leaf, this.slides[i]?.leaves ?? [])
    return !!group && !!said && isInLogoPlace(group, { w: cx, h: cy }) && this.groupedOnSheets.has(said)
  }

  isOnSheet(part: string): boolean {
    return this.onSheets.has(part)
  }

  /** A house, a machine or a place, which another talk may not be about. */
  private showsThing(leaf: Leaf, i: number): boolean {
    const part = this.partOf(leaf, i)
    if (leaf.told) return !showsOrnament(leaf.told)
    return isPhotograph(part) && !this.isSoft(part, i) && this.shareOf(leaf) < wholePage
  }

  private isOnGround(i: number): boolean {
    if (this.isSoft(this.behind[i], i)) return true
    const shown = this.behind.flatMap((picture, other) => (picture === this.behind[i] ? other : []))
    return isGround(shown, this.slides.length)
  }

  /** It shows nothing, and can't be of an old talk. */
  private isSoft(part: string | undefined, i: number): boolean {
    return !!part && !!this.slides[i]?.slide.grounds?.includes(part)
  }

  isSmall(leaf: Leaf): boolean {
    return this.shareOf(leaf) < 0.08
  }

  timesOf(leaf: Leaf, i: number): number {
    const part = this.partOf(leaf, i)
    return this.shown.filter(other => other === part).length
  }

  /** The cover or the last page. */
  private isOuter(i: number): boolean {
    return i === 0 || i === this.slides.length - 1
  }

  /** The path of its picture. */
  private partOf({ picture = '' }: Leaf, i: number): string {
    return this.slides[i]?.slide.rels[picture] ?? ''
  }

  private shareOf({ box }: Leaf): number {
    return (box.w * box.h) / this.size.cx / this.size.cy
  }
}

/** By the largest group that it is in. */
const saidInGroup = ({ groups: [group] }: Leaf, leaves: Leaf[]) =>
  group ? leaves.flatMap(({ words, groups }) => (groups[0] === group && words) || []).join('\n') : ''

/** Fewer may be what the old talk showed. */
export const leastLogos = 3

export const isPhotograph = (part = '') => /\.jpe?g$/i.test(part)

/** A telephone number, or where to write. */
const contact = /@|www\.|\p{Nd}{3}[\p{Nd} .-]{4,}/u

/** Relationship id of the one in the slide's background. */
export const groundPicture = (xml: string) =>
  /<p:bg>.*?<a:blip\b[^<>]*\sr:embed="([^"]*)".*?<\/p:bg>/s.exec(xml)?.[1] ?? ''

/** The cover often shows a larger one. */
function isSameLogo(logo: Leaf, { told, box: { w, h } }: Leaf): boolean {
  return told === logo.told && Math.abs((w * logo.box.h) / (h * logo.box.w) - 1) < 0.05
}

/** The house's own comes from the layout: another one that was copied onto the slides by hand is a customer's. */
export function showsLogo({ layout, xml }: ReadSlide['slide'], sheets: TemplateDesign[], page: Size): boolean {
  const hidesMaster = (xml: string) => /<p:sld(?:Layout)?\s[^<>]*\bshowMasterSp="(?:0|false)"/.test(xml)
  const sheet = sheets.find(({ layouts }) => layouts.some(({ part }) => part === layout))
  const own = sheet?.layouts.find(({ part }) => part === layout)
  if (!sheet || !own || hidesMaster(xml)) return false
  return [own, ...(hidesMaster(own.xml) ? [] : [sheet.master])]
    .flatMap(part => leavesOf(treeOf(part.xml)))
    .some(({ picture, isPlaced, box }) => picture && !isPlaced && isInLogoPlace(box, page))
}

/**
 * Several of one size and one description are what the company shows of itself on its cover. Its products are cut out of
 * their pictures, which photographs of people aren't.
 */
function isProduct(
  { told, box, picture = '' }: Leaf,
  { rels }: ReadSlide['slide'],
  leaves: Leaf[],
  { cx, cy }: TemplateParts['size'],
): boolean {
  const isAlike = (other: Leaf) =>
    other.told === told && Math.abs(other.box.w - box.w) < 0.01 * cx && Math.abs(other.box.h - box.h) < 0.01 * cy
  const isOther = !told || namesCustomer(told) || /logo/i.test(told) || isPhotograph(rels[picture])
  return !isOther && box.h > 0.2 * cy && leaves.filter(isAlike).length > 2
}

/** From edge to edge, and low: nobody cuts a photograph so. */
const isBand = ({ x, w, h }: Box, { cx, cy }: TemplateParts['size']) =>
  x <= 0.01 * cx && x + w >= 0.99 * cx && h < 0.35 * cy

/** What fills the page or reaches over its corner frames it. */
const isAtEdges = (box: Box, size: TemplateParts['size']) => edgesOf(box, size) >= 2

/** How many of the page's edges it reaches. */
function edgesOf({ x, y, w, h }: Box, { cx, cy }: TemplateParts['size']): number {
  const edges = [x <= 0.01 * cx, y <= 0.01 * cy, x + w >= 0.99 * cx, y + h >= 0.99 * cy]
  return edges.filter(Boolean).length
}
