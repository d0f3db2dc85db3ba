import type { BulletItem } from '../../../../shared/slides/deck'
import type { Box, Size, SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { withFaces } from '../../deck/template-theme'
import type { LayoutContext } from '../context'
import { columnsIn, isUpright, limited, textColumns } from './geometry'
import type { TextMeasurer } from './measurer'
import { bulletParas, spaced, type TextBlock, type TextStyle, titleSize, wordsOfText } from './text'

/** Font sizes to try, from the largest. */
export interface Sizes {
  from: number
  to: number
  /** Default 1. */
  step?: number
}

export type Fitted<Measured> = [measured: Measured, fits: boolean]

/** What is measured at the first size that passes, or at the last size when none does. */
export function shrinkToFloor<Measured>(
  { from, to, step = 1 }: Sizes,
  measure: (size: number) => Measured,
  passes: (measured: Measured) => boolean,
): Fitted<Measured> {
  for (let size = from; ; size -= step) {
    const measured = measure(size)
    const fits = passes(measured)
    if (fits || size <= to) return [measured, fits]
  }
}

/** Like `shrinkToFloor`, but what fits at no size is set one step smaller still, so that less of it sticks out. */
export function shrink<Measured>(
  sizes: Sizes,
  measure: (size: number) => Measured,
  passes: (measured: Measured) => boolean,
): Fitted<Measured> {
  for (let size = sizes.from; ; size -= sizes.step ?? 1) {
    const measured = measure(size)
    if (size < sizes.to) return [measured, false]
    if (passes(measured)) return [measured, true]
  }
}

export const smallestSize = 8

/** The size to try first. An upright page has room for words as large as the template's own. */
export function largestSize(usual: number, room: Size, { frame }: LayoutContext): number {
  return isUpright(room) ? Math.round(limited(frame?.body?.size ?? usual, usual, 1.25 * usual)) : usual
}

/**
 * For the body of a slide. What fits at none of the sizes counts as too much, but goes on shrinking: should the model
 * leave it so, small words are better than words printed over each other or off the page.
 */
export function squeeze<Measured>(
  sizes: Sizes,
  measure: (size: number) => Measured,
  passes: (measured: Measured) => boolean,
): Fitted<Measured> {
  const [{ size, measured }, passed] = shrinkToFloor(
    { ...sizes, to: smallestSize },
    size => ({ size, measured: measure(size) }),
    tried => passes(tried.measured),
  )
  return [measured, passed && size >= sizes.to]
}

/** For few words. All layouts take the same steps, so that slides look like sisters. */
const largerSizes = [20, 18]

/** The same on a company's template, whose people write large when they have little to say. */
const largerInTemplate = [24, 22, 20, 18]

/** What larger words may take of their room: the rest is air. */
const airy = 0.66

/** The same for points in a company's own size, on its own page. */
export const houseShare = 0.88

/** No words are larger than the title over them, unless that is so small that nobody in a hall could read them. */
export const largestUnder = (heading: number) => Math.max(16, Math.min(Math.floor(heading), 20), heading - 2)

export interface Filling<Measured> {
  sizes: Sizes
  /** Words under it stay clearly smaller. */
  title: SlideElement[]
  measure(size: number): Measured
  heightOf(measured: Measured): number
  /** The room's height. */
  most: number
  isInTemplate?: boolean
  /** What larger words may take of `most`, where the rest of the page is not empty. */
  share?: number
  /** The size of the house's own words, which columns of them may have, too. */
  house?: number
  /** What words have at most. */
  mostSize?: number
  /** In a place of a design: the size that words have there. */
  wordsThere?: number
  /** Whether words larger than usual look well so. */
  suits?(measured: Measured): boolean
}

/** Like `squeeze`, but few words are set larger than usual. */
export function fill<Measured>(filling: Filling<Measured>): Fitted<Measured> {
  const {
    title,
    measure,
    heightOf,
    most,
    isInTemplate,
    share = airy,
    house = 0,
    mostSize = Infinity,
    wordsThere = Infinity,
    suits = () => true,
  } = filling
  const cap = Math.min(mostSize, Math.max(14, Math.round(1.25 * wordsThere)))
  const sizes = { ...filling.sizes, from: Math.min(filling.sizes.from, cap) }
  const heading = titleSize(title)
  const [larger, largest] = isInTemplate ? [largerInTemplate, largestUnder(heading)] : [largerSizes, heading - 4]
  const houseSizes = Array.from({ length: Math.max(0, Math.round(house) - 24) }, (_, less) => Math.round(house) - less)
  for (const size of [...houseSizes, ...larger].filter(size => size > sizes.from && size <= Math.min(largest, cap))) {
    const measured = measure(size)
    if (heightOf(measured) <= share * most && suits(measured)) return [measured, true]
  }
  return squeeze(sizes, measure, measured => heightOf(measured) <= most)
}

/** No word of these has to be broken, also where another typeface is a little wider. */
export function holdWords(blocks: TextBlock[], m: TextMeasurer): boolean {
  return blocks.every(({ paras, w, ...style }) => {
    const runs = paras.flatMap(para => para.runs)
    const words = runs.flatMap(run => wordsOfText(run.text).map(text => ({ runs: [{ ...run, text }] })))
    return m.width(words, style) <= reserve * w
  })
}

export function fitText(
  { m }: LayoutContext,
  paras: TextPara[],
  room: Size,
  sizes: Sizes,
  style?: Partial<TextStyle>,
): Fitted<TextBlock> {
  return squeeze(
    sizes,
    size => m.text(paras, room.w, { ...style, ...spaced(size, 1.36) }),
    ({ h }) => h <= room.h,
  )
}

/** A few points in much room stand further apart, and too many move closer together. */
export function fitBullets(
  context: LayoutContext,
  items: BulletItem[],
  given: Size,
  sizes: Sizes,
  mostApart = Infinity,
): Fitted<TextBlock> {
  // Where the template's typeface is there, the words may take a line more than here.
  const isReplaced = !!context.frame && context.m.isReplaced(JSON.stringify(items))
  const room = { ...given, h: given.h - (isReplaced ? 1.36 * sizes.from : 0) }
  const parasWith = (gap: number) => bulletParas(items, context.theme.accent, gap, context.build)
  const [usual, fits] = fitText(context, parasWith(12), room, sizes)
  if (!fits) return fitText(context, parasWith(5), room, { ...sizes, from: sizes.to })
  // Closer together rather than in small letters.
  const [close] = fitText(context, parasWith(7), room, { ...sizes, from: Math.min(sizes.from, 18) })
  if (close.size > usual.size) return [close, true]
  const widest = limited(room.h / (items.length > 4 ? 18 : 10), 24, 44)
  const gaps = [1, 0.875, 0.75, 0.625].map(share => Math.min(mostApart, Math.round(share * widest)))
  for (const gap of items.length > 1 ? gaps : []) {
    const airy = context.m.text(parasWith(gap), room.w, spaced(usual.size, 1.36))
    if (airy.h <= 0.66 * room.h) return [airy, true]
  }
  return [usual, true]
}

/** Points in as many columns as their room is wide. */
export function fitPoints(
  context: LayoutContext,
  items: BulletItem[],
  room: Box,
  sizes: Sizes,
): Fitted<(TextBlock & Box)[]> {
  const count = Math.max(1, Math.min(textColumns(room), Math.floor(items.length / 2)))
  const { w, left } = columnsIn(room, count, 56)
  const length = Math.ceil(items.length / count)
  const columns = Array.from({ length: count }, (_, i) => items.slice(i * length, (i + 1) * length))
  const fitAll = (from: number) =>
    columns.map(column => fitBullets(context, column, { w, h: room.h }, { ...sizes, from }))
  const tried = fitAll(sizes.from)
  const size = Math.min(...tried.map(([block]) => block.size))
  const fitted = tried.every(([block]) => block.size === size) ? tried : fitAll(size)
  return [fitted.map(([block], i) => ({ ...block, x: left(i), y: room.y })), fitted.every(([, fits]) => fits)]
}

/** The box is no taller than its room, though the words in it may be. */
export function clipped(block: TextBlock, room: Size): TextBlock {
  return { ...block, h: Math.min(block.h, room.h) }
}

export interface PlaceholderOptions {
  /** The font size for a box that names none. */
  size: number
  min: number
  max: number
  /** The most lines. */
  lines: number
  /** Rather than getting smaller, what is a little too long for a line takes two, which are made even later. */
  keepsSize?: boolean
}

/** What words take over from the place that they fill. */
export function lettersOf({ bold = false, caps, highlight }: FrameBox): Pick<TextStyle, 'bold' | 'caps' | 'highlight'> {
  return { bold, caps, highlight }
}

/** The letters of a title there. */
export function headingLetters(box: FrameBox, { head }: DeckTheme): Partial<TextStyle> {
  const { typeface } = box
  const face = typeface && typeface !== head.latin ? withFaces(head, { latin: typeface }) : undefined
  return { font: 'head', ...lettersOf(box), face }
}

/** A sentence alone on its page is no smaller than a company's titles, where these are unusually large. 0: they aren't. */
export function largeTitle({ frame }: LayoutContext): number {
  const { size = 0 } = frame?.title ?? {}
  return size > 44 ? Math.min(size, 64) : 0
}

/** A line that is just full would break in another program, or where the template's typeface is missing. */
export const reserve = 0.94

/** A heading that fills a box of the template, at that box's own size where it can. */
export function fitPlaceholder(
  { m, theme }: LayoutContext,
  paras: TextPara[],
  box: FrameBox,
  { size, min, max, lines, keepsSize }: PlaceholderOptions,
): Fitted<TextBlock> {
  const from = limited(box.size ?? size, min, max)
  const passes = ({ h, line }: TextBlock) => h <= line * lines + 1 && h <= Math.max(box.h + 2, line + 1)
  // Many templates set the lines of a title closer, so that two go into its place.
  const pitch = limited(1.2 * (box.pitch ?? 1.02), 1.05, 1.22)
  const measure = (size: number) =>
    m.text(paras, reserve * box.w, { ...spaced(size, pitch), ...headingLetters(box, theme) })
  // What is nearly one line would touch both ends of its box where it is set as one.
  const isSure = (block: TextBlock) =>
    block.h < 1.9 * block.line ||
    m.text(paras, 1.02 * box.w, block).h >= block.h ||
    (!!keepsSize && block.size === from)
  const floor = Math.max(0.8 * min, 0.5 * from)
  const [usual] = shrink({ from, to: floor }, measure, passes)
  const [sure, isFound] = shrink(
    { from: usual.size, to: Math.max(floor, 0.85 * usual.size) },
    measure,
    tried => passes(tried) && isSure(tried),
  )
  const block = isFound ? sure : usual
  return [{ ...block, w: box.w, h: box.h }, passes(block)]
}

export type Formula = Size & { latex: string; size: number }

export function fitFormula({ m }: LayoutContext, latex: string, room: Size, sizes: Sizes): Formula {
  const measure = (size: number) => ({ latex, size, ...m.math(latex, size) })
  return shrinkToFloor(sizes, measure, ({ w, h }) => w <= room.w && h <= room.h)[0]
}
