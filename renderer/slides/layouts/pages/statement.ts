/*
 * Sets one sentence large beside an upright accent bar, with its label above and source below.
 * Blocks are measured before anything is placed, as the height of all three decides where the
 * group starts.
 */
import type { Layout } from '../context'
import { shrink } from '../pieces/fit'
import { withGap } from '../pieces/geometry'
import { onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { bar, layers } from '../pieces/shapes'
import { roomForSentence, slideTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

export const layoutStatement: Layout<'statement'> = (slide, context) => {
  const { m, theme, page, frame } = context
  const { background } = slide
  const ink = background ? onPhoto : theme
  // Without a template, the title is a small label over the statement.
  const inTemplate = !!frame && !background
  const title = inTemplate && slide.title?.trim() ? slideTitle(slide.title, context) : undefined
  const area = inTemplate ? roomForSentence(title, context) : { ...page, x: 96, w: page.w - 192 }
  const { x, w } = area

  const stress = background ? '#9FD0FF' : theme.accent
  // The limit is 260 px, or less in a low area: one 240 high leaves the statement 200. Past the
  // smallest size it is still drawn, with a warning.
  const [statement, fits] = shrink(
    { from: 34, to: 22 },
    size => m.words(slide.statement, w, { ...heading, ...spaced(size, 1.34), stress }),
    ({ h }) => h <= Math.min(260, area.h - 40),
  )
  if (!fits) context.warn('the statement is long — say it in fewer words')
  // In a template, slideTitle has already set the title, so the label stays empty rather than show
  // it twice.
  const label = m.text(inTemplate ? [] : plain(slide.title), w, { size: 14, line: 20, bold: true, letter: 0.5 })
  const source = m.words(slide.source, w, { size: 14, line: 20 })
  const top = area.y + (area.h - withGap(16, label) - statement.h - withGap(22, source)) / 2 - 8
  const y = top + withGap(16, label)
  const els = layers(
    background && photoVeil(background, context, 0.6),
    title?.els,
    textAt('Label', label, x, top, background ? ink.muted : ink.accent),
    bar({ x: x - 28, y: y + 4, w: 4, h: statement.h - 8 }, ink.accent),
    textAt('Statement', { ...statement, valign: 'bottom' }, x, y, ink.text),
    textAt('Source', source, x, y + statement.h + 22, ink.muted),
  )
  return { els, bare: !!background }
}
