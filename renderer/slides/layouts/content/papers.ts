/*
 * Lists papers below each other, each with its venue and year in a pill on the left and its title,
 * authors and note on the right. `fill` tries sizes with `measurePapers`, whose rows carry their
 * own height and gap; the drawing adds these up to place each row, the lines between them and the
 * caption.
 */
import type { Paper } from '../../../../shared/slides/deck'
import type { TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout, LayoutContext } from '../context'
import { fill } from '../pieces/fit'
import { bottomOf, limited, sum, topIn } from '../pieces/geometry'
import { inSteps, layers, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { apart, given, paragraph, plain, spaced, textAt } from '../pieces/text'

/** Between a pill and its paper. */
const beside = 22

export const layoutPapers: Layout<'papers'> = (slide, context) => {
  const { theme } = context
  const [title, room, caption] = overCaption(slide, 24, 10, context)
  const measure = (size: number) => measurePapers(slide.items, room.w, size, context)
  const [{ rows, needed }, fits] = fill(title, room.h, measure, context)
  // The list is drawn all the same, at the size that `fill` returned.
  if (!fits) context.warn('too many papers for one slide — keep the most important, or split it')

  const topOf = (i: number) => topIn(room, needed, 0.3) + heightOf(rows.slice(0, i))
  const list = inSteps(rows, context, ({ venue, words, h, gap }, i) => {
    const y = topOf(i)
    const oneLine = venue.line + 9
    // The pill is centred on the first line of the paper, not on its whole height, so it stays
    // beside the title when authors and a note follow.
    const pill = { x: room.x, y: y + (words.line - oneLine) / 2 + 1, w: venue.w + 12, h: venue.h + 9 }
    const x = room.x + pill.w + beside
    const [back, ink] = i === 0 ? [theme.accent, theme.onAccent] : [theme.surface, theme.accent]
    return [
      venue.h > 0 && rect(pill, back, { radius: oneLine / 2, name: 'Venue Back' }),
      textAt('Venue', { ...venue, h: venue.h + 3, valign: 'middle' }, pill.x + 6, pill.y + 3, ink),
      textAt('Paper', words, x, y, theme.text),
      i < rows.length - 1 && rect({ x, y: y + h + (gap - 1) / 2, w: words.w, h: 1 }, theme.line),
    ]
  })
  // The caption follows the list, but starts no lower than 10 below the room, even if the papers
  // run over.
  return { els: layers(title, list, caption.at(room.x, Math.min(bottomOf(room) + 10, topOf(rows.length) + 4))) }
}

const heightOf = (rows: { h: number; gap: number }[]) => sum(rows.map(({ h, gap }) => h + gap))

function measurePapers(papers: Paper[], w: number, size: number, { m, theme }: LayoutContext) {
  // Measuring the widest venue and drawing them all go through this, so both see the same words.
  const venueOf = ({ venue, year }: Paper) => plain(given(venue, year).join(' '), 'c')
  // A size of 14 gives venues of 12 on lines of 18 - 3 = 15.
  const small = { size: size - 2, line: Math.round((size - 2) * 1.5) - 3, bold: true }
  const pillW = limited(m.width(papers.flatMap(venueOf), small) + 22, 70, 190)
  // All pills share one width between 70 and 190, so the papers align on the left. A venue too
  // long for 190 wraps, and its height then counts for the row.
  const rows = papers.map(paper => {
    const venue = m.text(venueOf(paper), pillW - 12, small)
    const words = m.text(
      apart(paperParas(paper, theme.accent), Math.round(size * 0.2)),
      w - pillW - beside,
      spaced(size, 1.42),
    )
    return { venue, words, h: Math.max(words.h, venue.h), gap: size < 12 ? 12 : 22 }
  })
  return { rows, texts: rows.map(({ words }) => words), needed: heightOf(rows) }
}

function paperParas({ title, authors, note }: Paper, accent: string): TextPara[] {
  return [
    { runs: stressRuns(title, accent, { bold: true }) },
    ...given(authors).map(text => paragraph(text)),
    ...given(note).map(text => ({ runs: stressRuns(text, undefined, { color: accent }) })),
  ]
}
