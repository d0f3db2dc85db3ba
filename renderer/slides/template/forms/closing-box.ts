import type { Box } from '../../../../shared/slides/elements'
import type { ClosingBox } from '../../../../shared/slides/house/box-looks'
import { bottomOf, boxOf, liesInside } from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import { type DrawnShape, plateOf } from './drawn-shapes'

/** The wide flat box in which a template's people sum a slide up, below all else on it. The one that most slides have. */
export function closingBox(slides: DrawnShape[][], page: Box): ClosingBox | undefined {
  const found = slides.flatMap(shapes => shapes.flatMap(box => readBox(box, shapes, page) ?? []))
  const timesOf = ({ fill, place }: Pick<ClosingBox, 'fill' | 'place'>) =>
    found.filter(other => other.fill === fill && Math.abs(other.place.y - place.y) < 3).length
  const [usual] = found.toSorted((one, other) => timesOf(other) - timesOf(one))
  return usual && { ...usual, isFixed: timesOf(usual) > 1 }
}

/** The filled place that several layouts have for such a sentence. */
export function closingPlace(layouts: TemplateLayout[], page: Box): ClosingBox | undefined {
  const found = layouts.flatMap(({ plates, texts }) => {
    const plate = plates.find(one => one.t === 'rect' && !!one.fill && isWideAtFoot(one, page))
    if (plate?.t !== 'rect') return []
    const { look } = texts.find(({ look }) => !!look?.box && liesInside(look.box, plate, 1)) ?? {}
    return look?.box && look.size && look.color ? [{ plate, look, inset: look.box.x - plate.x }] : []
  })
  const [first, ...others] = found
  if (!first || others.length === 0) return undefined
  const { plate, look, inset } = first
  const { size = 16, color = '#000000', bold = false } = look
  return {
    place: boxOf(plate),
    isFixed: true,
    plate: { w: plate.w, h: plate.h, radius: plate.radius },
    fill: plate.fill,
    words: { font: 'body', size, color, bold },
    align: 'l',
    inset,
  }
}

const isWideAtFoot = ({ y, w, h }: Box, page: Box) =>
  w > 0.6 * page.w && h < 0.16 * page.h && w > 5 * h && y > 0.5 * page.h

function readBox(box: DrawnShape, shapes: DrawnShape[], page: Box): Omit<ClosingBox, 'isFixed'> | undefined {
  const plate = isWideAtFoot(box, page) && (box.fill || box.stroke) ? plateOf(box) : undefined
  if (!plate || plate.outline) return undefined
  const others = shapes.filter(one => one !== box)
  const inside = others.filter(one => liesInside(one, box, 3))
  const texts = [box, ...inside].filter(one => one.words)
  const lines = texts.flatMap(one => one.words?.lines ?? [])
  // A heading or a figure may lead the sentence.
  const [line, lead, ...more] = lines.toSorted((one, other) => other.text.length - one.text.length)
  const isLed = !lead || (lead === lines[0] && lead.text.length < 0.5 * (line?.text.length ?? 0))
  const [text] = texts.toSorted((one, other) => one.x - other.x)
  // One of several alike is a row of a list, and what has words below it sums nothing up.
  const isLike = ({ w, h }: Box) => Math.abs(w - box.w) < 3 && Math.abs(h - box.h) < 3
  const isBelow = (one: DrawnShape) => !!one.words && one.y > bottomOf(box) - 4 && one.y < 0.88 * page.h
  const isLast = !others.some(one => isLike(one) || isBelow(one))
  if (!text?.words || !line || !isLed || more.length > 0 || !isLast || !isSentence(line.text)) return undefined
  const { text: _, ...words } = line
  const signs = signsOn(box, inside)
  const beside = Math.max(0, ...(signs ?? []).map(({ x, w }) => x + w)) + 16
  return {
    place: boxOf(box),
    plate,
    fill: box.fill,
    words,
    align: text.words.align,
    inset: text === box || !signs ? beside : Math.max(beside, text.x - box.x),
    signs,
  }
}

/** A formula is none. */
const isSentence = (text: string) => text.length >= 12 && (text.match(/\p{L}/gu)?.length ?? 0) > 0.6 * text.length

/** A bar at its edge, or an arrow on a square. None with a picture, which would say something of another sentence. */
function signsOn(box: DrawnShape, inside: DrawnShape[]): ClosingBox['signs'] {
  const drawn = inside.filter(one => !one.words)
  const signs = drawn.flatMap(one => {
    const plate = plateOf(one)
    const isSimple = !!plate && (plate.outline?.length ?? 0) <= 5 && one.x + one.w < box.x + 0.2 * box.w
    return isSimple && one.fill ? { ...boxOf(one), x: one.x - box.x, y: one.y - box.y, plate, fill: one.fill } : []
  })
  const areBars = signs.every(({ w }) => w < 0.3 * box.h)
  return signs.length === drawn.length && (areBars || signs.length > 1) ? signs : undefined
}
