import { ellipsize, oneLine } from '../../../../shared/basics/values'
import type { Crop, FigureContent } from '../../../../shared/slides/deck'
import type {
  Box,
  DrawElement,
  ImageElement,
  Size,
  SlideElement,
  VideoElement,
} from '../../../../shared/slides/elements'
import type { Diagram } from '../../drawings/mermaid'
import { svgSize } from '../../drawings/svg'
import type { LayoutContext } from '../context'
import { boxOf, containedIn, isAsWide } from './geometry'
import { veilColor } from './ink'
import { rect } from './shapes'
import { spaced, type TextBlock, textAt } from './text'

export interface Media {
  kind: keyof FigureContent
  /** An address, or the code of a drawing. */
  value: string
}

/** The proportions of what can't be measured. */
export const usualPicture: Size = { w: 4, h: 3 }
const wide: Size = { w: 16, h: 9 }

export function pickMedia(holder: FigureContent): Media | undefined {
  for (const kind of ['image', 'video', 'svg', 'mermaid', 'html'] as const) {
    const value = holder[kind]?.trim()
    if (value) return { kind, value }
  }
}

function naturalSize({ kind, value }: Media, { sizes, drawings }: LayoutContext): Size {
  if (kind === 'image' || kind === 'video') return sizes.get(value) ?? (kind === 'image' ? usualPicture : wide)
  return drawingSize(kind === 'mermaid' ? drawings.get(value)?.written : value)
}

const drawingSize = (svg = '') => svgSize(svg) ?? usualPicture

/**
 * Beside words, nobody could read the labels of a long row of boxes. It gets the whole width, and the words go below:
 * unless it can run down, and is larger so.
 */
export function isLong(media: Media, room: Size, context: LayoutContext): boolean {
  const natural = naturalSize(media, context)
  if (media.kind === 'html' || natural.w / natural.h <= 2.4) return false
  const scaleIn = (w: number, h: number, size: Size) => Math.min((w * room.w) / size.w, (h * room.h) / size.h)
  const { down } = context.drawings.get(media.value) ?? {}
  return !down || scaleIn(1, 0.4, natural) >= scaleIn(0.38, 1, drawingSize(down))
}

/** The labels of a long row of boxes would be tiny, and so would those of a tall pile: another way they have room. */
function legibleWay({ written, across = written, down = written, rows = written }: Diagram, box: Box): string {
  const scaleOf = (svg: string) => containedIn(box, drawingSize(svg)).w / drawingSize(svg).w
  const [largest = written] = [written, across, down, rows].toSorted((one, other) => scaleOf(other) - scaleOf(one))
  return scaleOf(written) < 0.7 ? largest : written
}

/** Whole, in the middle of the box. */
export function placeMedia(media: Media, box: Box, context: LayoutContext): ImageElement | VideoElement | DrawElement {
  const { kind, value } = media
  if (kind === 'html') return { t: 'draw', ...boxOf(box), kind, code: value }
  const place = containedIn(box, naturalSize(media, context))
  if (kind === 'image') return { t: 'image', name: 'Picture', ...place, src: value }
  if (kind === 'video') return { t: 'video', ...place, src: value }
  const diagram: Diagram = (kind === 'mermaid' && context.drawings.get(value)) || { written: value }
  if (diagram.fault)
    context.warn(`the Mermaid diagram could not be drawn — mend its code: ${ellipsize(oneLine(diagram.fault), 200)}`)
  const code = legibleWay(diagram, box)
  return { t: 'draw', ...containedIn(box, drawingSize(code)), kind: 'svg', code }
}

export function coverImage(src: string, box: Box, { sizes }: LayoutContext): ImageElement {
  const natural = sizes.get(src) ?? wide
  return {
    t: 'image',
    name: 'Picture',
    ...boxOf(box),
    src,
    crop: isAsWide(natural, box) ? [0, 0, 0, 0] : cropToFill(natural, box),
  }
}

/** What has to go from both sides, or from top and bottom, for a picture to have the proportions of the box. */
export function cropToFill(picture: Size, box: Size): Crop {
  const wider = picture.w / picture.h / (box.w / box.h)
  const cut = (1 - Math.min(wider, 1 / wider)) / 2
  return wider > 1 ? [cut, 0, cut, 0] : [0, cut, 0, cut]
}

/** A photograph over the whole page, darkened so that white words can be read on it. */
export function photoVeil(src: string, context: LayoutContext, alpha: number): SlideElement[] {
  return [coverImage(src, context.page, context), rect(context.page, veilColor, { alpha, name: 'Veil' })]
}

export interface Caption extends TextBlock {
  at(x: number, y: number): SlideElement | undefined
}

/** Measured first, because what it stands under gets the room that is left. */
export function captionBlock(text: string | undefined, w: number, context: LayoutContext): Caption {
  const { m, theme, contentFrame } = context
  const size = Math.round(0.6 * (contentFrame.size ?? 22))
  const block = m.words(text, w, { ...spaced(size, 1.44), stress: theme.text })
  return { ...block, at: (x, y) => textAt('Caption', block, x, y, theme.muted) }
}
