// What stands in a template's place as paragraphs, each in the look that the file gives it there.
import type { ColumnContent } from '../../../../shared/slides/deck'
import type { Shrinking, TextPara, TextRun } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import { namedMarkFont, runsLeftwards, stressedByLine, stressRuns } from '../../../../shared/slides/paragraphs'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { withFaces } from '../../deck/template-theme'
import type { TabStop } from '../../stage/tabs'
import type { LayoutContext } from '../context'
import { isQuoted } from '../pieces/quotation'
import type { TextStyle } from '../pieces/text'
import { counted } from '../values/numerals'
import { distancesIn } from './distances'
import {
  asHeadsAndTexts,
  isContact,
  type Line,
  leastPoint,
  namesSource,
  overPoints,
  underHead,
  withAllLevels,
  withHeading,
  withLeadingLine,
} from './line-levels'
import { asHouseStresses } from './stressed-runs'
import { runsInTwoLooks } from './two-looks'
import { typedPoints, typedSign } from './typed-points'

export type WordsContext = Pick<
  LayoutContext,
  'm' | 'theme' | 'isLeftwards' | 'hasStress' | 'hasPoints' | 'hasPlainPoints'
>

/** `natural`: how high a line of the typeface is, as a share of its size. */
type Measures = Shrinking & { apart: number; natural: number; isEven?: boolean }

export function paragraphsIn(
  content: ColumnContent,
  given: PlaceLook,
  measures: Measures,
  context: WordsContext,
): TextPara[] {
  const look = withAllLevels(given)
  const written = asHeadsAndTexts(linesIn(content, look), content, look)
  const isHeadedAsUsual = !!look.levels[0]?.mark && !look.overPoints
  const parted =
    likeOldLines(written, look) ?? (isHeadedAsUsual ? withHeading(written, context) : underHead(written, content, look))
  const leveled = look.overPoints ? overPoints(parted) : parted
  const headed = withLeadingLine(leveled, look)
  const asFirst = ({ level, ...line }: Line): Line => ({ ...line, level, ...(level && { size: look.levels[0]?.size }) })
  const lines = measures.isEven ? headed.map(asFirst) : headed
  const isBare = unmarked(content, lines, look)
  const looks = looksOf(lines, content, look)
  const runsOf = runsFor(content, lines, looks, look, measures.scale, context)
  const distances = distancesIn(lines, looks, look, measures, content, context)
  const counts: number[] = []
  return lines.map((typed, i) => {
    const own = looks[i]
    const isToEnd = own?.endsAtTab && !typed.text.includes('\t')
    const line = isToEnd ? { ...typed, text: typed.text.replace(beforeEnd, '\t') } : typed
    const { text, level } = line
    if (!own) return { runs: stressRuns(text.trim()) }
    // What stands under another line is counted from one again.
    counts[level] = (counts[level] ?? 0) + 1
    counts.length = level + 1
    const before = i > 0 ? (distances[i] ?? 0) * measures.scale : 0
    const isTurned = !!own.turnedAlign && !context.isLeftwards && !runsLeftwards(text)
    // A number stands at the side of the words around it, but that of the page stays where it is.
    const isAtRight = context.isLeftwards && look.mark?.type !== 'sldNum' && own.align !== 'c' && !/\p{L}/u.test(text)
    const align = isAtRight ? 'r' : isTurned ? own.turnedAlign : own.align
    const runs = i === 0 ? withStart(runsOf(line, own), look) : runsOf(line, own)
    return {
      runs: line.size
        ? runs.map(run => ({ ...run, size: measures.scale * own.size }))
        : i === 0 && look.unit
          ? withSmallUnit(runs, look.unit * measures.scale * own.size)
          : runs,
      ...((own.like ?? level) && { level: own.like ?? level }),
      ...(own.like !== undefined && { isFurtherIn: true }),
      before,
      ...(isBare(line) && { isUnmarked: true }),
      ...(isTurned && { isTurned }),
      inherited: {
        ...shapeOf({ ...own, align }, isBare(line), counts[level] ?? 1, measures),
        ...(level > 0 && own.size !== given.levels[own.like ?? level]?.size && { isSized: true }),
      },
    }
  })
}

/** Lines that look as the old ones did, such as a name and what stands below it, need no stars for it. */
function likeOldLines(lines: Line[], look: PlaceLook): Line[] | undefined {
  const bare = lines.map(line => ({ ...line, text: line.text.replace(/^\s*\*+([^*]+)\*+\s*$/, '$1') }))
  const isAlike = look.people?.likeOld(bare.map(({ text }) => text)) || eachLook(lines, look)
  return isAlike && bare.every(({ level }) => level === 0) ? bare : undefined
}

const eachLook = (lines: Line[], { each }: PlaceLook) =>
  lines.every(({ level }) => level === 0)
    ? each?.likeOld(lines.map(({ text }) => text.replaceAll('**', '').trim()))?.map(at => each.looks[at])
    : undefined

function looksOf(lines: Line[], { bullets }: ColumnContent, look: PlaceLook): (LevelLook | undefined)[] {
  const said = lines.map(({ text }) => text.replaceAll('**', '').trim())
  // Points are alike, unless some stand under others.
  const roles = look.headed?.isOfLayout && bullets ? [] : (look.headed?.rolesOf(said) ?? [])
  const people = look.people?.likeOld(said)?.map(at => look.people?.looks[at])
  const each = eachLook(lines, look)
  return lines.map((line, i) => {
    const { level, size, role: given } = line
    const role = given ?? roles[i] ?? 'first'
    const [isNext, isLast] = [i, i - 1].map(at => !level && !!look.isNext?.(at, said))
    const headed = !level && role !== 'first' ? look.headed?.[role] : undefined
    const usual =
      people?.[i] ?? each?.[i] ?? headed ?? ((isLast && look.last) || (isNext && look.next) || levelIn(look, level))
    const own = usual && look.overPoints ? aroundPoints(line, usual, look.overPoints) : usual
    const led = own && !people && !each ? besideLead(own, i, lines, look) : own
    return led && size ? { ...led, size: Math.max(led.size, size) } : led
  })
}

/** The first line as a house writes it there, and those under it as they look under such a line. */
function besideLead(own: LevelLook, i: number, lines: Line[], { lead }: PlaceLook): LevelLook {
  if (!lead || !lines[0]?.isLead) return own
  const { color = own.color, face, bold = own.bold, italic = own.italic, letters, below = [], gap } = lead
  const size = (letters && lead.size) || own.size
  const under = i - lines.findLastIndex(({ isLead }, at) => at <= i && isLead)
  if (under === 0) return { ...own, size, color, bold, italic, face: { ...own.face, ...face } }
  // What follows more lines than the old ones isn't stressed, as the last of these may be.
  const usual = below.findLast(({ bold }) => !bold) ?? below.at(-1)
  const look = (lines.every(({ level }) => !level) && (below[under - 1] ?? usual)) || own
  return under === 1 && gap !== undefined ? { ...look, before: gap } : look
}

/** Where only the first level was made smaller, points under it would be larger, or so hardly smaller that it looks like a slip. */
function levelIn({ levels, startsLower }: PlaceLook, level: number): LevelLook | undefined {
  const [first, own = first] = [levels[0], levels[level]]
  if (!first || !own?.mark || startsLower) return own
  const isClose = !!first.mark && own.size > 0.92 * first.size
  const size = isClose && own.inStep ? Math.max(own.inStep, Math.min(first.size, leastPoint)) : first.size
  return own.size > size ? { ...own, size } : own
}

/** Nothing that stands over points is smaller than these. */
function aroundPoints(
  { level, isOverPoints }: Line,
  own: LevelLook,
  { head, point }: NonNullable<PlaceLook['overPoints']>,
): LevelLook {
  if (level > 0) return { ...own, ...point }
  return isOverPoints ? { ...own, ...head } : { ...own, size: Math.max(own.size, point.size) }
}

/** Nobody wants a hole between the words of a line, but in a place for only one: it stands for the line's end. */
const hole = /(?<=[\p{L}\p{N}]) {3,}(?=[\p{L}\p{N}])/gu

/** The word before a colon that starts a line, and no time of day. */
const lead = /^(\p{L}[^:：\n]{0,29}[:：])(?=\s*\S)(?!\d)/gmu

/** Before what ends at a tab, people type spaces where they know of none. */
const beforeEnd = /(?<=\S) {3,}(?=\S)(?!.* {3})/

const afterTab = /(?<=\S\t+)([^\t\n]+)$/gmu

function linesIn({ text = '', bullets, sizes = [] }: ColumnContent, look: PlaceLook): Line[] {
  const { hasOneParagraph, hasLeads, hasBoldEnds, hasGaps, kind, box, levels, sample } = look
  const hasRoom = kind === 'text' && box.h > 2.4 * (levels[0]?.size ?? 18) && !sample.includes('\t') && !hasGaps
  // Some houses have such holes themselves.
  const bold = hasLeads ? lead : hasBoldEnds ? afterTab : undefined
  const withLead = (words: string) => (bold && !words.includes('**') ? words.replace(bold, '**$1**') : words)
  const said = withLead(text)
  const whole = stressedByLine(hasRoom && !sample.match(hole) ? said.replace(hole, '\n') : said)
  const parts = (areParted(text, look) ? partsOf(whole) : [whole]).map(part => {
    const lines = part.split(/\r?\n/).filter(line => line.trim())
    return hasOneParagraph && lines.length > 0 ? [lines.join('\n')] : lines
  })
  const starts = parts.map((_, i) => parts.slice(0, i).flat().length)
  const areParagraphs = hasOneParagraph && !areTogether(look)
  const sizeOf = (i: number) => sizes[i] && { size: sizes[i] }
  if (!bullets)
    return typedPoints(parts.flat(), look).map((line, i) => {
      return { ...line, ...sizeOf(i), ...(i > 0 && !areParagraphs && starts.includes(i) && { isApart: true }) }
    })
  const sign = typedSign(look)
  return bullets.flatMap((point, i) => {
    const { text, sub } = typeof point === 'string' ? { text: point, sub: [] } : point
    return [
      { text: sign + withLead(text), level: 0 as const, ...sizeOf(i) },
      ...sub.map(text => ({ text, level: 1 as const })),
    ]
  })
}

const partsOf = (text: string) => text.trim().split(/\n\s*\n/)

/** As the model parts what it says: some of its lines belong together, or nothing in the place tells paragraphs apart. */
export function areParted(text: string, look: PlaceLook): boolean {
  const parts = partsOf(text)
  const isSaid = !!look.hasOneParagraph || areTogether(look) || parts.some(part => part.includes('\n'))
  return look.kind !== 'title' && parts.length > 1 && isSaid
}

const areTogether = ({ levels: [first] }: PlaceLook) => !!first && first.before + first.after < 0.3 * first.size

/** Which lines have none of the marks that points have there. */
function unmarked({ bullets }: ColumnContent, lines: Line[], { kind, levels }: PlaceLook): (line: Line) => boolean {
  // One text among points is a sentence of its own, and so is what somebody said, with who that was.
  const hasPoints = lines.some(({ isPlain }) => isPlain !== undefined)
  const isSentence =
    !bullets && !hasPoints && !!levels[0]?.mark && (kind === 'content' || isQuoted(lines[0]?.text ?? ''))
  // The model has numbered them itself: a mark before that would be one more.
  const highest = Math.min(...lines.map(({ level }) => level))
  const heads = lines.filter(({ level }) => level === highest)
  const isNumbered = heads.length > 1 && heads.every(({ text }, i) => text.trim().startsWith(`${i + 1}. `))
  // Whom to ask is no point among the others, nor is where they are from.
  const last = heads.at(-1)
  const isNoPoint = (line: Line) => namesSource(line) || (isContact(line) && heads.filter(isContact).length === 1)
  const isAtEnd = !!levels[0]?.mark && heads.length > 2 && last === lines.at(-1)
  const note = isAtEnd && last && isNoPoint(last) ? last : undefined
  return line =>
    isSentence || !!line.isPlain || !!line.isHeading || (isNumbered && line.level === highest) || line === note
}

/** The words of a line say themselves where they look otherwise than the first line. */
function runsFor(
  { bullets, isCurrent }: ColumnContent,
  lines: Line[],
  looks: (LevelLook | undefined)[],
  look: PlaceLook,
  scale: number,
  context: WordsContext,
) {
  const [first] = look.levels
  const faceOf = (level: LevelLook | undefined) => {
    const { font, face } = fontOf(level, context)
    return face ?? context.theme[font === 'head' ? 'head' : 'body']
  }
  // Where all is bold, nothing would be stressed.
  const isStressed =
    look.kind !== 'title' &&
    ((!!bullets && context.hasStress) || lines.some(({ text }, i) => !!looks[i]?.bold && stressesPart.test(text)))
  return (line: Line, own: LevelLook): TextRun[] => {
    const { text, isHeading, isOverPoints, isLead } = line
    const face = faceOf(own)
    const isBold = isLead ? look.lead?.bold !== false : isHeading || isOverPoints
    const usual: Omit<TextRun, 'text'> = {
      color: own.color === first?.color ? undefined : own.color,
      ...((isStressed || !!own.bold !== !!first?.bold) && { bold: !isStressed && !!own.bold }),
      ...(isBold && { bold: true }),
      ...(isCurrent !== undefined && { bold: isCurrent }),
      ...(own.italic && !runsLeftwards(text) && { italic: true }),
      ...(own.underline && { underline: true }),
      ...(own.letter !== first?.letter && { letter: own.letter ?? 0 }),
      ...(face.css !== faceOf(first).css && { face }),
    }
    return (
      runsInTwoLooks(text, usual, look, own, scale) ??
      asHouseStresses(stressRuns(text.trim(), undefined, usual), usual, look, lines.length === 1)
    )
  }
}

/** A company's name at the start of a line keeps its look, as any number does in place of another. */
function withStart(runs: TextRun[], { start }: PlaceLook): TextRun[] {
  const [run, ...others] = runs
  const [number] = /^\p{Nd}{1,2}(?=\s)/u.exec(run?.text ?? '') ?? []
  const text = start && (/\p{L}/u.test(start.text) ? start.text : number)
  const rest = text && run?.text.startsWith(text) ? run.text.slice(text.length) : ''
  if (!run || !text || !/^[^\p{L}\p{N}]/u.test(rest)) return runs
  return [{ ...run, ...start, text }, { ...run, text: rest }, ...others]
}

/** "61%" and "5 days", as the house writes its figures. */
function withSmallUnit(runs: TextRun[], size: number): TextRun[] {
  const [run] = runs
  const [, number, unit] = /^([^\p{L}]*\p{Nd})(\s?[^\p{Nd}\s/][^\p{Nd}]{0,11})$/u.exec(run?.text ?? '') ?? []
  return run && number && unit && runs.length === 1
    ? [
        { ...run, text: number },
        { ...run, text: unit, size },
      ]
    : runs
}

/** Some of the words are stressed, and not all. */
const stressesPart = /\*\*[^*]+\*\*\s*[^\s*.:]|[^\s*]\s*\*\*[^*]+\*\*/

export const hasStress = ({ bullets = [] }: ColumnContent) =>
  bullets.some(point => stressesPart.test(typeof point === 'string' ? point : point.text))

export function fontOf(
  level: LevelLook | undefined,
  { theme, isLeftwards }: WordsContext,
): Pick<TextStyle, 'font' | 'face'> {
  const { latin, ea } = level?.face ?? {}
  const cs = isLeftwards ? level?.face.cs || undefined : undefined
  const isOf = (font: FontTriple) => (latin === font.latin || (!latin && ea === font.ea)) && cs === font.cs
  if (!latin && !ea) return { font: 'body' }
  if (isOf(theme.head) && !isOf(theme.body)) return { font: 'head' }
  return isOf(theme.body) ? { font: 'body' } : { font: 'body', face: withFaces(theme.body, { latin, ea, cs }) }
}

/** From line to line, as a share of the letters' own height: nearer, they touch. */
const closestLines = 0.85

/** From where its lines begin to where they go on after a tab, or end. */
export const tabOf = ({ tabAt = 0, endsAtTab }: LevelLook, start: number): TabStop =>
  tabAt > start ? { tab: tabAt - start, ...(endsAtTab && { endsAtTab }) } : {}

function shapeOf(
  look: LevelLook,
  isUnmarked: boolean,
  number: number,
  { scale, closer, natural }: Measures,
): NonNullable<TextPara['inherited']> {
  const { size: full, pitch, align = 'l', indent, markAt, mark, color } = look
  const size = full * scale
  const now =
    typeof pitch === 'number'
      ? Math.max(Math.min(pitch, closestLines), pitch - closer)
      : { points: pitch.points * scale }
  const line = typeof now === 'number' ? size * natural * now : now.points
  const isCloser = typeof now === 'number' ? now !== pitch : scale !== 1
  const shape = { size, line, align, ...(isCloser && { pitch: now }) }
  const start = isUnmarked ? 0 : markAt
  if (!mark || isUnmarked) return { ...shape, indent: start, ...tabOf(look, start), mark: null }
  const sign = mark.counting ? counted(number, mark.counting) : mark.text
  const font = namedMarkFont(mark.typeface)
  const { picture } = mark
  return {
    ...shape,
    indent,
    ...tabOf(look, indent),
    mark: { text: sign, at: markAt, color: mark.color ?? color ?? '#000000', font, scale: mark.scale, picture },
  }
}
