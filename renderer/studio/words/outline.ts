import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { Context } from '../picture/canvas'

/** It tells on which side of an Arabic or Hebrew line its full stop and its foreign names stand. */
export function directionOf(text: string): CanvasDirection {
  return runsLeftwards(text) ? 'rtl' : 'ltr'
}

/** Light letters with a dark edge, to be read on whatever is behind them. It is as wide as subtitles of that size have it. */
export function writeOutlined(context: Context, line: string, x: number, y: number, size: number): void {
  context.lineJoin = 'round'
  context.miterLimit = 2
  context.lineWidth = 0.16 * size
  context.strokeStyle = 'rgba(0,0,0,0.88)'
  context.shadowBlur = 0.25 * size
  context.shadowColor = 'rgba(0,0,0,0.5)'
  context.strokeText(line, x, y)
  context.shadowColor = 'transparent'
  context.fillText(line, x, y)
}
