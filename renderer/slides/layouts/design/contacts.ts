import type { ColumnContent } from '../../../../shared/slides/deck'
import type { PlaceLook } from '../../../../shared/slides/template'
import type { LayoutContext } from '../context'
import { mailAddress } from '../pieces/text'
import { placeWords } from './placed-words'

/** Whom to ask, in a few words. */
export const isContact = ({ text = '', bullets }: ColumnContent) =>
  !bullets && text.length < 120 && mailAddress.test(text)

/** "Ann Lee, 0123 456, ann@example.org" has a line for each, where it takes several anyway and its place has them. */
export function contactInLines<Content extends ColumnContent>(
  content: Content,
  look: PlaceLook,
  context: LayoutContext,
): Content {
  const parts = content.text?.split(/,\s+/) ?? []
  if (!isContact(content) || parts.length < 2 || content.text?.includes('\n')) return content
  const lines = { ...content, text: parts.join('\n') }
  const [usual, apart] = [placeWords(content, look, context), placeWords(lines, look, context)]
  const text = usual.at(usual.step)
  const isLine = context.m.text(text.paras, text.w, text).h < 1.5 * text.line
  return isLine || apart.step > usual.step ? content : lines
}
