// The boxes, discs and slanted fields on which a template's own slides have their numbers and short lines.
import { twoDigits } from '../../../../shared/basics/format'
import type { Box, Size, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { NumberPlate, Plate } from '../../../../shared/slides/house/box-looks'
import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import type { Layer } from './shapes'

export function plateAt({ outline, w, h, radius, stroke, strokeW }: Plate, box: Box, fill?: string): SlideElement {
  const name = 'Plate'
  if (!outline) return { t: 'rect', name, ...box, fill, radius: radius && (radius * box.h) / h, stroke, strokeW }
  const [across, down] = [box.w / w, box.h / h]
  const segs = outline.map(([letter, ...coordinates]) => [
    letter,
    ...coordinates.map((value, i) => (i % 2 === 0 ? box.x + value * across : box.y + value * down)),
  ]) as PathSegment[]
  return { t: 'path', name, ...pathBounds(segs), segs, fill }
}

/** For a box of this size: its edges waver as they were drawn, but never so far that they come close to the words. */
export function withFineEdges({ outline, w, h, ...look }: Plate, box: Size): Plate {
  const edge = 0.1 * Math.min(w, h)
  const scale = Math.min(1, widestEdge / edge)
  const moved = (value: number, length: number, wanted: number) => {
    if (value < edge) return value * scale
    if (value > length - edge) return wanted - (length - value) * scale
    return edge * scale + ((value - edge) * (wanted - 2 * edge * scale)) / (length - 2 * edge)
  }
  const segs = outline?.map(([letter, ...coordinates]) => [
    letter,
    ...coordinates.map((value, i) => (i % 2 === 0 ? moved(value, w, box.w) : moved(value, h, box.h))),
  ]) as PathSegment[] | undefined
  return { ...look, w: box.w, h: box.h, outline: segs }
}

const widestEdge = 8

/** The colours of words on a plate were the template's choice. */
export const onPlate = 'Words on Plate'

/** What a company drew on its own picture for the words there. */
export const housePanel = 'Panel'

/** What a template's place for words is filled with: that keeps its colour, whatever the deck's own shapes have. */
export const houseField = 'Field'

/** As the template writes them there. */
export function countedAs(i: number, { one }: Pick<NumberPlate, 'one'>): string {
  return (one === '一' && '一二三四五六七八九'[i]) || (one === '1' ? `${i + 1}` : twoDigits(i + 1))
}

/** A number on the template's plate for them, if it has one. Those that follow each other take turns in its colours. */
export function numberOnPlate(number: TextElement | undefined, i: number, plate: NumberPlate | undefined): Layer {
  if (!number || !plate) return number
  const h = Math.min(number.h, 44)
  const box = { x: number.x, y: number.y + (number.h - h) / 2, w: (h * plate.w) / plate.h, h }
  const paras = number.paras.map(para => ({ ...para, align: 'c' as const }))
  const size = Math.min(number.size, Math.round(0.5 * h))
  const words = { ...number, ...box, paras, size, line: Math.round(1.3 * size), color: plate.color }
  return [
    plateAt(plate, box, plate.fills[i % plate.fills.length] ?? ''),
    { ...words, name: onPlate, valign: 'middle', nowrap: true },
  ]
}
