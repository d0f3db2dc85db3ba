import type { TextElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { houseShare, reserve } from '../pieces/fit'
import { bottomOf, rightOf, sum } from '../pieces/geometry'
import { heightOf } from '../pieces/measurer'
import { holdsWords, type PlacedWords, type Spread } from './placed-words'

/** What words take of their place before it seems empty, and what they take at most when they are spread in it. */
const [sparse, airy] = [0.55, 0.7]

const scales = [1.4, 1.35, 1.3, 1.25, 1.2, 1.15, 1.1, 1.05, 1]
const distances = [1.1, 0.9, 0.7, 0.5, 0.35, 0.2]

/** With what the design has between them, where the company's own slides have no points. */
const usualApart = 0.6

/** Under a heading, points that are far from each other would be closer to it than to the next. */
const mostUnderHeading = 0.5

/** Of a sentence that grows in a column. */
const mostLines = 4

/** Of titles on covers and of quotes. */
const smallestTitle = 36

/** What all in a hall can read. */
const smallest = 18

/**
 * How a few words use large places: they are as large, and points as far apart, as on the company's own slides at most. They
 * keep the top edge, and what stands over them as a heading stays no smaller than they are. Nothing for what fills its place
 * well.
 */
export function spreadWords(
  words: PlacedWords[],
  context: LayoutContext,
  most = Infinity,
  lists?: { size: number; apart: number },
): ReadonlyMap<PlaceLook, Spread> {
  const { m, page } = context
  const mostApart = lists?.apart ?? usualApart
  const linesOf = ({ paras, w, ...text }: TextElement) =>
    paras.map(para => Math.round(m.text([{ ...para, before: 0 }], w, text).h / (para.inherited?.line ?? text.line)))
  const filledBy = (text: TextElement) => heightOf(text, m) - airBetween(text)
  const isSparse = ({ step, at, look: { isLoose, box } }: PlacedWords) =>
    step === 0 && !isLoose && !box.turn && box.h > 0.3 * page.h && filledBy(at(0)) < sparse * box.h
  // In a side column, they are of one size on all slides.
  const body = words.filter(own => !isRemark(own, context) && (own.isList || (isBody(own, context) && isSparse(own))))
  if (body.length === 0 || !body.every(isSparse)) return new Map()

  const headings = words.filter(one => !body.includes(one) && body.some(isUnder(one)))
  const sizeOf = ({ at, step }: PlacedWords) => at(step).size
  const isAsLong = ({ at, isList, look }: PlacedWords, spread: Spread) => {
    const [usual, tried] = [linesOf(at(0)), linesOf(at(0, spread))]
    // Larger words that need more lines are no easier to read, except in a column for a sentence or from small ones.
    const isColumn = look.box.w < 0.45 * page.w && (!isList || at(0, spread).size <= smallest)
    return usual.join() === tried.join() || (isColumn && Math.max(...tried) <= mostLines)
  }
  const spreadOf = (own: PlacedWords, spread: Spread) => (isRemark(own, context) ? { ...spread, apart: 0 } : spread)
  const fits = (spread: Spread) =>
    body.every(own => {
      const tried = own.at(0, spreadOf(own, spread))
      const isApart = spread.apart > 0 && tried.paras.some(({ before = 0 }) => before > mostApart * tried.size)
      const { h } = own.look.box
      const isAiry = filledBy(tried) <= airy * h && heightOf(tried, m) <= houseShare * h
      return !isApart && isAsLong(own, spread) && holdsWords(tried, context) && isAiry
    })
  const overAt = (scale: number) => {
    const isFitting = ({ at, look }: PlacedWords, scale: number) =>
      heightOf(at(0, { scale, apart: 0 }), m) <= roomOver(look, heightOf(at(0), m))
    return scales.find(over => over <= scale && headings.every(one => isFitting(one, over))) ?? 1
  }
  const leads = (scale: number) =>
    overAt(scale) === scale ||
    Math.min(...headings.map(sizeOf)) * overAt(scale) >= Math.max(...body.map(sizeOf)) * scale
  const others = words.filter(one => !body.includes(one) && !headings.includes(one))
  const size = Math.max(...[...body, ...headings].map(sizeOf))
  // What is smaller already, as a source or a caption, stays so.
  const caps = others.flatMap(one =>
    one.look.kind === 'title' ? sizeOf(one) - 4 : sizeOf(one) >= size ? sizeOf(one) : [],
  )
  const own = body.map(({ look: { levels } }) => levels[0]?.size ?? size)
  // Under a bold head, points are as large as that.
  const ofPoints = lists && lists.size * Math.min(...body.map(overPoints))
  const usual = ofPoints ?? (body.every(hasPointsUnderHead) ? 0 : smallest)
  const largest = Math.min(24, most, ...caps, Math.max(usual, Math.min(...own)))
  const isFitting = (scale: number) =>
    scale >= 1 && scale * size < largest + 0.01 && leads(scale) && fits({ scale, apart: 0 })
  const full = [largest / size, ...scales].find(isFitting) ?? 1
  // Hardly smaller, they may need a line less.
  const countAt = (scale: number) => sum(body.flatMap(({ at }) => linesOf(at(0, { scale, apart: 0 }))))
  const isShorter = (scale: number) => scale < full && scale >= 0.95 * full && countAt(scale) < countAt(full)
  const scale = scales.find(scale => isShorter(scale) && isFitting(scale)) ?? full
  const isEven = scale === 1 && body.every(hasPointsUnderHead) && fits({ scale, apart: 0, isEven: true })
  const isFree = headings.length === 0
  const apart = distances.find(apart => (isFree || apart <= mostUnderHeading) && fits({ scale, apart, isEven })) ?? 0
  const isSpread = scale !== 1 || isEven || (apart > 0 && !body.every(own => isRemark(own, context)))
  if (!isSpread) return new Map()
  return new Map([
    ...body.map(own => [own.look, spreadOf(own, { scale, apart, isEven })] as const),
    ...headings.map(({ look }) => [look, { scale: overAt(scale), apart: 0 }] as const),
  ])
}

/** What parts points from the next that have others under them fills no place. */
function airBetween({ paras }: TextElement): number {
  const gaps = paras.slice(1).map(({ before = 0 }) => before)
  const areGroups = new Set(paras.map(({ inherited }) => inherited?.indent)).size > 1
  return areGroups ? sum(gaps) - gaps.length * Math.min(...gaps) : 0
}

/** Words in a narrow place without marks: their paragraphs are one text, which a wide gap would tear apart. */
const isRemark = ({ at, look: { box } }: PlacedWords, { page }: LayoutContext) =>
  box.w < 0.3 * page.w && !at(0).paras.some(({ inherited }) => inherited?.mark)

/**
 * Only the second level has marks, and the first is a bold head over them: no text that its points belong to.
 */
function hasPointsUnderHead({ at, look: { levels, isFirstOverRest } }: PlacedWords): boolean {
  const [head, ...points] = at(0).paras
  const isHead = !!head && !head.level && head.runs.every(({ bold }) => bold)
  return !isFirstOverRest && !levels[0]?.mark && !!levels[1]?.mark && isHead && points.every(({ level }) => level === 1)
}

/** How large the lines over points are beside these, where only the second level has marks. */
function overPoints({ at, look: { levels } }: PlacedWords): number {
  const [first, second] = levels
  const areUnder = !first?.mark && !!second?.mark && at(0).paras.some(({ level }) => level === 1)
  return areUnder ? Math.max(1, first ? first.size / second.size : 1) : 1
}

/** On a bar, a heading needs air above and below. */
const roomOver = ({ plate, box, outer }: PlaceLook, used: number) =>
  plate ? Math.max(0.72 * outer.h, used) : Math.max(box.h, used)

/** Points, or a sentence in a place for many. */
export const isBody = ({ isList, look: { kind, box } }: PlacedWords, { page }: LayoutContext) =>
  (isList || kind === 'text' || kind === 'content') && box.h > 0.3 * page.h

/** Columns with so few words, as a share of their places, that larger ones don't fill them either. */
export function areNearlyEmpty(words: PlacedWords[], context: LayoutContext): boolean {
  const columns = words.filter(own => isBody(own, context))
  const shareOf = ({ at, look }: PlacedWords) => heightOf(at(0), context.m) / look.box.h
  return columns.length > 1 && columns.every(column => shareOf(column) < 0.4)
}

/** Whether the second begins right below the first. */
const isUnder =
  ({ look: { kind, outer: over } }: PlacedWords) =>
  ({ look: { outer: place } }: PlacedWords) =>
    kind !== 'title' &&
    Math.abs(place.y - bottomOf(over)) < 24 &&
    Math.abs(place.x - over.x) < 24 &&
    rightOf(over) <= rightOf(place) + 24

/** A short quote fills the place that its page has for a longer one: the marks around it, and its author, are then near. */
export function enlargedQuote({ at, step, look }: PlacedWords, { m }: LayoutContext): Spread | undefined {
  const textAt = (scale: number) => at(0, { scale, apart: 0 })
  if (step > 0 || look.isLoose || look.box.turn || heightOf(textAt(1), m, reserve) > sparse * look.box.h)
    return undefined
  const usual = wholeParts(textAt(1), m)
  const scale = [1.4, 1.3, 1.2, 1.1].find(scale => {
    const text = textAt(scale)
    return (
      heightOf(text, m, reserve) <= 0.85 * look.box.h &&
      wholeParts(text, m).every((count, i) => count >= (usual[i] ?? 0))
    )
  })
  return scale ? { scale, apart: 0 } : undefined
}

/** How many of several sentences have a line of their own, and how many phrases: these end where one would pause. */
function wholeParts({ paras, w, ...text }: TextElement, m: LayoutContext['m']): number[] {
  return [sentenceEnd, phraseEnd].map(end => {
    const parts = paras.flatMap(para =>
      runsText(para.runs)
        .split(end)
        .map(words => ({ ...para, runs: [{ text: words }] })),
    )
    return parts.length > 1 ? parts.filter(one => m.width([one], text) <= reserve * w).length : 0
  })
}

const sentenceEnd = /(?<=[.!?…。！？])\s*(?=[^\p{P}\s])/u

const phraseEnd = /(?<=[.!?…,;:])\s+(?=[^\p{P}\s])|(?<=[。！？，；：])(?=[^\p{P}\s])/u

/**
 * Large words that need one line less when they are hardly smaller: their own breaks hold, and no word stands alone. Two
 * lines are no more than a finished slide has room for.
 */
export function onFewerLines({ at, step, look }: PlacedWords, context: LayoutContext): Spread | undefined {
  const { m, design } = context
  const own = at(step)
  if (look.isLoose || look.box.turn || look.box.downwards || own.size < smallestTitle) return undefined
  const linesOf = (text: TextElement, share = 1) => Math.round(heightOf(text, m, share) / text.line)
  const usual = linesOf(own)
  const scale = [0.95, 0.925, 0.9].find(scale => linesOf(at(0, { scale, apart: 0 }), 0.985) < usual)
  return scale && usual > Math.max(own.paras.length, design?.filled ? 2 : 1) ? { scale, apart: 0 } : undefined
}
