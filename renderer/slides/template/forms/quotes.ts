/*
 * Finds how a template's people set quotations, in two independent ways. quoteWords looks for
 * quoted text among the words of the slides, and then among the written lines; quoteLook looks
 * through the drawn shapes for a bubble or filled field with its mark and speaker. Both give
 * undefined if they find nothing that fits.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { QuoteLook, QuoteWords } from '../../../../shared/slides/house/form-looks'
import type { TemplateFaces } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, liesInside, rightOf } from '../../layouts/pieces/geometry'
import { isQuoted } from '../../layouts/pieces/quotation'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { DrawnShape } from './drawn-shapes'
import type { WrittenLine } from './written-lines'

/** How a template's people write it on the page itself, where that isn't how they write all else. */
export function quoteWords(slides: ExampleSlide[], head: TemplateFaces, lines: WrittenLine[]): QuoteWords | undefined {
  const words = slides.flatMap(({ pieces }) => pieces.flatMap(piece => piece.words))
  const quote = words.find(({ text, ph }) => isQuoted(text) && text.length > 24 && !/title/i.test(ph))
  // Just the first long quotation counts: if it is upright or has no colour, the points are tried
  // and not the next quotation.
  if (!quote?.box.color || !quote.box.italic) return amongPoints(lines)
  const { color, italic, face } = quote.box
  return { color, italic, font: head.latin && face?.latin === head.latin ? 'head' : 'body' }
}

/** A whole point may be what somebody said. */
function amongPoints(lines: WrittenLine[]): QuoteWords | undefined {
  // The low opening mark „ is listed by itself, because Unicode has it among opening brackets and
  // not among initial quotes.
  const isSaid = ({ text, isItalic }: WrittenLine) =>
    isItalic && text.length > 24 && /^["\p{Pi}„].*["\p{Pi}\p{Pf}]$/u.test(text)
  const { color } = lines.find(isSaid) ?? {}
  return color ? { color, italic: true, font: 'body' } : undefined
}

/** The speech bubble or the filled field in which a template's people write what somebody said. */
export function quoteLook(sheets: DrawnShape[][], page: Box): QuoteLook | undefined {
  const isBubble = ({ shape }: DrawnShape) => /^wedge(Rect|RoundRect|Ellipse)Callout$/.test(shape)
  const quotes = sheets.flatMap(shapes =>
    shapes.flatMap(drawn => {
      const isField = !!drawn.fill && areaOf(drawn) > 0.06 * areaOf(page)
      if (!isField || !(isBubble(drawn) || /^(rect|roundRect)$/.test(drawn.shape))) return []
      // A field with words of its own is not searched for text boxes, nor is one that takes over
      // half the page.
      const onField = drawn.words || areaOf(drawn) > 0.5 * areaOf(page) ? [] : wordsOn(drawn, shapes)
      // Without text boxes the field stands in for the text, so its own words are taken. If it has
      // none either, it is dropped below.
      const [text = drawn, ...below] = onField
      // It keeps the field's place and size but has the words that were found on it, so the mark's
      // size is compared with those words and its position with the field.
      const one = { ...drawn, words: text.words }
      const mark = shapes.find(other => isMarkOf(one, other))
      const speaker = shapes.find(other => !other.fill && other.words && isBelow(other, one))?.words
      return one.words && (mark || isQuoted(one.words.text))
        ? { one, mark, speaker, onField: below[0]?.words?.color }
        : []
    }),
  )
  // A bubble anywhere wins over a plain field on an earlier slide.
  const { one: quote, mark, speaker, onField } = quotes.find(({ one }) => isBubble(one)) ?? quotes[0] ?? {}
  if (!quote?.fill || !quote.words) return undefined
  const { fill, stroke, strokeW, words, shape } = quote
  const isRound = /round/i.test(shape)
  return {
    hasTail: isBubble(quote),
    fill,
    stroke,
    strokeW,
    radius: isRound ? (quote.radius ?? 16) : 0,
    ...(/ellipse/i.test(shape) && { isOval: true }),
    ...(mark?.words && {
      mark: {
        text: mark.words.text,
        color: mark.words.color,
        size: mark.words.size,
        bold: mark.words.bold,
        right: mark.x - quote.x,
        down: mark.y - quote.y,
      },
    }),
    ink: words.color,
    size: words.size,
    isBold: words.bold,
    font: words.font,
    ...(onField && { onField }),
    ...(words.isItalic && { isItalic: true }),
    align: words.align === 'c' ? 'c' : undefined,
    ...(speaker?.isFirstBold && { isNameFirst: true }),
  }
}

/** They may be in text boxes on it: what was said, which is the longest, and below that who said it. */
function wordsOn(field: DrawnShape, shapes: DrawnShape[]): DrawnShape[] {
  const lettersIn = ({ words }: DrawnShape) => words?.text.length ?? 0
  const texts = shapes.filter(one => !one.fill && !one.stroke && one.words && liesInside(one, field, 4))
  const [said] = texts.toSorted((one, other) => lettersIn(other) - lettersIn(one))
  // Up to 24 letters are a label and no quotation. Whatever starts above the lower edge of what
  // was said, less 2, isn't taken for the speaker.
  return said && lettersIn(said) > 24 ? [said, ...texts.filter(({ y }) => y >= bottomOf(said) - 2)] : []
}

/** A large quotation mark in a text box of its own, at the corner where the words begin. */
function isMarkOf(quote: DrawnShape, { words, fill, x, y, h }: DrawnShape): boolean {
  // Beside words of size 20 the mark must be larger than 30.
  const isMark =
    !fill && !!words && /^["\p{Pi}\p{Pf}„「『]$/u.test(words.text) && words.size > 1.5 * (quote.words?.size ?? 0)
  // For a quote at x 100 and y 200 that is 400 wide and 100 high, a mark 40 high must start less
  // than 100 to either side of x 100, and between 148 and 225 down.
  return isMark && Math.abs(x - quote.x) < 0.25 * quote.w && y < quote.y + 0.25 * quote.h && y + 1.3 * h > quote.y
}

/**
 * The speaker's box may start up to 80 below the quote, and must overlap it from side to side.
 */
const isBelow = (one: Box, quote: Box) =>
  one.y > bottomOf(quote) - 2 && one.y < bottomOf(quote) + 80 && one.x < rightOf(quote) && rightOf(one) > quote.x
