import type { Box } from '../../../../shared/slides/elements'
import { areStrokesOfOne, together } from '../../../../shared/slides/strokes'
import { bottomOf, medianOf, middleAcross, middleDown, spanOf } from '../../layouts/pieces/geometry'
import type { Leaf } from './leaves'

/** An icon that stood over its words on the page itself, or on the card of these. */
export interface BareIcon {
  /** Which of the texts it stood over. */
  part: number
  /** Its middle, or its left edge where its words begin there. */
  x: number
  y: number
  align: 'ctr' | 'l'
  h: number
  largest: Element
}

/** Those in a row, each over other words. None where one is somewhere else, as beside a telephone number. */
export function iconsOverWords(icons: Leaf[], texts: Leaf[]): BareIcon[] {
  const placed = icons.flatMap(({ node, box }) => (box ? { node, box } : []))
  const drawings = together(placed, (one, other) => areStrokesOfOne(one.box, other.box))
  const found = drawings.flatMap(strokes => {
    const box = spanOf(strokes.map(stroke => stroke.box))
    const [largest] = strokes.toSorted((one, other) => other.box.w * other.box.h - one.box.w * one.box.h)
    const text = texts.find(one => !!box && !!one.box && isOver(box, one.box))
    return box && largest && text?.box ? [{ box, text, words: text.box, largest: largest.node }] : []
  })
  const areApart = new Set(found.map(({ words }) => words)).size === found.length
  if (found.length < 2 || found.length < drawings.length || !areApart) return []
  const isCentred = found.every(({ box, words }) => Math.abs(middleAcross(box) - middleAcross(words)) < 0.1 * words.w)
  const indent = medianOf(found.map(({ box, words }) => box.x - words.x))
  return found
    .toSorted((one, other) => texts.indexOf(one.text) - texts.indexOf(other.text))
    .map(({ box, text, words, largest }) => {
      const row = found.filter(other => Math.abs(middleDown(other.box) - middleDown(box)) < 0.5 * box.h)
      const y = medianOf(row.map(other => middleDown(other.box)))
      const x = isCentred ? middleAcross(words) : words.x + indent
      return { part: texts.indexOf(text), x, y, align: isCentred ? 'ctr' : 'l', h: Math.max(box.w, box.h), largest }
    })
}

function isOver(icon: Box, words: Box): boolean {
  const below = words.y - bottomOf(icon)
  const isAcross = middleAcross(icon) > words.x && middleAcross(icon) < words.x + words.w
  return isAcross && below > -0.3 * icon.h && below < 1.5 * icon.h
}
