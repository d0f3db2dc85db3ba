/*
 * Draws cards in a grid, with an optional picture at the top, then a tag or number, a title and
 * words. The grid hands a word size, a card width and the greatest height to the measuring
 * function, which tries smaller labels before it reports the height needed. That height then
 * decides how high the boxes are and where the grid begins.
 */
import { twoDigits } from '../../../../shared/basics/format'
import type { Layout } from '../context'
import { headingOver, shrink } from '../pieces/fit'
import { tallest, topIn } from '../pieces/geometry'
import { fillGrid, levelled, type NamedWords } from '../pieces/grid'
import { coverImage } from '../pieces/media'
import { inSteps, layers, rect } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced } from '../pieces/text'

const pad = 20

/** Of what stands over the words of a card: nothing, a tag, or a large number. */
const labelStyles = [undefined, { ...spaced(12.5, 1.44), bold: true, letter: 0.4 }, { ...heading, ...spaced(30, 1.27) }]

export const layoutCards: Layout<'cards'> = ({ cards, ...slide }, context) => {
  const { m, theme } = context
  const [title, room] = underTitle(slide.title, 26, context)
  // One tag or picture is enough to change all cards, so that they look alike.
  const [hasTags, hasPictures] = [cards.some(({ tag }) => tag), cards.some(({ image }) => image)]
  // Before the words get smaller, the numbers do.
  const labels = { from: hasTags || hasPictures ? 1 : 2, to: hasTags ? 1 : 0 }
  const titles = cards.map(card => card.title)
  // Four cards stand two by two, as three in a row would leave one alone.
  const [{ measured, pictureH, needed, most, ...grid }, fits] = fillGrid(
    { title, room, count: cards.length, perRow: cards.length === 4 ? 2 : 3, gap: { w: 20, h: 20 } },
    (size, width, perRow, most) => {
      const w = width - 2 * pad
      // One height for all, so words start level even beside a card without a picture. For a width
      // of 280 and a height of at most 300 it is 126, the smaller of 140 and 126.
      const pictureH = hasPictures ? Math.round(Math.min(0.5 * width, 0.42 * most)) : 0
      const titleStyle = headingOver(size, titles, w, context)
      const measure = (label: number) => {
        const words = cards.map((card, i): NamedWords[] => [
          [
            'Tag',
            m.text(label ? plain(card.tag?.trim() ?? twoDigits(i + 1)) : [], w, labelStyles[label] ?? titleStyle),
            theme.accent,
          ],
          ['Card Title', m.words(card.title, w, titleStyle), theme.text],
          ['Card Text', m.words(card.text, w, { ...spaced(size, 1.5), stress: theme.accent }), theme.text],
        ])
        const measured = levelled(words, perRow, 10)
        // The label comes first in a card's texts and is left out here; only title and words are
        // handed on.
        const texts = measured.flatMap(({ texts: [, ...others] }) => others)
        return { measured, texts, pictureH, needed: pictureH + tallest(measured) + 2 * pad }
      }
      return shrink(labels, measure, ({ needed }) => needed <= most)[0]
    },
    context,
  )
  if (!fits) context.warn('too much text in the cards — fewer or shorter words in each')

  // Without pictures, cards get some air: with 360 at most, 120 needed becomes 156, while 200
  // stays 200, as half of 360 is less. With pictures they are just as high as needed. Where
  // nothing fits, the greatest height still holds.
  const h = Math.min(most, Math.max(needed, pictureH ? 0 : Math.min(0.5 * most, 1.3 * needed)))
  const top = topIn(room, grid.heightWith(h), 0.4)
  const els = inSteps(cards, context, ({ image }, i) => {
    const box = grid.boxAt(i, top, h)
    return [
      rect(box, theme.surface, { radius: 12 }),
      image && { ...coverImage(image, { ...box, h: pictureH }, context), name: 'Card Picture', round: true },
      measured[i]?.at(box, box.y + pictureH + pad),
    ]
  })
  return { els: layers(title, els) }
}
