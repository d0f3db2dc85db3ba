/*
 * Judges from the paragraph levels in the slides' XML whether a deck is written as headings with
 * points below them; the first slide, titles and texts of fewer than three paragraphs don't count.
 */
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import { child, children, descendants, rootOf, whole } from '../nodes'
import { placeholderOf } from '../placeholders'

/** Whether a finished deck writes most of what it says in short points with others below each, as headings have them. */
export function hasHeadedPoints({ slides }: Pick<TemplateParts, 'slides'>): boolean {
  const lists = slides.slice(1).flatMap(({ xml }) => {
    const root = rootOf(xml)
    const shapes = root ? descendants(root, 'sp') : []
    const levels = shapes.flatMap(shape => {
      const spoken = children(child(shape, 'txBody'), 'p').filter(para => para.textContent?.trim())
      const isTitle = titleTypes.includes(placeholderOf(shape)?.type ?? '')
      return isTitle || spoken.length < 3 ? [] : [spoken.map(para => whole(child(para, 'pPr'), 'lvl') ?? 0)]
    })
    return levels.length > 0 ? [levels] : []
  })
  const isHeaded = (levels: number[]) => levels[0] === 0 && levels[1] === 1
  const headed = lists.filter(texts => texts.some(isHeaded))
  // Slides without such a text are not in the lists: 4 headed ones of 8 are enough, 4 of 9 are
  // not.
  return headed.length >= 4 && headed.length >= lists.length / 2
}
