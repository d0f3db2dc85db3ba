/*
 * Looks for two short, large texts side by side in the upper half of an old page, and takes the
 * colours and the capitals of the first pair found. Both must have the same size, and exactly two
 * different colours.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { SideHeads } from '../../../../shared/slides/house/form-looks'
import { rightOf } from '../../layouts/pieces/geometry'
import type { ExampleSlide } from '../old-slides/example-slide'

const atFootOrTop = /title|ftr|sldNum|dt/i

/** What a template's people write over two halves of a page, as "Then" and "Now", where each has a colour of its own. */
export function sideHeads(slides: ExampleSlide[], page: Box): SideHeads | undefined {
  const [heads] = slides.flatMap(({ pieces }) => {
    const words = pieces
      .flatMap(piece => piece.words)
      .map(word => ({ ...word, text: word.heading ?? word.text, color: word.heading ? word.lead : word.box.color }))
    const isHead = ({ text, size, ph, box }: (typeof words)[number]) =>
      !atFootOrTop.test(ph) && size >= 16 && text.length <= 24 && box.w >= 0.3 * page.w && box.y < 0.5 * page.h
    const short = words.filter(isHead)
    return short.flatMap(one => {
      // The row is taken from all words, not just from likely heads, so a third text at that
      // height rules the pair out.
      const row = words.filter(other => Math.abs(other.box.y - one.box.y) < 6)
      const [first, second, ...more] = row.toSorted((a, b) => a.box.x - b.box.x)
      // Starting from the left one alone, a pair is found once.
      const isPair = first === one && !!second && more.length === 0 && short.includes(second)
      const areAside = isPair && second.size === one.size && rightOf(one.box) < second.box.x + 6
      const colors = [one.color, second?.color].flatMap(color => color ?? [])
      return areAside && new Set(colors).size === 2 ? [{ colors, texts: [one.text, second.text] }] : []
    })
  })
  if (!heads) return undefined
  const [one = '', other = ''] = heads.colors
  // Figures such as 2024 equal their own upper case, so three capitals in a row are required as
  // well.
  const isInCapitals = heads.texts.every(text => /\p{Lu}{3}/u.test(text) && text === text.toUpperCase())
  return { colors: [one, other], isInCapitals }
}
