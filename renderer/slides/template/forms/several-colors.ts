// What a talk's people fill with one bright colour after another, by hand.
import { chroma, colorDistance, hueDistance } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { PanelLook } from '../../../../shared/slides/house/box-looks'
import type { FigureLook, StepLook } from '../../../../shared/slides/house/form-looks'
import type { DrawnShape } from './drawn-shapes'

/** What such boxes are for: key figures, and the two sides of a comparison in colours of their own. */
export function jobsOfColors(
  { fills }: PanelLook,
  figures: FigureLook | undefined,
  sheets: DrawnShape[][],
  page: Box,
): Pick<PanelLook, 'isForFigures' | 'sides'> {
  if (fills.length < 2) return {}
  const sides = sideColors(sheets, page)
  const isForFigures = figures?.shape === 'box' && figures.fills.every(fill => fills.includes(fill))
  return { ...(isForFigures && { isForFigures }), ...(sides && { sides }) }
}

/** Of the only two boxes of their size on a slide that stand beside each other and say something. */
function sideColors(sheets: DrawnShape[][], page: Box): PanelLook['sides'] {
  for (const shapes of sheets) {
    const boxes = shapes.filter(
      ({ shape, fill, words, w, h }) =>
        /^(rect|roundRect)$/.test(shape) &&
        !!fill &&
        chroma(fill) > 40 &&
        !!words &&
        w > 0.1 * page.w &&
        h > 0.05 * page.h,
    )
    for (const one of boxes) {
      const alike = boxes.filter(other => Math.abs(other.w - one.w) < 6 && Math.abs(other.h - one.h) < 6)
      const [left, right, ...more] = alike.toSorted((a, b) => a.x - b.x)
      if (!left?.fill || !right?.fill || more.length > 0 || Math.abs(left.y - right.y) > 0.2 * left.h) continue
      if (hueDistance(left.fill, right.fill) > 0.08) return [left.fill, right.fill]
    }
  }
  return undefined
}

/**
 * Boxes that lines connect in a diagram may be white there. As steps they are filled as others, all in the one that is most
 * like the house's main colour: several would say that some belong together.
 */
export function inColors(
  steps: StepLook | undefined,
  panels: PanelLook | undefined,
  [main = '']: string[],
): StepLook | undefined {
  if (steps?.shape !== 'box' || steps.fills.length > 0 || !panels || panels.fills.length < 2) return steps
  const [fill = ''] = panels.fills.toSorted((one, other) => colorDistance(one, main) - colorDistance(other, main))
  const { stroke, strokeW, isCentred } = panels
  return { ...steps, fills: [fill], stroke, strokeW, ...(isCentred && { align: 'c' }) }
}
