import type { TemplateParts } from '../../../../../shared/slides/template'
import { child, children, whole } from '../../nodes'
import { textHolders } from './text-holders'

/** Whether a finished deck writes most of what it says in short points with others below each, as headings have them. */
export function hasHeadedPoints({ slides }: Pick<TemplateParts, 'slides'>): boolean {
  const lists = slides.slice(1).flatMap(slide => {
    const levels = textHolders(slide).flatMap(({ node }) => {
      const spoken = children(child(node, 'txBody'), 'p').filter(para => para.textContent?.trim())
      return spoken.length < 3 ? [] : [spoken.map(para => whole(child(para, 'pPr'), 'lvl') ?? 0)]
    })
    return levels.length > 0 ? [levels] : []
  })
  const isHeaded = (levels: number[]) => levels[0] === 0 && levels[1] === 1
  const headed = lists.filter(texts => texts.some(isHeaded))
  return headed.length >= 4 && headed.length >= lists.length / 2
}
