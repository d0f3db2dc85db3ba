import { childOf, elementsOf, parseXml } from '../../../../../shared/office/xml'
import { isFarewell } from '../../../../../shared/slides/old-talk'
import { titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { groundPicture, leastLogos } from './house-pictures'
import { type Chain, inheritedBy, markOf, said } from './inherited'
import { type Leaf, treeOf } from './leaves'
import { officeAddresses } from './office-addresses'
import type { OwnSlides } from './own-slides'
import { frameOf, isOn, numberIn } from './places'
import { countDrawn } from './slide-designs'

/**
 * Many people set their cover and their last page on the slides themselves, over layouts that are plainer. `ends`: the
 * paths of the file's first and last slide. `forms`: the slides with parts alike.
 */
export function readOwnEnds(
  { read: slides, designs, size, sheets }: OwnSlides,
  ends: (string | undefined)[],
  forms: NamedDesign[] = [],
): NamedDesign[] {
  if (slides.length < 5) return []
  const read = slides.map(({ slide, leaves, chain }) => {
    return { slide, leaves, chain, ground: groundOf(slide), title: ownTitle(slide.xml, leaves, chain, size) }
  })
  return ends.flatMap((part, i) => {
    const design = designs.find(one => one.slide === part)
    const own = read.find(({ slide }) => slide.part === part)
    if (!design || !own) return []
    const form = forms.find(({ slide }) => slide === part)
    const isOnlyOne = slides.filter(({ slide }) => slide.layout === own.slide.layout).length === 1
    const saysFarewell = own.leaves.some(({ words }) => isFarewell(words))
    // Dates or steps that are drawn beside its thanks are how they end a talk: the bare layout would leave them out.
    const isClosing = isOnlyOne && (addsToTitle(own.leaves, own.chain) || (!!form?.parts && saysFarewell))
    if (i > 0 && (isClosing || isForContacts(form ?? design, own.leaves) || officeAddresses(own.leaves).length > 0))
      return { ...(form ?? design), end: 'last' as const }
    const staying = (order: number) => design.places.every(place => place.order !== order)
    const said = own.leaves.filter(({ kind }, order) => kind !== 'words' || !staying(order))
    // Where a cover has its look from nowhere else, it may name who speaks, where and when, each with a label.
    if (!saysLittle(said, i === 0 && isBare(own.slide.layout, sheets) ? 12 : 6)) return []
    const inner = read.slice(1, -1)
    // What the usual pages have as well makes no cover. The first page of a part may look the same.
    const isOwn = (kind: 'ground' | 'title') =>
      !!own[kind] && inner.filter(other => other[kind] === own[kind]).length <= inner.length / 5
    const stays = ({ picture }: Leaf, order: number) =>
      !!picture && !design.places.some(place => place.order === order && !place.housePicture)
    const isBehind = (leaf: Leaf, order: number) =>
      leaf.box.w * leaf.box.h > 0.2 * size.cx * size.cy && stays(leaf, order)
    const isLogo = (leaf: Leaf, order: number) => !leaf.isPlaced && !design.gone?.includes(order) && stays(leaf, order)
    const isDesigned =
      isOwn('ground') ||
      isOwn('title') ||
      own.leaves.some(isBehind) ||
      own.leaves.filter(isLogo).length >= leastLogos ||
      showsDrawing(own.leaves, size)
    if (isDesigned) return { ...design, end: i === 0 ? ('cover' as const) : ('last' as const) }
    // Its layout has that look already, whatever it is called: the model is told of that.
    return i > 0 && !form && isOnlyOne && saysFarewell ? { ...design, end: 'last' as const, isUntold: true } : []
  })
}

/** Its layout has a title, not even a foot, and nothing for what people say there besides. */
const addsToTitle = (leaves: Leaf[], { layout }: Chain) =>
  layout.length === 1 &&
  layout.every(shape => titleTypes.includes(said(markOf(shape), 'type'))) &&
  leaves.some(({ kind, isPlaced }) => kind === 'words' && !isPlaced) &&
  !leaves.some(({ kind }) => /chart|table/.test(kind))

/** It shows nothing but places. */
function isBare(part: string, sheets: TemplateDesign[]): boolean {
  const layout = sheets.flatMap(({ layouts }) => layouts).find(one => one.part === part)
  return !!layout && countDrawn(layout.xml) === 0 && !groundPicture(layout.xml)
}

/** Several shapes that say nothing, or a picture with what is drawn around it, that take much of the page. */
function showsDrawing(leaves: Leaf[], { cx, cy }: TemplateParts['size']): boolean {
  const shapes = leaves.filter(({ kind, box }) => ['drawn', 'picture'].includes(kind) && box.w > 0 && box.h > 0)
  const [lefts, tops] = [shapes.map(({ box }) => box.x), shapes.map(({ box }) => box.y)]
  const w = Math.max(...shapes.map(({ box }) => box.x + box.w)) - Math.min(...lefts)
  const h = Math.max(...shapes.map(({ box }) => box.y + box.h)) - Math.min(...tops)
  const hasPicture = shapes.some(({ kind, isPlaced }) => kind === 'picture' && !isPlaced)
  return (hasPicture || shapes.length > 4) && w * h > 0.1 * cx * cy && Math.min(w / cx, h / cy) > 0.15
}

const hasAddress = (leaf: Leaf | undefined) => /\S@\S+\.\S/.test(leaf?.words ?? '')

/** Whom to write to, in fields that were drawn for it, and at most twice as much of dates or of what the talk was for. */
function isForContacts({ parts, gone = [] }: NamedDesign, leaves: Leaf[]): boolean {
  if (parts) return parts.every(part => part.some(order => hasAddress(leaves[order])))
  // Beside faces that are gone, names would stand next to holes.
  const lacksFaces = gone.some(order => leaves[order]?.kind === 'picture')
  const texts = leaves.filter(({ kind, isTitle, isAtFoot }) => kind === 'words' && !isTitle && !isAtFoot)
  const drawn = texts.filter(({ isPlaced }) => !isPlaced)
  const lettersOf = (fields: Leaf[]) => fields.map(({ words }) => words).join('').length
  const isMain = drawn.length < 6 && 3 * lettersOf(drawn) >= lettersOf(texts) && lettersOf(texts) <= 500
  return isMain && drawn.some(hasAddress) && !lacksFaces && !leaves.some(({ kind }) => /chart|table/.test(kind))
}

/** Whoever asks for a layout that was made for covers or for last pages gets what the company's people made of it. */
export function withOwnEnds(ends: NamedDesign[], designs: NamedDesign[], sheets: TemplateDesign[]): NamedDesign[] {
  const [cover, last] = (['cover', 'last'] as const).map(kind => ends.find(({ end }) => end === kind))
  const layouts = sheets.flatMap(sheet => sheet.layouts)
  const isForCover = ({ part }: NamedDesign) =>
    layouts.some(layout => layout.part === part && /<p:sldLayout\s[^<>]*\btype="title"/.test(layout.xml))
  // The page may only add something to what its layout has for words.
  const isFuller = ({ places }: NamedDesign) =>
    !!last?.says &&
    places.length === last.places.length &&
    last.places.every(({ kind, isOfLayout }) => kind === 'title' || isOfLayout)
  const isForEnd = (design: NamedDesign) =>
    design.part === last?.part && (isFarewell(design.places[0]?.prompt ?? '') || isFuller(design))
  const ownOf = (design: NamedDesign) => (isForCover(design) && cover) || (isForEnd(design) && last)
  return [
    ...ends,
    ...designs.map(design => {
      const own = ownOf(design)
      // The model is told of one of the two.
      return own ? { ...own, name: design.name, isUntold: !own.isUntold } : design
    }),
  ]
}

/** Its own background, with the picture in it. */
function groundOf({ xml, rels }: TemplateParts['slides'][number]): string {
  const ground = childOf(elementsOf(parseXml(xml))[0], 'p:cSld', 'p:bg')
  return ground ? JSON.stringify(ground).replace(/(?<=r:embed=\\")\w+/g, id => rels[id] ?? id) : ''
}

/** A page of content has more words. */
function saysLittle(leaves: Leaf[], most: number): boolean {
  const texts = leaves.flatMap(({ kind, words, isAtFoot }) => (kind === 'words' && !isAtFoot ? words : []))
  return texts.length <= most && texts.join('').length <= 200 && !leaves.some(({ kind }) => /chart|table/.test(kind))
}

/** How its title looks, if that is clearly other than its layout's. */
function ownTitle(xml: string, leaves: Leaf[], chain: Chain, { cx, cy }: TemplateParts['size']): string {
  const title = elementsOf(treeOf(xml)).find(shape => titleTypes.includes(said(markOf(shape), 'type')))
  const mark = title && markOf(title)
  // Large words in a text box of their own take the place of the layout's title.
  if (!mark) return leaves.some(({ kind, size }) => kind === 'words' && size >= 3200) ? 'loose' : ''
  const above = inheritedBy(mark, chain)
  const paragraph = elementsOf(childOf(title, 'p:txBody')).find(one => childOf(one, 'a:r'))
  const run = childOf(paragraph, 'a:r', 'a:rPr')
  const box = frameOf(childOf(title, 'p:spPr', 'a:xfrm'))
  const [size, color] = [numberIn(run, 'sz'), JSON.stringify(elementsOf(childOf(run, 'a:solidFill')))]
  const [bold, italic] = [said(run, 'b'), said(run, 'i')]
  const align = said(childOf(paragraph, 'a:pPr'), 'algn')
  const isMoved = !!box && !!above.box && Math.abs(box.x - above.box.x) / cx + Math.abs(box.y - above.box.y) / cy > 0.08
  const isOther =
    isMoved ||
    // A long title is made smaller on any slide.
    size > 1.15 * (above.size ?? 1800) ||
    (color !== '[]' && color !== JSON.stringify(elementsOf(above.color))) ||
    (!!bold && isOn(bold) !== above.isBold) ||
    (!!align && align !== above.align)
  return isOther ? JSON.stringify([isMoved && box, size, color, bold, italic, align]) : ''
}
