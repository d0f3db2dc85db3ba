/*
 * Finds the small coloured fields on which short lines of a slide stand, and turns them into
 * labels with their place, outline and colour. A piece goes from labelsOf through filledIn, which
 * wants one text on one drawn element, to plateOf, which gives up on shapes it can't describe by
 * one outline. What fails on the way gives no label.
 */
import type { Size, SlideElement } from '../../../../../shared/slides/elements'
import type { FrameLabel, Plate } from '../../../../../shared/slides/template-frames'
import { parsePathData } from '../../../layouts/values/path-data'
import type { SlidePiece } from '../example-slide'
import type { SlideWord } from '../slide-word'

interface Filled {
  plate: Plate
  fill?: string
  word: SlideWord
  /** Where it begins. */
  top: number
}

/** None for a shape that isn't filled with one colour, or holds other than one text. */
function filledIn(piece: SlidePiece): Filled | undefined {
  const [[word, ...others], [element, ...more]] = [piece.words, piece.look?.els ?? []]
  const found = word && element && others.length + more.length === 0 ? plateOf(element) : undefined
  return found && word && { ...found, word, top: piece.look?.box.y ?? 0 }
}

function plateOf(element: SlideElement): Omit<Filled, 'word' | 'top'> | undefined {
  if (element.t === 'rect' && (element.fill || element.stroke) && !element.alpha) {
    const { w, h, radius, fill, stroke, strokeW } = element
    return { plate: { w, h, radius, stroke, strokeW }, fill }
  }
  if (element.t === 'ellipse' && element.fill) {
    const { w, h, fill } = element
    // Two arcs make the ellipse: for 40 by 20 the path starts at 0 10, goes to 40 10 and comes
    // back to 0 10.
    const half = `A ${w / 2} ${h / 2} 0 1 1`
    const outline = parsePathData(`M 0 ${h / 2} ${half} ${w} ${h / 2} ${half} 0 ${h / 2} Z`) ?? []
    return { plate: { w, h, outline }, fill }
  }
  if (element.t !== 'draw') return undefined
  const { w, h, code = '' } = element
  const [, data = ''] = / d="([^"]+)"/.exec(code) ?? []
  const [, fill] = / fill="(#[\dA-F]{6})"/.exec(code) ?? []
  const isPlain = /rotate\( 0 \) scale\( 1 1 \)/.test(code) && !code.includes('stroke=')
  const outline = isPlain ? parsePathData(data) : null
  return outline && fill ? { plate: { w, h, outline }, fill } : undefined
}

/** The speaker and the day on a cover may each stand in a small field of their own. */
export function labelsOf(pieces: SlidePiece[], page: Size): FrameLabel[] {
  // On a page of 960 by 540 a label is less than 64.8 high, less than 480 wide and more than twice
  // as wide as high.
  return pieces.flatMap(piece => {
    const found = filledIn(piece)
    const box = piece.look?.box
    const isLabel = box && box.h < 0.12 * page.h && box.w > 2 * box.h && box.w < 0.5 * page.w
    return found && isLabel ? { words: found.word.box, box, plate: found.plate, fill: found.fill } : []
  })
}
