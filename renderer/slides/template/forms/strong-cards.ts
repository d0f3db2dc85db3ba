import { chroma, contrast, luminance } from '../../../../shared/slides/colors'
import type { Box, RectElement } from '../../../../shared/slides/elements'
import type { PanelLook, StrongCards } from '../../../../shared/slides/house/box-looks'
import { areaOf, liesInside } from '../../layouts/pieces/geometry'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { SlideWord } from '../old-slides/slide-word'

interface Card extends RectElement {
  held: SlideWord[]
}

/**
 * A house whose boxes are pale may still have some in its strong colours, with light words: for key figures, and on its
 * last page for what it asks for.
 */
export function strongCards(slides: ExampleSlide[], page: Box): StrongCards | undefined {
  const cards = slides.map(slide => cardsOn(slide, page))
  const rows = cards.flatMap(all =>
    all.filter(isFigure).map(first => all.filter(one => isFigure(one) && isBeside(one, first))),
  )
  const [row = []] = rows.toSorted((one, other) => other.length - one.length)
  const areStrong = row.filter(isStrong).length > row.length / 2 && row.every(one => isStrong(one) || isBright(one))
  const figures = row.length >= 2 && areStrong ? lookOf(row.toSorted((a, b) => a.x - b.x)) : undefined
  const last = cards.at(-1)?.toSorted((one, other) => areaOf(other) - areaOf(one)) ?? []
  const [first, ...others] = last
  const isAsking = slides.length >= 4 && !!first && isStrong(first) && others.length > 0 && !others.some(isStrong)
  const request = isAsking ? lookOf([first]) : undefined
  return figures || request ? { figures, request } : undefined
}

/** Words may stand in them or in boxes of their own. */
function cardsOn({ pieces }: ExampleSlide, page: Box): Card[] {
  const words = pieces.flatMap(piece => piece.words)
  const rects = pieces
    .flatMap(({ look }) => look?.els ?? [])
    .flatMap(one => (one.t === 'rect' && one.fill ? [one] : []))
  return rects
    .filter(one => one.y > 0.12 * page.h && one.w > 0.12 * page.w && one.h > 0.11 * page.h)
    .filter(one => !one.alpha && areaOf(one) < 0.4 * areaOf(page))
    .map(one => ({ ...one, held: words.filter(({ box }) => liesInside(box, one, 4)) }))
    .filter(({ held }) => held.length > 0)
}

const inkOf = ({ box, inkOfShape = '#000000' }: SlideWord) => box.color ?? inkOfShape

const isStrong = ({ fill = '#FFFFFF', held }: Card) =>
  luminance(fill) < 0.5 && held.map(inkOf).every(ink => luminance(ink) > 0.7 && contrast(ink, fill) > 2)

/** Among boxes in strong colours, a yellow one has dark words. */
const isBright = ({ fill = '#FFFFFF', held }: Card) =>
  chroma(fill) > 100 && held.every(word => contrast(inkOf(word), fill) > 4)

const leastFigure = 28

/** One number leads, and few words say of what. */
function isFigure({ held }: Card): boolean {
  const [first, ...others] = held.toSorted((one, other) => other.size - one.size)
  // Both may be lines of one text.
  const isWhole = others.length === 0 && !!first && first.size >= leastFigure && first.text.length < 90
  const isNumber = !!first && /^\P{L}{0,4}\p{Nd}/u.test(first.text) && (first.text.length <= 12 || isWhole)
  return isNumber && others.every(({ size, text }) => size <= 0.7 * first.size && text.length < 90)
}

/** In one row, and of one size. */
export const isBeside = (one: Box, other: Box) =>
  Math.abs(one.y - other.y) < 3 && Math.abs(one.w - other.w) < 3 && Math.abs(one.h - other.h) < 3

function lookOf(cards: Card[]): PanelLook {
  const [{ radius } = {}] = cards
  const inks = cards.map(({ held: [words] }) => (words ? inkOf(words) : '#FFFFFF'))
  const [ink] = inks
  return {
    fills: cards.flatMap(({ fill }) => fill ?? []),
    ...(inks.every(other => other === ink) ? { ink } : { inks }),
    radius,
    ...(cards.every(({ held }) => held.every(({ box }) => box.align === 'c')) && { isCentred: true }),
  }
}
