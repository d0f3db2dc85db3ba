/*
 * Turns a design slide into a comparison with two columns when the template lists its layout as
 * idle. Anything that does not fit exactly is returned untouched, so no content gets lost in the
 * change.
 */
import type { PlaceContent, SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame } from '../../../../shared/slides/template-designs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'

/** A comparison on a layout that a company's people leave aside stands in boxes, as they draw them themselves. */
export function inHouseBoxes(
  slide: SlideSpec,
  { idleComparisons }: Pick<TemplateFrames, 'idleComparisons'>,
  design: DesignFrame | undefined,
): SlideSpec {
  if (slide.layout !== 'design' || !design || !idleComparisons?.includes(design.frame.part)) return slide
  const { title = '', subtitle, places = [], kicker, notes, transition } = slide
  // Places pair up as heading and bullets, 0 with 1 and 2 with 3; an invalid pair drops out and
  // fails the count below.
  const columns = [0, 2].flatMap(at => columnOf(places[at], places[at + 1]) ?? [])
  if (places.length !== 4 || columns.length < 2) return slide
  return { layout: 'comparison', title, subtitle, columns, kicker, notes, transition }
}

function columnOf(name: PlaceContent | undefined, content: PlaceContent | undefined) {
  const heading = name && 'text' in name ? name.text?.trim() : undefined
  const bullets = content && 'bullets' in content ? content.bullets : undefined
  const points = bullets?.flatMap(point => (typeof point === 'string' ? point : [])) ?? []
  // Points with sub-points were filtered out above, so a shorter list means the column cannot be
  // kept whole.
  return heading && points.length > 0 && points.length === bullets?.length ? { heading, points } : undefined
}
