import { twoDigits } from '../../../../shared/basics/format'
import type { Card } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fill } from '../pieces/fit'
import { bottomOf, columnsIn, sum, tallest, topIn, withGap } from '../pieces/geometry'
import { coverImage } from '../pieces/media'
import { inSteps, type Layer, layers, rect } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, type TextBlock, textAt } from '../pieces/text'
import { sizeForWords } from '../pieces/typeset'

const gap = 20
const pad = 20

/** What all cards of a slide have alike. */
interface Design {
  /** 0 when no card has a picture. */
  pictureH: number
  /** Without pictures and tags, and with room for it, a card has a large number at its top and its words at its foot. */
  numbered: boolean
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

export const layoutCards: Layout<'cards'> = ({ cards, ...slide }, context) => {
  const [title, room] = underTitle(slide.title, 26, context)
  const perRow = cardsPerRow(cards)
  const rows = Math.ceil(cards.length / perRow)
  const { w, left } = columnsIn(room, perRow, gap)
  const most = (room.h - (rows - 1) * gap) / rows
  const pictureH = cards.some(card => card.image) ? Math.min(Math.round(w * 0.5), Math.round(most * 0.42)) : 0
  const tryOut = (numbered: boolean) =>
    fill({
      sizes: { from: pictureH ? 15 : 16, to: 11.5, step: 0.5 },
      title,
      measure: size => measureCards(cards, w - 2 * pad, { pictureH, numbered }, size, context),
      heightOf: ({ needed }) => needed,
      most,
      suits: ({ measured }) =>
        measured.every(card => [card.title, card.text].every(words => sizeForWords(words, context) === words.size)),
    })
  const usual = tryOut(false)
  const large = pictureH || cards.some(({ tag }) => tag) ? undefined : tryOut(true)
  // Before the words get smaller, the numbers do.
  const isRoomy = large?.[1] && large[0].size >= Math.min(15, usual[0].size)
  const [{ measured, design, needed }, fits] = isRoomy ? large : usual
  if (!fits) context.warn('too much text in the cards — fewer words in each')

  const h = Math.min(most, pictureH ? needed + 4 : Math.max(needed, Math.min(250, 0.58 * most, 1.5 * needed)))
  const top = topIn(room, rows * h + (rows - 1) * gap, 0.4)
  const grid = inSteps(measured, context, (card, i) => {
    const row = Math.floor(i / perRow)
    const missing = Math.max(0, (row + 1) * perRow - cards.length)
    const box = { x: left((i % perRow) + missing / 2), y: top + row * (h + gap), w, h }
    return drawCard(card, box, design, context)
  })
  return { els: layers(title, grid) }
}

function cardsPerRow(cards: Card[]): number {
  if (cards.length !== 4) return Math.min(3, Math.max(1, cards.length))
  return sum(cards.map(({ text = '' }) => text.length)) / cards.length > 46 ? 2 : 4
}

function measureCards(
  cards: Card[],
  w: number,
  { pictureH, numbered }: Pick<Design, 'pictureH' | 'numbered'>,
  size: number,
  { m, theme }: LayoutContext,
) {
  const titleSize = Math.max(size + (pictureH ? 3 : 4), Math.min(15, size + 3.5))
  const labelStyle = numbered ? { ...heading, size: 30, line: 38 } : { ...spaced(12.5, 1.44), bold: true, letter: 0.4 }
  const measured = cards.map((card, i) => ({
    image: card.image,
    label: m.text(plain(card.tag?.trim() ?? twoDigits(i + 1)), w, labelStyle),
    title: m.words(card.title, w, { ...heading, ...spaced(titleSize, 1.32) }),
    text: m.words(card.text, w, { ...spaced(size, 1.5), stress: theme.accent }),
  }))
  const heightOf = (piece: 'label' | 'title' | 'text') => tallest(measured.map(card => card[piece]))
  const labelH = withGap(numbered ? 8 : 6, { h: heightOf('label') })
  const titleH = heightOf('title')
  const wordsH = titleH + withGap(10, { h: heightOf('text') })
  const design = { pictureH, numbered, labelH, titleH, wordsH }
  return { size, measured, design, needed: (pictureH ? pictureH + 18 : 22) + labelH + wordsH + pad }
}

function drawCard(
  { image, label, title, text }: MeasuredCard,
  box: Box,
  { pictureH, numbered, labelH, titleH, wordsH }: Design,
  context: LayoutContext,
): Layer {
  const { theme } = context
  const x = box.x + pad
  const labelY = box.y + (image ? pictureH + 18 : numbered ? 18 : pad)
  const titleY = numbered ? bottomOf(box) - pad - wordsH : labelY + labelH
  return [
    rect(box, theme.surface, { radius: 12 }),
    image && { ...coverImage(image, { ...box, h: pictureH }, context), name: 'Card Picture', round: true },
    textAt(numbered ? 'Number' : 'Tag', label, x, labelY, theme.accent),
    textAt('Card Title', title, x, titleY, theme.text),
    textAt('Card Text', text, x, titleY + titleH + 10, theme.text),
  ]
}
