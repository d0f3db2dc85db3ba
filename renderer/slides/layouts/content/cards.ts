import { twoDigits } from '../../../../shared/basics/format'
import { type Card, noTag, type SlideOf } from '../../../../shared/slides/deck'
import type { Box, Size, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext, Placed } from '../context'
import { fill, holdWords, houseShare, shrinkToFloor } from '../pieces/fit'
import {
  bottomOf,
  boxHeight,
  columnsIn,
  contentTop,
  isUpright,
  narrowed,
  perRowIn,
  sum,
  tallest,
  textColumns,
  withGap,
} from '../pieces/geometry'
import { coverImage } from '../pieces/media'
import { panelAt } from '../pieces/panels'
import { type Layer, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { given, heading, plain, spaced, type TextBlock, textAt, titleSize } from '../pieces/text'
import { isBesideTitle, largestWords, openColumns } from './open-columns'
import { partsAsPoints, standsOpen } from './parts-as-points'

const gap = 20
const pad = 20
/** Over and under the words, where there are many. */
const closePad = 12
/** By how much the title of a card is larger than its text, at least. */
const leading = 1.18

/** And no number. */
const isLabel = (tag = '') => /[^\s\p{Nd}]/u.test(tag)

/** "1 in 5" leads, and the title only goes on with it: "leave school". */
const goesOnFromTag = ({ tag = '', title }: Card) => isLabel(tag) && /\p{Nd}/u.test(tag) && /^\p{Ll}/u.test(title)

/** What all cards of a slide have alike. */
interface Design {
  /** 0 when no card has a picture. */
  pictureH: number
  /** Without pictures and tags, and with room for it, a card has a large number at its top and its words at its foot. */
  numbered: boolean
  /** Over and under the words, and twice as much as between them. */
  air: number
  labelH: number
  /** Of the longest heading. */
  titleH: number
  /** Of the longest text below it, too. */
  wordsH: number
}

interface MeasuredCard {
  image?: string
  label: TextBlock
  title: TextBlock
  text: TextBlock
}

export const layoutCards: Layout<'cards'> = (slide, context) => {
  const [title, whole] = underTitle(slide.title, 26, context)
  const isStacked = isBesideTitle(slide.cards, whole, context)
  const cards = uncounted(slide.cards, isStacked, context)
  if (standsOpen(context) && !cards.some(({ image }) => image)) return cardsOnPage(slide, title, whole, context)
  const room = narrowed(whole, 440 * cards.length)
  const perRow = isStacked ? 1 : Math.min(cardsPerRow(cards, room), perRowIn(room, cards.length, 150, gap))
  const rows = Math.ceil(cards.length / perRow)
  const { w, left } = columnsIn(room, perRow, gap)
  const most = (room.h - (rows - 1) * gap) / rows
  const pictureH = cards.some(card => card.image) ? Math.min(Math.round(w * 0.5), Math.round(most * 0.42)) : 0
  const tryOut = (numbered: boolean, air = pad) =>
    fill({
      sizes: { from: pictureH ? 15 : 16, to: 11.5, step: 0.5 },
      title,
      measure: size => measureCards(cards, w - 2 * pad, { pictureH, numbered, air }, size, titleSize(title), context),
      heightOf: ({ needed }) => needed,
      most,
      isInTemplate: !!context.frame,
      ...(isStacked && { share: houseShare }),
      mostSize: largestWords(context),
      suits: ({ measured, size, areValues }) =>
        !(areValues && size > 18) &&
        measured.every(({ title }) => title.size >= leading * size) &&
        holdWords(
          measured.flatMap(card => [card.title, card.text]),
          context.m,
        ),
    })
  const airy = tryOut(false)
  // In low boxes, too, larger words are worth more than air around them.
  const usual = airy[1] && !isStacked ? airy : tryOut(false, closePad)
  const large = pictureH || cards.some(({ tag }) => tag === noTag || isLabel(tag)) ? undefined : tryOut(true)
  // Before the words get smaller, the numbers do.
  const isRoomy = large?.[1] && large[0].size >= Math.min(15, usual[0].size)
  const [{ measured, design, needed }, fits] = isRoomy ? large : usual
  if (!fits) context.warn('too much text in the cards — fewer words in each')

  const h = Math.min(
    most,
    pictureH
      ? needed + 4
      : context.frame
        ? boxHeight(needed, most)
        : Math.max(needed, Math.min(250, 0.58 * most, isRoomy ? most : 1.5 * needed)),
  )
  const top = contentTop(room, rows * h + (rows - 1) * gap, context, 0.4)
  const grid = measured.map((card, i) => {
    const row = Math.floor(i / perRow)
    const missing = Math.max(0, (row + 1) * perRow - cards.length)
    const box = { x: left((i % perRow) + missing / 2), y: top + row * (h + gap), w, h }
    return withStep(i + 1, context, drawCard(card, box, { ...design, spare: pictureH ? 0 : h - needed }, context))
  })
  return { els: layers(title, grid) }
}

/** A company counts steps and requests. Over a figure or in a low box, a number that nobody asked for would be one more. */
function uncounted(cards: Card[], isStacked: boolean, { frame, isLast }: LayoutContext): Card[] {
  if (frame && isStacked && cards.every(({ tag }) => !tag)) return cards.map(card => ({ ...card, tag: noTag }))
  const areFigures = cards.every(({ tag }) => !tag) && cards.some(({ title }) => /\p{Nd}/u.test(title))
  return frame && !isLast && areFigures ? cards.map(card => ({ ...card, tag: noTag })) : cards
}

/** Without boxes, and without numbers that nobody asked for. */
function cardsOnPage(
  { title: name, cards }: SlideOf<'cards'>,
  title: SlideElement[],
  room: Box,
  context: LayoutContext,
): Placed {
  const tags = cards.map(({ tag = '' }) => (isLabel(tag) && tag !== noTag ? tag : ''))
  const columns = openColumns(cards, tags, room, context)
  if (columns) return { els: layers(title, columns) }
  const parts = cards.map((card, i) => ({ head: given(tags[i], card.title).join(' – '), text: card.text }))
  return partsAsPoints({ title: name }, parts, context)
}

function cardsPerRow(cards: Card[], room: Size): number {
  if (textColumns(room) > 1) return cards.length
  if (isUpright(room)) return cards.length > 4 || cards.some(({ image }) => image) ? 2 : 1
  if (cards.length !== 4) return Math.min(3, Math.max(1, cards.length))
  return sum(cards.map(({ text = '' }) => text.length)) / cards.length > 46 ? 2 : 4
}

function measureCards(
  cards: Card[],
  w: number,
  { pictureH, numbered, air }: Pick<Design, 'pictureH' | 'numbered' | 'air'>,
  size: number,
  largest: number,
  { m, theme }: LayoutContext,
) {
  const isLed = !pictureH && cards.every(goesOnFromTag)
  // A short title under a label is its value, and leads as a figure does.
  const areValues = !isLed && !pictureH && cards.every(card => isLabel(card.tag) && card.title.length <= 16)
  const usual = areValues
    ? Math.round(1.65 * size)
    : isLed
      ? 1.2 * size
      : size > 16
        ? Math.max(size, Math.min(largest, 1.25 * size))
        : Math.max(size + (pictureH ? 3 : 4), Math.min(15, size + 3.5))
  const usualLabel = numbered
    ? { ...heading, size: 30, line: 38 }
    : { ...spaced(areValues ? Math.max(14, size - 2) : size > 16 ? 14 : 12.5, 1.44), bold: true, letter: 0.4 }
  const titlesAt = (size: number) => cards.map(card => m.words(card.title, w, { ...heading, ...spaced(size, 1.32) }))
  const areLines = (titles: TextBlock[]) => titles.every(({ h, line }) => h <= line + 1)
  const leadStyle = (size: number) => ({ ...spaced(size, 1.3), bold: true })
  const leadsAt = (size: number) => cards.map(({ tag = '' }) => m.text(plain(tag.trim()), w, leadStyle(size)))
  const [leads, isLeading] = shrinkToFloor({ from: 1.7 * size, to: 1.2 * size, step: 0.5 }, leadsAt, areLines)
  const labelStyle = isLed && isLeading ? leadStyle(leads[0]?.size ?? size) : usualLabel
  // One that is a little too long for a line makes them all a little smaller.
  const [tried, isInLine] = shrinkToFloor(
    { from: usual, to: (areValues ? 0.75 : 0.88) * usual, step: 0.5 },
    titlesAt,
    areLines,
  )
  const titles = isInLine ? tried : titlesAt(usual)
  // Numbers that nobody asked for are worth less than words that can be read.
  const counted = (i: number) => (air < pad ? '' : twoDigits(i + 1))
  const tagOf = ({ tag }: Card, i: number) => tag?.trim() ?? counted(i)
  const measured = cards.map((card, i) => ({
    image: card.image,
    label: m.text(plain(tagOf(card, i)), w, labelStyle),
    title: titles[i] ?? m.text([], w, labelStyle),
    text: m.words(card.text, w, { ...spaced(size, 1.5), stress: theme.accent }),
  }))
  const tagH = tallest(measured.map(({ label }) => label))
  const labelH = tagH && tagH + (numbered ? 8 : 6)
  // Side by side, their texts begin at one height.
  const titleH = tallest(titles)
  const wordsH = titleH + withGap(air / 2, { h: tallest(measured.map(({ text }) => text)) })
  const design = { pictureH, numbered, air, labelH, titleH, wordsH }
  return { size, areValues, measured, design, needed: (pictureH ? pictureH + 18 : air + 2) + labelH + wordsH + air }
}

function drawCard(
  { image, label, title, text }: MeasuredCard,
  box: Box,
  { pictureH, numbered, air, labelH, titleH, wordsH, spare }: Design & { spare: number },
  context: LayoutContext,
): Layer {
  const { theme } = context
  // Words on the bare page begin where the bar or the picture above them does.
  const x = box.x + (theme.isOpen ? 0 : pad)
  const labelY = box.y + (image ? pictureH + 18 : numbered ? 18 : air + spare / 2)
  const atFoot = bottomOf(box) - air - wordsH
  const below = labelY + labelH
  // On a company's page, a number is close to what it counts.
  const titleY = !numbered ? below : context.frame ? Math.min(atFoot, below + air / 2) : atFoot
  return [
    panelAt(box, theme, 12),
    image && {
      ...coverImage(image, { ...box, h: pictureH }, context),
      name: 'Card Picture',
      round: true,
    },
    textAt(numbered ? 'Number' : 'Tag', label, x, labelY, theme.accent),
    textAt('Card Title', title, x, titleY, theme.text),
    textAt('Card Text', text, x, titleY + titleH + air / 2, context.frame ? theme.text : theme.muted),
  ]
}
