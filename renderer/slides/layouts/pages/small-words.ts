import type { Size } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { lettersOf, reserve, shrinkToFloor } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'
import { apart, dottedRows, given, paragraph, plain, spaced, type TextBlock, type TextStyle } from '../pieces/text'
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
  words: TitleWords,
  box: FrameBox,
  { m, theme }: LayoutContext,
  apartBy = 0.6,
): SmallWords {
  const { align, highlight } = box
  const setIn = (rowsOf: (look: TextStyle) => string[], to = 12) => {
    const [set, fits] = shrinkToFloor(
      { from: limited(box.size ?? 20, 16, 24), to },
      size => {
        // Measured a little narrower: another computer's wider font must not push it into the names.
        const subtitle = m.words(words.subtitle, 0.85 * box.w, {
          ...spaced(size, 1.4),
          ...lettersOf(box),
          align,
          stress: theme.accent,
        })
        const look = { ...spaced(limited(Math.round(size * 0.78), 10, 16), 1.45), highlight }
        const paras = rowsOf(look).map(text => paragraph(text, undefined, { align }))
        const names = m.text(apart(paras, 3), box.w, look)
        const gap = subtitle.h && names.h ? Math.round(size * apartBy) : 0
        return { subtitle, names, size, w: box.w, h: subtitle.h + names.h + gap }
      },
      ({ h }) => h <= box.h + 2,
    )
    return { ...set, fits }
  }
  const lines = words.lines ?? []
  const ranked = inRanks(words.subtitle, lines, box, m, theme.accent)
  if (ranked) return ranked
  const together = inOnePlace(given(words.subtitle, ...lines), box, m, theme.accent)
  if (together) return together
  const rows = (look: TextStyle) => lines.flatMap(line => inRows([line], look, box.w, m))
  const stacked = setIn(rows, lines.length > 1 ? 15 : undefined)
  return stacked.fits || lines.length < 2 ? stacked : setIn(look => inRows(lines, look, box.w, m))
}

const inRows = (lines: string[], look: TextStyle, w: number, m: TextMeasurer) =>
  dottedRows(lines.join('  ·  '), row => m.width(plain(row), look) <= reserve * w)

/** What the talk is about comes first: who gives it, and where, stands below in smaller letters, if each has its line. */
function inRanks(
  subtitle: string | undefined,
  lines: string[],
  box: FrameBox,
  m: TextMeasurer,
  stress: string,
): SmallWords | undefined {
  if (!subtitle || lines.length < 2) return undefined
  const own = limited(box.size ?? 20, 12, 32)
  const { align } = box
  const [set, fits] = shrinkToFloor(
    { from: own, to: Math.max(15, 0.8 * own), step: 0.5 },
    size => {
      const setIn = (texts: string[], size: number) =>
        m.text(
          texts.map(text => paragraph(text, stress, { align })),
          reserve * box.w,
          { ...spaced(size, 1.25), ...lettersOf(box) },
        )
      const [first, names] = [setIn([subtitle], size), setIn(lines, Math.max(12, Math.round(0.75 * size)))]
      return { subtitle: first, names, size, w: box.w, h: first.h + 0.5 * size + names.h }
    },
    ({ h, names }) => h <= box.h + 4 && names.h <= names.paras.length * names.line + 1,
  )
  return fits ? { ...set, fits } : undefined
}

/** As the template's people write them: a line for each, all in the look of their place. */
function inOnePlace(joined: string[], box: FrameBox, m: TextMeasurer, stress: string): SmallWords | undefined {
  const { align } = box
  const own = limited(box.size ?? 20, 12, 32)
  const isOneLine = (line: string) =>
    m.width([paragraph(line, stress)], { ...spaced(own, 1.25), ...lettersOf(box) }) <= reserve * box.w
  // A dot between place and date would end a line.
  const separate = joined.flatMap(line => (isOneLine(line) ? line : line.split('  ·  ')))
  const inRows = joined.flatMap(line => dottedRows(line, isOneLine))
  const measure = (lines: string[]) => (size: number) =>
    m.text(
      lines.map(text => paragraph(text, stress, { align })),
      reserve * box.w,
      { ...spaced(size, 1.25), ...lettersOf(box) },
    )
  const isInPlace = ({ h }: TextBlock) => h <= box.h + 4
  const isUnbroken = ({ h, line, paras }: TextBlock) => h <= paras.length * line + 1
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
  const [subtitle, fits] =
    whole ?? shrinkToFloor({ from: own, to: Math.max(12, 0.8 * own) }, measure(inRows), isInPlace)
  if (!fits) return undefined
  return { subtitle, names: m.text([], box.w, spaced(own, 1)), size: subtitle.size, fits, w: box.w, h: subtitle.h }
}
