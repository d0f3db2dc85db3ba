import type { SlideLayout, SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement, TextElement } from '../../../../shared/slides/elements'
import { wordsBox } from '../../look/looked'
import type { Layout, LayoutContext } from '../context'
import { overlapOf } from '../pieces/geometry'
import { describeElement } from '../pieces/warnings'

/** What the model draws itself on one of the template's designs, in whose places the `words` stand. */
export function drawnOver(
  words: TextElement[],
  { html, elements }: Pick<SlideOf<'design'>, 'html' | 'elements'>,
  context: LayoutContext,
  layoutSlide: Layout<SlideLayout>,
): SlideElement[] {
  const { m, theme, warn } = context
  const page: SlideSpec = html ? { layout: 'html', html } : { layout: 'canvas', elements: elements ?? [] }
  const { els } = layoutSlide(page, context)
  const boxes = words.map(text => ({ text, box: wordsBox(text, m, theme) }))
  const covered = els.flatMap(one => {
    const box = one.t === 'text' ? wordsBox(one, m, theme) : 'h' in one && one
    const under = boxes.find(({ box: words }) => {
      const shared = box && overlapOf(box, words)
      return shared && shared.w > 4 && shared.h > 4
    })
    return under ? [{ one, ...under }] : []
  })
  for (const { one, text, box } of covered.slice(0, 2))
    warn(
      `"${describeElement(one)}" is over "${describeElement(text)}", which the design has at y ${Math.round(box.y)}–${Math.round(box.y + box.h)} — keep clear of it`,
    )
  return els
}
