import type { TemplateParts } from '../../../../../shared/slides/template'
import { child, children, whole } from '../../nodes'
import { textHolders } from './text-holders'

/**
 * Whether a finished deck writes most of what it says in short points with others below each, as headings have them. A whole
 * sentence only leads to its points.
 */
export function hasHeadedPoints({ slides }: Pick<TemplateParts, 'slides'>): boolean {
  const lists = slides.slice(1).flatMap(slide => {
    const texts = textHolders(slide).flatMap(({ node }) => {
      const spoken = children(child(node, 'txBody'), 'p').filter(para => para.textContent?.trim())
      const isSentence = /[.!?…。！？]\s*$/u.test(spoken[0]?.textContent ?? '')
      const levels = spoken.map(para => whole(child(para, 'pPr'), 'lvl') ?? 0)
      return spoken.length < 3 ? [] : [{ levels, isSentence }]
    })
    return texts.length > 0 ? [texts] : []
  })
  const headed = lists.filter(texts =>
    texts.some(({ levels: [first, second], isSentence }) => first === 0 && second === 1 && !isSentence),
  )
  return headed.length >= 4 && headed.length >= lists.length / 2
}
