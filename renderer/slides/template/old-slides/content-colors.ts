// Where nothing that frames a house's pages has a colour, what its people put on them tells which one is theirs.
import { chroma, hueDistance } from '../../../../shared/slides/colors'
import type { RectElement, SlideElement } from '../../../../shared/slides/elements'
import { areaOf, boxOf, sum } from '../../layouts/pieces/geometry'
import type { ExampleSlide } from './example-slide'

/** All that a slide draws, and the boxes that its places for words are filled as. */
export function drawnOn({ pieces }: ExampleSlide): SlideElement[] {
  const places = pieces.flatMap(({ words }) =>
    words.flatMap(({ fill, box }): RectElement[] => (fill ? [{ t: 'rect', ...boxOf(box), fill }] : [])),
  )
  return [...pieces.flatMap(({ look }) => look?.els ?? []), ...places]
}

/**
 * What people fill their shapes with on at least so many slides, the largest areas first, in the full tones that the theme
 * has of them.
 */
export function filledColors(slides: ExampleSlide[], accents: string[], least = 1): string[] {
  const drawn = slides.map(slide => drawnOn(slide).filter(one => one.t === 'rect' || one.t === 'ellipse'))
  const shapes = drawn.flat()
  const slidesWith = (color: string) => drawn.filter(own => own.some(one => one.fill === color)).length
  const areaIn = (color: string) => sum(shapes.map(one => (one.fill === color ? areaOf(one) : 0)))
  const colors = [...new Set(shapes.flatMap(({ fill }) => fill ?? []))].filter(
    color => chroma(color) >= 40 && slidesWith(color) >= least,
  )
  const fullTone = (color: string) =>
    accents.find(accent => hueDistance(accent, color) < 0.03 && chroma(accent) > chroma(color)) ?? color
  return [...new Set(colors.toSorted((one, other) => areaIn(other) - areaIn(one)).map(fullTone))]
}
