import { randomInt } from 'node:crypto'
import { settingsAt, withProperties } from '../restyle/word-properties'
import { bodyIn } from './word-order'
import { asNew } from './word-restarts'

/** What may stand in a document only once: marks, and numbers by which it knows its parts. */
const single =
  /<w:(?:(?:bookmark|commentRange)(?:Start|End)|commentReference|id)\b[^<>]*>|\sw14:(?:para|text)Id="[^"]*"/g

/** Copies of a document, with words of their own, as one. Each begins on a new page. */
export function joined([first = '', ...others]: readonly string[]): string {
  const copies = others.map((xml, i) => {
    const { start, end } = bodyIn(xml)
    const body = asNew(xml.slice(start, end), i + 1).replace(single, '')
    return onNewPage(body.replace(/(?<=<wp:docPr\s(?:[^<>]*\s)?id=")\d+/g, () => `${randomInt(2 ** 30)}`))
  })
  const { end } = bodyIn(first)
  return first.slice(0, end) + copies.join('') + first.slice(end)
}

function onNewPage(body: string): string {
  const start = body.indexOf('>', body.search(/<w:p[\s>]/)) + 1
  const { end, xml } = settingsAt(body, start, 'pPr')
  return body.slice(0, start) + withProperties('pPr', xml, { pageBreakBefore: {} }) + body.slice(end)
}

/** A document without what stands before its last page that was begun on purpose. */
export function lastPageOf(xml: string): string {
  const { start, end, elements } = bodyIn(xml)
  const first = elements.findLastIndex(markup => markup.includes('<w:pageBreakBefore/>'))
  return first > 0 ? xml.slice(0, start) + elements.slice(first).join('') + xml.slice(end) : xml
}
