import type { ColumnContent } from '../../../../shared/slides/deck'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { heightOf } from '../pieces/measurer'
import { peopleIn, withBoldName } from '../pieces/people'
import { mailAddress } from '../pieces/text'
import { placeWords } from './placed-words'

/** Whom to ask, in a few words. */
export const isContact = ({ text = '', bullets }: ColumnContent) =>
  !bullets && text.length < 120 && mailAddress.test(text)

/**
 * "Ann Lee, 0123 456, ann@example.org", also with dots between them, has a line for each, where it takes several anyway and
 * its place has them. In a place where three lines would be tiny, they are one.
 */
export function contactInLines<Content extends ColumnContent>(
  content: Content,
  look: PlaceLook,
  context: LayoutContext,
): Content {
  const people = peopleApart(content, look)
  if (people) return { ...content, text: people }
  if (!isContact(content)) return content
  if (content.text?.includes('\n')) return contactOnOneLine(content, look, context)
  const parts = content.text?.split(/,\s+|\s+[·•|]\s+/) ?? []
  // The commas of a sentence part nothing.
  if (parts.length < 2 || /\p{L}{3}[.?!]\s/u.test(content.text ?? '')) return content
  const lines = { ...content, text: parts.join('\n') }
  const [usual, apart] = [placeWords(content, look, context), placeWords(lines, look, context)]
  const text = usual.at(usual.step)
  const isLine = heightOf(text, context.m) < 1.5 * text.line
  return isLine || apart.step > usual.step ? content : lines
}

/**
 * Several people with how to reach them: a free line stands before the next one, and names stand out where nothing else does.
 * Whoever has parted them already sees to that.
 */
function peopleApart({ text = '', bullets }: ColumnContent, look: PlaceLook): string | undefined {
  const people = peopleIn(text)
  const areParted = /\n\s*\n/.test(text.trim())
  if (bullets || areParted || !people || people.length < 2 || look.people?.areApart) return undefined
  const { levels, headed, next, last, lead } = look
  const isPlain = !text.includes('**') && !levels[0]?.bold && !headed && !next && !last && !lead && !look.people
  return people.map(lines => (isPlain ? withBoldName(lines) : lines).join('\n')).join('\n\n')
}

function contactOnOneLine<Content extends ColumnContent>(
  content: Content,
  look: PlaceLook,
  context: LayoutContext,
): Content {
  const joined = {
    ...content,
    text: content.text
      ?.trim()
      .replace(/(?<=[.?!:])\s*\n\s*/g, ' ')
      .replace(/,?\s*\n\s*/g, ', '),
  }
  const [lines, line] = [content, joined].map(one => {
    const words = placeWords(one, look, context)
    return words.at(words.step)
  })
  if (!lines || !line || lines.size >= 0.9 * line.size) return content
  return heightOf(line, context.m) < 1.5 * line.line ? joined : content
}
