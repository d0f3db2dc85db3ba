import type { ColumnContent } from '../../../../shared/slides/deck'
import { speaks } from '../../../../shared/slides/names'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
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
  if (parts.length < 2) return content
  const lines = { ...content, text: parts.join('\n') }
  const [usual, apart] = [placeWords(content, look, context), placeWords(lines, look, context)]
  const text = usual.at(usual.step)
  const isLine = context.m.text(text.paras, text.w, text).h < 1.5 * text.line
  return isLine || apart.step > usual.step ? content : lines
}

/** "+44 1632 960 214" or an address. */
const isReached = (line: string) => mailAddress.test(line) || /\d[\d\s()/.-]{5,}\d/.test(line)

/** Several people with how to reach them: a free line stands before the next one, and names stand out where nothing else does. */
function peopleApart({ text = '', bullets }: ColumnContent, look: PlaceLook): string | undefined {
  const lines = text.split(/\r?\n/).filter(line => line.trim())
  const nameIn = (line: string) => /^[^,·|–(]+/.exec(line.replaceAll('**', ''))?.[0].trim() ?? ''
  const isName = (line: string) => !isReached(line) && speaks(nameIn(line))
  const people: string[][] = []
  for (const line of lines) {
    if (isName(line) || people.length === 0) people.push([line])
    else people.at(-1)?.push(line)
  }
  const areReached = people.every(([name = '', ...others]) => isName(name) && others.some(isReached))
  if (bullets || people.length < 2 || !areReached) return undefined
  const { levels, headed, next, last, lead } = look
  const isPlain = !text.includes('**') && !levels[0]?.bold && !headed && !next && !last && !lead
  const strong = ([first = '', ...others]: string[]) => [first.replace(nameIn(first), name => `**${name}**`), ...others]
  return people.map(lines => (isPlain ? strong(lines) : lines).join('\n')).join('\n\n')
}

function contactOnOneLine<Content extends ColumnContent>(
  content: Content,
  look: PlaceLook,
  context: LayoutContext,
): Content {
  const joined = { ...content, text: content.text?.trim().replace(/,?\s*\n\s*/g, ', ') }
  const [lines, line] = [content, joined].map(one => {
    const words = placeWords(one, look, context)
    return words.at(words.step)
  })
  if (!lines || !line || lines.size >= 0.9 * line.size) return content
  return context.m.text(line.paras, line.w, line).h < 1.5 * line.line ? joined : content
}
