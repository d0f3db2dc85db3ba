import type { Size } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { lettersOf, reserve, shrinkToFloor } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'
import { dottedRows, given, paragraph, plain, spaced, type TextBlock, type TextStyle } from '../pieces/text'
import type { TitleWords } from './template-title'

/** Below the title of a cover: what it is about, who gives it, and where. */
export interface SmallWords extends Size {
  subtitle: TextBlock
  names: TextBlock
  size: number
  fits: boolean
}

/** `apartBy`: what lies between subtitle and names, of the subtitle's size. */
export function fitSmallWords(
  { subtitle, lines = [] }: TitleWords,
  box: FrameBox,
  { m, theme }: LayoutContext,
  apartBy = 0.5,
): SmallWords {
  const own = ownSize(box)
  /** What the talk is about comes first: who gives it, and where, stands below in smaller letters. */
  const inRanks = (rowsOf: (look: TextStyle) => string[], least: number, isWhole = false): SmallWords => {
    const [set, fits] = shrinkToFloor(
      { from: own, to: least, step: 0.5 },
      size => {
        const look = lookIn(box, Math.max(Math.min(14, size), Math.round(0.75 * size)))
        const first = linesIn(given(subtitle), box, lookIn(box, size), m, theme.accent)
        const names = linesIn(rowsOf(look), box, look, m, theme.accent)
        const gap = first.h && names.h ? apartBy * size : 0
        return { subtitle: first, names, size, w: box.w, h: first.h + gap + names.h }
      },
      ({ h, names }) => h <= box.h + 4 && (!isWhole || isUnbroken(names)),
    )
    return { ...set, fits }
  }
  const joined = (texts: string[], look: TextStyle) =>
    dottedRows(texts.join('  ·  '), row => m.width(plain(row), look) <= reserve * box.w)
  const inRow = lines.length > 1 ? inRanks(look => joined(lines, look), 12) : undefined
  // One line that can be read from afar is better than three that can't.
  const orInRow = (stacked: SmallWords) => {
    const isLarger = !!inRow?.fits && inRow.names.size > stacked.names.size && inRow.names.paras.length === 1
    return isLarger && stacked.names.size < leastInRows ? inRow : stacked
  }
  const ranked = subtitle && lines.length > 1 ? inRanks(() => lines, Math.max(15, 0.8 * own), true) : undefined
  if (ranked?.fits) return orInRow(ranked)
  const together = inOnePlace(given(subtitle, ...lines), box, m, theme.accent)
  if (together) return together
  const stacked = inRanks(look => lines.flatMap(line => joined([line], look)), inRow ? 15 : 12)
  return stacked.fits || !inRow ? orInRow(stacked) : inRow
}

/**
 * A house may have small letters there, for a whole paragraph. A few words get lost in them under a large title: they are
 * larger, as far as their place holds them.
 */
export function sizeUnder(title: number, words: TitleWords, box: FrameBox, context: LayoutContext): number | undefined {
  const own = ownSize(box)
  const largest = Math.round(Math.min(0.5 * title, Math.max(20, 0.3 * title)))
  if (!box.size || box.turn || own >= largest) return box.size
  const linesOf = ({ subtitle, names }: SmallWords) =>
    Math.round(subtitle.h / subtitle.line) + Math.round(names.h / names.line)
  const usual = linesOf(fitSmallWords(words, box, context))
  const holds = (size: number, more: number) => {
    const set = fitSmallWords(words, { ...box, size }, context)
    return set.fits && set.size === size && set.h <= box.h && linesOf(set) <= usual + more
  }
  const sizes = Array.from({ length: Math.ceil(largest - own) }, (_, less) => largest - less)
  const inLine = sizes.find(size => holds(size, 0)) ?? box.size
  // Only beside giant letters is it worth a line more.
  return inLine < 0.3 * title ? (sizes.find(size => holds(size, 1)) ?? inLine) : inLine
}

/** Names and dates under each other, where they could as well stand side by side. */
const leastInRows = 14

const ownSize = ({ size = 20 }: FrameBox) => limited(size, 12, 32)
const lookIn = (box: FrameBox, size: number): TextStyle => ({ ...spaced(size, 1.25), ...lettersOf(box) })
const isUnbroken = ({ h, line, paras }: TextBlock) => h <= paras.length * line + 1

const linesIn = (texts: string[], { align, w }: FrameBox, look: TextStyle, m: TextMeasurer, stress: string) =>
  m.text(
    texts.map(text => paragraph(text, stress, { align })),
    reserve * w,
    look,
  )

/** As the template's people write them: a line for each, all in the look of their place. */
function inOnePlace(joined: string[], box: FrameBox, m: TextMeasurer, stress: string): SmallWords | undefined {
  const own = ownSize(box)
  const isOneLine = (line: string) => m.width([paragraph(line, stress)], lookIn(box, own)) <= reserve * box.w
  // A dot between place and date would end a line.
  const separate = joined.flatMap(line => (isOneLine(line) ? line : line.split('  ·  ')))
  const rows = joined.map(line => dottedRows(line, isOneLine))
  const inRows = rows.flat()
  const measure = (lines: string[]) => (size: number) => linesIn(lines, box, lookIn(box, size), m, stress)
  // Where one of them is broken, nobody would see where the next one begins.
  const apart = (size: number) => {
    const close = measure(inRows)(size)
    const beforeRow = (i: number, row: number) => (i > 0 && row === 0 ? 0.5 * size : 0)
    const paras = rows.flatMap((lines, i) =>
      lines.map((line, row) => paragraph(line, stress, { align: box.align, before: beforeRow(i, row) })),
    )
    return isUnbroken(close) ? close : m.text(paras, reserve * box.w, lookIn(box, size))
  }
  const isInPlace = ({ h }: TextBlock) => h <= box.h + 4
  // A little smaller is better than a last word alone on its line, and than a line more.
  const whole = [separate, inRows]
    .map(lines =>
      shrinkToFloor(
        { from: own, to: Math.max(12, 0.88 * own), step: 0.5 },
        measure(lines),
        block => isInPlace(block) && isUnbroken(block),
      ),
    )
    .find(([, isWhole]) => isWhole)
  const [subtitle, fits] = whole ?? shrinkToFloor({ from: own, to: Math.max(12, 0.8 * own) }, apart, isInPlace)
  if (!fits) return undefined
  return { subtitle, names: m.text([], box.w, spaced(own, 1)), size: subtitle.size, fits, w: box.w, h: subtitle.h }
}
