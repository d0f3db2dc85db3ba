import type { BulletItem, DeckSpec, PlaceContent, SlideOf } from '../../../../shared/slides/deck'
import type { Box, Size } from '../../../../shared/slides/elements'
import type { OwnGround } from '../../../../shared/slides/own-ground'
import { footTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { FilledPage, PagePlace, TemplatePage } from '../../../../shared/slides/template-pages'
import { dateOf, footerOf } from '../../layouts/pieces/footer'
import { areBeside, liesInside } from '../../layouts/pieces/geometry'
import { sourceOf } from '../../stage/stage'
import { saidBy } from '../drawing/text'
import { isHeaded, layoutsOf } from '../layouts'
import { child, children, descendants, make, placeholderOf } from '../nodes'
import { countPage } from '../sheet'
import { wordBox } from '../word-box'
import { drawnPage } from './draw-page'
import { keepInMiddle, type MeasuredWords, makeSmaller, measureWords, scaleToFit } from './fit-words'
import { listPages } from './list-pages'
import { copyOf, type OpenPage, openPage, shapesIn } from './page-tree'
import { asMostTitles, writeLines } from './write-lines'

/** What a slide has besides its own words. */
export interface PageFacts {
  number: number
  footer: string
  date: string
  /** The sizes of pictures by address. */
  sizes: ReadonlyMap<string, Size>
  /** The size of the company's titles, and that of the deck's. */
  titles: { from: number; to: number }
}

export interface FilledSlide {
  page: FilledPage
  /** The path of its layout. */
  part: string
  /** What is drawn on it stands on that. */
  ground?: OwnGround
  /** Words that are much smaller now, as they are too many. */
  crowded: string[]
  /** Charts, tables and the like, which are drawn over the page where the old ones were. */
  drawn: { box: Box; content: PlaceContent }[]
}

/** The slides of a deck that are made of the template's own pages, by their place in the deck. */
export function fillPages(
  deck: DeckSpec,
  template: TemplateParts,
  sizes: ReadonlyMap<string, Size>,
  titles = { from: 1, to: 1 },
): Map<number, FilledSlide> {
  const filled = new Map<number, FilledSlide>()
  if (!deck.slides.some(({ layout }) => layout === 'design')) return filled
  const pages = listPages(template)
  const feet = { footer: footerOf(deck), date: dateOf(deck) }
  for (const [i, slide] of deck.slides.entries()) {
    const page = slide.layout === 'design' && pages.find(({ name }) => name === slide.design)
    const made = page && fillPage(template, page, slide, { number: i + 1, ...feet, sizes, titles })
    if (made) filled.set(i, made)
  }
  return filled
}

/** Makes a new slide of a page: what stood in its places gives way to what the slide says. */
function fillPage(
  template: TemplateParts,
  source: TemplatePage,
  slide: SlideOf<'design'>,
  facts: PageFacts,
): FilledSlide | undefined {
  const page = openPage(template, source)
  if (!page) return undefined
  const shapes = shapesIn(page.tree)
  // What somebody wrote about the old pictures.
  for (const about of descendants(page.tree, 'cNvPr'))
    for (const name of ['descr', 'title']) about.removeAttribute(name)
  const rest = source.places.filter(({ kind }) => kind !== 'title')
  const drawn: FilledSlide['drawn'] = []
  const layout = layoutsOf(template).find(({ part }) => part === source.layout)
  const written: { shape: Element; place: PagePlace; old?: MeasuredWords; size?: number; scale: number }[] = []
  for (const place of source.places) {
    const shape = shapes[place.order]
    if (!shape) continue
    const content =
      place.kind === 'title' ? { text: withoutLoneWord(slide.title) } : (slide.places?.[rest.indexOf(place)] ?? {})
    const words = wordsOf(content) ?? (place.isFoot && facts.footer ? facts.footer : undefined)
    const picture = 'image' in content ? content.image : undefined
    if (words && child(shape, 'txBody')) {
      const old = measureWords(shape, page)
      if (place.kind === 'title' && page.isEmpty && layout && isHeaded(layout)) asMostTitles(shape, page)
      const beside = source.places.filter(({ kind, box }) => kind === 'text' && areBeside(box, place.box))
      writeLines(shape, words, page, beside.length > 2)
      const next = rest.indexOf(place) + 1
      const below = page.isEmpty && place.isLine && next && shapes[rest[next]?.order ?? -1]
      if (below && Array.isArray(wordsOf(slide.places?.[next] ?? {}))) asHeading(shape, below, page)
      const size = wordBox(shape, page)?.size
      written.push({ shape, place, old, size, scale: scaleToFit(shape, old, page, place.kind === 'title') })
    } else if (picture && place.kind === 'picture')
      showPicture(shape, picture, { ...place.box, says: slide.title }, page, facts)
    else {
      shape.remove()
      if (Object.values(content).some(Boolean)) drawn.push({ box: place.box, content })
    }
  }
  // What was alike stays alike.
  for (const { shape, place, old, size, scale } of written) {
    const alike = written.filter(other => size === other.size && isLike(place, other.place)).map(other => other.scale)
    const { from, to } = facts.titles
    // A cover's may be larger.
    const isOneOfMany = place.kind === 'title' && size === from && facts.number > 1
    makeSmaller(shape, Math.min(scale, ...alike, isOneOfMany ? to / from : 1), page)
    keepInMiddle(shape, place.kind === 'title' ? undefined : old, page)
  }
  writeFeet(page, facts)
  const crowded = written.flatMap(({ shape, scale }) => (scale < 0.7 ? saidBy(shape).replaceAll('\n', ' ') : []))
  return { page: finished(page, facts.number), part: source.layout, crowded, drawn }
}

/** A line over points would read as one of them if it were not bold, and at least as large. */
function asHeading(shape: Element, points: Element, page: OpenPage): void {
  const size = Math.max(...[shape, points].map(one => wordBox(one, page)?.size ?? 0))
  const look = { b: '1', sz: `${Math.round(size / (127 * page.context.k))}` }
  for (const one of descendants(shape, 'rPr'))
    for (const [name, value] of Object.entries(look)) one.setAttribute(name, value)
}

/** A short last word would look lost on a line of its own. */
const withoutLoneWord = (title = '') => title.replace(/ (?=\S{1,8}$)/, '\u00a0')

const isLike = ({ kind, box }: PagePlace, other: PagePlace) => kind === other.kind && Math.abs(box.h - other.box.h) < 4

const wordsOf = (content: PlaceContent): string | BulletItem[] | undefined =>
  'layout' in content ? undefined : (content.bullets ?? (content.text || undefined))

/** The footer, the day and the number. */
function writeFeet(page: OpenPage, { number, footer, date }: PageFacts): void {
  countPage(page.tree, number)
  for (const shape of shapesIn(page.tree)) {
    const { type = '' } = placeholderOf(shape) ?? {}
    const words = type === 'ftr' ? footer : type === 'dt' ? date : undefined
    if (words) {
      writeLines(shape, words, page)
      child(shape, 'txBody', 'bodyPr')?.setAttribute('wrap', 'none')
      makeSmaller(shape, scaleToFit(shape, undefined, page), page)
    } else if (words === '') shape.remove()
  }
}

/** In the frame of the old one, of which it fills all. Where that would cut off little, it is seen whole. */
function showPicture(
  shape: Element,
  address: string,
  box: Box & { says?: string },
  page: OpenPage,
  facts: PageFacts,
): void {
  const picture = shape.localName === 'pic' ? shape : asPicture(shape)
  child(picture, 'nvPicPr', 'cNvPr')?.setAttribute('descr', box.says ?? '')
  const fill = child(picture, 'blipFill')
  const blip = child(fill, 'blip')
  if (!fill || !blip) return
  blip.setAttributeNS(relationships, 'r:embed', address)
  child(blip, 'extLst')?.remove()
  child(fill, 'srcRect')?.remove()
  const { w, h } = facts.sizes.get(address) ?? box
  const [wide, high] = [(w / h) * (box.h / box.w), (h / w) * (box.w / box.h)]
  const end = Math.max(wide, high) < 1.2 && liesInside(box, page.context.page, -1) ? Math.min : Math.max
  const cut = (by: number) => `${Math.round(50_000 * (1 - 1 / end(1, by)))}`
  blip.after(make(fill, 'a:srcRect', { l: cut(wide), r: cut(wide), t: cut(high), b: cut(high) }))
  page.context.rels = { ...page.context.rels, [address]: address }
  const { media } = page.template
  page.template = { ...page.template, media: { ...media, [address]: sourceOf(address, { templateMedia: media }) } }
}

const relationships = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/** An empty place for one becomes one. */
function asPicture(shape: Element): Element {
  const about = child(shape, 'nvSpPr')
  child(about, 'cNvSpPr')?.replaceWith(make(shape, 'p:cNvPicPr'))
  const stretch = make(shape, 'a:stretch', {}, make(shape, 'a:fillRect'))
  const fill = make(shape, 'p:blipFill', {}, make(shape, 'a:blip'), stretch)
  const picture = make(shape, 'p:pic', {}, make(shape, 'p:nvPicPr', {}, ...children(about)), fill)
  picture.append(...children(shape, 'spPr'))
  shape.replaceWith(picture)
  return picture
}

function finished(page: OpenPage, number: number): FilledPage {
  const { tree } = page
  const shapes = children(tree).filter(({ localName }) => !/^(?:nvGrpSpPr|grpSpPr|extLst)$/.test(localName))
  return {
    copy: copyOf(page, `page ${number}`, shapes),
    html: drawnPage(tree, page),
    words: shapesIn(tree).flatMap(shape => {
      const isAtFoot = footTypes.includes(placeholderOf(shape)?.type ?? '')
      const measured = !isAtFoot && child(shape, 'txBody') && measureWords(shape, page)
      return measured ? { ...measured, text: saidBy(shape) } : []
    }),
  }
}
