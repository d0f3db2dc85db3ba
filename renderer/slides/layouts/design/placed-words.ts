import type { ColumnContent } from '../../../../shared/slides/deck'
import type { Shrinking, TextElement, TextPara } from '../../../../shared/slides/elements'
import { hasChinese, leastPitch } from '../../../../shared/slides/fonts'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { lowered, usualPitch } from '../../stage/lowered'
import type { LayoutContext } from '../context'
import { heightOf } from '../pieces/measurer'
import { wordsOfText } from '../pieces/text'
import { uprightTitle } from '../values/upright-words'
import { arePointsParted } from './distances'
import { hasBoldHeads } from './line-levels'
import { areParted, fontOf, paragraphsIn, type WordsContext } from './place-paragraphs'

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
  /** Points under a plain line are as large as that. */
  isEven?: boolean
}

/**
 * In steps as PowerPoint's own, words get smaller that are too many for their place. Their lines are only closer where they
 * don't fit otherwise.
 */
const shrinkings: Shrinking[] = [
  { scale: 1, closer: 0 },
  { scale: 1, closer: 0.1 },
  ...[0.925, 0.85, 0.775, 0.7, 0.625, 0.55, 0.475, 0.4].flatMap(scale => [
    { scale, closer: 0 },
    { scale, closer: scale > 0.9 ? 0.1 : 0.2 },
  ]),
]

const scaleAt = (step: number) => shrinkings[step]?.scale ?? 1

/** Of a date or a label that stays in one line, how many letters it has, and how small they may become for that. */
const [longestLabel, leastLabelScale] = [24, 0.775]

/** With its unit, which nobody wants to find on a line of its own: "18,400箱". */
const figure = /^\p{Nd}[\p{Nd}.,]*\s?[^\s\p{Nd}]{1,3}$/u

const sizeIn = ({ levels: [first] }: PlaceLook) => first?.size ?? 18

const isUpright = ({ kind, box }: PlaceLook) => kind === 'title' && !!box.downwards

/** For no more than two lines. */
const isLow = (look: PlaceLook) => look.kind !== 'title' && look.box.h < 3 * sizeIn(look)

export function placeWords(written: ColumnContent, look: PlaceLook, context: WordsContext): PlacedWords {
  const own = sizeIn(look)
  const content =
    isUpright(look) && written.text ? { ...written, text: uprightTitle(written.text, look.box.w / own) } : written
  const parted = withGapsBetweenLong(content, look, context)
  const at = (step: number, spread?: Spread) =>
    typeset(content, parted, context, spread ?? shrinkings[step] ?? { scale: 1 })
  const found = fittingStep(at, look, context)
  const step = found ?? shrinkings.length - 1
  const isTitle = look.kind === 'title'
  const isLabel = !isTitle && scaleAt(step) < leastLabelScale && linesToKeep(at(0), look, context) > 0
  return {
    look,
    asked: askedSize(content.size, at, step, look, context),
    step,
    at,
    isList: !isTitle && (!!content.bullets || at(0).paras.length > 1),
    isTooSmall: found === undefined || own * scaleAt(step) < Math.min(own, isTitle ? 16 : isLabel ? 14 : 11),
  }
}

/** Where a line goes on below, only a gap tells where the next one begins. */
function withGapsBetweenLong(content: ColumnContent, look: PlaceLook, context: WordsContext): PlaceLook {
  if (!look.hasOneParagraph) return look
  const { paras, w, ...style } = typeset(content, look, context, { scale: 1 })
  return context.m.width(paras, style) > w ? { ...look, hasOneParagraph: false } : look
}

/** The words as they stand there when they are made smaller, or spread: then they say so themselves. */
function typeset(
  content: ColumnContent,
  given: PlaceLook,
  context: WordsContext,
  { scale, closer: wanted = 0, apart, isEven }: Partial<Shrinking & Spread> & Pick<Spread, 'scale'>,
): TextElement {
  const areHeads = content.bullets?.every(point => typeof point !== 'string' && point.sub) ?? hasBoldHeads(content)
  const look = given.headsOfSome && areHeads ? { ...given, headed: given.headsOfSome } : given
  const [first] = look.levels
  const { x, y, w, h, anchor, turn, downwards, align } = look.box
  const style = fontOf(first, context)
  const face = style.face ?? context.theme[style.font ?? 'body']
  // Two lines in a place for no more would touch, where those of a long text only stand closer. A highlight would cover them.
  const keepsPitch = !!look.highlight || ((isLow(look) || isUpright(look)) && scale < 1)
  const shrinking = { scale, closer: keepsPitch ? 0 : wanted }
  const natural = Math.max(usualPitch, leastPitch(face))
  const paras = paragraphsIn(content, look, { ...shrinking, apart: apart ?? 0, natural, isEven }, context)
  const size = paras[0]?.inherited?.size ?? sizeIn(look) * scale
  const line = paras[0]?.inherited?.line ?? size
  const down = turn || look.isLoose ? 0 : lowered({ size, line }, face.css)
  const text: TextElement = {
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
    letter: first?.letter && first.letter * scale,
    valign: anchor ?? 'top',
    highlight: look.highlight,
    casts: first?.casts,
  }
  if (look.isLoose) return { ...text, paras: paras.map(({ runs }) => ({ runs, align })), nowrap: true }
  const isParted = content.bullets ? arePointsParted(content, context) : areParted(content.text ?? '', look)
  const areOldPeople = look.people?.isOfLayout && !!look.people.likeOld(paras.map(({ runs }) => runsText(runs)))
  const isLed = !!look.lead?.below && paras.length > 1
  const isSpaced =
    apart !== undefined || !!look.distances || isParted || areOldPeople || isLed || areUneven(paras, look, scale)
  const inherits = {
    ...shrinking,
    own: look.own,
    ...(look.isShared && { outer: look.outer }),
    // What PowerPoint is only told to make smaller has another size in each program, and after the next change.
    ...((isSpaced || scale !== 1 || shrinking.closer > 0 || look.headed?.isOfLayout || look.overPoints) && {
      isResized: true,
    }),
    size: sizeIn(look),
  }
  return { ...text, fills: look.mark, inherits }
}

/** Some are nearer to each other, or further apart, than the place has its lines. */
const areUneven = (paras: TextPara[], { levels }: PlaceLook, scale: number) =>
  paras.some(({ before = 0, level = 0 }, i) => {
    const usual = (levels[level]?.before ?? 0) + (levels[paras[i - 1]?.level ?? 0]?.after ?? 0)
    return i > 0 && Math.abs(before - scale * usual) > 0.5
  })

type Typeset = PlacedWords['at']

function fits(text: TextElement, look: PlaceLook, context: WordsContext, isSpread = false): boolean {
  const h = heightOf(text, context.m)
  const isOneLine = !isSpread && text.paras.length === 1 && h < 1.5 * text.line
  return (h <= look.box.h + 2 || isOneLine) && holdsWords(text, context)
}

/** The first at which the words fit: a little smaller, they may do so on as many lines as they should have. */
function fittingStep(at: Typeset, look: PlaceLook, context: WordsContext): number | undefined {
  const steps = shrinkings.map((_, step) => step)
  const isFitting = (step: number) => fits(at(step), look, context)
  const lines = linesToKeep(at(0), look, context)
  const isWhole = (step: number) => heightOf(at(step), context.m) < (lines + 0.5) * at(step).line
  const whole =
    lines > 0 ? steps.find(step => scaleAt(step) >= leastLabelScale && isFitting(step) && isWhole(step)) : undefined
  return whole ?? steps.find(isFitting)
}

/** None where it doesn't matter. */
function linesToKeep(text: TextElement, look: PlaceLook, context: WordsContext): number {
  const said = runsText(text.paras.flatMap(({ runs }) => runs))
  // A Chinese title has its breaks where its writer wants them: one more would cut a phrase.
  if (look.kind === 'title') return text.paras.length > 1 && hasChinese(said) ? text.paras.length : 0
  const sample = { ...text, paras: look.sample ? [{ ...text.paras[0], runs: [{ text: look.sample }] }] : [] }
  const isForLines = heightOf(sample, context.m) > 1.5 * text.line
  const isLabel = (isLow(look) || look.kind === 'figure') && !isForLines && said.length <= longestLabel
  return isLabel || figure.test(said) ? 1 : 0
}

/** The nearest to what the model asks for. */
function askedSize(
  size: number | undefined,
  at: Typeset,
  step: number,
  look: PlaceLook,
  context: WordsContext,
): Spread | undefined {
  const own = sizeIn(look)
  if (!size || size === own) return undefined
  const spreadTo = (wanted: number): Spread => ({ scale: wanted / own, apart: 0 })
  if (size > own)
    return Array.from({ length: Math.ceil(size - own) }, (_, less) => spreadTo(size - less)).find(spread =>
      fits(at(0, spread), look, context, true),
    )
  // Few ask for less, and then because a word was broken or a line was one too many.
  const linesOf = (text: TextElement) => Math.round(heightOf(text, context.m) / text.line)
  return step === 0 && linesOf(at(0, spreadTo(size))) < linesOf(at(0)) ? spreadTo(size) : undefined
}

/** A title that is larger than those of the other slides. */
export function asOtherTitles({ look, at, step }: PlacedWords, { titleSize = Infinity }: LayoutContext) {
  const [{ size } = { size: 18 }] = look.levels
  return look.kind === 'title' && at(step).size > titleSize ? { scale: titleSize / size, apart: 0 } : undefined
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
    return paras.length === 0 || m.width(paras, text) <= w - (inherited?.indent ?? 0) + 0.01
  })
}
