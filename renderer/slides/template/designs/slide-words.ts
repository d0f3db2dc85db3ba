import { speaks } from '../../../../shared/slides/names'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { jointIn } from '../../layouts/design/two-looks'
import { sum } from '../../layouts/pieces/geometry'
import { isQuoted } from '../../layouts/pieces/quotation'
import { linesIn, textOf } from '../drawing/text'
import {
  attribute,
  child,
  children,
  descendants,
  firstOf,
  flag,
  type Node,
  placeholderMark,
  share,
  whole,
} from '../nodes'
import { lookOfLetters } from './broken-lines'
import { type HeadedLines, headedLines, linesInOrder, type Spoken } from './headed-lines'
import { drawing } from './painted-letters'

/** The first of a shape's paragraphs that says something. */
export function spokenIn(shape: Element): Spoken {
  const paragraphs = children(child(shape, 'txBody'), 'p')
  const paragraph = paragraphs.find(isSpoken) ?? paragraphs.find(one => child(one, 'r')) ?? paragraphs[0]
  // Programs write a slide's number into a field.
  return { paragraph, run: usualRun(paragraph) ?? child(paragraph, 'r') ?? child(paragraph, 'fld') }
}

/** A line may begin with a stressed word, which says nothing of how all others look. */
export function usualRun(paragraph: Node): Node {
  const first = spokenRun(paragraph)
  const sizeOf = (run: Node) => attribute(child(run, 'rPr'), 'sz')
  const said = first ? textOf(first).length : 0
  const isPlain = (run: Element) => !isBold(run) && sizeOf(run) === sizeOf(first)
  const isLead = leadEnd.test(first ? textOf(first) : '')
  const longer = children(paragraph, 'r').find(run => isPlain(run) && textOf(run).trim().length > (isLead ? 0 : said))
  return first && isBold(first) && longer ? longer : first
}

export const spokenRun = (paragraph: Node) => children(paragraph, 'r').find(run => child(run, 't')?.textContent?.trim())

const wordsOf = (paragraph: Node) => children(paragraph, 'r').map(textOf).join('').trim()

const isSpoken = (paragraph: Element) => !!spokenRun(paragraph)

const leadEnd = /^[^:：]{1,30}[:：]\s*$/

/** "Who: the hotline", with only the first word in bold. */
export const hasLeads = (shape: Element): boolean =>
  levelsIn(shape).some(({ paragraph, run }) => {
    const rest = children(paragraph, 'r').filter(one => one !== run && textOf(one).trim())
    const isLead = !!run && isBold(run) && leadEnd.test(textOf(run))
    return isLead && rest.length > 0 && !rest.some(isBold)
  })

/** "Sign here", and after a tab the day in bold. */
export const hasBoldEnds = (shape: Element): boolean =>
  levelsIn(shape).some(({ paragraph }) => {
    const runs = children(paragraph, 'r').filter(run => textOf(run).trim())
    const [first, last] = [runs[0], runs.at(-1)]
    return !!first && !!last && !isBold(first) && isBold(last) && /\S\t+[^\t]+$/.test(wordsOf(paragraph))
  })

/** In every line that has two looks, the second one begins behind the same gap or sign. */
export function twoLooksIn(shape: Element, lookOf: (spoken: Spoken) => LevelLook): PlaceLook['twoLooks'] {
  const lines = levelsIn(shape).flatMap(({ paragraph }) => {
    const runs = children(paragraph, 'r').filter(run => textOf(run).trim())
    const second = runs.findIndex(run => lookOfLetters(run) !== lookOfLetters(runs[0]))
    if (second < 1) return []
    const isInTwo = runs.slice(second).every(run => lookOfLetters(run) === lookOfLetters(runs[second]))
    const joint = jointIn(wordsOf(paragraph), runs.slice(0, second).map(textOf).join('').trimStart().length)
    return { joint: isInTwo ? joint : undefined, paragraph, runs: [runs[0], runs[second]] }
  })
  const [line] = lines
  const joint = line?.joint
  if (!joint || lines.some(one => one.joint !== joint)) return undefined
  const [first, second] = line.runs.map(run => lookOf({ paragraph: line.paragraph, run }))
  return first && second && { joint, looks: [first, second] }
}

/** All its lines are one, with breaks between them. */
export function hasOneParagraph(shape: Element): boolean {
  const spoken = children(child(shape, 'txBody'), 'p').filter(isSpoken)
  return spoken.length === 1 && !!child(spoken[0], 'br')
}

interface OtherLines extends Spoken {
  /** Which of the new lines look so. */
  isOther(i: number, lines: string[]): boolean
}

/**
 * The words under a figure or a title in one box with it, which are much smaller, or alone not bold, or begin with who
 * speaks.
 */
export function underFigure(shape: Element): OtherLines | undefined {
  const lines = children(child(shape, 'txBody'), 'p').flatMap(paragraph => {
    const run = spokenRun(paragraph)
    const text = wordsOf(paragraph)
    // What stands under a point is none, whatever it looks like.
    const isName = !whole(child(paragraph, 'pPr'), 'lvl') && speaks(text)
    return run ? { paragraph, run, size: Number(attribute(child(run, 'rPr'), 'sz')), isName } : []
  })
  const [first, ...more] = lines
  if (!first) return undefined
  // Below a name, "Phone:" may lead a line in bold letters.
  const isPlain = ({ paragraph, run }: Spoken) =>
    !isBold(run) || (first.isName && !children(paragraph, 'r').every(isBold))
  const isHead = isBold(first.run) && more.every(isPlain)
  const at = lines.findIndex(
    ({ size, isName }, i) =>
      i > 0 && (isHead || first.size >= 1.6 * size || ((isName || first.isName) && first.size > size)),
  )
  const next = lines[at]
  // Below a name, a gap after one line parts it from the next, and is none that all have.
  const isAlike = ({ run, size }: (typeof lines)[number]) => size === next?.size && isBold(run) === isBold(next.run)
  const isClose = ({ paragraph }: Spoken) => !child(paragraph, 'pPr', 'spcAft')
  const other = (first.isName && lines.slice(at).find(one => isAlike(one) && isClose(one))) || next
  const isSpeaker = !!other?.isName && !first.isName
  return (
    other && {
      ...other,
      isOther: (i, said) =>
        // Who speaks looks so, too, where nothing is said above.
        (isSpeaker && i >= 0 && speaks(said[0])) ||
        // A title of several lines has as many in large letters again only where it is as long.
        i >= (said.length < lines.length ? 1 : at),
    }
  )
}

/** The heads in a text, unless it is a figure or a title with what is said under that. */
export function headsIn(shape: Element): HeadedLines | undefined {
  const headed = headedLines(shape)
  return headed && !speakerUnder(shape) && (headed.count > 1 || !underFigure(shape)) ? headed : undefined
}

/** What new lines look like, one by one. */
export const eachLineIn = (shape: Element) => (speakerUnder(shape) ? undefined : linesInOrder(shape))

const isBold = (run: Node) => !!flag(child(run, 'rPr'), 'b')

/** Under what somebody said, or a talk's title, a name stands after free lines, and below it what that person does. */
export function speakerUnder(shape: Element): { free: number; below: Spoken } | undefined {
  const paragraphs = children(child(shape, 'txBody'), 'p')
  const [quote = -1, name = -1, office = name] = paragraphs.flatMap((one, i) => (isSpoken(one) ? [i] : []))
  const sizeOf = (at: number) => Number(attribute(child(spokenRun(paragraphs[at]), 'rPr'), 'sz'))
  // A smaller line over the name tells what to ask that person.
  const isLabel = sizeOf(quote) < sizeOf(name)
  const isSpeaker = !isLabel && speaks(wordsOf(paragraphs[name])) && !speaks(wordsOf(paragraphs[quote]))
  if (name < 0 || !(isSpeaker || isQuoted(linesIn(child(shape, 'txBody')).join('\n').trim()))) return undefined
  return { free: name - quote - 1, below: { paragraph: paragraphs[office], run: spokenRun(paragraphs[office]) } }
}

const levelOf = (paragraph: Node) => whole(child(paragraph, 'pPr'), 'lvl') ?? 0

/** All its lines, each with its level. */
export const levelsIn = (shape: Element): (Spoken & { level: number })[] =>
  children(child(shape, 'txBody'), 'p')
    .filter(isSpoken)
    .map(paragraph => ({ paragraph, run: spokenRun(paragraph), level: levelOf(paragraph) }))

/** How points under a point look there: as old ones did, or else as the next level of what the shape inherits. */
export function subPointIn(shape: Element): Spoken & { level: number } {
  const first = spokenIn(shape)
  const level = levelOf(first.paragraph) + 1
  const known = children(child(shape, 'txBody'), 'p').find(one => isSpoken(one) && levelOf(one) >= level)
  if (known) return { paragraph: known, run: spokenRun(known), level: levelOf(known) }
  const paragraph = first.paragraph?.cloneNode(true) as Element | undefined
  const run = spokenRun(paragraph) ?? child(paragraph, 'r')
  const settings = child(paragraph, 'pPr') ?? shape.ownerDocument.createElementNS(drawing, 'a:pPr')
  paragraph?.prepend(settings)
  const look = child(run, 'rPr')
  const size = whole(look, 'sz')
  if (size) look?.setAttribute('sz', String(100 * Math.round(0.0085 * size)))
  const isPlace = !!child(shape, 'nvSpPr', 'nvPr', 'ph')
  if (isPlace) settings.setAttribute('lvl', String(level))
  const hasMark = children(settings, 'buChar', 'buAutoNum', 'buBlip').length > 0
  if (isPlace && !hasMark) {
    for (const name of ['marL', 'indent']) settings.removeAttribute(name)
  } else {
    const hanging = Math.max(0, -(whole(settings, 'indent') ?? 0)) || 285_750
    settings.setAttribute('marL', String((whole(settings, 'marL') ?? 0) + hanging))
    const above = child(settings, 'spcBef', 'spcPts')
    above?.setAttribute('val', String(Math.round((whole(above, 'val') ?? 0) / 2)))
  }
  return { paragraph, run, level }
}

/** Of a title with who speaks after a free line: how many lines it all takes. */
export function linesWithSpeaker(shape: Element): number {
  const lines = linesIn(child(shape, 'txBody')).join('\n').trim().split(/ *\n/)
  return lines.at(-2) === '' && speaks(lines.at(-1)) ? lines.length : 0
}

/** A title that somebody underlined is the only one in its deck. */
export function withoutOwnLine(shape: Element | undefined): void {
  if (!shape || !titleTypes.includes(attribute(placeholderMark(shape), 'type') ?? '')) return
  for (const look of descendants(shape, 'rPr')) look.removeAttribute('u')
}

/** Many a hand moves its words down with empty lines. New ones stand as low without these. */
export function withoutBlankStart(shape: Element | undefined): void {
  const body = child(shape, 'txBody')
  const settings = child(body, 'bodyPr')
  const paragraphs = children(body, 'p')
  const start = paragraphs.findIndex(isSpoken)
  if (start < 1 || !settings || (attribute(settings, 'anchor') ?? 't') !== 't') return
  const heightOf = (paragraph: Element) => {
    const looks = [child(paragraph, 'r', 'rPr'), child(paragraph, 'endParaRPr')]
    const [exact, pitch] = ['spcPts', 'spcPct'].map(name => child(paragraph, 'pPr', 'lnSpc', name))
    const size = firstOf(looks, look => whole(look, 'sz')) ?? 1800
    return 127 * (whole(exact, 'val') ?? 1.2 * size * (pitch ? share(pitch, 'val') : 1))
  }
  const blank = paragraphs.slice(0, start)
  const above = (whole(settings, 'tIns') ?? 45_720) + sum(blank.map(heightOf))
  settings.setAttribute('tIns', String(Math.round(above)))
  for (const paragraph of blank) paragraph.remove()
}

/** How a shape's words look, written as the levels of a layout are. */
export function asLevel(shape: Element, { paragraph, run } = spokenIn(shape)): Node {
  const settings = child(paragraph, 'pPr')
  const level = (settings?.cloneNode(true) ?? shape.ownerDocument.createElementNS(drawing, 'a:pPr')) as Element
  const look = shape.ownerDocument.createElementNS(drawing, 'a:defRPr')
  const own = child(run, 'rPr')
  for (const { name, value } of own?.attributes ?? []) look.setAttribute(name, value)
  look.append(...children(own).map(one => one.cloneNode(true)))
  for (const old of children(level, 'defRPr')) old.remove()
  level.append(look)
  return level
}

/** How large the unit is that stands small beside a figure, as a share of that. */
export function unitBeside(shape: Element): number | undefined {
  const [number, unit] = children(spokenIn(shape).paragraph, 'r')
  if (!number || !unit) return undefined
  const [size, small] = [number, unit].map(run => whole(child(run, 'rPr'), 'sz') ?? 0)
  const isFigure = /\p{Nd}\s*$/u.test(textOf(number)) && !/\p{Nd}/u.test(textOf(unit))
  return size && small && isFigure && small < 0.75 * size ? small / size : undefined
}

/** One word, as a figure in a badge. */
export function isInStar(shape: Element): boolean {
  const isStar = /^star\d\d?$/.test(attribute(child(shape, 'spPr', 'prstGeom'), 'prst') ?? '')
  return isStar && /^[^ \n]+$/.test(linesIn(child(shape, 'txBody')).join('\n').trim())
}
