// On some covers large shapes meet under the words: there is room for few, and their designer has seen that they are read.
import type { Box } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, middleAcross, middleDown } from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import { startOf } from './title-room'

/** Of the small words. The template's own may be larger, but are fewer. */
const smallSize = 16

/** `own`: the places as the template has them, `ready`: the same page with places that are wholly free. */
export function amongShapes({ title, sub }: TemplateFrame, ready: TemplateFrame, ground: Ground) {
  if (!title?.size || !sub || title.turn || sub.turn || sub.align !== 'c') return undefined
  const free = freeMiddle(sub, ground)
  const isRead = (words: FrameBox, at: Box) => !!words.color && ground.readable(words.color, at, forLargeWords) > 0.95
  const line = { ...title, y: middleDown(title) - 0.65 * title.size, h: 1.3 * title.size, anchor: 'middle' as const }
  if (!free || !isRead(line, startOf(line)) || !isRead(sub, free)) return undefined
  return {
    ...ready,
    title: line,
    sub: { ...sub, ...free, size: smallSize, anchor: 'middle' as const },
    room: undefined,
  }
}

/** The largest part around its middle that has one colour. */
function freeMiddle(box: Box, ground: Ground): Box | undefined {
  const shares = [1, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4]
  const parts = shares.flatMap(across =>
    shares.map(down => {
      const [w, h] = [across * box.w, down * box.h]
      return { x: middleAcross(box) - w / 2, y: middleDown(box) - h / 2, w, h }
    }),
  )
  return parts.toSorted((one, other) => areaOf(other) - areaOf(one)).find(part => ground.evenness(part) >= 0.98)
}
