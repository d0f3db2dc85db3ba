import type { SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import { isSource } from '../../../../shared/slides/sources'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { placeWords } from '../design/placed-words'
import { bottomOf } from './geometry'
import type { TextMeasurer } from './measurer'
import { withPlaceLower } from './place-lower'
import { type Layer, layers } from './shapes'
import { readable } from './table-size'

/** The line that the house's slides have under their titles in a box of their own, where no layout has a place for one. */
export const houseLine = ({ looks }: TemplateFrame) =>
  looks?.subtitle?.isLoose && !looks.subtitle.isOverTitle ? looks.subtitle : undefined

/** What a slide sums up elsewhere stands in the house's line, if it is as short as that. */
export function sayingInLine(slide: SlideSpec, { box, levels: [look] }: PlaceLook, m: TextMeasurer): SlideSpec {
  const [name, said = ''] = summaryOf(slide)
  const point = said.replaceAll('**', '')
  if (slide.subtitle || !name || !point || isSource.test(point)) return slide
  const { size = 16, bold } = look ?? {}
  // What counts most isn't put in small print.
  const isLine = size >= readable && m.width([{ runs: [{ text: point }] }], { size, bold, font: 'body' }) <= box.w
  return isLine ? { ...slide, subtitle: point, [name]: undefined } : slide
}

function summaryOf(slide: SlideSpec): [name?: string, words?: string] {
  if (slide.layout === 'chart') return ['takeaway', slide.takeaway]
  if (slide.kicker) return ['kicker', slide.kicker]
  const isRemarked = slide.layout === 'table' || slide.layout === 'metrics' || slide.layout === 'timeline'
  return isRemarked || slide.layout === 'pipeline' ? ['caption', slide.caption] : []
}

/** Content begins below a line that the house's slides have in a box of their own. Without one, it has that room, too. */
export function clearOfLine<Frame extends TemplateFrame | undefined>(frame: Frame, { subtitle }: SlideSpec) {
  const line = frame && houseLine(frame)
  if (!frame?.body || !line) return frame
  if (!subtitle) return { ...frame, looks: { ...frame.looks, subtitle: undefined } }
  const { body, points } = frame
  const down = Math.max(0, bottomOf(line.outer) + gap - body.y)
  const pointsDown = points ? Math.max(0, bottomOf(line.outer) + gapToWords - points.box.y) : 0
  return {
    ...frame,
    body: { ...body, y: body.y + down, h: body.h - down },
    points: points && pointsDown ? withPlaceLower(points, pointsDown) : points,
  }
}

const gap = 16
/** Between the line and the first words. */
const gapToWords = 24

/** In a design that knows nothing of the line, all places below the title make room for it. */
export function designWithLine(design: DesignFrame, line: PlaceLook): DesignFrame {
  const [title, ...places] = design.places
  if (title?.kind !== 'title' || places.length === 0 || design.filled) return design
  const down = Math.max(0, bottomOf(line.outer) + gapToWords - Math.min(...places.map(({ outer }) => outer.y)))
  const end = Math.max(...places.map(({ outer }) => bottomOf(outer)))
  const reachesEnd = ({ outer }: PlaceLook) => outer.h > 3 * down && bottomOf(outer) + down > end
  return {
    ...design,
    frame: { ...design.frame, looks: { ...design.frame.looks, subtitle: line } },
    places: [title, ...places.map(look => (down ? withPlaceLower(look, down, reachesEnd(look) ? down : 0) : look))],
  }
}

/** Undefined where the title needs the place. */
export function lineUnderTitle(text: string, look: PlaceLook, els: SlideElement[], context: LayoutContext): Layer {
  const title = els.find(
    one => one.t === 'text' && (one.name === 'Title' || titleTypes.includes(one.fills?.type ?? '')),
  )
  if (title?.t !== 'text') return undefined
  if (!look.isLoose) return title.inherits && { ...placeWords({ text }, look, context).at(0), name: 'Subtitle' }
  if (!look.isOverTitle && bottomOf(title) > look.outer.y + 8) return undefined
  const words = placeWords({ text }, look, context)
  if (words.isTooSmall) context.warn(`"${text}" is too long for the line next to the title — shorten it`)
  return layers(look.plate && { ...look.plate }, words.at(words.step))
}
