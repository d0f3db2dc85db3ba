import {
  type Box,
  type EllipseElement,
  type MathElement,
  markedWords,
  type RectElement,
  type SlideElement,
  type TextElement,
} from '../../../shared/slides/elements'
import { type PathSegment, pathBounds } from '../../../shared/slides/paths'
import type { LayoutContext } from '../layouts/context'
import { areaOf, bottomOf, liesInside, middleDown, overlapOf, rightOf, seenBox } from '../layouts/pieces/geometry'
import { inPoints, quoted } from '../layouts/pieces/warnings'

type Shape = RectElement | EllipseElement
type Words = TextElement | MathElement

/** `about` is what it concerns: of each thing the model is told once. */
type Finding = [about: string, text: string]

const mostWarnings = 6
/** By how many points something may stick out of a box and still count as inside. */
const tolerance = 3

interface Linted extends Pick<LayoutContext, 'page' | 'warn'> {
  /** The model has placed them itself. A layout's boxes are as large as those beside them. */
  isByHand?: boolean
}

/** Tells the model what looks wrong among these elements, given in drawing order. */
export function lintSlide(els: SlideElement[], { page, warn, isByHand }: Linted): void {
  const told = new Set<string>()
  const seen = els.map(one => (one.t === 'text' && one.turn ? { ...one, ...seenBox(one) } : one))
  for (const [about, text] of [...findings(seen, page, isByHand), ...(isByHand ? emptyBoxes(seen, page) : [])]) {
    if (!told.has(about)) warn(text)
    if (told.add(about).size === mostWarnings) return
  }
}

const shapesIn = (els: SlideElement[]) => els.filter(element => element.t === 'rect' || element.t === 'ellipse')

const isFilled = (shape: Shape) => !!(shape.fill || shape.grad) && shape.name !== markedWords

function* findings(els: SlideElement[], page: Box, isByHand = false): Generator<Finding> {
  const shapes = shapesIn(els)
  const filled = shapes.filter(isFilled)
  const frames = shapes.filter(({ fill, grad, stroke, w, h }) => !fill && !grad && stroke && w > 8 && h > 8)
  const places = new Map(els.map((element, i) => [element, i]))
  const placeOf = (element: SlideElement) => places.get(element) ?? 0
  for (const words of els.filter(element => element.t === 'text' || element.t === 'math')) {
    yield* againstFills(words, filled, placeOf)
    yield* againstFrames(words, frames, filled, placeOf)
  }
  for (const words of els.filter(element => element.t === 'text' || element.t === 'table')) {
    const size = Math.round(words.size * 10) / 10
    if (size >= 12 || words.name === 'Label') continue
    const text = `${quoted(words)} is ${size} pt — too small to read from the back of a room (points ≥ 14, captions ≥ 12)`
    // In a layout, things of one kind have letters of one size.
    yield [`small ${isByHand ? placeOf(words) : words.name}`, text]
  }
  for (const shape of filled.filter(shape => isCutByEdge(shape, page))) {
    const text = inPoints`a ${kindOf(shape)} at x ${shape.x}, y ${shape.y} is cut by the edge of the page — if that isn't meant, bring it in`
    yield [`edge ${placeOf(shape)}`, text]
  }
}

function* emptyBoxes(els: SlideElement[], page: Box): Generator<Finding> {
  const shapes = shapesIn(els)
  for (const [i, shape] of shapes.entries()) {
    const isHidden = shapes.slice(i + 1).some(other => isFilled(other) && fillsMostOf(shape, other))
    if ((shape.fill || shape.grad || shape.stroke) && !isHidden) yield* emptiness(shape, els, page)
  }
}

type PlaceOf = (element: SlideElement) => number

function* againstFills(words: Words, filled: Shape[], placeOf: PlaceOf): Generator<Finding> {
  for (const shape of filled) {
    const isOver = placeOf(shape) > placeOf(words)
    const shared = crossing(isOver ? lettersIn(words) : words, shape)
    if (shared > 0 && isOver) {
      const text = inPoints`a ${kindOf(shape)} (at x ${shape.x}, y ${shape.y}, ${shape.w}×${shape.h}) covers part of ${quoted(words)} — move it, make it smaller, or put it behind`
      yield [`over ${placeOf(shape)}`, text]
    } else if (shared > areaOf(words) / 4 && !filled.some(isBetween(shape, words, placeOf))) {
      const less = words.t === 'math' ? 'the formula smaller' : 'the words fewer'
      const text = inPoints`${quoted(words)} runs out of the box it sits on (the box ends at x ${rightOf(shape)}, y ${bottomOf(shape)}) — make the box bigger or ${less}`
      yield [`out ${placeOf(words)}`, text]
    }
  }
}

/** Over the first line and under the last one, the room between lines is free. */
function lettersIn(words: Words): Box {
  const leading = words.t === 'text' ? Math.max(0, words.line - words.size) : 0
  return { x: words.x, y: words.y + leading / 2, w: words.w, h: words.h - leading }
}

/** Words on a disc that straddles the edge of a card, as numbers often do, have nothing to do with the card. */
const isBetween = (below: Shape, words: Words, placeOf: PlaceOf) => (shape: Shape) =>
  placeOf(below) < placeOf(shape) &&
  placeOf(shape) < placeOf(words) &&
  areaOf(overlapOf(words, shape)) > 0.75 * areaOf(words)

function* againstFrames(words: Words, frames: Shape[], filled: Shape[], placeOf: PlaceOf): Generator<Finding> {
  for (const frame of frames) {
    const shared = crossing(words, frame)
    if (shared === 0 || shared < 0.08 * areaOf(words) || liesInside(frame, words, 0)) continue
    const hidesLine = (shape: Shape) =>
      placeOf(frame) < placeOf(shape) && placeOf(shape) < placeOf(words) && liesInside(words, shape, tolerance)
    if (filled.some(hidesLine)) continue
    const text = inPoints`the line of a frame (x ${frame.x}–${rightOf(frame)}, y ${frame.y}–${bottomOf(frame)}) cuts through ${quoted(words)} — make the frame fit round it, or move it in or out`
    yield [`out ${placeOf(words)}`, text]
  }
}

/** The area that words share with a shape whose edge they cross; 0 when they lie in it or only touch it. */
function crossing(words: Box, shape: Box): number {
  const shared = areaOf(overlapOf(words, shape))
  return shared < 4 || liesInside(words, shape, tolerance) ? 0 : shared
}

/** A band across the whole page is meant to reach its edges. */
function isCutByEdge(shape: Shape, page: Box): boolean {
  return !liesInside(shape, page, 1) && shape.w < page.w - 2 && shape.h < page.h - 2
}

const fillsMostOf = (shape: Shape, other: Box) => areaOf(overlapOf(shape, other)) > 0.8 * areaOf(shape)

function* emptiness(shape: Shape, els: SlideElement[], page: Box): Generator<Finding> {
  if (areaOf(shape) < 0.06 * areaOf(page) || shape.w >= page.w - 2) return
  // The sea and the walls of a drawing are no boxes for something.
  if (!els.some(one => ['text', 'math', 'table'].includes(one.t) && 'h' in one && liesInside(one, shape, tolerance)))
    return
  if (els.some(one => isAsLarge(one, shape) && els.some(other => reachesAcross(other, one)))) return
  const corners = els.flatMap((element): PathSegment[] => {
    if (element.t === 'line' || !liesInside(element, shape, tolerance)) return []
    const isDrawn = element.t === 'rect' || element.t === 'ellipse' || element.t === 'path'
    // A panel's outline and the bars at its edges aren't content, and drawings are.
    if (isDrawn && (Math.min(element.w, element.h) < 10 || fillsMostOf(shape, element))) return []
    return [
      ['M', element.x, element.y],
      ['L', rightOf(element), bottomOf(element)],
    ]
  })
  const used = pathBounds(corners)
  // A row with one line needs some air.
  const isRow = shape.h - used.h < 0.12 * page.h
  // A figure in the middle of a disc, a ring or a square is as it should be, and a sentence in that of a box, or a line in
  // that of a low one.
  const isLarge = els.some(one => one.t === 'text' && one.size > 0.2 * shape.h && liesInside(one, shape, tolerance))
  const isInMiddle =
    Math.abs(middleDown(used) - middleDown(shape)) < 0.1 * shape.h &&
    (shape.t === 'ellipse' || isLarge || used.h > 0.4 * shape.h || shape.h < 0.25 * page.h)
  if (corners.length === 0 || areaOf(used) >= 0.4 * areaOf(shape) || used.h >= 0.6 * shape.h || isRow || isInMiddle)
    return
  const text = inPoints`the box at x ${shape.x}, y ${shape.y} (${shape.w}×${shape.h}) is mostly empty — what's in it fills ${(100 * used.h) / shape.h}% of its height; make it smaller or give it more`
  yield [inPoints`empty ${shape.x} ${shape.y}`, text]
}

const isAsLarge = (one: SlideElement, shape: Shape): one is Shape =>
  one.t === shape.t && Math.abs(one.w - shape.w) < 1 && Math.abs(one.h - shape.h) < 1

/** As bars do that run from month to month: the columns under them are no boxes. */
function reachesAcross(bar: SlideElement, { x, w, y, h }: Shape): boolean {
  if (bar.t !== 'rect' || bar.y < y || bottomOf(bar) > y + h) return false
  const out = Math.max(x - bar.x, rightOf(bar) - x - w)
  return out > 0.2 * w && overlapOf(bar, { x, y, w, h }).w > 0.2 * w
}

function kindOf(shape: Shape): string {
  return shape.t === 'ellipse' ? 'round shape' : 'box'
}
