/*
 * Lays a quotation with its author, centred in height, and a large opening mark to its left. Over
 * a background picture the slide is bare and its title becomes a small label; without one the
 * title stands as usual and the quotation gets the room left to it.
 */
import type { FontTriple } from '../../../../shared/slides/fonts'
import type { Layout } from '../context'
import { shrink } from '../pieces/fit'
import { withGap } from '../pieces/geometry'
import { onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { roomForSentence, slideTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

const quoteMarkFace: FontTriple = {
  latin: 'Georgia',
  ea: 'Georgia',
  css: "Georgia, 'Times New Roman', 'DejaVu Serif', serif",
}

export const layoutQuote: Layout<'quote'> = (slide, context) => {
  const { m, theme, frame, page } = context
  const { background } = slide
  const ink = background ? onPhoto : theme
  const title = slide.title && !background ? slideTitle(slide.title, context) : undefined
  const area = (frame || title) && !background ? roomForSentence(title, context) : { ...page, x: 120, w: page.w - 240 }
  const { x, w } = area
  // Starts at 32, or at 28 under a title, and may go down to 18. The height allowed is 250 or the
  // area less 50, whichever is smaller: an area of 270 allows 220.
  const [quote] = shrink(
    { from: title ? 28 : 32, to: 18 },
    size =>
      m.words(withoutMarks(slide.quote), w, {
        ...spaced(size, 1.45),
        font: 'head',
        stress: ink.accent,
      }),
    ({ h }) => h <= Math.min(250, area.h - 50),
  )
  const author = m.text(plain(slide.author && `— ${slide.author}`), w, { size: 18, line: 25 })
  const label = m.text(background ? plain(slide.title) : [], w, { size: 14, line: 20, bold: true, letter: 0.5 })
  // Its box is fixed and not measured: 54 wide and set 58 to the left, it ends 4 before the
  // quotation.
  const mark = { ...heading, face: quoteMarkFace, size: 96, line: 100, w: 54, h: 90, paras: plain('“') }
  const y = area.y + (area.h - quote.h - withGap(26, author)) / 2
  const els = layers(
    background && photoVeil(background, context, 0.6),
    title?.els,
    textAt('Label', label, x, y - 40, ink.muted),
    textAt('Mark', mark, x - 58, y - 22, ink.accent),
    // Should it need one more line in another typeface, it grows upwards and not into its author.
    textAt('Quote', { ...quote, valign: 'bottom' }, x, y, ink.text),
    textAt('Author', author, x, y + quote.h + 26, ink.muted),
  )
  return { els, bare: !!background }
}

/**
 * Takes off one pair of marks around the whole, but keeps emphasis stars outside them and a full
 * stop behind: “Sleep”. becomes Sleep. with its stop.
 */
const inMarks = /^(\**)["\p{Pi}\p{Pf}„「『]\s*([^"\p{Pi}\p{Pf}」』]*)["\p{Pi}\p{Pf}」』]([.。]?\**)$/su

/** A large one is drawn before the words. Two quotations keep theirs. */
const withoutMarks = (words: string) =>
  words.trim().replace(inMarks, (_, stars, text, end) => stars + text.trim() + end)
