import { pen } from './pen'

/** From one line to the next, in letters' sizes, as PowerPoint sets them in any typeface. */
export const usualPitch = 1.2

/**
 * How much lower PowerPoint has words than the browser would. It leaves a fifth of the letters' size under each line,
 * whatever the line's height; the browser has the letters of each typeface in the line's middle.
 */
export function lowered({ size, line }: { size: number; line: number }, family: string): number {
  if (!pen) return 0
  pen.font = `100px ${family}`
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = pen.measureText('H')
  return line / 2 - size * (0.2 + (above - below) / 200)
}
