import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import { forLargeWords } from '../../look/colors-on'
import type { Layout, LayoutContext } from '../context'
import { largeTitle, shrink } from '../pieces/fit'
import { narrowed, withGap } from '../pieces/geometry'
import { type Ink, inLargeWords, onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { bar, layers } from '../pieces/shapes'
import { type SlideTitle, slideTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'
import { templateTitleSlide } from './template-title'

export const layoutStatement: Layout<'statement'> = (slide, context) => {
  const { m, theme, page, frame } = context
  const { background } = slide
  if (frame?.title && frame.role === 'section')
    return templateTitleSlide({ title: slide.statement, subtitle: slide.source }, frame.title, context)
  const ink = background ? onPhoto : asTitles(slide.statement, context)
  // A template has a place for the title. Without one it is a small label over the statement.
  const inTemplate = !!frame?.title && !background
  const title = inTemplate && slide.title?.trim() ? slideTitle(slide.title, context) : undefined
  const area = inTemplate ? areaInTemplate(title, context) : { ...page, x: 96, w: page.w - 192 }
  // On a company's page, they begin where all its words do, or stand in the middle as its titles.
  const align = inTemplate && frame.title?.align === 'c' ? 'c' : undefined
  const { x, w } = inTemplate && !align ? { x: area.x, w: Math.min(area.w, 900) } : narrowed(area, 900)

  const bold = !inTemplate || !!frame.title?.bold
  const stress = background ? '#9FD0FF' : theme.accent
  const [statement, fits] = shrink(
    { from: inTemplate ? Math.max(44, largeTitle(context)) : 34, to: 22 },
    size => m.words(slide.statement, w, { ...heading, bold, ...spaced(size, 1.34), stress, align }),
    ({ h }) => h <= Math.min(260, area.h - 40),
  )
  if (!fits) context.warn('the statement is long — say it in fewer words')
  const label = m.text(inTemplate ? [] : plain(slide.title), w, { size: 14, line: 20, bold: true, letter: 0.5 })
  const source = m.words(slide.source, w, { ...(inTemplate ? spaced(18, 1.4) : { size: 14, line: 20 }), align })
  const top = area.y + (area.h - withGap(16, label) - statement.h - withGap(22, source)) / 2 - 8
  const y = top + withGap(16, label)
  const els = layers(
    background && photoVeil(background, context, 0.6),
    title?.els,
    textAt('Label', label, x, top, background ? ink.muted : ink.accent),
    // Companies draw none before their large words.
    !inTemplate && bar({ x: x - 28, y: y + 4, w: 4, h: statement.h - 8 }, ink.accent),
    textAt('Statement', statement, x, y, ink.text),
    textAt('Source', source, x, y + statement.h + 22, ink.muted),
  )
  return { els, bare: !!background }
}

/** In the colour in which a company writes its titles, unless some of the words are to stand out from the others. */
function asTitles(statement: string, { theme, frame }: LayoutContext): Ink {
  const usual = inLargeWords(theme, frame)
  const { color } = frame?.title ?? {}
  return color && contrast(color, theme.bg) >= forLargeWords && !statement.includes('**')
    ? { ...usual, text: color }
    : usual
}

function areaInTemplate(title: SlideTitle | undefined, { frame, contentFrame }: LayoutContext): Box {
  const y = frame?.body?.y ?? (title?.bottom ?? 90) + 24
  return { x: contentFrame.x, y, w: contentFrame.w, h: contentFrame.bottom - y }
}
