import { areaOf, liesInside, middleOf } from '../../layouts/pieces/geometry'
import { slideMapping } from '../drawing/placement'
import type { TemplateLayout } from '../layouts'
import type { ExampleSlide } from '../old-slides/example-slide'
import { type SlideWord, wordsIn } from '../old-slides/slide-word'
import { placeholdersOf } from '../placeholders'
import type { WrittenBox } from './written-boxes'

/** Wherever key figures stand beside each other, they do so on the page itself, and none below each other in boxes. */
export function hasBareFigures(slides: ExampleSlide[], boxes: WrittenBox[], layouts: TemplateLayout[] = []): boolean {
  const rows = [...slides, ...layouts.map(withPrompts)].flatMap(({ part, pieces, layout }) => {
    const held = boxes.flatMap(({ slide, held }) => (slide === part ? held : []))
    const isInBox = (one: SlideWord) => held.includes(one) || isOnPlate(one, layout)
    const figures = pieces.flatMap(({ words }) => words).filter(isFigure)
    const inRow = figures.find(one => figures.some(other => isNextTo(one, other)))
    const inBoxes = figures.filter(isInBox)
    const areStacked = inBoxes.some(one => inBoxes.some(other => isUnder(one, other)))
    return inRow || areStacked ? [{ isBare: !!inRow && !areStacked && !isInBox(inRow) }] : []
  })
  return rows.length > 0 && rows.every(({ isBare }) => isBare)
}

/** A layout as if its places were filled with what they say until then. */
function withPrompts(layout: TemplateLayout): Pick<ExampleSlide, 'part' | 'pieces' | 'layout'> {
  const { part, context, sheets } = layout
  const places = placeholdersOf(sheets.at(-1)?.tree)
  const pieces = places.map(({ sp }) => ({ words: wordsIn(sp, slideMapping(context.k), context, layout) }))
  return { part, pieces, layout }
}

/** Its layout has drawn a box for it. */
function isOnPlate({ box }: SlideWord, { deco, plates, context }: TemplateLayout): boolean {
  return [...deco, ...plates].some(
    one =>
      one.t === 'rect' &&
      (!!one.fill || !!one.stroke) &&
      areaOf(one) < 0.25 * areaOf(context.page) &&
      liesInside(middleOf(box), one, 0),
  )
}

const isFigure = ({ text, size, ph }: SlideWord) =>
  size >= 28 &&
  text.length < 90 &&
  /^\P{L}{0,4}\p{Nd}/u.test(text) &&
  !/^(0?\d|\d+\.)$/.test(text) &&
  !/itle|dt|ftr|sldNum/.test(ph)

const isNextTo = (one: SlideWord, other: SlideWord) =>
  one.size === other.size && Math.abs(one.box.y - other.box.y) < 3 && one.box.x - other.box.x > one.size

const isUnder = (one: SlideWord, other: SlideWord) =>
  one.size === other.size && Math.abs(one.box.x - other.box.x) < 3 && one.box.y - other.box.y > one.size
