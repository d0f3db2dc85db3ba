import type { Box } from '../../../../shared/slides/elements'
import type { QuoteLook } from '../../../../shared/slides/themes'
import { areaOf } from '../../layouts/pieces/geometry'
import type { DrawnShape } from './drawn-shapes'

/** The speech bubble or the filled field in which a template's people write what somebody said. */
export function quoteLook(sheets: DrawnShape[][], page: Box): QuoteLook | undefined {
  const isBubble = ({ shape }: DrawnShape) => /^wedge(Round)?RectCallout$/.test(shape)
  const isQuote = (one: DrawnShape) =>
    !!one.fill && !!one.words && areaOf(one) > 0.06 * areaOf(page) && /^[\s*]*[\p{Pi}"„「『]/u.test(one.words.text)
  const quotes = sheets.flat().filter(one => isQuote(one) && (isBubble(one) || /^(rect|roundRect)$/.test(one.shape)))
  const quote = quotes.find(isBubble) ?? quotes[0]
  if (!quote?.fill || !quote.words) return undefined
  const { fill, stroke, strokeW, words, shape } = quote
  const isRound = /round/i.test(shape)
  return {
    hasTail: isBubble(quote),
    fill,
    stroke,
    strokeW,
    radius: isRound ? (quote.radius ?? 16) : 0,
    ink: words.color,
    isBold: words.bold,
    align: words.align === 'c' ? 'c' : undefined,
  }
}
