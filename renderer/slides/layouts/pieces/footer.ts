import { ellipsize } from '../../../../shared/basics/values'
import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { type Layer, layers, rect } from './shapes'
import { plain, spaced, textAt } from './text'

/** Footer and number. A template's layout has places for them, or they are left out. */
export function footerElements(footer: string, number: number, context: LayoutContext): SlideElement[] {
  const { theme, page, frame } = context
  const { x, w } = context.contentFrame
  const words = plain(ellipsize(footer, 60))
  const count: TextPara[] = [{ runs: [{ text: String(number), isPageNumber: true }] }]
  if (frame) {
    return layers(
      frame.foot && placeholderText('Footer', words, frame.foot, 'l', theme.muted),
      frame.num && placeholderText('Slide Number', count, frame.num, 'r', theme.muted),
    )
  }
  const small = { size: 10, line: 14, h: 16 }
  return layers(
    theme.band && rect({ x: 0, y: page.h - 4, w: page.w, h: 4 }, theme.accent, { name: 'Rule' }),
    textAt('Footer', { ...small, paras: words, w: 600 }, x, page.h - 28, theme.muted),
    textAt('Slide Number', { ...small, paras: aligned(count, 'r'), w: 80 }, x + w - 80, page.h - 28, theme.muted),
  )
}

const aligned = (paras: TextPara[], align: Align) => paras.map(para => ({ ...para, align }))

/** `align` and `color` hold where the template's box names none. */
function placeholderText(name: string, paras: TextPara[], box: FrameBox, align: Align, color: string): Layer {
  const { w, h, bold, anchor: valign = 'middle' } = box
  const style = { ...spaced(limited(box.size ?? 10, 7, 18), 1.3), bold, valign, nowrap: true }
  return textAt(name, { ...style, paras: aligned(paras, box.align ?? align), w, h }, box.x, box.y, box.color ?? color)
}
