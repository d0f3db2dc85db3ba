/*
 * Turns the pictures of a rendered page, `img` elements as well as CSS backgrounds, into layers
 * for a slide. `loadPictures` has to be awaited first and its map has to stand in the reading as
 * `backgrounds`, because `backgroundPicture` looks up natural sizes there. Both kinds then take
 * the same path: a size and a place in their area, the part that the clip leaves, the corners, and
 * last the layer itself. A picture whose size isn't known adds a warning and gives no layer.
 */
import { type Corners, roundedAt } from '../../../../shared/slides/corners'
import type { Crop } from '../../../../shared/slides/deck'
import type { Box, ImageElement, Size } from '../../../../shared/slides/elements'
import { twoDecimals } from '../../../../shared/slides/paths'
import { atMost } from '../../../kit/waiting'
import { bridge } from '../../bridge'
import { imageHtml } from '../../stage/media'
import { bottomOf, boxOf, rightOf, rounded } from '../pieces/geometry'
import type { Layer } from '../pieces/shapes'
import { lengthIn, roundCorners } from '../values/css-paint'
import { borderBox, type Clip, contentBox, meeting, paddingBox, type Reading, type Style } from './reading'

/** Waits for the page's pictures. Answers the sizes of those in backgrounds, which the page doesn't tell. */
export async function loadPictures(page: Document): Promise<Map<string, Size>> {
  // A set, so that an address which many elements share is loaded once. Elements without one fall
  // out, as `flatMap` flattens the empty array away.
  const urls = new Set(
    [...page.querySelectorAll('*')].flatMap(element => backgroundUrl(getComputedStyle(element)) ?? []),
  )
  const backgrounds = [...urls].map(url => ({ url, picture: Object.assign(new Image(), { src: url }) }))
  const pictures = [...page.images, ...backgrounds.map(({ picture }) => picture)]
  for (const picture of pictures) picture.loading = 'eager' // out of sight, a lazy one would never come
  // `decode()` rejects for a broken picture. `allSettled` keeps that from ending the wait for the
  // others.
  await atMost(8000, Promise.allSettled(pictures.filter(({ complete }) => !complete).map(picture => picture.decode())))
  // A picture that failed has a natural width of 0. It stays out of the map, which later makes
  // `backgroundPicture` warn.
  const loaded = backgrounds.filter(({ picture }) => picture.naturalWidth > 0)
  return new Map(loaded.map(({ url, picture }) => [url, { w: picture.naturalWidth, h: picture.naturalHeight }]))
}

function backgroundUrl({ backgroundImage }: Style): string | undefined {
  // Takes the first `url("…")` only. An escaped quote doesn't end the address, since a backslash
  // is read together with the character after it; the backslashes are then dropped, so `a\"b`
  // becomes `a"b`.
  return /url\("((?:\\.|[^"\\])+)"\)/.exec(backgroundImage)?.[1]?.replace(/\\(.)/g, '$1')
}

export function pictureElement(picture: HTMLImageElement, clip: Clip, { warnings }: Reading): Layer {
  const src = bridge().stored(picture.getAttribute('src') ?? '')
  const natural = { w: picture.naturalWidth, h: picture.naturalHeight }
  // A picture without a natural size must stop here, since `fittedSize` divides by both sides.
  if (!src || !natural.w || !natural.h) {
    warnings.add(
      `a picture couldn't be shown (src "${src.slice(0, 40)}") — use a picture of the conversation by its id (i1, i2…)`,
    )
    return undefined
  }
  const style = getComputedStyle(picture)
  const box = borderBox(picture)
  const area = contentBox(box, style)
  const [x = '50%', y = '50%'] = style.objectPosition.split(' ')
  // `fill` has no entry in `fittedSize`, so the picture is then stretched over the whole area.
  const placed = positioned(fittedSize(style.objectFit, natural, area) ?? area, area, x, y)
  const alt = picture.getAttribute('alt')?.trim()
  const shown = shownPart(placed, area, clip)
  return shown && forTheFile('Picture', src, { ...shown, ...cornersOf(style, box, clip, shown), ...(alt && { alt }) })
}

/** Once only: a slide has no pictures that repeat. */
export function backgroundPicture(box: Box, style: Style, clip: Clip, reading: Reading): Layer {
  const url = backgroundUrl(style)
  if (!url) return undefined
  const src = bridge().stored(url)
  const natural = reading.backgrounds.get(url)
  if (!natural) {
    reading.warnings.add(
      `a background picture (${src.slice(0, 60)}) couldn't be read — use one of the conversation's pictures by its id`,
    )
    return undefined
  }
  // Gradients are listed before it, as they would not show behind it.
  const ownLayer = (values: string) => values.split(', ').at(-1) ?? ''
  // Sizes and positions in percent refer to the padding box, which is where CSS backgrounds start
  // unless told otherwise.
  const area = paddingBox(box, style)
  const size = backgroundSize(ownLayer(style.backgroundSize), natural, area)
  const placed = positioned(size, area, ownLayer(style.backgroundPositionX), ownLayer(style.backgroundPositionY))
  const shown = shownPart(placed, area, clip)
  return shown && forTheFile('Background Picture', src, { ...shown, ...cornersOf(style, box, clip, shown) })
}

/** Only stored pictures go into the file as they are. One that is written into the page has to be photographed. */
function forTheFile(name: string, src: string, place: Omit<ImageElement, 't' | 'src'>): Layer {
  const image = { t: 'image', name, src, ...place } as const
  if (!src.startsWith('data:')) return image
  // The drawing's own box carries the place on the slide, so the picture inside it starts at 0, 0.
  return { t: 'draw', ...boxOf(image), kind: 'html', code: imageHtml({ ...image, x: 0, y: 0 }, src) }
}

/** The size of a picture under the keywords that keep its proportions. */
function fittedSize(fit: string, natural: Size, area: Size): Size | undefined {
  // A picture of 400 × 200 in an area of 200 × 200 has the ratios 0.5 and 1: `contain` makes it
  // 200 × 100, `cover` leaves it 400 × 200. Any other word gives undefined, and the caller chooses
  // the size.
  const ratios = [area.w / natural.w, area.h / natural.h]
  const contain = Math.min(...ratios)
  const scale = { cover: Math.max(...ratios), contain, 'scale-down': Math.min(1, contain), none: 1 }[fit]
  return scale === undefined ? undefined : { w: natural.w * scale, h: natural.h * scale }
}

function backgroundSize(written: string, natural: Size, area: Size): Size {
  const [width = '', height = ''] = written.split(' ')
  const [w, h] = [lengthIn(width, area.w), lengthIn(height, area.h)]
  // A side without a length of its own follows the other: 100px wide for a picture of 400 × 200
  // gives the scale 0.25, so 100 × 50. With neither side, the natural size stays.
  const scale = w / natural.w || h / natural.h || 1
  return fittedSize(written, natural, area) ?? { w: w || natural.w * scale, h: h || natural.h * scale }
}

function positioned({ w, h }: Size, area: Box, x: string, y: string): Box {
  // A percentage is a share of the room left over, not of the area. At 50%, a picture 400 wide in
  // an area 200 wide starts 100 before the area's left edge.
  return { x: area.x + lengthIn(x, area.w - w), y: area.y + lengthIn(y, area.h - h), w, h }
}

/** What can be seen of a picture that lies at `placed`. */
function shownPart(placed: Box, area: Box, clip: Box): (Box & { crop?: Crop }) | undefined {
  const shown = meeting(meeting(placed, area) ?? area, clip)
  if (!shown) return undefined
  const share = (cut: number, whole: number) => Math.max(0, Math.round((cut / whole) * 1e5) / 1e5)
  // The shares cut off at the left, top, right and bottom. With 400 placed from -100 and 0 to 200
  // shown, left and right are 0.25 each. If no side is over 0.001, there is no crop.
  const crop: Crop = [
    share(shown.x - placed.x, placed.w),
    share(shown.y - placed.y, placed.h),
    share(rightOf(placed) - rightOf(shown), placed.w),
    share(bottomOf(placed) - bottomOf(shown), placed.h),
  ]
  return { ...rounded(shown), ...(crop.some(side => side > 0.001) && { crop }) }
}

/** What lies in a corner of a round frame is round there. */
function cornersIn({ radius = 0, roundAt = [0, 1, 2, 3], ...clip }: Clip, shown: Box): Corners {
  // Corners count clockwise from the top left, as in `shared` below. One is round only if the
  // frame rounds it and the picture reaches both of its edges to within 1; a picture in the middle
  // of the frame stays square.
  const isShared = (side: (box: Box) => number) => Math.abs(side(clip) - side(shown)) < 1
  const [left, right] = [isShared(({ x }) => x), isShared(rightOf)]
  const [top, bottom] = [isShared(({ y }) => y), isShared(bottomOf)]
  const shared = [top && left, top && right, bottom && right, bottom && left]
  const corners = roundAt.filter(corner => shared[corner])
  return radius > 0 ? roundedAt(corners, radius) : {}
}

/** A picture's own corners, or those of the frame in which it is `shown`. */
export function cornersOf(style: Style, box: Box, clip: Clip, shown = box): Corners {
  const { radius, roundAt } = roundCorners(style, box)
  return radius > 0 ? { radius: twoDecimals(radius), ...(roundAt && { roundAt }) } : cornersIn(clip, shown)
}
