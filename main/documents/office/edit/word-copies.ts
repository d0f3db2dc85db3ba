import { randomInt } from 'node:crypto'
import { bodyIn } from './word-order'

/** What may stand in a document only once: marks, and numbers by which it knows its parts. */
const single =
  /<w:(?:(?:bookmark|commentRange)(?:Start|End)|commentReference|id)\b[^<>]*>|\sw14:(?:para|text)Id="[^"]*"/g

/** Copies of a document, with words of their own, as one. */
export function joined([first = '', ...others]: readonly string[]): string {
  const copies = others.map(xml => {
    const { start, end } = bodyIn(xml)
    const body = xml.slice(start, end).replace(single, '')
    return body.replace(/(?<=<wp:docPr\s(?:[^<>]*\s)?id=")\d+/g, () => `${randomInt(2 ** 30)}`)
  })
  const { end } = bodyIn(first)
  return first.slice(0, end) + copies.join('') + first.slice(end)
}
