import type { ExampleSlide } from '../old-slides/example-slide'
import type { SlideWord } from '../old-slides/slide-word'
import type { WrittenBox } from './written-boxes'

/** Wherever key figures stand beside each other, they do so on the page itself. */
export function hasBareFigures(slides: ExampleSlide[], boxes: WrittenBox[]): boolean {
  const rows = slides.flatMap(({ part, pieces }) => {
    const held = boxes.flatMap(({ slide, held }) => (slide === part ? held : []))
    const figures = pieces.flatMap(({ words }) => words).filter(isFigure)
    const inRow = figures.find(one => figures.some(other => isNextTo(one, other)))
    return inRow ? [{ isBare: !held.includes(inRow) }] : []
  })
  return rows.length > 0 && rows.every(({ isBare }) => isBare)
}

const isFigure = ({ text, size, ph }: SlideWord) =>
  size >= 28 &&
  text.length < 90 &&
  /^\P{L}{0,4}\p{Nd}/u.test(text) &&
  !/^(0?\d|\d+\.)$/.test(text) &&
  !/itle|dt|ftr|sldNum/.test(ph)

const isNextTo = (one: SlideWord, other: SlideWord) =>
  one.size === other.size && Math.abs(one.box.y - other.box.y) < 3 && one.box.x - other.box.x > one.size
