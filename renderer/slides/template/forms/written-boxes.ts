// What a template's people write into the boxes that they draw, and which of them is for what.
import { chroma, colorDistance, hueDistance } from '../../../../shared/slides/colors'
import type { Box, RectElement, SlideElement } from '../../../../shared/slides/elements'
import type { PanelLook, SideBoxes, SideFrames, TitleBox } from '../../../../shared/slides/house/box-looks'
import { areaOf, liesInside, middleOf, sum } from '../../layouts/pieces/geometry'
import type { DesignedSlide } from '../old-slides/designed-slide'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { SlideWord } from '../old-slides/slide-word'
import { headingOf } from '../old-slides/words/headings'
import { outlineOf } from '../panels'
import { type DrawnShape, wordsOver } from './drawn-shapes'
import { isBeside } from './strong-cards'

export interface WrittenBox {
  box: RectElement
  slide: string
  held: SlideWord[]
  /** Of its slide, if that stands in it. */
  heading?: SlideWord
}

/** Words may stand in them or in text boxes of their own. */
export function writtenBoxes(slides: ExampleSlide[], designed: DesignedSlide[], page: Box): WrittenBox[] {
  return slides.flatMap(({ part, pieces }) => {
    const own = designed.find(slide => slide.part === part)
    const heading = own && headingOf(own)
    const words = pieces.flatMap(piece => piece.words)
    const boxes = pieces
      .flatMap(({ look }) => look?.els ?? [])
      .flatMap(one => (one.t === 'rect' && !one.alpha && (one.fill || one.stroke) ? [one] : []))
      .filter(one => areaOf(one) < 0.5 * areaOf(page) && one.h > 20)
    return boxes.flatMap(box => {
      const held = words.filter(word => liesInside(middleOf(word.box), box, 0))
      const isTitled = held.length === 1 && held[0]?.text === heading?.text
      return held.length > 0 ? [{ box, slide: part, held, heading: isTitled ? heading : undefined }] : []
    })
  })
}

const isSameLook = (one: RectElement, other: Pick<RectElement, 'fill' | 'stroke'>) =>
  one.fill === other.fill && !!one.stroke === !!other.stroke

/** Beside titles, only what goes from side to side stands in boxes of this look. */
export function areForMessages({ fills, stroke }: PanelLook, boxes: WrittenBox[], page: Box): boolean {
  const alike = boxes.filter(({ box }) => fills.includes(box.fill ?? '') && !!box.stroke === !!stroke)
  const titles = alike.filter(({ heading }) => heading)
  return titles.length >= 3 && alike.every(({ heading, box }) => !!heading || box.w > 0.8 * page.w)
}

/** Short titles stand in a box, where some long ones don't. */
export function titleBox(boxes: WrittenBox[], slides: DesignedSlide[]): TitleBox | undefined {
  const titled = boxes.filter(({ heading, slide }) => heading && slide !== slides[0]?.part)
  const [first] = titled
  const alike = titled.filter(({ box }) => !!first && isSameLook(box, first.box))
  const lettersIn = ({ text }: SlideWord) => text.trim().length
  const inBoxes = alike.flatMap(({ heading }) => (heading ? [lettersIn(heading)] : []))
  const longest = Math.max(...inBoxes)
  const others = slides
    .slice(1)
    .filter(({ part }) => !titled.some(({ slide }) => slide === part))
    .flatMap(slide => headingOf(slide) ?? [])
    // Labels at the top of a drawing are no titles.
    .filter(({ size }) => size >= 0.7 * (first?.heading?.size ?? 0))
    .map(lettersIn)
  const longer = others.filter(letters => letters > longest)
  if (!first?.heading || alike.length < 3 || longer.length < 2 || longer.length < 0.7 * others.length) return undefined
  const { fill, radius, stroke, strokeW, h } = first.box
  const { size } = first.heading
  return {
    fill,
    radius,
    stroke,
    strokeW,
    letters: Math.round((longest + Math.min(...longer)) / 2),
    beside: 0.8,
    above: Math.min(0.4, Math.max(0.15, (h / size - 1.2) / 2)),
  }
}

/** Two white boxes on one slide, as a red one and a green one. */
export function sideFrames(boxes: WrittenBox[]): SideFrames | undefined {
  const framed = boxes.filter(({ box, heading }) => !heading && !!box.stroke && chroma(box.stroke) > 40 && isBare(box))
  for (const one of framed) {
    const [first, second, ...more] = framed.filter(({ slide }) => slide === one.slide).map(({ box }) => box)
    const [color = '', other = ''] = [first?.stroke, second?.stroke]
    const areAlike = !!first && !!second && (Math.abs(first.w - second.w) < 12 || Math.abs(first.h - second.h) < 12)
    if (!areAlike || more.length > 0 || hueDistance(color, other) < 0.1) continue
    return { colors: [color, other], radius: first.radius, strokeW: first.strokeW }
  }
  return undefined
}

/** Two equal boxes beside each other in which a slide says a good deal, as of two ranges or of then and now. */
export function sideBoxes(boxes: WrittenBox[], page: Box): SideBoxes | undefined {
  const lettersIn = ({ held }: WrittenBox) => sum(held.map(({ text }) => text.length))
  const isSized = ({ box }: WrittenBox) => box.w > 0.25 * page.w && box.h > 0.25 * page.h && box.y > 0.1 * page.h
  const large = boxes.filter(isSized)
  const pairs = large.flatMap(one => {
    const [left, right, ...more] = large
      .filter(({ slide, box }) => slide === one.slide && isBeside(box, one.box))
      .toSorted((a, b) => a.box.x - b.box.x)
    const isPair = left === one && !!right && more.length === 0 && isSameLook(left.box, right.box)
    return isPair && Math.min(lettersIn(left), lettersIn(right)) >= 50 ? [[left, right]] : []
  })
  const [[left, right] = []] = pairs
  if (!left || !right) return undefined
  const { fill, radius, strokeW, h } = left.box
  const heads = [left, right].flatMap(({ held }) => held.toSorted((a, b) => a.box.y - b.box.y)[0]?.lead ?? [])
  return { fills: fill ? [fill] : [], radius, stroke: outlineOf(left.box), strokeW, h, heads }
}

/** One side's is no box for other things. */
export const isFrameOf = ({ colors }: SideFrames, one: SlideElement) =>
  one.t === 'rect' && !!one.stroke && colors.includes(one.stroke) && isBare(one)

const isBare = ({ fill }: RectElement) => !fill || colorDistance(fill, '#FFFFFF') < 8

/**
 * Most of these boxes with a few words have them in the middle. Where a house has hardly any with words, all others tell.
 * A bar along their left side is for words that begin there.
 */
export function hasCentredWords({ fills, edge }: PanelLook, sheets: DrawnShape[][], page: Box): boolean {
  const boxes = sheets.flatMap(shapes =>
    shapes.flatMap(one => {
      const isBox = /^(rect|roundRect)$/.test(one.shape) && (!!one.fill || !!one.stroke) && one.y > 0.2 * page.h
      const isSized = one.w > 0.08 * page.w && one.h > 0.04 * page.h && areaOf(one) < 0.3 * areaOf(page)
      const words = isBox && isSized ? (one.words ?? wordsOver(one, shapes)) : undefined
      return words && words.text.length < 70 ? [{ fill: one.fill ?? '', isCentred: words.align === 'c' }] : []
    }),
  )
  const own = boxes.filter(({ fill }) => fills.includes(fill))
  const telling = own.length >= 2 ? own : boxes
  const centred = telling.filter(({ isCentred }) => isCentred)
  return edge?.side !== 'left' && boxes.length >= 3 && centred.length >= 0.8 * telling.length
}
