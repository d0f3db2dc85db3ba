import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext, Placed } from '../context'
import { headingLetters, largeTitle, reserve, shrink } from '../pieces/fit'
import { limited, middleAcross, narrowed, withGap } from '../pieces/geometry'
import { inLargeWords, onPhoto } from '../pieces/ink'
import type { TextMeasurer } from '../pieces/measurer'
import { photoVeil } from '../pieces/media'
import { beginsWithMark, inQuotes, withoutOwnMarks } from '../pieces/quotation'
import { bar, layers } from '../pieces/shapes'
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

/** The same of a bar, which words have that stand in their own marks. */
const barW = 26

export const layoutQuote: Layout<'quote'> = (slide, context) => {
  const { m, frame } = context
  const { background } = slide
  if (frame?.role === 'quote' && frame.title) return quoteInTemplate(slide, frame.title, context)
  const page = pageFor(slide, context)
  const { title, area, room, align, ink, isAsTitled } = page
  const { words, isMarked } = markedWords(slide.quote, page, context)
  const wide = typeset(words, page, context)
  const { x, w } = placeOf(wide, isMarked, page, context)
  const quote = m.text(wide.paras, w, wide)
  const speaker = slide.author && `— ${slide.author}`
  const author = m.text(plain(speaker, align), align ? room.w : w, { size: 18, line: 25 })
  const label = m.text(background ? plain(slide.title) : [], w, { size: 14, line: 20, bold: true, letter: 0.5 })
  const mark = { ...heading, face: quoteMarkFace, size: 96, line: 100, w: 54, h: 90, paras: plain('“') }
  // Without a title, they are in the middle of the page rather than of the room below one.
  const isAlone = !title && !background && context.top === undefined
  const up = frame && isAlone ? 0.2 * area.y : 0
  const gap = align ? 44 : 26
  const y = area.y - up + (area.h - quote.h - withGap(gap, author)) / 2
  const edge = !align && !isMarked && bar({ x: x - barW, y: y + 4, w: 4, h: quote.h - 8 }, ink.accent)
  const below = align && bar({ x: middleAcross(room) - 30, y: y + quote.h + 24, w: 60, h: 3 }, ink.accent)
  const els = layers(
    background && photoVeil(background, context, 0.6),
    title?.els,
    textAt('Label', label, x, y - 40, ink.muted),
    edge || below,
    isMarked && textAt('Mark', mark, x - markW, y - 22, ink.accent),
    // Should it need one more line in another typeface, it grows upwards and not into its author.
    textAt('Quote', { ...quote, valign: 'bottom' }, x, y, ink.text),
    textAt('Author', author, align ? room.x : x, y + quote.h + gap, isAsTitled ? ink.text : ink.muted),
  )
  return { els, bare: !!background }
}

interface QuotePage {
  title?: SlideTitle
  /** All that is free. */
  area: Box
  /** For the words. */
  room: Box
  /** They begin at its edge, as all that a company writes begins where its titles do. */
  isAtEdge: boolean
  /** A mark or a bar before them stands where the title begins. */
  isLed?: boolean
  /** Where titles stand in the middle, so does all that is said alone on a page. */
  align?: 'c'
  isAsTitled: boolean
  ink: Pick<DeckTheme, 'text' | 'muted' | 'accent'>
}

function pageFor(slide: SlideOf<'quote'>, context: LayoutContext): QuotePage {
  const { theme, page, frame, contentFrame } = context
  if (slide.background) {
    const area = { ...page, x: 120, w: page.w - 240 }
    return { area, room: narrowed(area, 900), isAtEdge: false, isAsTitled: false, ink: onPhoto }
  }
  const title = slide.title ? slideTitle(slide.title, context) : undefined
  const area = frame || title ? areaUnder(title, context) : { ...page, x: 120, w: page.w - 240 }
  const { align = 'l', turn } = frame?.title ?? {}
  const isAtEdge = !!frame?.title && align === 'l' && !turn
  const isCentred = align === 'c'
  const isLed = isAtEdge || (!frame && !!title && theme.titleAlign !== 'c')
  return {
    title,
    area,
    room: { ...narrowed(area, 900), ...((isAtEdge || isLed) && { x: contentFrame.x }) },
    isAtEdge,
    isLed,
    align: isCentred ? 'c' : undefined,
    isAsTitled: isCentred || isAtEdge,
    ink: inLargeWords(theme, frame),
  }
}

/** Either one large mark stands before the words, or they have those of their language. */
function markedWords(quote: string, { isAsTitled }: QuotePage, context: LayoutContext) {
  const bare = withoutOwnMarks(quote)
  // Readers of „Czech“ or «French» would take a large “ for a mistake.
  const isUsual = /^[“「]/.test(inQuotes(bare, context))
  const isMarked = !isAsTitled && !beginsWithMark(bare) && isUsual
  const quoted = isMarked ? bare : inQuotes(quote, context)
  // In large letters, half a word stands out.
  return { isMarked, words: quoted.replace(/(?<=\p{L})-(?=\p{L})/gu, '\u2011') }
}

/** As large as they can be in the whole width. */
function typeset(words: string, page: QuotePage, context: LayoutContext): TextBlock {
  const { m, frame } = context
  const { title, area, room, align, isAtEdge, ink } = page
  const most = title ? 0 : largeTitle(context)
  const look = { font: 'head' as const, stress: ink.accent, align }
  const [block] = shrink(
    { from: Math.max(title ? 32 : frame ? 44 : 36, most), to: 18 },
    size => m.words(words, room.w, { ...spaced(size, isAtEdge ? 1.3 : 1.45), ...look }),
    block => {
      const { h, size, line } = block
      // One short line alone on a page is meant to be large.
      const isShort = h < 1.5 * line && m.width(block.paras, block) <= 0.8 * room.w
      return size > Math.max(36, most) ? isShort : h <= Math.min(size > 28 ? 3 * line + 1 : 250, area.h - 50)
    },
  )
  return block
}

/** Its lines stand in the middle together, and have more room than they take: then they can end where one would pause. */
function placeOf(
  block: TextBlock,
  isMarked: boolean,
  { room, align, isAtEdge, isLed }: QuotePage,
  { m, frame }: LayoutContext,
): Pick<Box, 'x' | 'w'> {
  const isLine = !!frame && block.h < 1.5 * block.line
  const narrow = isLine ? m.width(block.paras, block) : narrowestFor(block, m)
  const inset = isAtEdge ? 0 : (room.w - narrow) / 2
  if (isLed) return { x: room.x + (isMarked ? markW : barW), w: room.w - inset }
  if (align) return { x: room.x + inset - 0.03 * narrow, w: 1.06 * narrow }
  // In a company's template, the mark at the left counts, too.
  const shift = frame && isMarked ? markW / 2 : 0
  const w = room.w - inset
  return { x: room.x + inset + shift, w: isLine ? Math.max(w, 1.06 * narrow) : w }
}

function areaUnder(title: SlideTitle | undefined, { frame, contentFrame, top }: LayoutContext): Box {
  const y = top ?? Math.max(frame?.body?.y ?? 100, title?.bottom ?? 0)
  // A column has none to spare.
  const aside = limited(0.25 * (contentFrame.w - 500), 0, 70)
  return { x: contentFrame.x + aside, y, w: contentFrame.w - 2 * aside, h: contentFrame.bottom - y }
}

/** How wide the words are in as many lines. */
function narrowestFor(block: TextBlock, m: TextMeasurer): number {
  const shares = [0.4, 0.45, 0.5, 0.55, 0.6, 0.65, 0.7, 0.75, 0.8, 0.85, 0.9]
  const share = shares.find(share => m.text(block.paras, reserve * share * block.w, block).h <= block.h) ?? 1
  return share * block.w
}

/** Some templates have a page for quotes: these take the title's place, in quotation marks, and their author the text's. */
function quoteInTemplate(slide: SlideOf<'quote'>, box: FrameBox, context: LayoutContext): Placed {
  const { quote, author } = slide
  const drawn = context.frame?.under.flatMap(one => (one.t === 'text' ? one.paras : [])) ?? []
  const hasMarks = drawn.some(({ runs }) => beginsWithMark(runsText(runs)))
  const title = hasMarks ? withoutOwnMarks(quote) : inQuotes(quote, context)
  if (context.frame?.isShared) return withSpeakerBelow(title, slide, box, context)
  const { els } = templateTitleSlide({ title, subtitle: author && `— ${author}`, mostLines: 6 }, box, context)
  return { els: els.map(element => (element.name === 'Title' ? { ...element, name: 'Quote' } : element)) }
}

/** The words are in the middle of the place together, as large as it allows. */
function withSpeakerBelow(
  words: string,
  { title, author }: SlideOf<'quote'>,
  place: FrameBox,
  context: LayoutContext,
): Placed {
  const { m, theme, frame } = context
  const { x, w, size = 36, color = theme.text, align } = place
  const above =
    frame && title ? slideTitle(title, { ...context, frame: { ...frame, title: frame.heading } }) : undefined
  // Bold ones are meant to be, however light the titles are.
  const letters = { ...headingLetters(place, theme), ...(place.bold && { font: 'body' as const }) }
  const said = plain(author && `— ${author}`, align)
  const [{ quote, speaker, gap, h }] = shrink(
    { from: limited(size, 28, 44), to: 16 },
    size => {
      const quote = m.text(plain(words, align), reserve * w, { ...spaced(size, 1.3), ...letters })
      const speaker = m.text(said, w, spaced(limited(Math.round(0.6 * size), 14, 18), 1.35))
      const gap = speaker.h && Math.round(0.5 * size)
      return { quote, speaker, gap, h: quote.h + gap + speaker.h }
    },
    ({ h }) => h <= place.h,
  )
  const y = place.y + (place.h - h) / 2
  const els = layers(
    above?.els,
    textAt('Quote', { ...quote, w, valign: 'bottom' }, x, y, color),
    textAt('Author', speaker, x, y + quote.h + gap, color),
  )
  return { els }
}
