import { isSignFont } from '../../../../shared/office/bullet-glyph'
import type { ColumnContent } from '../../../../shared/slides/deck'
import type { Shrinking, TextElement, TextPara } from '../../../../shared/slides/elements'
import { type FontTriple, hasChinese, leastPitch, plainFaceName } from '../../../../shared/slides/fonts'
import { plainMarkFont, runsLeftwards, runsText, stressRuns } from '../../../../shared/slides/paragraphs'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template'
import { withFaces } from '../../deck/template-theme'
import { lowered, usualPitch } from '../../stage/lowered'
import type { LayoutContext } from '../context'
import { type TextStyle, wordsOfText } from '../pieces/text'
import { uprightTitle } from '../values/upright-words'

/** Words for one place, in each of the sizes that they may have there. */
export interface PlacedWords {
  look: PlaceLook
  /** The first of `shrinkings` at which they fit. */
  step: number
  /** They are smaller than anybody should have to read. */
  isTooSmall: boolean
  /** They are points, or several paragraphs. */
  isList: boolean
  at(step: number, spread?: Spread): TextElement
  /** How large the model wants them, as far as there is room. */
  asked?: Spread
}

/** Shares of the letters' size: how large few words are, and what is added between them. */
export interface Spread {
  scale: number
  apart: number
}

/** As PowerPoint makes words smaller that are too many for their place. */
const shrinkings: Shrinking[] = [
  { scale: 1, closer: 0 },
  { scale: 1, closer: 0.1 },
  ...[0.925, 0.85, 0.775, 0.7, 0.625, 0.55, 0.475, 0.4].map(scale => ({ scale, closer: scale > 0.9 ? 0.1 : 0.2 })),
]

/** From line to line, as a share of the letters' own height. */
const leastTitlePitch = 0.85

/** Of a date or a label that stays in one line, how many letters it has, and how small they may become for that. */
const [longestLabel, leastLabelScale] = [24, 0.775]

/** With its unit, which nobody wants to find on a line of its own: "18,400箱". */
const figure = /^\p{Nd}[\p{Nd}.,]*\s?[^\s\p{Nd}]{1,3}$/u

type WordsContext = Pick<LayoutContext, 'm' | 'theme' | 'isLeftwards' | 'hasStress'>

export function placeWords(written: ColumnContent, look: PlaceLook, context: WordsContext): PlacedWords {
  const { m } = context
  const [first] = look.levels
  const isUprightTitle = look.kind === 'title' && !!look.box.downwards && !!written.text
  const content = isUprightTitle
    ? { ...written, text: uprightTitle(written.text ?? '', look.box.w / (first?.size ?? 18)) }
    : written
  const style = fontOf(first, context)
  const face = style.face ?? context.theme[style.font ?? 'body']
  const natural = Math.max(usualPitch, leastPitch(face))
  const { x, y, w, h, anchor, turn, downwards } = look.box
  const own = first?.size ?? 18
  const isLow = look.kind !== 'title' && h < 3 * own
  const at = (step: number, spread?: Spread): TextElement => {
    const { scale, closer: usual } = spread ? { ...spread, closer: 0 } : (shrinkings[step] ?? { scale: 1, closer: 0 })
    // The highlight of a line would cover the one above, and the letters of a title touch it.
    const pitch = look.kind === 'title' && typeof first?.pitch === 'number' ? first.pitch : 1.1
    // Two lines in a place for no more would touch, where those of a long text only stand closer.
    const isSqueezed = (isLow || isUprightTitle) && scale < 1
    const most = look.highlight || isSqueezed ? 0 : Math.max(0, pitch - leastTitlePitch)
    const shrinking = { scale, closer: Math.min(usual, Math.round(100 * most) / 100) }
    const paras = parasOf(content, look, { ...shrinking, apart: spread?.apart ?? 0, natural }, context)
    const size = (first?.size ?? 18) * shrinking.scale
    const line = paras[0]?.inherited?.line ?? size
    const down = turn || look.isLoose ? 0 : lowered({ size, line }, face.css)
    return {
      ...style,
      t: 'text',
      name: look.name.replace(/\s*\d+$/, '') || 'Text Placeholder',
      ...{ x, y: y + down, w, h, turn, downwards },
      paras,
      size,
      line,
      color: first?.color ?? context.theme.text,
      bold: first?.bold,
      caps: first?.caps,
      letter: first?.letter && first.letter * shrinking.scale,
      valign: anchor ?? 'top',
      highlight: look.highlight,
      ...(look.isLoose
        ? { paras: paras.map(({ runs }) => ({ runs, align: look.box.align })), nowrap: true }
        : {
            fills: look.mark,
            inherits: {
              ...shrinking,
              own: look.own,
              ...(look.isShared && { outer: look.outer }),
              // PowerPoint would set a broken date in its full size again.
              ...((spread || isSqueezed) && { isSpread: true }),
            },
          }),
    }
  }
  const fits = (step: number, spread?: Spread) => {
    const text = at(step, spread)
    const measured = m.text(text.paras, w, text)
    const isOneLine = !spread && text.paras.length === 1 && measured.h < 1.5 * text.line
    return (measured.h <= h + 2 || isOneLine) && holdsWords(text, context)
  }
  const { paras } = at(0)
  const said = runsText(paras.flatMap(({ runs }) => runs))
  const sampled = look.sample && { ...at(0), paras: [{ ...paras[0], runs: [{ text: look.sample }] }] }
  const isForLines = !!sampled && m.text(sampled.paras, w, sampled).h > 1.5 * sampled.line
  const isLabel = (isLow && !isForLines && said.length <= longestLabel) || (look.kind !== 'title' && figure.test(said))
  // A Chinese title has its breaks where its writer wants them: one more would cut a phrase.
  const keepsLines = look.kind === 'title' && paras.length > 1 && hasChinese(said)
  const lines = isLabel ? 1 : keepsLines ? paras.length : 0
  const isWhole = (step: number) => {
    const text = at(step)
    return fits(step) && m.text(text.paras, w, text).h < (lines + 0.5) * text.line
  }
  const whole = lines > 0 ? shrinkings.findIndex(({ scale }, step) => scale >= leastLabelScale && isWhole(step)) : -1
  const found = whole < 0 ? shrinkings.findIndex((_, step) => fits(step)) : whole
  const step = found < 0 ? shrinkings.length - 1 : found
  const size = own * (shrinkings[step]?.scale ?? 1)
  const smaller = { scale: (content.size ?? own) / own, apart: 0 }
  // Few ask for that, and then because a word was broken or a line was one too many.
  const linesOf = (text: TextElement) => Math.round(m.text(text.paras, w, text).h / text.line)
  const isBetter = smaller.scale < 1 && step === 0 && linesOf(at(0, smaller)) < linesOf(at(0))
  const larger = Array.from({ length: Math.max(0, Math.ceil((content.size ?? 0) - own)) }, (_, less) => {
    return { scale: ((content.size ?? 0) - less) / own, apart: 0 }
  })
  return {
    look,
    asked: isBetter ? smaller : larger.find(spread => fits(0, spread)),
    step,
    at,
    isList: look.kind !== 'title' && (!!content.bullets || at(0).paras.length > 1),
    isTooSmall: found < 0 || size < Math.min(own, look.kind === 'title' ? 16 : 11),
  }
}

/** A title that is larger than those of the other slides. */
export function asOtherTitles({ look, at, step }: PlacedWords, { titleSize = Infinity }: LayoutContext) {
  const [{ size } = { size: 18 }] = look.levels
  return look.kind === 'title' && at(step).size > titleSize ? { scale: titleSize / size, apart: 0 } : undefined
}

function fontOf(level: LevelLook | undefined, { theme, isLeftwards }: WordsContext): Pick<TextStyle, 'font' | 'face'> {
  const { latin, ea } = level?.face ?? {}
  const cs = isLeftwards ? level?.face.cs || undefined : undefined
  const isOf = (font: FontTriple) => (latin === font.latin || (!latin && ea === font.ea)) && cs === font.cs
  if (!latin && !ea) return { font: 'body' }
  if (isOf(theme.head) && !isOf(theme.body)) return { font: 'head' }
  return isOf(theme.body) ? { font: 'body' } : { font: 'body', face: withFaces(theme.body, { latin, ea, cs }) }
}

/** None has to be broken. */
export function holdsWords(text: TextElement, { m }: Pick<LayoutContext, 'm'>): boolean {
  const { w } = text
  return text.paras.every(({ inherited, runs }) => {
    const paras = runs.flatMap(run =>
      wordsOfText(run.text).map(word => ({
        runs: [{ ...run, text: word }],
        ...(inherited && { inherited: { ...inherited, indent: 0, mark: null } }),
      })),
    )
    return paras.length === 0 || m.width(paras, text) <= w - (inherited?.indent ?? 0) + 1
  })
}

type Measures = Shrinking & Pick<Spread, 'apart'> & { natural: number }

function parasOf(
  { text = '', bullets }: ColumnContent,
  look: PlaceLook,
  measures: Measures,
  context: WordsContext,
): TextPara[] {
  const [first] = look.levels
  const faceOf = (level: LevelLook | undefined) => {
    const { font, face } = fontOf(level, context)
    return face ?? context.theme[font === 'head' ? 'head' : 'body']
  }
  const lines = text.split(/\r?\n/).filter(line => line.trim())
  const points = bullets ?? (look.hasOneParagraph && lines.length > 0 ? [lines.join('\n')] : lines)
  // One text among points is a sentence of its own.
  const isUnmarked = !bullets && look.kind === 'content' && !!look.levels[0]?.mark
  const written = points.flatMap(point => {
    const { text, sub } = typeof point === 'string' ? { text: point, sub: [] } : point
    return [{ text, level: 0 as const }, ...sub.map(text => ({ text, level: 1 as const }))]
  })
  // The model has numbered them itself: a mark before that would be one more.
  const heads = written.filter(({ level }) => level === 0)
  const hasOwnNumbers =
    look.kind === 'content' && heads.length > 1 && heads.every(({ text }, i) => text.trim().startsWith(`${i + 1}. `))
  // Where all is bold, nothing would be stressed. A house that never writes otherwise stresses with colour.
  const { isAllBold, accent } = context.theme
  const isBold = (level: 0 | 1) => !!(look.levels[level] ?? first)?.bold
  const isStressed =
    look.kind !== 'title' &&
    !isAllBold &&
    ((!!bullets && context.hasStress) || written.some(({ text, level }) => isBold(level) && stressesPart.test(text)))
  const isLead = !!look.isFirstBold && written.length > 1 && !written.some(one => one.text.includes('**'))
  let number = 0
  let after = 0
  return written.map(({ text, level }, i) => {
    const own = (!level && look.isNext?.(i, written.length) && look.next) || (look.levels[level] ?? first)
    if (!own) return { runs: stressRuns(text.trim()) }
    if (level === 0) number++
    const [face, firstFace] = [faceOf(own), faceOf(first)]
    const runs = stressRuns(text.trim(), isAllBold ? accent : undefined, {
      color: own.color === first?.color ? undefined : own.color,
      ...((isStressed || !!own.bold !== !!first?.bold) && { bold: !isStressed && !!own.bold }),
      ...(isLead && i === 0 && { bold: true }),
      ...(own.italic && !runsLeftwards(text) && { italic: true }),
      ...(face.css !== firstFace.css && { face }),
    })
    const apart = measures.apart * own.size * (level ? 0.3 : 1)
    const isTurned = !!own.turnedAlign && !context.isLeftwards && !runsLeftwards(text)
    const before = i > 0 ? (own.before + after + apart) * measures.scale : 0
    after = own.after
    const isBare = isUnmarked || (hasOwnNumbers && level === 0)
    return {
      runs,
      ...(level && { level }),
      before,
      ...(isBare && { isUnmarked: true }),
      ...(isTurned && { isTurned }),
      // A number stands at the side of the words around it, but that of the page stays where it is.
      inherited: shapeOf(
        context.isLeftwards && look.mark?.type !== 'sldNum' && own.align !== 'c' && !/\p{L}/u.test(text)
          ? { ...own, align: 'r' }
          : isTurned
            ? { ...own, align: own.turnedAlign }
            : own,
        isBare,
        number,
        measures,
      ),
    }
  })
}

/** Some of the words are stressed, and not all. */
const stressesPart = /\*\*[^*]+\*\*\s*[^\s*.:]|[^\s*]\s*\*\*[^*]+\*\*/

export const hasStress = ({ bullets = [] }: ColumnContent) =>
  bullets.some(point => stressesPart.test(typeof point === 'string' ? point : point.text))

function shapeOf(
  { size: full, pitch, align = 'l', indent, markAt, mark, color }: LevelLook,
  isUnmarked: boolean,
  number: number,
  { scale, closer, natural }: Measures,
): NonNullable<TextPara['inherited']> {
  const size = full * scale
  const line = typeof pitch === 'number' ? size * natural * Math.max(0.6, pitch - closer) : pitch.points * scale
  const shape = { size, line, align }
  if (!mark || isUnmarked) return { ...shape, indent: isUnmarked ? 0 : markAt, mark: null }
  const sign = mark.counting ? counted(number, mark.counting) : mark.text
  const own = mark.typeface && !isSignFont(mark.typeface) ? `'${plainFaceName(mark.typeface)}', ` : ''
  const font = { name: mark.typeface || 'Arial', css: `${own}${plainMarkFont.css}` }
  const { picture } = mark
  return {
    ...shape,
    indent,
    mark: { text: sign, at: markAt, color: mark.color ?? color ?? '#000000', font, scale: mark.scale, picture },
  }
}

/** `way`: as PowerPoint names it, "alphaLcParenR" and the like. */
function counted(number: number, way: string): string {
  const letter = String.fromCharCode(96 + (((number - 1) % 26) + 1))
  const digits = /^alphaLc/.test(way) ? letter : /^alphaUc/.test(way) ? letter.toUpperCase() : String(number)
  if (/ParenBoth$/.test(way)) return `(${digits})`
  return digits + (/ParenR$/.test(way) ? ')' : /Period$/.test(way) ? '.' : '')
}
