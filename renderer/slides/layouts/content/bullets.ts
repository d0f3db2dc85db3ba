/*
 * Stacks bullet points, a picture or drawing and a summarising takeaway in the room under the
 * title. Media go to the right of the points or, if long, below them. Points and takeaway shrink
 * together, since a smaller takeaway leaves the points more height; only then are the media placed
 * in what the points really left.
 */
import type { Layout } from '../context'
import { clipped, fitBullets, shrink } from '../pieces/fit'
import { bottomOf, limited } from '../pieces/geometry'
import { isLong, pickMedia, placeMedia } from '../pieces/media'
import { layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { takeawayBox } from '../pieces/takeaway'
import { textAt, titleSize } from '../pieces/text'

export const layoutBullets: Layout<'bullets'> = (slide, context) => {
  const { theme, warn } = context
  const [title, room] = underTitle(slide.title, 26, context)
  const count = slide.bullets.length
  const media = pickMedia(slide)
  // A long drawing gets the whole width.
  const under = !!media && isLong(media, room, context)
  const w = media && !under ? Math.round(room.w * 0.58) : room.w
  const largest = limited(titleSize(title) - 2, 14, context.contentFrame.size ?? 22)
  // Smaller points have more room, as what sums them up is smaller, too.
  const [{ takeaway, left, above, points, fits }] = shrink(
    { from: largest, to: 14 },
    size => {
      const takeaway = takeawayBox(slide.kicker, Math.round(0.85 * size), room, context)
      const left = room.h - takeaway.taken
      const above = { ...room, w, h: under ? 0.58 * left - 20 : left }
      // This may come back with points smaller than asked for. The check below refuses them until
      // the takeaway has been tried at that smaller size, too.
      const [points, fits] = fitBullets(context, slide.bullets, above, { from: size, to: 14 })
      return { size, takeaway, left, above, points, fits }
    },
    ({ size, points, fits }) => fits && points.size >= size,
  )
  // Only one warning is given: words that don't fit matter more than a high count.
  if (!fits) warn('too many points to fit — split this slide into two, or shorten the points')
  else if (count > 7)
    warn(`${count} points on one slide is too many to take in — keep the 3–6 that matter, or split it into two slides`)
  const shown = clipped(points, above)
  // Measured from the words as shown, not from their share: of 380 left, points 150 high leave a
  // drawing below them 206.
  const place = under
    ? { ...room, y: room.y + shown.h + 24, h: left - shown.h - 24 }
    : { ...room, x: room.x + w + 32, w: room.w - w - 32, h: left }
  const figure = media && placeMedia(media, place, context)
  const content = textAt('Content', shown, room.x, room.y, theme.text)
  // What sums them up stands right below them.
  const lowest = bottomOf(room) - takeaway.h
  // With media the takeaway keeps to the foot of the room, clear of the figure. Without, it
  // follows the points at a distance of 32, but never lower than that foot.
  const y = media ? lowest : Math.min(lowest, room.y + shown.h + 32)
  return { els: layers(title, withStep(count + 1, context, takeaway.at(y)), figure, content) }
}
