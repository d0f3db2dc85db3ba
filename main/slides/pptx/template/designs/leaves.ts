// What a finished slide is made of: its shapes, pictures, tables and charts, one by one.
import {
  allInside,
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../../../shared/office/xml'
import type { Arc } from '../../../../../shared/slides/drawn-rings'
import type { Box } from '../../../../../shared/slides/elements'
import { speaks } from '../../../../../shared/slides/names'
import { ownDescription } from '../../../../../shared/slides/old-pictures'
import { titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { frameOf, isRound, numberIn } from './places'

export interface Leaf {
  /** `drawn`: it says nothing. */
  kind: 'words' | 'picture' | 'chart' | 'table' | 'drawn'
  box: Box
  words: string
  /** The same, with its lines apart. */
  lines: string
  size: number
  /** Its first line is larger than all below it. */
  isLed: boolean
  /** Its last line has no mark, as the points above it have. */
  endsApart?: true
  /** Relationship id of the picture in it. */
  picture?: string
  /** What its people or programs wrote about it. */
  said: string
  /** Its description alone, if that says anything. */
  told: string
  /** Of a shape that is drawn by hand. */
  outline?: string
  /** What PowerPoint calls it, of one that it has ready. */
  preset?: string
  /** Of one that says nothing. */
  fill?: string
  /** The same of words: they stand in a box of their own. */
  isFilled?: true
  /** All colours that it is drawn and written in. */
  paint: string
  /** How far round a ring or a pie it goes. */
  arc?: Arc
  isTitle: boolean
  /** It fills a place of its layout. */
  isPlaced: boolean
  /** That place is one of several for titles, of which a layout has no more than one. */
  isOneOfTitles?: boolean
  isAtFoot: boolean
  /** Neither level nor upright. */
  isAslant: boolean
  /** Programs fill in the slide's number. */
  isCounted: boolean
  /** Words in it have less room than its box. */
  isRound: boolean
  /** It leads from one thing to the next. */
  isArrow: boolean
  /** A line that is neither level nor upright, as none between columns or rows is. */
  isLink?: true
  /** The groups that it is in, the largest first. */
  groups: Box[]
}

export const treeOf = (xml: string) => childOf(elementsOf(parseXml(xml))[0], 'p:cSld', 'p:spTree')

/** Some people write everything into places for titles, which then say nothing. */
export function withOneTitle(leaves: Leaf[]): Leaf[] {
  const isMarked = leaves.filter(({ isTitle }) => isTitle).length === 1
  return isMarked ? leaves : leaves.map(leaf => ({ ...leaf, isTitle: false, isOneOfTitles: leaf.isTitle }))
}

/** Shapes, pictures and the like in the order of the file, also those in groups. */
export function leavesOf(
  tree: XmlElement | undefined,
  above?: Above,
  map = (box: Box) => box,
  groups: Box[] = [],
): Leaf[] {
  return elementsOf(tree).flatMap(element => {
    if (element.name === 'p:grpSp') {
      const frame = frameOf(childOf(element, 'p:grpSpPr', 'a:xfrm'))
      return leavesOf(element, above, inGroup(element, map), frame ? [...groups, map(frame)] : groups)
    }
    const isLeaf = ['p:sp', 'p:pic', 'p:graphicFrame', 'p:cxnSp'].includes(element.name)
    return isLeaf ? { ...leafOf(element, above, map), groups } : []
  })
}

/** What a place on a slide inherits from its layout. */
export type Above = (mark: XmlElement) => { box?: Box; size?: number }

function leafOf(element: XmlElement, above: Above | undefined, map: (box: Box) => Box): Omit<Leaf, 'groups'> {
  const place = elementsOf(element).flatMap(head => childOf(head, 'p:nvPr', 'p:ph') ?? [])[0]
  const inherited = place && above?.(place)
  const frame = childOf(element, 'p:xfrm') ?? childOf(element, 'p:spPr', 'a:xfrm')
  const box = map(frameOf(frame) ?? inherited?.box ?? { x: 0, y: 0, w: 0, h: 0 })
  const body = childOf(element, 'p:txBody')
  const words = body ? textInside(body).trim() : ''
  const run = elementsOf(body).flatMap(paragraph => childOf(paragraph, 'a:r', 'a:rPr') ?? [])[0]
  const spoken = elementsOf(body).filter(paragraph => childOf(paragraph, 'a:r'))
  const sizes = spoken.map(line => numberIn(childOf(line, 'a:r', 'a:rPr'), 'sz') || inherited?.size || 1800)
  const blip = childOf(element, 'p:blipFill', 'a:blip') ?? childOf(element, 'p:spPr', 'a:blipFill', 'a:blip')
  const picture = blip && attributeOf(blip.attributes, 'r:embed')
  const type = attributeOf(place?.attributes ?? '', 'type') ?? ''
  const isFilledWith = (value: string) =>
    allInside(body, 'a:fld').some(field => attributeOf(field.attributes, 'type')?.startsWith(value))
  const isCounted = type === 'sldNum' || isFilledWith('slidenum')
  const [head] = elementsOf(element).flatMap(one => childOf(one, 'p:cNvPr') ?? [])
  const headSays = (name: string) => attributeOf(head?.attributes ?? '', name) ?? ''
  const known = {
    said: ['name', 'descr', 'title'].map(headSays).join('\n'),
    told: ownDescription(headSays('descr'), headSays('name')),
    box,
    words,
    lines: linesIn(body).join('\n').trim(),
    size: numberIn(run, 'sz') || inherited?.size || 1800,
    isLed: sizes.length > 1 && sizes.every((size, i) => i === 0 || size < 0.95 * (sizes[0] ?? 0)),
    ...(spoken.length > 2 &&
      spoken.findIndex(line => isUnmarked(line, !!place)) === spoken.length - 1 && { endsApart: true as const }),
    isTitle: titleTypes.includes(type),
    isPlaced: !!place,
    isAtFoot: type === 'ftr' || (type === 'dt' && !isCounted) || isFilledWith('datetime'),
    isCounted,
    isAslant: numberIn(frame, 'rot') % 5_400_000 !== 0,
    isRound: isRound(element),
    isArrow: isArrow(childOf(element, 'p:spPr')),
    paint: JSON.stringify([
      elementsOf(childOf(element, 'p:spPr')).filter(({ name }) => /^a:(ln|\w+Fill)$/.test(name)),
      childOf(element, 'p:style'),
      childOf(run, 'a:solidFill'),
      attributeOf(run?.attributes ?? '', 'b') === '1',
    ]),
  }
  if (element.name === 'p:graphicFrame') {
    const holdsTable = !!childOf(element, 'a:graphic', 'a:graphicData', 'a:tbl')
    return { ...known, kind: holdsTable ? 'table' : 'chart' }
  }
  if (words) {
    const isFilled = elementsOf(childOf(element, 'p:spPr')).some(({ name }) => /^a:(solid|grad)Fill$/.test(name))
    return { ...known, kind: 'words', ...(isFilled && { isFilled }), ...(picture && { picture }) }
  }
  if (picture) return { ...known, kind: 'picture', picture }
  const settings = childOf(element, 'p:spPr')
  const paths = childOf(settings, 'a:custGeom', 'a:pathLst')
  const isBare = element.name === 'p:cxnSp' || !!childOf(settings, 'a:noFill')
  const preset = shapeIn(settings) || undefined
  const isLine = element.name === 'p:cxnSp' || preset === 'line'
  const fill = isBare ? undefined : (childOf(settings, 'a:solidFill') ?? childOf(element, 'p:style', 'a:fillRef'))
  return {
    ...known,
    kind: 'drawn',
    preset,
    ...(paths && { outline: JSON.stringify(paths) }),
    ...(fill && { fill: JSON.stringify(fill) }),
    ...(isLine && Math.min(box.w, box.h) > leastSlope && { isLink: true }),
    arc: arcIn(childOf(settings, 'a:prstGeom')),
  }
}

/** Only a place has marks that its paragraphs say nothing of. */
function isUnmarked(paragraph: XmlElement, isPlaced: boolean): boolean {
  const settings = childOf(paragraph, 'a:pPr')
  return !!childOf(settings, 'a:buNone') || (!isPlaced && !elementsOf(settings).some(({ name }) => isMark.test(name)))
}

const isMark = /^a:bu(?:Char|AutoNum|Blip)$/

/** In EMU: people don't draw their lines quite level. */
const leastSlope = 100_000

const shapeIn = (settings: XmlElement | undefined) =>
  attributeOf(childOf(settings, 'a:prstGeom')?.attributes ?? '', 'prst') ?? ''

/** Where such shapes begin and end, unless they say something else. */
const usualArcs: Record<string, Arc> = { blockArc: [10_800_000, 0], pie: [0, 16_200_000], arc: [16_200_000, 0] }

function arcIn(form: XmlElement | undefined): Arc | undefined {
  const usual = usualArcs[attributeOf(form?.attributes ?? '', 'prst') ?? '']
  const said = new Map(
    elementsOf(childOf(form, 'a:avLst')).map(({ attributes }) => [
      attributeOf(attributes, 'name'),
      Number(attributeOf(attributes, 'fmla')?.replace('val ', '')),
    ]),
  )
  return usual && [said.get('adj1') ?? usual[0], said.get('adj2') ?? usual[1]]
}

function isArrow(settings: XmlElement | undefined): boolean {
  const shape = shapeIn(settings)
  const ends = ['a:headEnd', 'a:tailEnd'].flatMap(end => childOf(settings, 'a:ln', end) ?? [])
  const isPointed = ends.some(({ attributes }) => !/^(none)?$/.test(attributeOf(attributes, 'type') ?? ''))
  return isPointed || /^(homePlate|chevron)$|arrow$/i.test(shape)
}

function linesIn(body: XmlElement | undefined): string[] {
  const paragraphs = elementsOf(body).filter(paragraph => paragraph.name === 'a:p' && textInside(paragraph).trim())
  const levelOf = (paragraph: XmlElement) => numberIn(childOf(paragraph, 'a:pPr'), 'lvl')
  const highest = Math.min(...paragraphs.map(levelOf))
  return paragraphs.map(paragraph => {
    const words = elementsOf(paragraph)
      .map(one => (one.name === 'a:br' ? '\n' : textInside(one)))
      .join('')
      .trim()
    const said = paragraphs.length > 1 && isSetInTwo(words, paragraph) ? words.replace(/\s*\n\s*/, ' ') : words
    return `${levelOf(paragraph) > highest ? '– ' : ''}${said}`
  })
}

/** A name that was too long for its line, and not a person with an office, or an address with its number. */
function isSetInTwo(words: string, paragraph: XmlElement): boolean {
  const runs = elementsOf(paragraph).filter(run => run.name === 'a:r' && textInside(run).trim())
  const looks = runs.map(run => {
    const look = childOf(run, 'a:rPr')
    const marks = ['sz', 'b', 'i'].map(name => attributeOf(look?.attributes ?? '', name))
    return JSON.stringify([marks, childOf(look, 'a:solidFill')])
  })
  const [first, ...others] = words.split('\n')
  return others.length === 1 && new Set(looks).size === 1 && !speaks(first) && !/[\p{Nd}@]/u.test(words)
}

/** A group's shapes lie in a space of its own. */
function inGroup(group: XmlElement, map: (box: Box) => Box): (box: Box) => Box {
  const frame = childOf(group, 'p:grpSpPr', 'a:xfrm')
  const [outer, inner] = [frameOf(frame), frameOf(frame, 'a:chOff', 'a:chExt')]
  if (!outer || !inner) return map
  const [wider, taller] = [inner.w ? outer.w / inner.w : 1, inner.h ? outer.h / inner.h : 1]
  return ({ x, y, w, h }) =>
    map({ x: outer.x + (x - inner.x) * wider, y: outer.y + (y - inner.y) * taller, w: w * wider, h: h * taller })
}

/** In the margin of most pages, as the chapters of a talk along their side. `others`: the other slides. */
export function isOnMost({ words, box }: Leaf, others: Leaf[][], { cx, cy }: TemplateParts['size']): boolean {
  const [across, down] = [(box.x + box.w / 2) / cx, (box.y + box.h / 2) / cy]
  const isSame = (other: Leaf) =>
    other.words === words && Math.abs(other.box.x - box.x) < 1e5 && Math.abs(other.box.y - box.y) < 1e5
  const isAside = Math.min(across, down, 1 - across, 1 - down) < 0.1
  return !!words && isAside && others.length > 2 && others.filter(all => all.some(isSame)).length > others.length / 2
}
