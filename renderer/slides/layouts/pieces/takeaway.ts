import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { ClosingBox } from '../../../../shared/slides/house/box-looks'
import { wordsOn } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { shrinkToFloor } from './fit'
import { bottomOf, limited, rightOf, withGap } from './geometry'
import { forSentences, inkOn, panelAt } from './panels'
import { plateAt } from './plates'
import { bar, besideStroke, type Layer, strokeBefore } from './shapes'
import { mailAddress, paragraph, spaced, textAt } from './text'

export interface Takeaway {
  size: number
  /** 0 without words. */
  h: number
  /** The gap above it included. */
  taken: number
  at(y: number): Layer
}

const gap = 18

/**
 * The line that sums a slide up. In a company's template it stands in the box that its people have for that, or else on
 * the page itself, behind a stroke, no louder than the content. `summedUp`: the size of the words above it, under which it
 * would look like a footnote.
 */
export function takeawayBox(
  words: string | undefined,
  usual: number,
  { x, w }: Pick<Box, 'x' | 'w'>,
  context: LayoutContext,
  summedUp = 0,
): Takeaway {
  const { m, theme: usualTheme, frame } = context
  const own = closingBoxIn({ x, w }, context)
  if (own && words?.trim()) return inBoxOfHouse(words, own, summedUp, context)
  const theme = forSentences(usualTheme)
  const ink = inkOn(0, theme)
  // Whom to ask is no message.
  const isContact = mailAddress.test(words ?? '')
  const size = isContact ? Math.min(usual, 18) : usual
  if (frame && !theme.panel?.isForMessages) {
    const inset = isContact ? 0 : besideStroke
    const block = m.words(words, w - inset, { ...spaced(size, 1.4), stress: theme.accent })
    const at = (y: number) =>
      block.paras.length > 0 && [
        inset > 0 && strokeBefore({ x, y, h: block.h }, theme.accent),
        textAt('Takeaway', block, x + inset, y, theme.text),
      ]
    return { size, h: block.h, taken: withGap(gap, block), at }
  }
  const inset = theme.isOpen ? 0 : 24
  const block = m.words(words, w - 2 * inset, { ...spaced(size, 1.4), bold: !isContact, stress: ink.accent })
  const h = block.paras.length > 0 ? 26 + block.h : 0
  const at = (y: number) =>
    h > 0 && [
      panelAt({ x, y, w, h }, 0, theme, 10),
      !theme.panel && !theme.isOpen && bar({ x, y, w: 4, h }, theme.accent),
      textAt('Takeaway', { ...block, h: h - 8, valign: 'middle' }, x + inset, y + 4, ink.text),
    ]
  return { size, h, taken: withGap(gap, { h }), at }
}

/** The one of the house, as wide as the content. None for a small part of the page. */
export function closingBoxIn(
  content: Pick<Box, 'x' | 'w'>,
  { frame, theme: { closing }, contentFrame, page }: LayoutContext,
): ClosingBox | undefined {
  if (!frame || !closing) return undefined
  const { place } = closing
  const shared = Math.min(rightOf(place), rightOf({ ...place, ...content })) - Math.max(place.x, content.x)
  const isAtFoot = Math.abs(bottomOf(place) - contentFrame.bottom) < 0.15 * page.h
  const isLike = shared > 0.6 * Math.max(place.w, content.w)
  return isAtFoot && isLike ? { ...closing, place: { ...place, x: content.x, w: content.w } } : undefined
}

/** At its fixed place, or as high as its words and right under what they sum up. A longer text makes it higher. */
function inBoxOfHouse(
  text: string,
  { place, isFixed, plate, fill, words, align, inset, signs = [] }: ClosingBox,
  summedUp: number,
  { m, theme, contentFrame }: LayoutContext,
): Takeaway {
  const { font, bold, color } = words
  const isFull = (sign: Pick<Box, 'h'>) => sign.h > 0.9 * place.h
  const usual = limited(words.size, 12, 22)
  const w = place.w - inset - 16
  // Slightly smaller letters are better than a last word on a line of its own.
  const [small, isInLine] = shrinkToFloor(
    { from: limited(summedUp, usual, 22), to: Math.max(12, 0.8 * usual), step: 0.5 },
    size => ({ size, w: m.width([paragraph(text)], { size, font, bold }) }),
    tried => tried.w <= 0.9 * w,
  )
  const size = isInLine ? small.size : usual
  const block = m.words(text, w, { ...spaced(size, 1.3), font, bold, align })
  const highest = Math.max(0, ...signs.map(sign => (isFull(sign) ? 0 : sign.h)))
  const snugH = Math.max(block.h + 1.7 * size, highest + 8)
  const h = Math.max(isFixed ? place.h : Math.min(place.h, snugH), block.h + 12)
  const lowest = bottomOf(place) - h
  const ink = contrast(color, fill ?? theme.bg) >= 3 ? color : wordsOn(fill ?? theme.bg)
  const at = (wanted: number) => {
    const y = isFixed ? lowest : Math.min(wanted, lowest)
    return [
      plateAt(plate, { ...place, y, h }, fill),
      signs.map(({ plate, fill, ...sign }) => {
        const box = { ...sign, x: place.x + sign.x, y: y + sign.y + (h - place.h) / 2 }
        return plateAt(plate, isFull(sign) ? { ...box, y: y + sign.y, h } : box, fill)
      }),
      textAt('Takeaway', { ...block, h: h - 4, valign: 'middle' }, place.x + inset, y + 2, ink),
    ]
  }
  return { size, h, taken: Math.max(1, contentFrame.bottom - lowest + gap), at }
}
