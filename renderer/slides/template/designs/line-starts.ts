import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { colorOf, textOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { child, flag } from '../nodes'
import { spokenIn, spokenRun } from './slide-words'

/** The words with which a line begins that looks otherwise further on, or its number. */
export function startIn(shape: Element, usualColor: string | undefined, context: PartContext): PlaceLook['start'] {
  const { paragraph, run } = spokenIn(shape)
  const first = spokenRun(paragraph)
  const text = first ? textOf(first).trim() : ''
  if (!first || first === run || !/\p{L}{3}|^\p{Nd}{1,2}$/u.test(text)) return undefined
  const look = child(first, 'rPr')
  return { text, bold: !!flag(look, 'b'), color: colorOf(look, context) ?? usualColor }
}
