import type { SlideLayout, SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import type { Layout, LayoutContext } from '../context'
import { bottomOf, overlapOf } from '../pieces/geometry'
import { describeElement, quoted } from '../pieces/warnings'

/** What the model draws itself on one of the template's designs. */
export function drawnOver(
  { html, elements }: Pick<SlideOf<'design'>, 'html' | 'elements'>,
  context: LayoutContext,
  layoutSlide: Layout<SlideLayout>,
): SlideElement[] {
  if (!html && !elements) return []
  const page: SlideSpec = html ? { layout: 'html', html } : { layout: 'canvas', elements: elements ?? [] }
  return layoutSlide(page, context).els
}

/** Tells where that covers words in the design's places. */
export function tellOfCovered(drawn: SlideElement[], words: TextElement[], { m, theme, warn }: LayoutContext): void {
  const boxes = words.map(text => ({ text, box: wordsBox(text, m, theme) }))
  const covered = drawn.flatMap(one => {
    const box = one.t === 'text' ? wordsBox(one, m, theme) : 'h' in one && one
    const under = boxes.find(({ box: words }) => {
      const shared = box && overlapOf(box, words)
      return shared && shared.w > 4 && shared.h > 4
    })
    return under ? [{ one, ...under }] : []
  })
  for (const { one, text, box } of covered.slice(0, 2))
    warn(
      `${quoted(one)} is over "${describeElement(text)}", which the design has at y ${Math.round(box.y)}–${Math.round(bottomOf(box))} — keep clear of it`,
    )
}

/** Words end above what is drawn in the lower half of their place, as a bar with what follows from them. */
export function aboveDrawn(look: PlaceLook, drawn: SlideElement[]): PlaceLook {
  const { box, kind } = look
  const tops = drawn.flatMap(one => ('h' in one && isInside(one, look) ? one.y : []))
  const h = Math.min(...tops) - 8 - box.y
  const isForWords = (kind === 'text' || kind === 'content') && (box.anchor ?? 'top') === 'top' && !box.turn
  return isForWords && h < box.h && h > 0.5 * box.h ? { ...look, box: { ...box, h } } : look
}

/** Where what is drawn below a table begins. Frames and lines may be there to pick out some of its cells. */
export function topDrawnBelow(table: Box, drawn: SlideElement[]): number {
  const below = drawn.flatMap(one => {
    const isSolid = one.t === 'text' || ('fill' in one && one.fill)
    return isSolid && 'h' in one && one.y >= bottomOf(table) && overlapOf({ ...one, y: table.y }, table).w > 4
      ? one.y
      : []
  })
  return Math.min(...below)
}

/** Whether something is drawn in a place. */
export const isDrawnIn = (look: PlaceLook, drawn: SlideElement[]) =>
  drawn.some(one => 'h' in one && isInside(one, look))

function isInside(one: Extract<SlideElement, { h: number }>, { box }: PlaceLook): boolean {
  const { w, h } = overlapOf(one, box)
  return w > 4 && h > 4
}
