import { commonest } from '../../../../shared/basics/commonest'
import { chroma, hueDistance } from '../../../../shared/slides/colors'
import type { ExampleSlide } from '../old-slides/example-slide'

/**
 * The bright colours in which a template's people write one heading after another on a page, where that is their habit:
 * two slides of theirs have it.
 */
export function inksInTurn(slides: ExampleSlide[]): string[] | undefined {
  const rows = slides.flatMap(({ pieces }) => {
    const words = pieces.flatMap(piece => piece.words)
    const heads = words.filter(
      ({ text, size, box }) =>
        size >= 12 && /\p{L}/u.test(text) && text.length <= 24 && chroma(box.color ?? '#000000') > 60,
    )
    const row = commonest(heads, ({ size }) => size)
    const colors = distinct(row.flatMap(({ box }) => box.color ?? []))
    return colors.length >= 3 && colors.length >= row.length - 1 ? [colors] : []
  })
  return rows.length > 1 ? distinct(rows.flat()) : undefined
}

const distinct = (colors: string[]) =>
  colors.filter((color, i) => colors.slice(0, i).every(other => hueDistance(color, other) > 0.04))
