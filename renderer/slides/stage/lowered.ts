import { css, tag } from '../markup'
import { pen } from './pen'
import { whileUnseen } from './unseen'

/** From one line to the next, in letters' sizes, as PowerPoint sets them in any typeface. */
export const usualPitch = 1.2

export interface SetLine {
  size: number
  line: number
}

/** How far the foot of a typeface's letters is below the middle of their line, and how high its capitals are: in shares of their size. */
export function lettersOf(family: string): { foot: number; height: number } {
  if (!pen) return { foot: 0, height: 0 }
  pen.font = `1000px ${family}`
  const { fontBoundingBoxAscent, fontBoundingBoxDescent, actualBoundingBoxAscent } = pen.measureText('H')
  return { foot: (fontBoundingBoxAscent - fontBoundingBoxDescent) / 2000, height: actualBoundingBoxAscent / 1000 }
}

/**
 * How much lower PowerPoint has words than the browser would. It leaves a fifth of the letters' size under each line,
 * whatever the line's height; the browser has the letters of each typeface in the line's middle.
 */
export function lowered({ size, line }: SetLine, family: string): number {
  return pen ? line / 2 - size * (0.2 + lettersOf(family).foot) : 0
}

const roundings = new Map<string, number>()

/** How much too high the browser has the letters in a line: it moves them up to whole pixels, which slides don't have. */
export function roundedUp({ size, line }: SetLine, family: string): number {
  if (!pen) return 0
  const font = `${size}px/${line}px ${family}`
  const known = roundings.get(font)
  if (known !== undefined) return known
  // A box without words stands on the foot of the letters.
  const letter = tag('div', { style: css({ 'white-space': 'pre', font }) }, 'H<i style="display:inline-block"></i>')
  const foot = whileUnseen(letter, holder => holder.querySelector('i')?.getBoundingClientRect().bottom ?? 0)
  const up = line / 2 + size * lettersOf(family).foot - foot
  roundings.set(font, up)
  return up
}
