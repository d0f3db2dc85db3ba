// Which of the lines in a template's place stand under which: the levels there have looks of their own.
import type { ColumnContent } from '../../../../shared/slides/deck'
import { isSource } from '../../../../shared/slides/sources'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { mailAddress } from '../pieces/text'
import type { TypedLine } from './typed-points'

export interface Line extends TypedLine {
  /** It says what the points below it are about, and is none of them. */
  isHeading?: boolean
  /** It looks as a house writes the first of several lines there. */
  isLead?: boolean
  /** It is short and has points below it, in a place where a house has a look for such lines. */
  isOverPoints?: boolean
  /** Asked for, where it is to be larger than the place has it. */
  size?: number
  /** Known from how the model gave it. */
  role?: 'head' | 'text'
  /** An empty line parts it from what is said above. */
  isApart?: boolean
}

/**
 * Some houses have no look for points under points, or only for one level of them: what is said there would begin at the
 * edge, without a mark. It looks as the points above it, further in.
 */
export function withAllLevels(look: PlaceLook): PlaceLook {
  const levels: LevelLook[] = []
  for (const [i, own] of look.levels.entries()) {
    const over = levels.at(-1)
    const isMissing = !!over?.mark && !over.mark.counting && !own.mark && own.indent < over.indent
    levels.push(isMissing ? furtherIn(over, (over.like ?? i - 1) ? 1 : 0) : own)
  }
  return { ...look, levels }
}

const furtherIn = (over: LevelLook, like: 0 | 1): LevelLook => ({
  ...over,
  size: 0.9 * over.size,
  indent: 2 * over.indent - over.markAt,
  markAt: over.indent,
  like,
})

/** Where a house writes heads with plain text below, points with others under them are such heads. */
export function asHeadsAndTexts(lines: Line[], { bullets }: ColumnContent, { headed, levels }: PlaceLook): Line[] {
  const arePoints = !!bullets && !!levels[0]?.mark
  if (!arePoints && (!headed || headed.isOfLayout) && areBoldHeads(lines)) return withBoldHeads(lines, !!headed)
  const isHead = (i: number) => !lines[i]?.level && !!lines[i + 1]?.level
  const isText = (i: number) => !!lines[i]?.level
  if (!headed?.isOfLayout || !lines.every((_, i) => isHead(i) || isText(i))) return lines
  // A single sentence is no list.
  const areSingle = lines.every((_, i) => isHead(i) || isHead(i - 1))
  return lines.map((line, i): Line => {
    if (isHead(i)) return { ...line, role: 'head' }
    return areSingle ? { ...line, level: 0, role: 'text' } : line
  })
}

/** Several bold lines, each with plain ones below. */
function areBoldHeads(lines: Line[]): boolean {
  const isHead = (i: number) => isBold(lines[i] ?? noLine)
  const heads = [...lines.keys()].filter(isHead)
  const areOver = heads.every(i => i + 1 < lines.length && !isHead(i + 1))
  return heads.length > 1 && heads[0] === 0 && areOver && lines.every(({ level }) => level === 0)
}

export const hasBoldHeads = ({ text = '' }: ColumnContent) =>
  areBoldHeads(text.split('\n').flatMap(line => (line.trim() ? { text: line, level: 0 } : [])))

const noLine: Line = { text: '', level: 0 }

/** Where the house has a look for them, they need no stars for it. None is a point, unless it was typed as one. */
const withBoldHeads = (lines: Line[], hasLook: boolean): Line[] =>
  lines.map(line => {
    if (line.isPlain === false) return line
    if (!isBold(line)) return { ...line, role: 'text', isPlain: true }
    return { ...line, text: hasLook ? line.text.replaceAll('**', '') : line.text, role: 'head', isPlain: true }
  })

/**
 * A single point over others, or a bold one over plain ones, is their heading, unless another place beside them has such
 * points.
 */
export function withHeading(
  lines: Line[],
  { hasPoints, hasPlainPoints }: Pick<LayoutContext, 'hasPoints' | 'hasPlainPoints'>,
): Line[] {
  const [first, ...rest] = lines
  if (!first || rest.length < 2) return lines
  const isOverAll = rest.every(({ level }) => level === 1)
  if (isOverAll && hasPoints) return lines
  const isHead = isBoldHead(first) && !hasPlainPoints
  const isOverPoints = isHead && rest[0]?.level === 0 && rest.every(one => one.level === 1 || !isBold(one))
  if (!isOverAll && !isOverPoints) return lines
  return [{ ...first, isHeading: true }, ...(isOverAll ? rest.map(({ text }) => ({ text, level: 0 as const })) : rest)]
}

/** Several points without a heading of their own: a bold one beside them is a point, too. */
export function arePlainPoints({ bullets: [first, ...others] = [] }: ColumnContent): boolean {
  const text = typeof first === 'string' ? first : first?.text
  return !!text && others.length > 0 && !isBold({ text, level: 0 })
}

/** A place may have a bold line over plain ones, as its levels show, or marks only for points under such a line. */
export function underHead(
  lines: Line[],
  { bullets }: ColumnContent,
  { kind, mark, levels: [head, below, deeper], headed, lead, isFirstOverRest, startsLower, hasPlainLines }: PlaceLook,
): Line[] {
  const [first, ...rest] = lines
  if (!first || !below || headed) return lines
  if (bullets && startsLower) {
    const isHead = (i: number) => i === 0 && rest.length > 1 && isBoldHead(first) && !rest.some(isBold)
    return lines.map((line, i) => (isHead(i) ? { ...line, size: below.size } : { ...line, level: line.level ? 2 : 1 }))
  }
  // What stands under a title are lines, however they were given.
  const isForPoints = kind === 'content' || (rest.length > 1 && mark.type !== 'subTitle')
  const pointed = bullets && head && arePointsBelow(head, below) && isForPoints && !hasPlainLines
  if (rest.some(({ level }) => level > 0)) {
    const hasDeeper = !!deeper?.mark && deeper.indent > below.indent
    return pointed ? amongPoints(lines, kind === 'content', hasDeeper) : lines
  }
  if (rest.some(isBold)) return lines
  // In a place for lists, sentences are points.
  const isHead = kind !== 'content' || isShort(first) || isBold(first)
  const isOverRest = isFirstOverRest ? isHead : !bullets && isShort(first) && rest.every(isFullSentence)
  if (rest.length > 0 && isForHead(head, below) && isOverRest) {
    const text = first.text.replaceAll('**', '')
    return [{ ...first, text }, ...rest.map(line => ({ ...line, level: 1 as const }))]
  }
  const isLed = !!lead && kind === 'text'
  const points = pointed ? pointsAmong(lines, kind === 'content', isLed) : []
  if (head && points.length > 1) {
    const size = points.length === lines.length && below.size < leastPoint && Math.min(head.size, leastPoint)
    return lines.map(line => (points.includes(line) ? { ...line, level: 1, ...(size && { size }) } : line))
  }
  if (!isBoldHead(first)) return lines
  const arePoints = !!bullets && kind === 'content' && !!below.mark && rest.length > 1
  const isHeaded = !!head?.bold && !below.bold && !below.mark
  const isOver = isHeaded && rest.some(({ text }) => text.length > first.text.length)
  return arePoints || isOver ? [first, ...rest.map(line => ({ ...line, level: 1 as const }))] : lines
}

/**
 * Where some lines, or only headings, have others under them, all are points but for these headings, and sentences in a
 * place for remarks. `hasDeeper`: what stands under points has a look there, too.
 */
function amongPoints(lines: Line[], isForLists: boolean, hasDeeper: boolean): Line[] {
  const isHead = (line: Line, i: number) => isBoldHead(line) && !!lines[i + 1]?.level
  const points = pointsAmong(
    lines.filter((line, i) => !line.level && !isHead(line, i)),
    isForLists,
  )
  const areOverOthers = points.map(point => !!lines[lines.indexOf(point) + 1]?.level)
  const over = areOverOthers.filter(Boolean).length
  // Where most are headings, one with nothing under it is one like them.
  const isMixed = over > 0 && over <= points.length / 2
  // After what a heading has under it, they would belong to that.
  const isBeforeHeads = (point: Line) => lines.indexOf(point) < lines.findIndex(isHead)
  if (isMixed ? !hasDeeper : over > 0 || !points.every(isBeforeHeads)) return lines
  const isDeeper = (i: number): boolean => (lines[i]?.level ? isDeeper(i - 1) : points.some(one => one === lines[i]))
  return lines.map((line, i) => (isDeeper(i) ? { ...line, level: line.level ? 2 : 1 } : line))
}

/** The heading over the others is as large as a house has it there, and no point either. Among points, only a bold line is one. */
export function withLeadingLine(lines: Line[], { kind, lead }: PlaceLook): Line[] {
  const [first, ...rest] = lines
  if (!lead || !first || rest.length === 0) return lines
  const { size = first.size, isUnmarked, letters = Infinity } = lead
  // A figure is over all.
  if (lead.letters && rest.some(({ role }) => role === 'head')) return lines
  // One of several that have others under them is over these alone.
  const isOneOfHeads = !!rest[0]?.level && rest.some(({ level }) => !level)
  const isOther = lead.letters ? isOneOfHeads : lines.some(({ text }) => text.includes('**'))
  const isLead = (kind === 'text' && !isOther) || isBold(first) || first.isHeading
  if (!isLead || first.text.replaceAll('**', '').length > letters) return lines
  const led = { isLead, ...(!lead.letters && { size }), ...(isUnmarked && { isHeading: true }) }
  // Several heads look as the only one did.
  return lines.map((line, i) => (i === 0 || line.role === 'head' ? { ...line, ...led } : line))
}

export const overPoints = (lines: Line[]): Line[] =>
  lines.map((line, i) => {
    const isOverPoints = !line.level && !!lines[i + 1]?.level && !isFullSentence(line)
    return isOverPoints ? { ...line, isOverPoints } : line
  })

/** Plain lines are for what leads to the points below them. */
const arePointsBelow = (head: LevelLook, { mark, size }: LevelLook) =>
  !head.mark && !!mark && !mark.counting && size <= head.size && size > 0.7 * head.size

/** Smaller points are only for what stands under a larger line. */
export const leastPoint = 14

/**
 * A heading over points is none, nor is a sentence before or after them. Nothing but sentences are paragraphs, unless there
 * are several in a place for lists. Where to find somebody is no list either, nor is where something is from.
 */
function pointsAmong(lines: Line[], isForLists: boolean, isLed = false): Line[] {
  // Where each begins with stressed words, the first one is no heading.
  const hasLead = isLed && !lines.every(({ text }) => beginsStressed.test(text))
  const start = lines.length > 2 && lines.slice(0, 1).some(line => hasLead || isBoldHead(line)) ? 1 : 0
  const isPoint = (line: Line, i: number) =>
    i >= start && !isFullSentence(line) && !isContact(line) && !namesSource(line)
  const [first, last] = [lines.findIndex(isPoint), lines.findLastIndex(isPoint)]
  const areSentences = first < 0 && isForLists && lines.length > start + 2
  const points = areSentences ? lines.slice(start) : lines.slice(Math.max(0, first), last + 1)
  return points.some(({ text }) => whereabouts.test(text)) ? [] : points
}

const beginsStressed = /^\s*\*\*[^*]+\*\*\s*[^\s*]/

/** An address, a telephone number, and a town after its code. */
const whereabouts = /\S@\S|(?:\+|\b0)[\d\s()/.-]{6,}\d|^\p{Nd}{4,6} \p{Lu}/u

/** What stands on the next level is smaller, and no point either. */
const isForHead = (head: LevelLook | undefined, below: LevelLook) =>
  !!head && !head.mark && !below.mark && below.indent <= head.indent && below.size < 0.9 * head.size

const isShort = ({ text }: Line) => text.length < 80 && !sentenceEnd.test(text)

export const isFullSentence = ({ text }: Line) => sentenceEnd.test(text)

const sentenceEnd = /[.!?…:。！？：]["\p{Pf}]?\**\s*$/u

const isBold = ({ text }: Line) => /^\*\*[^*]+\*\*$/.test(text.trim())

/** "**£2.6m in the first year**" is a point that counts more than the others. */
const isBoldHead = (line: Line) => isBold(line) && !amount.test(line.text)

const amount = /[$£€¥]\s?\p{Nd}|\p{Nd}\s?[%‰$£€¥]|\p{Nd}[.,’]\p{Nd}/u

/** "Source: Owl Survey 2025", and no point about sources of income. Stars around a stressed word are no footnote's. */
export function namesSource({ text }: Line): boolean {
  const said = text.replaceAll('**', '')
  return isSource.test(said) && /^[^:：]{1,30}[:：]/.test(said)
}

/** "Questions: ann@example.org" or "Ann Lee, ann@example.org", and no request such as "Write to ann@example.org". */
export function isContact({ text }: Line): boolean {
  const others = text.replace(mailAddress, '').match(/\p{L}+/gu) ?? []
  const isNamed = /^\S+(\s\S+)?\s?[:：]/.test(text) || others.every(word => /^[\p{Lu}\p{Lo}]/u.test(word))
  return text.length < 120 && mailAddress.test(text) && isNamed
}
