// How the template's own slides fill a layout's place, where that isn't as the layout says.
import type { TemplateParts } from '../../../../shared/slides/template'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { sum } from '../../layouts/pieces/geometry'
import { colorOf, faceOf, sizeOf } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { child, children, flag, type Node, rootOfSlide, whole } from '../nodes'
import { type Placeholder, placeholdersOf } from '../placeholders'
import { withUnlikeLinesApart } from './broken-lines'
import { headedLines, type Spoken, sentenceEnd } from './headed-lines'
import { oldPeople, withLooks } from './old-people'
import { levelSources, type MasterPlaces, readLevel } from './place-look'
import { asLevel, levelsIn, twoLooksIn, usualRun } from './slide-words'

/** What a slide has in a place, paragraph by paragraph. */
interface FilledPlace {
  sp: Element
  lines: Element[]
}

type LookOf = (sp: Element, line: Spoken, level?: number) => LevelLook

const listsIn = (place: Placeholder, slides: TemplateParts['slides'], hasMarks: boolean) =>
  filledIn(place, slides, hasMarks).filter(({ lines }) => lines.length > 1)

/** `hasMarks`: a broken line there is one point. */
function filledIn({ type, idx }: Placeholder, slides: TemplateParts['slides'], hasMarks: boolean): FilledPlace[] {
  return slides.flatMap(slide => {
    const places = placeholdersOf(child(rootOfSlide(slide), 'cSld', 'spTree'))
    const shape = places.find(one => one.type === type && one.idx === idx)?.sp
    const sp = shape && (hasMarks ? shape : withUnlikeLinesApart(shape))
    const lines = children(child(sp, 'txBody'), 'p').filter(line => line.textContent?.trim())
    return sp ? [{ sp, lines }] : []
  })
}

/**
 * Where slides have several lines in a place, as an address, and most are breaks of a paragraph, new ones stand as close.
 * Lines that differ in their looks are paragraphs all the same.
 */
export function withBrokenLines(place: Placeholder, slides: TemplateParts['slides'], look: PlaceLook): PlaceLook {
  const { kind, levels, lead, next, headed, people } = look
  const counts = filledIn(place, slides, !!levels[0]?.mark).map(({ lines }) => ({
    breaks: lines.flatMap(line => children(line, 'br')).length,
    gaps: lines.length - 1,
  }))
  const several = counts.filter(({ breaks, gaps }) => breaks + gaps > 0)
  const areBroken = several.length > 0 && several.every(({ breaks, gaps }) => breaks > 0 && breaks >= gaps)
  const areAlike = kind === 'text' && !lead && !next && !headed && !people
  return areAlike && areBroken ? { ...look, hasOneParagraph: true } : look
}

/** What each of some new lines looks like there, by what it says. */
export function looksOfLines(
  place: Placeholder,
  slides: TemplateParts['slides'],
  master: MasterPlaces,
  layout: TemplateLayout,
  media: TemplateParts['media'],
): Partial<PlaceLook> {
  const { context } = layout
  const levelOf = (n: number) => readLevel(levelSources(place, n, master, context), context, media)
  const hasMarks = !!levelOf(1).mark
  const lists = listsIn(place, slides, hasMarks)
  const lookOf: LookOf = (sp, line, level = 0) => {
    const own = { level: asLevel(sp, line), rels: context.rels }
    return readLevel([own, ...levelSources(place, level + 1, master, context)], context, media)
  }
  const [first] = lists
  const headed = lists.map(list => withoutNote(list, lookOf)).filter(({ sp }) => isHeaded(headedLines(sp, true)))
  const heads = headsOn(headed, lookOf)
  const areAllHeaded = headed.length === lists.length
  const looks = {
    headed: areAllHeaded ? heads : undefined,
    people: peopleOn(lists, lookOf),
    overPoints: headsOverPoints(lists, lookOf),
  }
  const lead = Object.values(looks).some(Boolean)
    ? undefined
    : (largerFirst(lists, lookOf) ??
      boldOverQuiet(lists, lookOf, levelOf(1), leadIn(place, slides, 1, layout, hasMarks)))
  return {
    ...looks,
    overPoints: looks.overPoints ?? (looks.headed ? undefined : levelForHeads(levelOf)),
    ...(lead && { lead }),
    ...(!areAllHeaded && { headsOfSome: heads }),
    isFirstOverRest: isFirstOverRest(lists.length > 0 ? lists : [place]),
    startsLower: lists.length > 0 && lists.every(({ sp }) => levelsIn(sp).every(({ level }) => level > 0)),
    hasPlainLines: lists.length > 0 && lists.every(hasPlainLines),
    hasGaps: lists.some(({ lines }) => lines.some(line => /\S {3,}\S/.test(line.textContent ?? ''))),
    twoLooks: first && twoLooksIn(first.sp, line => lookOf(first.sp, line)),
    ...besideFigure(lists, lookOf),
  }
}

/** Heads in one look and plain text in another, time and again, though all are on the place's first level. */
function headsOn([first]: FilledPlace[], lookOf: LookOf): PlaceLook['headed'] {
  const headed = first && headedLines(first.sp, true)
  if (!headed) return undefined
  return {
    head: lookOf(first.sp, headed.head),
    text: lookOf(first.sp, headed.text),
    isOfLayout: true,
    rolesOf(lines) {
      const roles = headed.rolesOf(lines)
      return roles.map(role => (role === 'first' && roles.includes('text') ? 'head' : role))
    },
  }
}

/** Under all, many a place has something in small print. */
function withoutNote(list: FilledPlace, lookOf: LookOf): FilledPlace {
  const [above, last] = levelsIn(list.sp).slice(-2)
  const [size = 0, usual = 0] = [last, above].map(line => line && lookOf(list.sp, line).size)
  if (list.lines.length < 3 || size >= 0.95 * usual) return list
  const sp = list.sp.cloneNode(true) as Element
  children(child(sp, 'txBody'), 'p')
    .findLast(line => line.textContent?.trim())
    ?.remove()
  return { sp, lines: list.lines.slice(0, -1) }
}

const isHeaded = (lines: ReturnType<typeof headedLines>) => !!lines && lines.count > 1 && !lines.isUnderLine

/** Who can be asked, where slides have only that in this place: each line may have a look of its own. */
function peopleOn(lists: FilledPlace[], lookOf: LookOf): PlaceLook['people'] {
  const all = lists.map(({ sp }) => oldPeople(sp))
  const [[first], [people]] = [lists, all]
  if (!first || !people || !all.every(Boolean)) return undefined
  const looks = people.lines.map(line => lookOf(first.sp, line))
  return { ...withLooks(people, looks), isOfLayout: true }
}

/** All lines but the first stand on the next level, as slides have them there, or else the layout itself. */
export const isFirstOverRest = (filled: Pick<FilledPlace, 'sp'>[]): boolean =>
  filled.every(({ sp }) => {
    const [first, ...rest] = levelsIn(sp)
    return first?.level === 0 && rest.length > 0 && rest.every(({ level }) => level === 1)
  })

/** A short line on the first level, as the first of all is, which is no heading: nothing stands under it. */
export function hasPlainLines({ sp }: Pick<FilledPlace, 'sp'>): boolean {
  const lines = levelsIn(sp)
  return (
    !lines[0]?.level &&
    lines.some(({ level, paragraph }, i) => {
      const isOver = i === 0 || !!lines[i + 1]?.level
      return !level && !isOver && !sentenceEnd.test(paragraph?.textContent?.trim() ?? '')
    })
  )
}

/** One line in larger letters than all below it, which somebody gave it by hand: a figure, a name or what sums up the rest. */
function largerFirst(lists: FilledPlace[], lookOf: LookOf): PlaceLook['lead'] {
  const all = lists.map(({ sp }) =>
    levelsIn(sp).map(({ paragraph, level }) => {
      const run = usualRun(paragraph)
      return { paragraph, run, level, look: lookOf(sp, { paragraph, run }, level) }
    }),
  )
  const isOver = all.every(([first, ...others]) => {
    const isByHand = !!whole(child(first?.run, 'rPr'), 'sz')
    return !!first && isByHand && others.every(({ look }) => look.size < 0.95 * first.look.size)
  })
  const [[first, ...others] = []] = all
  if (!first || !isOver) return undefined
  const { size, color, face, bold = false, italic } = first.look
  const longest = Math.max(...all.map(([line]) => line?.paragraph?.textContent?.trim().length ?? 0))
  const isFigure = others.every(({ look }) => look.size < 0.65 * size)
  return {
    size,
    color,
    face,
    bold,
    italic,
    letters: Math.max(isFigure ? 8 : 30, 2 * longest),
    isUnmarked: areUnmarked(all.map(([line]) => line?.paragraph)),
    ...(others.every(({ level }) => level === first.level) && { below: others.map(({ look }) => look) }),
  }
}

/** A heading over lines that somebody made smaller or gave another colour by hand, each as it is. */
function boldOverQuiet(
  lists: FilledPlace[],
  lookOf: LookOf,
  usual: LevelLook,
  lead: PlaceLook['lead'],
): PlaceLook['lead'] {
  const [fullest = []] = lists
    .map(({ sp }) => levelsIn(sp).map(line => ({ ...lookOf(sp, line, line.level), isPlain: !line.level })))
    .toSorted((one, other) => other.length - one.length)
  const below = fullest.slice(1)
  const isQuiet = ({ size, color, isPlain }: (typeof below)[number]) =>
    isPlain && (size < usual.size || (size === usual.size && color !== usual.color))
  return lead && below.every(isQuiet) ? { ...lead, below } : undefined
}

/** Two lines, of which the first is much smaller, as "Price" over what that is. */
function besideFigure(lists: FilledPlace[], lookOf: LookOf): Pick<PlaceLook, 'next' | 'isNext'> | undefined {
  const all = lists.map(({ sp }) => levelsIn(sp).map(line => lookOf(sp, line, line.level)))
  const isLabelled = all.every(([label, figure, ...more]) => {
    return !!label && !!figure && more.length === 0 && label.size < 0.7 * figure.size
  })
  const isFigure = (line = '') => /\p{Nd}/u.test(line)
  return isLabelled && all[0]
    ? {
        next: all[0][0],
        isNext: (i, lines) => lines.length === 2 && i === (isFigure(lines[0]) && !isFigure(lines[1]) ? 1 : 0),
      }
    : undefined
}

/**
 * Short lines with points below them, as slides have these in this place: all in bold, and in one colour. Some layouts have a
 * level of their own for them, deeper than that of the points.
 */
function headsOverPoints(lists: FilledPlace[], lookOf: LookOf): PlaceLook['overPoints'] {
  const groups = lists.flatMap(({ sp }) => {
    const lines = levelsIn(sp)
    return lines.flatMap((line, i) => {
      const next = lines[i + 1]
      if (!next?.level || sentenceEnd.test(line.paragraph?.textContent?.trim() ?? '')) return []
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

/** Below plain text and points, many layouts have a level for the bold lines over these. */
function levelForHeads(levelOf: (n: number) => LevelLook): PlaceLook['overPoints'] {
  const [text, point] = [levelOf(1), levelOf(2)]
  const isFor = (level: LevelLook) =>
    isHead(level) && level.indent <= text.indent && level.size >= point.size && level.size < 1.3 * point.size
  const head = [3, 4, 5].map(levelOf).find(isFor)
  return head && !text.bold && !text.mark && point.mark && point.size <= text.size ? { head, point } : undefined
}

const isHead = ({ bold, mark }: LevelLook) => !!bold && !mark

/** As slides have it that fill this place, on this layout or its sisters: the first of several paragraphs in bold and no other. */
export function leadIn(
  place: Placeholder,
  slides: TemplateParts['slides'],
  least: number,
  { context }: TemplateLayout,
  hasMarks: boolean,
): PlaceLook['lead'] {
  const texts = place.idx ? listsIn(place, slides, hasMarks).map(({ lines }) => lines) : []
  const isLed = texts.every(([first, ...others]) => first && isBold(first) && !others.some(isBold))
  if (texts.length < least || !isLed) return undefined
  const heads = texts.flatMap(([first]) => first ?? [])
  const looks = heads.map(head => child(head, 'r', 'rPr'))
  const latin = onlyOne(looks.map(look => faceOf(look, 'latin', context)))
  const gap = onlyOne(texts.map(gapUnderFirst))
  return {
    ...(gap !== undefined && { gap: gap * context.k }),
    color: onlyOne(looks.map(look => colorOf(look, context))),
    size: onlyOne(looks.map(look => sizeOf(look, context))),
    ...(latin && { face: { latin } }),
    ...(looks.every(look => flag(look, 'i')) && { italic: true }),
    isUnmarked: areUnmarked(heads),
  }
}

/** What somebody left free there by hand, if anybody did. */
function gapUnderFirst([head, next]: Element[]): number | undefined {
  const gaps = [child(head, 'pPr', 'spcAft', 'spcPts'), child(next, 'pPr', 'spcBef', 'spcPts')].filter(Boolean)
  return gaps.length > 0 ? 127 * sum(gaps.map(gap => whole(gap, 'val') ?? 0)) : undefined
}

/** Among points, they are none. */
const areUnmarked = (heads: Node[]) => heads.every(head => child(head, 'pPr', 'buNone')) || undefined

/**
 * Points beside others begin with a heading that looks as over these, though their place also had some without one, or one
 * in the colour for what went wrong.
 */
export function withLeadOfOthers(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  const isBeside = ({ kind, outer, levels }: PlaceLook) =>
    kind === look.kind &&
    levels[0]?.size === look.levels[0]?.size &&
    Math.abs(outer.y - look.outer.y) < 4 &&
    Math.abs(outer.h - look.outer.h) < 12
  const lead = look.kind === 'content' ? all.find(one => one.lead && isBeside(one))?.lead : undefined
  return lead ? { ...look, lead: look.lead ? { ...look.lead, color: lead.color } : lead } : look
}

function onlyOne<Value>(values: Value[]): Value | undefined {
  const [first, ...others] = new Set(values)
  return others.length === 0 ? first : undefined
}

/** Covers on which all lines of a place but the first are smaller, plainer or in another typeface, by hand. */
export function plainerBelow(
  { levels: [first] }: PlaceLook,
  place: Placeholder,
  covers: TemplateParts['slides'],
  { context }: TemplateLayout,
): Pick<PlaceLook, 'next' | 'isNext'> | undefined {
  const below = listsIn(place, covers, !!first?.mark).flatMap(({ lines }) =>
    lines.slice(1).map(line => child(line, 'r', 'rPr')),
  )
  if (!first || below.length === 0) return undefined
  const own = {
    size: onlyOne(below.map(look => sizeOf(look, context))) ?? first.size,
    color: onlyOne(below.map(look => colorOf(look, context))) ?? first.color,
    bold: onlyOne(below.map(look => flag(look, 'b'))) ?? first.bold,
  }
  const latin = onlyOne(below.map(look => faceOf(look, 'latin', context))) ?? first.face.latin
  const isSmaller = own.size < 0.95 * first.size
  const isPlainer = own.size <= first.size && ((first.bold && !own.bold) || latin !== first.face.latin)
  return isSmaller || isPlainer
    ? { next: { ...first, ...own, face: { ...first.face, latin } }, isNext: i => i > 0 }
    : undefined
}

const isBold = (para: Element) => children(para, 'r').every(run => flag(child(run, 'rPr'), 'b'))
