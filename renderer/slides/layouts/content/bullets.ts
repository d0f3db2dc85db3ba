import type { Layout, LayoutContext } from '../context'
import { clipped, fitPoints, houseShare, largestSize, largestUnder, shrinkToFloor } from '../pieces/fit'
import { bottomOf, isUpright, limited, tallest } from '../pieces/geometry'
import { isLong, pickMedia, placeMedia } from '../pieces/media'
import { layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { takeawayBox } from '../pieces/takeaway'
import { bulletParas, spaced, textAt, titleSize } from '../pieces/text'
import { largestWords } from './open-columns'

export const layoutBullets: Layout<'bullets'> = (slide, context) => {
  const { theme, warn } = context
  const [title, room] = underTitle(slide.title, 26, context)
  const count = slide.bullets.length
  const heading = titleSize(title)
  const media = pickMedia(slide)
  // A long title is set smaller, and on our own pages its points with it.
  const most = context.frame ? largestUnder(heading) : heading - 2
  const usual = Math.min(limited(most, 14, largestSize(21, room, context)), largestWords(context))
  const kickerAt = (size: number) => takeawayBox(slide.kicker, size, room, context)
  const kickerUnder = (points: number) => kickerAt(context.frame ? points : Math.max(17, points - 4))
  const measure = (size: number) => {
    const { h, line } = context.m.text(bulletParas(slide.bullets, undefined, 0), 0.96 * room.w, spaced(size, 1.36))
    const free = room.h - kickerUnder(size).taken
    return { lines: Math.round(h / line), isAiry: h + 12 * (count - 1) <= houseShare * free }
  }
  const isLarger = (size: number) => {
    if (size <= usual || size > heading - 4) return false
    const [{ lines, isAiry }, { lines: least }] = [measure(size), measure(usual)]
    // For letters that are hardly larger, no line is broken.
    return isAiry ? lines <= least + (size > 1.15 * usual ? 1 : 0) : lines <= least && count <= 4 && size <= 24
  }
  const from = (media ? undefined : largerSizes(heading, context).find(isLarger)) ?? usual
  const under = !!media && (isUpright(room) || isLong(media, room, context))
  const w = media && !under ? Math.round(room.w * 0.58) : room.w
  // Smaller points have more room, as what sums them up is smaller, too.
  const [{ first, left, above, points, fits }] = shrinkToFloor(
    { from, to: 14 },
    size => {
      const first = kickerUnder(size)
      const left = room.h - first.taken
      const above = { ...room, w, h: under ? 0.58 * left - 20 : left }
      const [points, fits] = fitPoints(context, slide.bullets, above, { from: size, to: 14 })
      return { size, first, left, above, points, fits }
    },
    ({ size, points, fits }) => fits && points.every(column => column.size >= size),
  )
  if (!fits) warn(tooMany)
  else if (count > 7) warn(manyPoints(count))
  // It sums the points up, and doesn't shout over small ones.
  const own = Math.max(12, ...points.map(({ size }) => size))
  const kicker = kickerAt(Math.min(first.size, context.frame ? own : own + 1))
  const content = points.map(column => textAt('Content', clipped(column, above), column.x, column.y, theme.text))

  const used = Math.min(above.h, tallest(points)) + 24
  const place = under
    ? { ...room, y: room.y + used, h: left - used }
    : { ...room, x: room.x + w + 32, w: room.w - w - 32, h: left }
  const figure = media && placeMedia(media, place, context)
  // At the foot of a company's page, or an upright one, it would be far from what it sums up.
  const lowest = bottomOf(room) - kicker.h
  const takeaway = kicker.at(
    (context.frame || isUpright(room)) && !media ? Math.min(room.y + used + 12, lowest) : lowest,
  )
  return { els: layers(title, withStep(count + 1, context, takeaway), figure, content) }
}

/** In which points may stand that take no more lines so: the company's own comes first. */
function largerSizes(heading: number, context: LayoutContext): number[] {
  if (!context.frame || isUpright(context.page)) return [Math.min(24, heading - 4)]
  const largest = largestWords(context)
  return Array.from({ length: Math.max(0, largest - 14) }, (_, less) => largest - less)
}

const tooMany = 'too many points to fit — split this slide into two, or shorten the points'
const manyPoints = (count: number) =>
  `${count} points on one slide is too many to take in — keep the 3–6 that matter, or split it into two slides`
