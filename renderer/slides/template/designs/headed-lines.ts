import { isFarewell } from '../../../../shared/slides/old-talk'
import { textOf } from '../drawing/text'
import { child, children, flag, type Node, placeholderMark, whole } from '../nodes'
import { lookOfLetters } from './broken-lines'

export interface Spoken {
  paragraph: Node
  run: Node
}

/** `first`: it looks as the first of all does. */
export type LineRole = 'first' | 'head' | 'text'

export interface HeadedLines extends Record<'head' | 'text', Spoken> {
  count: number
  /** One line is over all of them. */
  isUnderLine: boolean
  /** What each of some new lines is there. */
  rolesOf(lines: string[]): LineRole[]
}

interface OldLine extends Spoken {
  words: string
  look: string
  isUnmarked: boolean
}

/**
 * Heads in one look and words in another take turns in a shape, perhaps below a line that is over all of them.
 * `inAnyColor`: a bold head may have a colour of its own, as it is asked what is usual there.
 */
export function headedLines(shape: Element, inAnyColor = false): HeadedLines | undefined {
  const lines = oldLines(shape)
  if (isInTwoColors(lines) || endsApart(lines)) return undefined
  const usual = lines.at(-1)?.look
  const isText = (line: OldLine | undefined) => !!line && line.look === usual
  const isHead = (line: OldLine, i: number) => !isText(line) && isText(lines[i + 1])
  const heads = lines.filter(isHead)
  const [text, head, start] = [lines.find(isText), heads.at(-1), lines.findIndex(isHead)]
  const isInTurns =
    heads.every(one => one.look === head?.look || (inAnyColor && isAsStrong(one, head))) &&
    lines.every((line, i) => i < start || isText(line) || isHead(line, i)) &&
    lines.every(({ paragraph }) => !whole(child(paragraph, 'pPr'), 'lvl'))
  if (!text || !head || !isInTurns || start > 1) return undefined
  const old = lines.map((line, i): LineRole => (i === 0 ? 'first' : isHead(line, i) ? 'head' : 'text'))
  // The last one may go on in a new line.
  const broken = children(lines.at(-1)?.paragraph, 'br').length
  const most = Math.max(30, ...heads.map(({ words }) => 1.5 * words.length))
  const isShort = (words: string) => words.length <= most && (!sentenceEnd.test(words) || sentenceEnd.test(head.words))
  return {
    head,
    text,
    count: heads.length,
    isUnderLine: start > 0,
    rolesOf(said) {
      const roles = said.map((_, i) => old[i] ?? 'text')
      const isAsLong = said.length >= old.length && said.length <= old.length + broken
      if (isAsLong && said.every((one, i) => i < start || roles[i] === 'text' || isShort(one))) return roles
      // One head below a line may be whom to ask: nothing tells where that stands among others.
      return heads.length === 1 && start > 0
        ? said.map(() => 'first')
        : newRoles(said, heads.length > 1, start > 0, isShort)
    },
  }
}

const isAsStrong = ({ run }: OldLine, other: OldLine | undefined) =>
  isBold(run) && isBold(other?.run) && sizeOf(run) === sizeOf(other?.run)

const sizeOf = (run: Node) => whole(child(run, 'rPr'), 'sz')

/** Two lines as large as a title, of which only one has the house's colour. */
function isInTwoColors([first, second, ...others]: OldLine[]): boolean {
  const [size = 0, next] = [first, second].map(line => sizeOf(line?.run))
  return others.length === 0 && size >= 2800 && size === next && first?.look !== second?.look
}

/** The only bold one among lines that are all alike, as whom to ask. */
export function stressedLine(shape: Element): Spoken | undefined {
  const lines = oldLines(shape)
  const [stressed, ...more] = lines.filter(({ run }) => isBold(run))
  const [first, ...others] = lines.filter(line => line !== stressed)
  const areAlike = others.length > 0 && others.every(({ look }) => look === first?.look)
  return areAlike && more.length === 0 && stressed !== lines[0] ? stressed : undefined
}

export interface LinesInOrder {
  lines: Spoken[]
  /** The old line that each of some new ones looks like. */
  likeOld(said: string[]): number[] | undefined
  /** All but the last are points. */
  endsApart?: boolean
}

/** Each line has its own role, as a name, an office and a sentence have, and no two of these take turns. */
export function linesInOrder(shape: Element): LinesInOrder | undefined {
  const lines = oldLines(shape)
  if (endsApart(lines)) return { lines, likeOld: said => likePoints(said, lines.length - 1), endsApart: true }
  const likeOld = (said: string[]) => inOrder(said, lines)
  if (isInTwoColors(lines)) return { lines, likeOld }
  const looks = new Set(lines.map(({ look }) => look))
  const isOnFirstLevel = lines.every(({ paragraph }) => !whole(child(paragraph, 'pPr'), 'lvl'))
  const hasTurns = (headedLines(shape)?.count ?? 0) > 1
  return looks.size > 2 && isOnFirstLevel && !hasTurns ? { lines, likeOld } : undefined
}

/** Under several points, a line without their mark tells whom to ask, or says thanks. */
const endsApart = (lines: OldLine[]) =>
  lines.length > 2 && lines.findIndex(({ isUnmarked }) => isUnmarked) === lines.length - 1

/** A last one that says nothing of the kind is a point like the others. */
function likePoints(said: string[], last: number): number[] | undefined {
  const [end = '', ...points] = said.toReversed()
  const isApart = isFarewell(end) || (leading.test(end) && !points.some(point => leading.test(point)))
  return isApart && points.length > 0 ? said.map((_, i) => (i < said.length - 1 ? 0 : last)) : undefined
}

const leading = /^\p{L}[^:：]{0,29}[:：]/u

/**
 * With a line or two more or fewer, the first and the last ones keep their looks. So they do around rows that are all alike,
 * however many of these there are.
 */
function inOrder(said: string[], old: OldLine[]): number[] | undefined {
  const last = old.length - 1
  const more = said.length - old.length
  const { start, end } = rowsIn(old)
  if (end - start > 2 && end - start + more > 0)
    return said.map((_, i) => (i - more >= end ? i - more : Math.min(i, end - 1)))
  const isClose = old.length > 2 && said.length > 1 && Math.abs(said.length - old.length) <= 2
  if (said.length !== old.length && !isClose) return undefined
  // What is left out may as well be the last line, unless that was a sentence, as the new one is.
  const isLast = [said.at(-1), old[last]?.words].every(words => sentenceEnd.test(words ?? ''))
  return said.map((_, i) => (isLast && i === said.length - 1 ? last : Math.min(i, last)))
}

/** The longest part in which all lines look alike. */
function rowsIn(lines: OldLine[]): { start: number; end: number } {
  const starts = [...lines.keys()].filter(i => lines[i]?.look !== lines[i - 1]?.look)
  const parts = starts.map((start, i) => ({ start, end: starts[i + 1] ?? lines.length }))
  return parts.reduce((longest, part) => (part.end - part.start > longest.end - longest.start ? part : longest))
}

export const sentenceEnd = /[.!?…。！？]$/

/** Where they are more or fewer than the old ones: a head is short, and something longer stands under it. */
function newRoles(
  said: string[],
  hasSeveral: boolean,
  isUnderLine: boolean,
  isShort: (words: string) => boolean,
): LineRole[] {
  const [only = '', ...more] = said
  if (more.length === 0 && isShort(only)) return [isUnderLine ? 'head' : 'first']
  const isOver = (i: number) => {
    const [words = '', next = ''] = said.slice(i, i + 2)
    return isShort(words) && next.length > words.length
  }
  const start = isUnderLine && isOver(1) ? 1 : 0
  const roles: LineRole[] = []
  for (const i of said.keys()) {
    const isHead = i === start || (hasSeveral && i > start && roles[i - 1] === 'text')
    const role = isHead && isOver(i) ? 'head' : 'text'
    roles.push(i < start || (i === 0 && role === 'head' && !isUnderLine) ? 'first' : role)
  }
  return roles
}

const oldLines = (shape: Element) =>
  children(child(shape, 'txBody'), 'p').flatMap(paragraph => oldLine(paragraph, !!placeholderMark(shape)) ?? [])

const isBold = (run: Node) => flag(child(run, 'rPr'), 'b') === true

/** Most of its letters tell how a line looks, and where it begins with a stressed sentence, what follows that. */
function oldLine(paragraph: Element, isPlaced: boolean): OldLine | undefined {
  const runs = children(paragraph, 'r').filter(run => textOf(run).trim())
  const [longest, ...others] = runs.toSorted((one, other) => textOf(other).length - textOf(one).length)
  const isText = (run: Element) => !isBold(run) && textOf(run).length > 20
  const run = (longest && isBold(longest) && others.find(isText)) || longest
  const settings = child(paragraph, 'pPr')
  // Only a place has marks that its paragraphs say nothing of.
  const isUnmarked =
    !!child(settings, 'buNone') || (!isPlaced && children(settings, 'buChar', 'buAutoNum', 'buBlip').length === 0)
  return run && { paragraph, run, look: lookOfLetters(run), words: runs.map(textOf).join('').trim(), isUnmarked }
}
