import { el, elementPattern, elementsIn, wrap } from '../../../../shared/office/write-xml'
import { attributeOf, walkXml } from '../../../../shared/office/xml'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { Link, OfficePackage } from '../package/office-package'
import { emuPerPoint } from '../slide/units'
import { toUsualForm } from './strict-form'

/** A part as it was read. */
export interface OpenPart {
  part: string
  xml: string
  links: Link[]
}

export async function openPart(file: OfficePackage, part: string): Promise<OpenPart> {
  return { part, xml: await file.text(part), links: await file.linksOf(part) }
}

/** Signs for a date and the like that LibreOffice leaves in masters, and which no program fills in. */
const emptySign = /&lt;(?:date\/time|footer|number)&gt;/g

/** Nobody has seen hidden shapes, and they may hold what nobody was to see. */
function withoutHidden(xml: string): string {
  if (!/\shidden="(?:1|true)"/.test(xml)) return xml
  const isHidden = /^<p:\w+>\s*<p:nv\w+>\s*<p:cNvPr\b[^<>]*\shidden="(?:1|true)"/
  return ['p:sp|p:pic|p:cxnSp', 'p:graphicFrame', 'p:grpSp'].reduce(
    (left, name) => left.replace(elementPattern(name), shape => (isHidden.test(shape) ? '' : shape)),
    xml,
  )
}

/** The size of a slide, in EMU. */
type PageSize = TemplateParts['size']

/** A slide without what somebody laid aside next to it. On layouts, a house has its hints there. */
export function withoutLaidAside(xml: string, { cx, cy }: PageSize): string {
  return xml.replace(/(?<=<p:spTree\b[^<>]*>).*(?=<\/p:spTree>)/s, shapes => {
    const isAside = (shape: string) => {
      const [, x = 0, y = 0, w = 0, h = 0] = frame.exec(shape)?.map(Number) ?? []
      return x > cx || y > cy || x + w < 0 || y + h < 0
    }
    return elementsIn(shapes)
      .filter(shape => /<p:ph\b/.test(shape) || !isAside(shape))
      .join('')
  })
}

const frame = /<a:off\s+x="(-?\d+)"\s+y="(-?\d+)"\s*\/>\s*<a:ext\s+cx="(\d+)"\s+cy="(\d+)"/

const drawnShape = elementPattern('p:sp')

/** Some files centre the words of all text boxes or have them larger than usual, and few of these say so themselves. */
export function asInherited(slide: string, { xml }: Pick<OpenPart, 'xml'>): string {
  const [style = ''] = elementPattern('p:defaultTextStyle').exec(xml) ?? []
  const [level = ''] = elementPattern('a:lvl1pPr').exec(style) ?? []
  const algn = attributeOf(tagsOf(level, 'a:lvl1pPr')[0] ?? '', 'algn') ?? 'l'
  const sz = attributeOf(tagsOf(level, 'a:defRPr')[0] ?? '', 'sz') ?? '1800'
  if (algn === 'l' && sz === '1800') return slide
  const own = wrap('a:lstStyle', el('a:lvl1pPr', { algn }, el('a:defRPr', { sz })))
  const withOwn = (shape: string) => shape.replace(elementPattern('a:lstStyle'), '').replace(/(?=<a:p[\s/>])/, own)
  return slide.replace(drawnShape, shape => (/<p:ph\b|<a:lvl1pPr\b/.test(shape) ? shape : withOwn(shape)))
}

/** Many logos came in as an object of another program, which shows as the picture that was taken of it. */
function withObjectPictures(xml: string): string {
  if (!xml.includes('<p:oleObj')) return xml
  return xml.replace(graphicFrame, shape => (shape.includes('<p:oleObj') && shape.match(picture)?.at(-1)) || shape)
}

export const graphicFrame = elementPattern('p:graphicFrame')
export const picture = elementPattern('p:pic')

/** A master, a layout or a slide as it is to be shown, without what was left in it by mistake. */
export const cleaned = (xml: string) => withObjectPictures(withoutHidden(xml).replace(emptySign, ''))

export interface Presentation extends OpenPart {
  size: PageSize
  /** Paths of all that are listed, of which there is at least one. */
  masters: string[]
}

/** The part that a PowerPoint file begins with. */
export async function openPresentation(file: OfficePackage): Promise<Presentation> {
  const main = partOfKind(await file.linksOf(''), 'officeDocument') ?? 'ppt/presentation.xml'
  await toUsualForm(file, main)
  const presentation = await openPart(file, main)
  if (tagsOf(presentation.xml, 'p:presentation').length === 0) throw new Error('not a PowerPoint file')
  const masters = inListedOrder(presentation, 'slideMaster', 'p:sldMasterId')
  if (masters.length === 0) throw new Error('it has no slide master')
  return { ...presentation, size: pageSizeOf(presentation), masters }
}

function pageSizeOf({ xml }: OpenPart): PageSize {
  const [size = ''] = tagsOf(xml, 'p:sldSz')
  const length = (name: string, usual: number) => Math.max(0, Number(attributeOf(size, name))) || usual * emuPerPoint
  return { cx: length('cx', usualPage.w), cy: length('cy', usualPage.h) }
}

export function partOfKind(links: readonly Link[], kind: string): string | undefined {
  return links.find(link => link.kind === kind)?.part
}

/** Of a longer file, no more of its slides are read. */
export const mostSlides = 30

/** Relationships stand in any order; the one that counts is that of a list in the part. The unlisted come last. */
export function inListedOrder({ xml, links }: OpenPart, kind: string, entry: string): string[] {
  const places = new Map(tagsOf(xml, entry).map((attributes, place) => [attributeOf(attributes, 'r:id'), place]))
  const placeOf = ({ id }: Link) => places.get(id) ?? places.size
  return links
    .filter(link => link.kind === kind)
    .sort((one, other) => placeOf(one) - placeOf(other))
    .map(({ part }) => part)
}

/** The attributes of all elements of this name. */
function tagsOf(xml: string, name: string): string[] {
  const found: string[] = []
  walkXml(xml, { open: (tag, attributes) => void (tag === name && found.push(attributes)) })
  return found
}
