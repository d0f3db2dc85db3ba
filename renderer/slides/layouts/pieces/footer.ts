import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template'
import { ellipsize } from '../../../../shared/values'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { layers, rect } from './shapes'
import { plain, spaced, textAt } from './text'

export function footerElements(footer: string, number: number, context: LayoutContext): SlideElement[] {
  const { theme, page, frame } = context
  const { x, w } = context.contentFrame
  const text = ellipsize(footer, 60)
  if (frame) {
    return layers(
      frame.foot && placeholderText('Footer', text, frame.foot, 'l', theme.muted),
      frame.num && placeholderText('Slide Number', String(number), frame.num, 'r', theme.muted),
    )
  }
  const small = { size: 10, line: 14, h: 16 }
  return layers(
    theme.band && rect({ x: 0, y: page.h - 4, w: page.w, h: 4 }, theme.accent, { name: 'Rule' }),
    textAt('Footer', { ...small, paras: plain(text), w: 600 }, x, page.h - 28, theme.muted),
    textAt(
      'Slide Number',
      { ...small, paras: plain(String(number), 'r'), w: 80 },
      x + w - 80,
      page.h - 28,
      theme.muted,
    ),
  )
}

/** `align` and `color` hold where the template's box names none. */
function placeholderText(name: string, text: string, box: FrameBox, align: Align, color: string) {
  const { w, h, bold, anchor: valign = 'middle' } = box
  const style = { ...spaced(limited(box.size ?? 10, 10, 18), 1.3), bold, valign, nowrap: true }
  return textAt(name, { ...style, paras: plain(text, box.align ?? align), w, h }, box.x, box.y, box.color ?? color)
}
