import type { Context } from '../picture/canvas'
import { sansFontStack } from './fonts'
import { wrapTextLines } from './wrap-lines'

/** White with a dark edge. In an upright video it stands higher, clear of what a phone lays over the bottom. */
export function drawSubtitle(context: Context, text: string): void {
  const { width, height } = context.canvas
  const [size, bottom] = height > width ? [0.052 * width, 0.16 * height] : [0.05 * height, 0.075 * height]
  context.font = `600 ${size}px ${sansFontStack}`
  context.textAlign = 'center'
  context.lineJoin = 'round'
  context.miterLimit = 2
  context.lineWidth = 0.16 * size
  context.strokeStyle = 'rgba(0,0,0,0.88)'
  context.fillStyle = '#ffffff'
  context.shadowBlur = 0.25 * size
  const lines = wrapTextLines(context, text, 0.86 * width).slice(0, 3)
  for (const [i, line] of lines.entries()) {
    const baseline = height - bottom - (lines.length - 1 - i) * 1.32 * size
    context.shadowColor = 'rgba(0,0,0,0.5)'
    context.strokeText(line, width / 2, baseline)
    context.shadowColor = 'transparent'
    context.fillText(line, width / 2, baseline)
  }
}
