// How the template's own slides fill a layout's places, where that isn't as the layout says.
import type { TemplateParts } from '../../../../shared/slides/template'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { colorOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { child, children, flag, rootOf, whole } from '../nodes'
import { type Placeholder, placeholdersOf } from '../placeholders'
import { headedLines, type Spoken, sentenceEnd } from './headed-lines'
import { oldPeople } from './old-people'
import { levelSources, type MasterPlaces, readLevel } from './place-look'
import { asLevel, levelsIn } from './slide-words'

/** Heads in one look and plain text in another, time and again, though all are on the place's first level. */
export function headsOn(
  slides: TemplateParts['slides'],
  place: Placeholder,
  master: MasterPlaces,
  context: PartContext,
  media: TemplateParts['media'],
): PlaceLook['headed'] {
  const heads = listsIn(place, slides).map(sp => ({ sp, headed: headedLines(sp) }))
  const [first] = heads
  if (!first?.headed || !heads.every(({ headed }) => headed && headed.count > 1 && !headed.isUnderLine))
    return undefined
  const { sp, headed } = first
  const lookOf = (line: Spoken) => {
    const own = { level: asLevel(sp, line), rels: context.rels }
    return readLevel([own, ...levelSources(place, 1, master, context)], context, media)
  }
  return {
    head: lookOf(headed.head),
    text: lookOf(headed.text),
    isOfLayout: true,
    rolesOf(lines) {
      const roles = headed.rolesOf(lines)
      return roles.map(role => (role === 'first' && roles.includes('text') ? 'head' : role))
    },
  }
}

/** Who can be asked, where slides have only that in this place: each line may have a look of its own. */
export function peopleOn(
  slides: TemplateParts['slides'],
  place: Placeholder,
  master: MasterPlaces,
  context: PartContext,
  media: TemplateParts['media'],
): PlaceLook['people'] {
  const lists = listsIn(place, slides).map(sp => ({ sp, people: oldPeople(sp) }))
  const [first] = lists
  if (!first?.people || !lists.every(({ people }) => people)) return undefined
  const { sp, people } = first
  const looks = people.lines.map(line => {
    const own = { level: asLevel(sp, line), rels: context.rels }
    return readLevel([own, ...levelSources(place, 1, master, context)], context, media)
  })
  return { ...people, looks, isOfLayout: true }
}

/** What slides have in this place, where it is more than one line. */
function listsIn({ type, idx }: Placeholder, slides: TemplateParts['slides']): Element[] {
  const filled = slides.flatMap(({ xml }) => {
    const places = placeholdersOf(child(rootOf(xml), 'cSld', 'spTree'))
    return places.find(one => one.type === type && one.idx === idx)?.sp ?? []
  })
  return filled.filter(sp => children(child(sp, 'txBody'), 'p').filter(line => line.textContent?.trim()).length > 1)
}

/** As slides have it that fill this place, on this layout or its sisters: the first of several paragraphs in bold and no other. */
export function leadIn(
  { type, idx }: Placeholder,
  slides: TemplateParts['slides'],
  least: number,
  { context }: TemplateLayout,
): PlaceLook['lead'] {
  const texts = slides.flatMap(({ xml }) => {
    if (!idx || !xml.includes(`idx="${idx}"`)) return []
    const places = placeholdersOf(child(rootOf(xml), 'cSld', 'spTree'))
    const place = places.find(one => one.type === type && one.idx === idx)
    const paras = children(child(place?.sp, 'txBody'), 'p').filter(para => para.textContent?.trim())
    return paras.length > 1 ? [paras] : []
  })
  const isLed = texts.every(([first, ...others]) => first && isBold(first) && !others.some(isBold))
  if (texts.length < least || !isLed) return undefined
  const [color, ...others] = new Set(texts.map(([first]) => colorOf(child(first, 'r', 'rPr'), context)))
  return { color: others.length === 0 ? color : undefined }
}

/**
 * Short lines with points below them, as slides have these in this place: all in bold, and in one colour. Some layouts have a
 * level of their own for them, deeper than that of the points.
 */
export function headsOverPoints(
  place: Placeholder,
  slides: TemplateParts['slides'],
  master: MasterPlaces,
  { context }: TemplateLayout,
  media: TemplateParts['media'],
): PlaceLook['overPoints'] {
  const lookOf = (sp: Element, line: Spoken, level: number) => {
    const own = { level: asLevel(sp, line), rels: context.rels }
    return readLevel([own, ...levelSources(place, level + 1, master, context)], context, media)
  }
  const groups = slides.flatMap(({ xml }) => {
    const places = placeholdersOf(child(rootOf(xml), 'cSld', 'spTree'))
    const sp = places.find(({ type, idx }) => type === place.type && idx === place.idx)?.sp
    const lines = sp ? levelsIn(sp) : []
    return lines.flatMap((line, i) => {
      const next = lines[i + 1]
      if (!sp || !next?.level || sentenceEnd.test(line.paragraph?.textContent?.trim() ?? '')) return []
      const [head, point] = [lookOf(sp, line, line.level), lookOf(sp, next, next.level)]
      const isOver = line.level ? line.level > next.level && isHead(head) : !isHead(point)
      const isStrong = !!line.level || (!!line.paragraph && isBold(line.paragraph))
      return isOver ? [{ head, point, isStrong }] : []
    })
  })
  const areAlike = new Set(groups.map(({ head }) => head.color)).size === 1 && groups.every(({ isStrong }) => isStrong)
  // Above the first, many have no distance.
  const last = groups.at(-1)
  if (groups.length < 2 || !areAlike || !last) return undefined
  const { size, before, after, color, bold } = last.head
  const { point } = last
  return {
    head: { size, before, after, color, bold },
    point: { size: point.size, before: point.before, after: point.after },
  }
}

const isHead = ({ bold, mark }: LevelLook) => !!bold && !mark

/** Covers on which all lines of a place but the first are smaller, by hand. */
export function smallerBelow(
  { levels: [first] }: PlaceLook,
  { type, idx }: Placeholder,
  covers: TemplateParts['slides'],
  { context }: TemplateLayout,
): Pick<PlaceLook, 'next' | 'isNext'> | undefined {
  const sizes = covers.flatMap(({ xml }) => {
    const places = placeholdersOf(child(rootOf(xml), 'cSld', 'spTree'))
    const place = places.find(one => one.type === type && one.idx === idx)
    const lines = children(child(place?.sp, 'txBody'), 'p').filter(line => line.textContent?.trim())
    return lines.slice(1).map(line => 127 * context.k * (whole(child(line, 'r', 'rPr'), 'sz') ?? 0))
  })
  const [size = 0] = sizes
  const isSmaller = !!first && size > 0 && size < 0.95 * first.size && sizes.every(one => one === size)
  return isSmaller ? { next: { ...first, size }, isNext: i => i > 0 } : undefined
}

const isBold = (para: Element) => children(para, 'r').every(run => flag(child(run, 'rPr'), 'b'))
