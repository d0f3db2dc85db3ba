import type { Box } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import type { Layout, LayoutContext } from '../context'
import { shrink } from '../pieces/fit'
import { narrowed, withGap } from '../pieces/geometry'
import { onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { heading, plain, spaced, textAt } from '../pieces/text'

const quoteMarkFace: FontTriple = {
  latin: 'Georgia',
  ea: 'Georgia',
  css: "Georgia, 'Times New Roman', 'DejaVu Serif', serif",
}

export const layoutQuote: Layout<'quote'> = (slide, context) => {
  const { m, theme, page, frame } = context
  const { background } = slide
  const ink = background ? onPhoto : theme
  const area = frame && !background ? areaInTemplate(context) : { ...page, x: 120, w: page.w - 240 }
  const { x, w } = narrowed(area, 900)
  const [quote] = shrink(
    { from: 28, to: 18 },
    size => m.words(slide.quote, w, { ...spaced(size, 1.45), font: 'head', stress: ink.accent }),
    ({ h }) => h <= 250,
  )
  const author = m.text(plain(slide.author && `— ${slide.author}`), w, { size: 16, line: 22 })
  const mark = { ...heading, face: quoteMarkFace, size: 96, line: 100, w: 54, h: 90, paras: plain('“') }
  const y = area.y + (area.h - quote.h - withGap(26, author)) / 2
  const els = layers(
    background && photoVeil(background, context, 0.6),
    textAt('Mark', mark, x - 58, y - 22, ink.accent),
    // Should it need one more line in another typeface, it grows upwards and not into its author.
    textAt('Quote', { ...quote, valign: 'bottom' }, x, y, ink.text),
    textAt('Author', author, x, y + quote.h + 26, ink.muted),
  )
  return { els, bare: !!background }
}

function areaInTemplate({ frame, contentFrame }: LayoutContext): Box {
  const y = frame?.body?.y ?? 100
  return { x: contentFrame.x + 70, y, w: contentFrame.w - 140, h: contentFrame.bottom - y }
}
