/*
 * Finds rows of similar shapes with words on a template's slides, tells which rows are steps, and
 * condenses the result into one StepLook. The shapes of a sheet pass asField and then
 * withWordsOnThem before isStep and alikeIn see them, so that pointed arrows already count as
 * fields and discs already have their numbers. A row then needs a rail, a chain or arrows, and
 * connectors serve only where no sheet has such a row. lookOf relies on the reading order that
 * alikeIn gives: the first shape supplies size and words, the second the gap.
 */
import { commonest } from '../../../../shared/basics/commonest'
import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, Gradient } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/house/form-looks'
import { bottomOf, middleAcross, rightOf } from '../../layouts/pieces/geometry'
import { type DrawnShape, outlinesBelow, wordsOver, wordsWithin } from './drawn-shapes'

/**
 * How a template's people draw steps. Several shapes alike are steps only where something leads from one to the next.
 * Where they draw none, the boxes of a diagram do, which lines connect.
 */
export function stepLook(sheets: DrawnShape[][], page: Box): StepLook | undefined {
  const lookWhere = (isWanted: (row: DrawnShape[], shapes: DrawnShape[]) => boolean) =>
    sheets.flatMap(shapes => {
      const rows = alikeIn(withWordsOnThem(shapes.map(one => asField(one, shapes))).filter(one => isStep(one, page)))
      return rows.filter(row => row.length >= 3 && isWanted(row, shapes)).map(row => lookOf(row, shapes))
    })
  const steps = lookWhere((row, shapes) => {
    // Without a rail, small numbered discs don't count: on a page 960 wide each shape must be
    // wider than 57.6, though isStep lets a number in from 24.
    const isSized = row.every(one => one.w > 0.06 * page.w)
    return !!railOf(row, shapes) || (isSized && (isChain(row) || isLed(row, shapes)))
  })
  // One row with a rail, chain or arrows on any sheet is enough to leave the connectors of all
  // sheets out.
  const found = steps.length > 0 ? steps : lookWhere(isConnected)
  return commonest(found, ({ shape }) => shape)[0]
}

/** Thick arrows with words on them, each beginning on the one before, are fields with a point. */
function asField(one: DrawnShape, shapes: DrawnShape[]): DrawnShape {
  const isOther = (other: DrawnShape) =>
    other !== one && other.shape === 'rightArrow' && Math.abs(other.y - one.y) < 3 && Math.abs(other.h - one.h) < 3
  // The two must truly overlap: an arrow from 100 to 300 is in a chain with one that begins at
  // 290, but not with one that begins at 300.
  const isInChain = shapes.some(other => isOther(other) && other.x < rightOf(one) && rightOf(other) > one.x)
  const words = one.words ?? wordsWithin(one, shapes)
  if (one.shape !== 'rightArrow' || !one.fill || !words || !isInChain) return one
  // As a homePlate it matches slanted, which isChain demands. The tip is at most half the height,
  // so a tip of 50 on a height of 60 becomes 30.
  return { ...one, shape: 'homePlate', tip: Math.min(one.tip, 0.5 * one.h), words, isArrow: false }
}

const slanted = /^(homePlate|chevron|parallelogram)$/

function isStep({ shape, w, h, fill, stroke, words }: DrawnShape, page: Box): boolean {
  const isKnown = slanted.test(shape) || /^(rect|roundRect|ellipse)$/.test(shape)
  // On a page of 960 by 540, a shape with a number must exceed 24 by 18.9, one with other words
  // 57.6 by 21.6.
  const [least, leastH] = words && isNumber(words.text) ? [0.025, 0.035] : [0.06, 0.04]
  const isSized = w > least * page.w && w < 0.36 * page.w && h > leastH * page.h && h < 0.4 * page.h
  return isKnown && isSized && !!words && words.text.length < 80 && (!!fill || !!stroke)
}

/**
 * One digit, with or without a zero before it: "3" and "03" pass, "10" doesn't.
 */
const isNumber = (text: string) => /^0?\d$/.test(text)

/**
 * Holds only in reading order and from 1 on, where "01" counts as 1. A shape without words gives
 * NaN and fails the row.
 */
const areCounted = (row: DrawnShape[]) => row.every(({ words }, i) => Number(words?.text) === i + 1)

/**
 * Many a hand puts the number on a disc into a text box of its own, and what stands in a row of arrows into one that goes
 * over all of them.
 */
function withWordsOnThem(shapes: DrawnShape[]): DrawnShape[] {
  return shapes.map((shape, i) => {
    const isOn = (one: DrawnShape) =>
      !one.fill && !one.stroke && !!one.words && isNumber(one.words.text) && isMiddleOf(shape, one)
    const isSame = (one: DrawnShape) => !one.words && one.x === shape.x && one.y === shape.y && one.w === shape.w
    // Of wordless shapes stacked at one place with one width, only the first receives words. The
    // others stay without, so isStep drops them and no step counts twice.
    if (shape.words || !shape.fill || shapes.findIndex(isSame) < i) return shape
    const over = slanted.test(shape.shape) ? wordsOver(shape, shapes) : undefined
    // Words that go over the whole row belong to no single step, so only their look is kept and
    // their text is emptied.
    return { ...shape, words: shapes.find(isOn)?.words ?? (over && { ...over, text: '' }) }
  })
}

/**
 * For a disc of 40 by 40, the middles may be less than 6 apart across and less than 8 down.
 */
const isMiddleOf = (disc: Box, { x, y, w, h }: Box) =>
  Math.abs(x + w / 2 - disc.x - disc.w / 2) < 0.15 * disc.w && Math.abs(y + h / 2 - disc.y - disc.h / 2) < 0.2 * disc.h

/** The line on which numbers stand. */
function railOf(row: DrawnShape[], shapes: DrawnShape[]): DrawnShape | undefined {
  const [first, last] = [row[0], row.at(-1)]
  if (!first || !last || !areCounted(row) || Math.abs(first.y - last.y) > 3) return undefined
  // A line that only spans the space between the discs will do. With discs 40 wide at 100 and 500,
  // it must begin before 148 and end after 492.
  return shapes.find(
    ({ x, y, w, h, stroke, fill }) =>
      h < 8 && !!(stroke ?? fill) && y > first.y && y < bottomOf(first) && x < rightOf(first) + 8 && x + w > last.x - 8,
  )
}

/** The box right below. */
function cardUnder(one: DrawnShape, shapes: DrawnShape[]): DrawnShape | undefined {
  const middle = middleAcross(one)
  return shapes.find(
    ({ shape, fill, stroke, ...box }) =>
      /^(rect|roundRect)$/.test(shape) &&
      !!(fill ?? stroke) &&
      box.y > bottomOf(one) - 4 &&
      box.y < bottomOf(one) + 0.8 * one.h &&
      box.h > 40 &&
      box.x < middle &&
      rightOf(box) > middle,
  )
}

/** Those of one kind and about one size, in the order in which they are read. */
function alikeIn(shapes: DrawnShape[]): DrawnShape[][] {
  // Only slanted or not is compared, so an ellipse and a rect may share a row. Widths of 100 and
  // 149 are alike, 100 and 150 aren't.
  const isAlike = (one: DrawnShape, other: DrawnShape) =>
    slanted.test(one.shape) === slanted.test(other.shape) &&
    Math.abs(one.h - other.h) < 0.05 * one.h &&
    Math.max(one.w, other.w) < 1.5 * Math.min(one.w, other.w)
  const firsts = shapes.filter((one, i) => !shapes.slice(0, i).some(other => isAlike(one, other)))
  // Tops less than half a height apart make one line, read from left to right; otherwise the
  // higher shape comes first.
  return firsts.map(first =>
    shapes
      .filter(one => isAlike(first, one))
      .toSorted((a, b) => (Math.abs(a.y - b.y) < 0.5 * a.h ? a.x - b.x : a.y - b.y)),
  )
}

/** Arrows and slanted fields that fit into each other. */
function isChain(row: DrawnShape[]): boolean {
  return row.every((one, i) => {
    const before = row[i - 1]
    // Fields may overlap or leave a gap, by less than 24 for a tip of 20. Shapes with hardly any
    // tip still have 9.6.
    return slanted.test(one.shape) && (!before || Math.abs(one.x - rightOf(before)) < 1.2 * Math.max(one.tip, 8))
  })
}

function isLed(row: DrawnShape[], shapes: DrawnShape[]): boolean {
  const arrows = shapes.filter(one => one.isArrow && !row.includes(one))
  // Three steps need two arrows, counted on the whole sheet wherever they stand.
  return arrows.length >= row.length - 1 || shapes.some(isUnder(row))
}

/** Numbers on discs stand beside what the lines connect. */
const isConnected = (row: DrawnShape[], shapes: DrawnShape[]) =>
  row.some(({ words }) => !isNumber(words?.text ?? '')) &&
  shapes.filter(({ shape }) => /connector/i.test(shape)).length >= row.length - 1

/** One large arrow goes behind all of them. */
const isUnder = (row: DrawnShape[]) => (arrow: DrawnShape) =>
  arrow.shape === 'rightArrow' &&
  row.every(({ x, y, w, h }) => {
    const [across, down] = [x + w / 2, y + h / 2]
    return across > arrow.x - w && across < rightOf(arrow) + w && down > arrow.y && down < bottomOf(arrow)
  })

function isCentredUnder(one: DrawnShape, shapes: DrawnShape[]): boolean {
  const isBelow = ({ fill, stroke, words, ...box }: DrawnShape) =>
    !fill && !stroke && !!words && box.y > bottomOf(one) - 4 && box.y < bottomOf(one) + 0.5 * one.h
  return shapes.some(
    box => isBelow(box) && box.words?.align === 'c' && Math.abs(middleAcross(box) - middleAcross(one)) < 0.15 * one.w,
  )
}

/** Each shines as it does there. A shadow is the house's where all have one. */
function finishOf(row: DrawnShape[]): Pick<StepLook, 'finish'> {
  const shades = row.flatMap(({ fill, grad }): [string, Gradient][] => (fill && grad ? [[fill, grad]] : []))
  const shadows = row.flatMap(({ shadow }) => shadow ?? [])
  const shadow = shadows.length === row.length ? shadows[0] : undefined
  const isShaded = shades.length === row.length
  // The flat fill is the key to its gradient; where two steps share a fill, the later gradient
  // stays.
  return isShaded ? { finish: { shades: Object.fromEntries(shades), ...(shadow && { shadow }) } } : {}
}

function lookOf(row: DrawnShape[], shapes: DrawnShape[]): StepLook {
  const [first, second] = row
  const { shape = 'rect', radius, stroke, strokeW, tip = 0, h = 60, words } = first ?? {}
  const isSlanted = slanted.test(shape)
  // Each lies on the tip of the one before, and seems to have a notch.
  const isLaid = shape === 'homePlate' && !!first && !!second && second.x < rightOf(first) - 0.5 * tip
  const fills = row.flatMap(({ fill }) => fill ?? [])
  const kinds = [...new Set(fills)]
  const [usual] = commonest(fills)
  const last = fills.at(-1)
  // Blue, blue, green stresses the last; blue, blue, green, green doesn't, because green begins
  // before the end.
  const isLastStressed = kinds.length === 2 && !!last && last !== usual && fills.indexOf(last) === fills.length - 1
  // One wide box below the whole row would be found for every step, which is why the cards must
  // also all differ before hasCards is set.
  const cards = row.map(one => cardUnder(one, shapes))
  const [card] = cards
  const rail = railOf(row, shapes)
  const counted = first && areCounted(row) && (rail || isSlanted)
  const between = shapes.find(one => one.isArrow && !one.fill)
  // A slanted row takes its shape from the second field, as the first may have a flat start. The
  // gap is measured from where the tip would fit exactly: with height 60, tip 20, the first ending
  // at 300 and the second beginning at 286, it is (286 - 300 + 20) / 60 = 0.1.
  return {
    shape: isLaid
      ? 'chevron'
      : isSlanted
        ? (second?.shape as StepLook['shape'])
        : shape === 'ellipse'
          ? 'ellipse'
          : 'box',
    hasFlatStart: shape === 'homePlate',
    fills: kinds.length === row.length && kinds.length > 2 ? kinds : usual ? [usual] : [],
    last: isLastStressed ? last : undefined,
    radius,
    stroke: stroke && (!usual || colorDistance(stroke, usual) > 8) ? stroke : undefined,
    strokeW,
    h,
    tip: isSlanted ? tip / h : 0,
    gap: isSlanted && first && second ? (second.x - rightOf(first) + tip) / h : 0,
    ink: words?.color ?? '',
    ...(kinds.length > 1 && {
      inks: Object.fromEntries(row.map(({ fill = '', words }) => [fill, words?.color ?? ''])),
    }),
    isBold: !!words?.bold,
    align: words?.align === 'c' ? 'c' : undefined,
    size: words?.size ?? 0,
    ...finishOf(row),
    ...(row.every(one => isCentredUnder(one, shapes)) && { isCentredBelow: true }),
    arrow: between?.stroke,
    ...(cards.every(Boolean) &&
      new Set(cards).size === row.length && {
        hasCards: true,
        ...outlinesBelow(row.map((over, i) => ({ over, box: cards[i] }))),
      }),
    ...(counted && {
      counted: {
        w: first.w,
        one: words?.text ?? '1',
        font: words?.font ?? 'body',
        isCentred: !card || Math.abs(middleAcross(first) - middleAcross(card)) < 0.1 * card.w,
        rail: rail && { color: rail.stroke ?? rail.fill ?? '', w: rail.strokeW ?? rail.h, dash: rail.dash },
      },
    }),
  }
}
