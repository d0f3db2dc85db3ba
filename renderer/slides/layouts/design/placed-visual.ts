import type { ColumnContent, TableSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { namesLogo } from '../../../../shared/slides/old-pictures'
import { movedPath } from '../../../../shared/slides/paths'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { lintSlide } from '../free/lint'
import { fitFormula } from '../pieces/fit'
import { bottomOf, limited, rightOf, withGap } from '../pieces/geometry'
import { captionBlock, coverImage, pickMedia, placeMedia } from '../pieces/media'
import { remarkUnderTable } from '../pieces/remark'
import { type Layer, movedDown } from '../pieces/shapes'
import { roomySize, sizeByRows, squeezeTable, withFiguresAtEnds, withHigherRows } from '../pieces/table-size'
import { inPoints } from '../pieces/warnings'
import { topDrawnBelow } from './drawn-over'
import type { OnDesign } from './words-in-places'

/** A design, with what the model has drawn on it. */
type OnPlaces = LayoutContext & Partial<Pick<OnDesign, 'drawnOn'>>

/** A chart, a table, a picture or a formula in a place of a design. */
export function placeVisual(content: ColumnContent, look: PlaceLook, context: OnPlaces, isNamed = false): Layer {
  const caption = captionBlock(content.caption, look.outer.w, context)
  const page = context.html?.inPlaces?.get(content.html ?? '')
  if (page && !page.outside) {
    const els = page.els.map(one => movedDown(one, look.outer.y - page.room.y))
    for (const text of page.warnings) context.warn(text)
    lintSlide(els, context)
    return [els, caption.at(look.box.x, bottomOf(look.outer) - caption.h)]
  }
  if (content.table) return placeTable(content.table, content.caption, look, context)
  const outer = content.chart ? underItsTitle(look.outer, context) : look.outer
  const box = { ...outer, h: outer.h - withGap(8, caption) }
  if (page?.outside && hasWords(content.html ?? ''))
    context.warn(
      inPoints`its html doesn't fit its place of ${box.w} × ${box.h} px (${page.outside}), so it is a picture there, whose words nobody can edit — make it fit`,
    )
  const visual = visualIn(content, { ...look, outer: box }, context)
  const named = visual?.t === 'chart' ? { ...visual, isNamed } : visual
  return [named && [{ ...cutAs(look, named), fills: look.mark }, look.rim], caption.at(box.x, bottomOf(box) + 8)]
}

/** A place for a picture may be round, or have another outline of its own. */
function cutAs({ outer, clip }: PlaceLook, visual: SlideElement): SlideElement {
  if (!clip || (visual.t !== 'image' && visual.t !== 'draw')) return visual
  return { ...visual, clip: movedPath(clip, outer.x - visual.x, outer.y - visual.y) }
}

/** Other programs leave air inside the frame of a chart, which people therefore draw a little wider than the title. */
function underItsTitle(place: Box, { design }: LayoutContext): Box {
  const title = design?.filled && design.places.find(({ kind }) => kind === 'title')
  if (!title) return place
  const isAir = (more: number) => more > 0 && more <= 16
  const [left, right] = [title.box.x - place.x, rightOf(place) - rightOf(title.box)]
  const x = isAir(left) ? title.box.x : place.x
  return { ...place, x, w: rightOf(place) - (isAir(right) ? right : 0) - x }
}

/** With its remark below its last row. On a finished slide a place for words may begin where the title's letters end. */
function placeTable(table: TableSpec, remark: string | undefined, look: PlaceLook, context: OnPlaces): Layer {
  const { levels, kind } = look
  const place = look.outer
  const note = remarkUnderTable(remark, place.w, context)
  const top = context.design?.filled && kind === 'text' ? 12 : 0
  const box = { ...place, y: place.y + top, h: place.h - top - withGap(note.gap, note) }
  const words = levels[0]?.size ?? 14
  const start = limited(words, 12, 16)
  // Few rows may be larger than the place has its words, so that it isn't left half empty.
  const large = Math.max(start, sizeByRows(table))
  const sizes = { start, roomy: roomySize(start, words), large, flat: 12, least: 10 }
  const [sized, fits] = squeezeTable(table, box, sizes, context)
  if (!fits) context.warn('the table has too many rows for its place — keep the rows that matter, or split it')
  const below = topDrawnBelow({ ...box, h: sized.h }, context.drawnOn ?? [])
  const most = limited(below - 20 - withGap(note.gap, note) - box.y, sized.h, box.h)
  const tall = withHigherRows(sized, Math.min(0.78 * box.h, most))
  const placed = { ...withFiguresAtEnds(tall), x: box.x, y: box.y, fills: look.mark }
  const under = remarkUnderTable(remark, place.w, context, placed.size)
  return [placed, under.at(box.x, bottomOf(placed) + under.gap)]
}

function visualIn(
  { chart, equation, ...figure }: ColumnContent,
  look: PlaceLook,
  context: LayoutContext,
): SlideElement | undefined {
  const { outer: box, kind } = look
  const { theme } = context
  if (chart) return { t: 'chart', ...box, chart, isPlain: true }
  if (equation) {
    const formula = fitFormula(context, equation, box, { from: 30, to: 14, step: 2 })
    const place = { x: box.x + (box.w - formula.w) / 2, y: box.y + (box.h - formula.h) / 2 }
    return { t: 'math', ...formula, ...place, color: theme.text }
  }
  const media = pickMedia(figure)
  if (!media) return undefined
  // Nobody cuts a part off a logo.
  return kind === 'picture' && media.kind === 'image' && !namesLogo(look.sample)
    ? coverImage(media.value, box, context)
    : placeMedia(media, box, context)
}

const hasWords = (html: string) => /\p{L}/u.test(html.replace(/<style.*?<\/style>|<[^>]*>|&\w+;/gis, ''))
