import type { BulletItem } from '../../../../shared/slides/deck'
import type { Box, Size, SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { boxOf, limited, shareAbove } from './geometry'
import { bulletParas, heading, spaced, type TextBlock, type TextStyle, titleSize } from './text'
import { isWhole, reserve } from './whole-words'

/** Font sizes to try, from the largest. */
export interface Sizes {
  from: number
  to: number
  /** Default 1. */
  step?: number
}

export type Fitted<Measured> = [measured: Measured, fits: boolean, size: number]

/** What is measured at the first size that passes, or at the last size when none does. */
export function shrink<Measured>(
  { from, to, step = 1 }: Sizes,
  measure: (size: number) => Measured,
  passes: (measured: Measured) => boolean,
): Fitted<Measured> {
  for (let size = from; ; size -= step) {
    const measured = measure(size)
    const fits = passes(measured)
    if (fits || size <= to) return [measured, fits, size]
  }
}

export const smallestSize = 8

/**
 * For the body of a slide. What fits at none of the sizes counts as too much, but goes on shrinking: should the model
 * leave it so, small words are better than words printed over each other or off the page.
 */
export function squeeze<Measured>(
  sizes: Sizes,
  measure: (size: number) => Measured,
  passes: (measured: Measured) => boolean,
): Fitted<Measured> {
  const [measured, passed, size] = shrink({ ...sizes, to: smallestSize }, measure, passes)
  return [measured, passed && size >= sizes.to, size]
}

/** What is set in one size. */
export interface WordsSet {
  texts: TextBlock[]
  /** The height of it all. */
  needed: number
}

/** No word is broken. Few words are large: all layouts take the same steps, so that slides look like sisters. */
export function fill<Words extends WordsSet>(
  title: SlideElement[],
  most: number,
  measure: (size: number) => Words,
  context: LayoutContext,
): Fitted<Words> {
  const fitsIn = (room: number, { needed, texts }: Words) =>
    needed <= room && texts.every(text => isWhole(text, context))
  const isFew = (text: TextBlock) => text.h < 3.5 * text.line * text.paras.length + 1
  for (const size of [20, 18].filter(size => size <= titleSize(title) - 4)) {
    const measured = measure(size)
    // The rest is air.
    if (measured.texts.every(isFew) && fitsIn(0.8 * most, measured)) return [measured, true, size]
  }
  return squeeze({ from: 16, to: 12, step: 0.5 }, measure, words => fitsIn(most, words))
}

/** Another way is taken where its letters are larger and these can't be read easily. */
export function orLarger<Way>(one: Fitted<Way>, other: () => Fitted<Way>): Fitted<Way> {
  const next = one[2] < 14 ? other() : one
  return next[2] > one[2] ? next : one
}

/** Headings over words of that size are larger as far as their longest word allows. Over small words they are hardly larger. */
export function headingOver(size: number, texts: string[], w: number, context: LayoutContext): TextStyle {
  const styleOf = (tried: number) => ({ ...heading, ...spaced(tried, 1.34), nowrap: true })
  const passes = (style: TextStyle) => texts.every(text => isWhole(context.m.words(text, w, style), context))
  return shrink({ from: limited(2 * size - 12, size, size + 4), to: size, step: 0.5 }, styleOf, passes)[0]
}

export function fitText(
  context: LayoutContext,
  paras: TextPara[],
  room: Size,
  sizes: Sizes,
  style?: Partial<TextStyle>,
): Fitted<TextBlock> {
  return squeeze(
    sizes,
    size => context.m.text(paras, room.w, { ...style, ...spaced(size, 1.36) }),
    block => block.h <= room.h && isWhole(block, context),
  )
}

/** A few points in much room stand further apart, and too many move closer together. */
export function fitBullets(context: LayoutContext, items: BulletItem[], room: Size, sizes: Sizes): Fitted<TextBlock> {
  // The page's whole list has the company's marks, and not what stands beside something.
  const { w, bold, mark } = context.frame?.body ?? {}
  const [marks, look] = mark && w === room.w ? [mark, { bold }] : []
  const parasWith = (gap: number) =>
    bulletParas(items, context.theme.accent, gap, context.build).map(para =>
      para.level ? para : { ...marks, ...para },
    )
  const [usual, fits] = fitText(context, parasWith(12), room, sizes, look)
  if (!fits) return fitText(context, parasWith(5), room, { ...sizes, from: sizes.to }, look)
  const widest = limited(room.h / (items.length > 4 ? 18 : 10), 24, 44)
  for (const share of items.length > 1 ? [1, 0.875, 0.75, 0.625] : []) {
    const airy = context.m.text(parasWith(Math.round(share * widest)), room.w, { ...spaced(usual.size, 1.36), ...look })
    if (airy.h <= 0.66 * room.h) return [airy, true, airy.size]
  }
  return [usual, fits, usual.size]
}

/** The box is no taller than its room, though the words in it may be. */
export const clipped = (block: TextBlock, room: Size): TextBlock => ({ ...block, h: Math.min(block.h, room.h) })

/** A heading that fills a box of the template, at that box's own size where it can. `lines`: the most, fewer in a low box. */
export function fitPlaceholder(
  { m }: Pick<LayoutContext, 'm'>,
  paras: TextPara[],
  box: FrameBox,
  [max, min]: [max: number, min: number],
  lines: number,
): Fitted<TextBlock & Box> {
  const from = limited(box.size ?? 28, min, max)
  const passes = ({ h, line }: TextBlock) => h <= Math.max(line, Math.min(line * lines, box.h + 2)) + 1
  const { italic, caps, anchor = 'middle' } = box
  const words = paras.map(para => ({ ...para, runs: para.runs.map(run => ({ italic, ...run })) }))
  const measure = (size: number) =>
    m.text(words, reserve * box.w, { ...spaced(size, 1.22), font: 'head', bold: !!box.bold, caps })
  const [block, ...fitted] = shrink({ from, to: Math.max(0.8 * min, 0.62 * from) }, measure, passes)
  const h = Math.max(box.h, block.h)
  return [{ ...block, ...boxOf(box), y: box.y + (box.h - h) * shareAbove[anchor], h, valign: anchor }, ...fitted]
}

type Formula = Size & { latex: string; size: number }

export function fitFormula({ m }: LayoutContext, latex: string, room: Size, sizes: Sizes): Formula {
  const measure = (size: number) => ({ latex, size, ...m.math(latex, size) })
  return shrink(sizes, measure, ({ w, h }) => w <= room.w && h <= room.h)[0]
}
