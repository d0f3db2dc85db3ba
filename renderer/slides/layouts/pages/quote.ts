import { contrast } from '../../../../shared/slides/colors'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, TextPara } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FrameBox } from '../../../../shared/slides/template'
import { type QuoteLook, wordsOn } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext, Placed } from '../context'
import { reserve, shrink } from '../pieces/fit'
import { narrowed, withGap } from '../pieces/geometry'
import { onPhoto } from '../pieces/ink'
import type { TextMeasurer } from '../pieces/measurer'
import { photoVeil } from '../pieces/media'
import { beginsWithMark, inQuotes, withoutOwnMarks } from '../pieces/quotation'
import { speechBubble } from '../pieces/ready-made'
import { layers, rect } from '../pieces/shapes'
import { type SlideTitle, slideTitle } from '../pieces/slide-title'
import { heading, plain, spaced, type TextBlock, textAt } from '../pieces/text'
import { templateTitleSlide } from './template-title'

const quoteMarkFace: FontTriple = {
  latin: 'Georgia',
  ea: 'Georgia',
  css: "Georgia, 'Times New Roman', 'DejaVu Serif', serif",
}

/** What a large mark takes at the left of its words. */
const markW = 58

export const layoutQuote: Layout<'quote'> = (slide, context) => {
  const { m, theme, page, frame, contentFrame } = context
  const { background } = slide
  if (frame?.role === 'quote' && frame.title) return quoteInTemplate(slide, frame.title, context)
  if (theme.quote && !background) return quoteInField(slide, theme.quote, context)

  const own = background ? undefined : theme.quoteWords
  const ink = background ? onPhoto : own ? { ...theme, text: own.color, muted: own.color } : theme
  const title = slide.title && !background ? slideTitle(slide.title, context) : undefined
  const area = (frame || title) && !background ? areaUnder(title, context) : { ...page, x: 120, w: page.w - 240 }
  // A company has all that it writes begin where its titles do.
  const edge =
    frame?.title && (frame.title.align ?? 'l') === 'l' && !frame.title.turn && !background ? contentFrame.x : undefined
  const room = { ...narrowed(area, 900), ...(edge !== undefined && { x: edge }) }
  const bare = withoutOwnMarks(slide.quote)
  // Where titles stand in the middle, so does all that is said alone on a page.
  const isCentred = !background && frame?.title?.align === 'c'
  const align = isCentred ? 'c' : undefined
  const isAsTitled = isCentred || edge !== undefined
  // Readers of „Czech“ or «French» would take a large “ for a mistake in their company's slides.
  const isMarked = !own && !isAsTitled && !beginsWithMark(bare) && (!frame || /^[“「]/.test(inQuotes(bare, context)))
  const quoted = isMarked ? bare : inQuotes(slide.quote, context)
  const words = quoted.replace(/(?<=\p{L})-(?=\p{L})/gu, '\u2011') // in large letters, half a word stands out
  const inOwnStyle = (block: TextBlock): TextBlock => {
    const runs = ({ runs }: TextPara) => runs.map(run => ({ ...run, italic: true }))
    return own?.italic ? { ...block, paras: block.paras.map(para => ({ ...para, runs: runs(para) })) } : block
  }
  const [wide] = shrink(
    { from: title ? 32 : frame ? 44 : 36, to: 18 },
    size =>
      inOwnStyle(
        m.words(words, room.w, {
          ...spaced(size, edge === undefined ? 1.45 : 1.3),
          // Thin letters would be foreign where all text is bold.
          font: own?.font ?? (theme.isAllBold ? 'body' : 'head'),
          stress: ink.accent,
          align,
        }),
      ),
    block => {
      const { h, size, line } = block
      // One short line alone on a page is meant to be large.
      const isShort = h < 1.5 * line && m.width(block.paras, block) <= 0.8 * room.w
      return size > 36 ? isShort : h <= Math.min(size > 28 ? 3 * line + 1 : 250, area.h - 50)
    },
  )
  // Its lines stand in the middle together, and have more room than they take: then they can end where one would pause.
  const isLine = !!frame && wide.h < 1.5 * wide.line
  const narrow = isLine ? m.width(wide.paras, wide) : narrowestFor(wide, m)
  // In a company's template, the mark at the left counts, too.
  const shift = frame && isMarked ? markW / 2 : 0
  const inset = edge === undefined ? (room.w - narrow) / 2 : 0
  const [x, w] = isCentred
    ? [room.x + inset - 0.03 * narrow, 1.06 * narrow]
    : [room.x + inset + shift, isLine ? Math.max(room.w - inset, 1.06 * narrow) : room.w - inset]
  const quote = m.text(wide.paras, w, wide)
  const speaker = slide.author && `— ${slide.author}`
  const author = inOwnStyle(m.text(plain(speaker, align), isCentred ? room.w : w, { size: 18, line: 25 }))
  const label = m.text(background ? plain(slide.title) : [], w, { size: 14, line: 20, bold: true, letter: 0.5 })
  const mark = { ...heading, face: quoteMarkFace, size: 96, line: 100, w: 54, h: 90, paras: plain('“') }
  // Without a title, they are in the middle of the page rather than of the room below one.
  const up = frame && !title && !background ? 0.2 * area.y : 0
  const y = area.y - up + (area.h - quote.h - withGap(26, author)) / 2
  const els = layers(
    background && photoVeil(background, context, 0.6),
    title?.els,
    textAt('Label', label, x, y - 40, ink.muted),
    isMarked && textAt('Mark', mark, x - markW, y - 22, ink.accent),
    // Should it need one more line in another typeface, it grows upwards and not into its author.
    textAt('Quote', { ...quote, valign: 'bottom' }, x, y, ink.text),
    textAt('Author', author, isCentred ? room.x : x, y + quote.h + 26, isAsTitled ? ink.text : ink.muted),
  )
  return { els, bare: !!background }
}

/** As a company's people draw what somebody said. */
function quoteInField(slide: SlideOf<'quote'>, look: QuoteLook, context: LayoutContext): Placed {
  const { m, theme } = context
  const { title, author } = slide
  const heading = title ? slideTitle(title, context) : undefined
  const area = areaUnder(heading, context)
  const { hasTail, fill, stroke, strokeW, radius, isBold, align } = look
  const ink = contrast(look.ink, fill) >= 2.5 ? look.ink : wordsOn(fill)
  const room = narrowed(area, 800)
  const [pad, tail] = [36, hasTail ? 30 : 0]
  const said = m.text(plain(author), 0.8 * room.w, { size: 18, line: 25 })
  const most = area.h - tail - withGap(18, said) - 2 * pad
  const [quote] = shrink(
    { from: 30, to: 16 },
    size => m.words(inQuotes(slide.quote, context), room.w - 2 * pad, { ...spaced(size, 1.35), bold: isBold, align }),
    ({ h, line }) => h <= Math.min(most, 4 * line + 1),
  )
  const h = Math.max(quote.h + 2 * pad, Math.min(most, 150))
  const y = area.y + 0.4 * Math.max(0, area.h - h - tail - withGap(18, said))
  const box = { x: room.x, y, w: room.w, h }
  const field = hasTail ? speechBubble(box, radius, tail) : rect(box, fill, { radius })
  const els = layers(
    heading?.els,
    { ...field, fill, stroke, strokeW, name: 'Quote Field' },
    textAt('Quote', quote, box.x + pad, y + (h - quote.h) / 2, ink),
    textAt('Author', said, box.x + (hasTail ? 0.16 * box.w : 0), y + h + tail + 14, theme.text),
  )
  return { els }
}

function areaUnder(title: SlideTitle | undefined, { frame, contentFrame }: LayoutContext): Box {
  const y = Math.max(frame?.body?.y ?? 100, title?.bottom ?? 0)
  return { x: contentFrame.x + 70, y, w: contentFrame.w - 140, h: contentFrame.bottom - y }
}

/** How wide the words are in as many lines. */
function narrowestFor(block: TextBlock, m: TextMeasurer): number {
  const shares = [0.4, 0.45, 0.5, 0.55, 0.6, 0.65, 0.7, 0.75, 0.8, 0.85, 0.9]
  const share = shares.find(share => m.text(block.paras, reserve * share * block.w, block).h <= block.h) ?? 1
  return share * block.w
}

/** Some templates have a page for quotes: these take the title's place, in quotation marks, and their author the text's. */
function quoteInTemplate({ quote, author }: SlideOf<'quote'>, box: FrameBox, context: LayoutContext): Placed {
  const drawn = context.frame?.under.flatMap(one => (one.t === 'text' ? one.paras : [])) ?? []
  const hasMarks = drawn.some(({ runs }) => beginsWithMark(runsText(runs)))
  const words = {
    title: hasMarks ? withoutOwnMarks(quote) : inQuotes(quote, context),
    subtitle: author && `— ${author}`,
    mostLines: 6,
  }
  const { els } = templateTitleSlide(words, box, context)
  return { els: els.map(element => (element.name === 'Title' ? { ...element, name: 'Quote' } : element)) }
}
