/*
 * Writes a slide's pictures and videos as HTML strings. For a picture, an outer box takes the
 * position, opacity, corners, clip and turn, and hides what overflows; inside lies either a
 * repeated background or an enlarged `img`. A picture in two colours also brings its own SVG
 * filter, which the `img` refers to by id.
 */
import { channelsOf } from '../../../shared/slides/colors'
import type { ImageElement } from '../../../shared/slides/elements'
import { type PathSegment, pathData } from '../../../shared/slides/paths'
import { css, filling, placedAt, tag } from '../markup'
import { cssCorners } from './shapes'

/** The whole picture lies behind a box that shows only what the crop leaves. */
export function imageHtml(image: ImageElement, src: string): string {
  const [left, top, right, bottom] = image.crop ?? [0, 0, 0, 0]
  const { alpha, duotone, turned, tile } = image
  // A turned picture keeps its own width and height and shares its centre with the element's box,
  // since CSS turns a box about its middle.
  const own = turned
    ? { x: image.x + (image.w - turned.w) / 2, y: image.y + (image.h - turned.h) / 2, ...turned }
    : image
  // With a quarter cropped at the left and at the right, a box 200 wide holds a picture 400 wide,
  // moved 100 to the left. The floor of 0.01 keeps a crop of everything from dividing by zero.
  const w = own.w / Math.max(0.01, 1 - left - right)
  const h = own.h / Math.max(0.01, 1 - top - bottom)
  const shape = {
    opacity: alpha?.toString(),
    'border-radius': cssCorners(image.round ? { radius: 12 } : image),
    'clip-path': clipPath(image.clip),
    transform: turned && `rotate(${turned.by}deg) scale(${turned.flipH ? -1 : 1}, ${turned.flipV ? -1 : 1})`,
  }
  const style = css({ ...placedAt(own), overflow: 'hidden', ...shape })
  // The id comes from the colours alone, so pictures that share an id have the same filter.
  const filter = duotone && `duotone-${duotone.join('-').replaceAll('#', '')}`
  if (tile) {
    // A tile at scale 0.5 is declared as `2x`, which halves its natural size.
    const laid = { background: `${tile.at} image-set(url("${src}") ${1 / tile.scale}x)` }
    return tag('div', { style }, tag('div', { style: css({ ...filling, ...laid }) }))
  }
  const place = css({ ...placedAt({ x: -left * w, y: -top * h, w, h }), filter: filter && `url(#${filter})` })
  return tag('div', { style }, filter ? inTwoColors(filter, duotone) : '', tag('img', { src, alt: '', style: place }))
}

export const clipPath = (clip?: PathSegment[]) => !!clip && `path('${pathData(clip)}')`

function inTwoColors(id: string, colors: [string, string]): string {
  // The matrix gives red, green and blue the same brightness; each table then runs from the first
  // colour's channel at black to the second's at white. Without sRGB, the filter would blend in
  // linear light and shift the tones.
  const grey = '0.2126 0.7152 0.0722 0 0 '
  const channels = ['R', 'G', 'B'].map((name, i) =>
    tag(`feFunc${name}`, {
      type: 'table',
      tableValues: colors.map(color => (channelsOf(color)[i] ?? 0) / 255).join(' '),
    }),
  )
  const filter = tag(
    'filter',
    { id, 'color-interpolation-filters': 'sRGB' },
    tag('feColorMatrix', { values: `${grey.repeat(3)}0 0 0 1 0` }),
    tag('feComponentTransfer', {}, ...channels),
  )
  return tag('svg', { width: 0, height: 0, style: 'position:absolute' }, filter)
}

/** The still in the file has no badge: PowerPoint draws its own. */
export function videoPoster(src: string, badge: boolean): string {
  const video = tag('video', { src, muted: '', preload: 'auto', style: css({ ...filling, 'object-fit': 'cover' }) })
  const style = css({ ...filling, position: 'relative', overflow: 'hidden', background: '#000' })
  return tag('div', { style }, video, badge ? playBadge() : '')
}

function playBadge(): string {
  const disc = { position: 'absolute', inset: 0, margin: 'auto', width: 44, height: 44, 'border-radius': '50%' }
  const ring = '0 0 0 1.5px rgba(255, 255, 255, 0.75)'
  const style = css({ ...disc, background: 'rgba(0, 0, 0, 0.42)', 'box-shadow': ring })
  return tag('svg', { viewBox: '0 0 24 24', style }, tag('path', { d: 'M 9.5 7.5 V 16.5 L 16.5 12 Z', fill: '#fff' }))
}
