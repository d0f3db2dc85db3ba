// Pictures that don't stand next to their captions.
import { lookFrom, type Side } from './beside-caption'
import { type Area, around, heightOf } from './boxes'
import type { Found, Usual } from './caption-side'
import type { Page } from './page'
import type { Piece } from './pieces'

/** Some books explain a picture in a paragraph between it and its caption. */
export function pictureBeyondText(
  { caption, page, number }: Found,
  side: Usual['side'],
  cut: ReadonlySet<string>,
): { piece: Piece; isExplained: boolean } | undefined {
  if (caption.kind !== 'figure') return undefined
  const gapTo = ({ y0, y1 }: Area) => (side === 'over' ? caption.y0 - y1 : y0 - caption.y1)
  const nearest = page.pieces
    .filter(piece => piece.drawn && gapTo(piece) > 0 && heightOf(piece) > 3 * page.bodySize)
    .sort((a, b) => gapTo(a) - gapTo(b))[0]
  if (!nearest || cut.has(`${number} ${nearest.id}`) || gapTo(nearest) > 0.3 * page.h) return undefined
  const isBetween = (one: Area) => one !== caption && gapTo(one) > 0 && gapTo(one) < gapTo(nearest)
  const isExplained = [...page.borders].some(isBetween)
  if (page.captions.some(isBetween) || (!isExplained && heightOf(nearest) < 5 * page.bodySize)) return undefined
  return { piece: nearest, isExplained }
}

/** A caption may begin its page, and its picture end the one before; or the other way round. */
export function pictureAtEdge({ caption, page }: Found, other: Page, step: number): Side | undefined {
  const isBefore = (one: Area) => (step < 0 ? one.y1 < caption.y0 + 2 : one.y0 > caption.y1 - 2)
  if ([...page.borders, ...page.pieces].some(isBefore)) return undefined
  const { y0, y1 } = around([...other.borders, ...other.pieces])
  const edge = step < 0 ? y1 + 5 : y0 - 5 - heightOf(caption)
  const moved = { ...caption, y0: edge, y1: edge + heightOf(caption), lines: [] }
  const side = lookFrom(moved, step < 0 ? 'over' : 'under', { ...other, captions: [...other.captions, moved] })
  return side?.drawn && side.gap < 2 * other.bodySize ? side : undefined
}
