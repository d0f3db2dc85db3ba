/*
 * Follows the links of each sheet to its parts with comments and joins what they hold into one
 * line of text, or an empty one if there is nothing. Notes are read before talks, and the later
 * map wins for a cell that has both, so a talk replaces the note that stands in for it.
 */
import { ellipsize } from '../../../shared/basics/values'
import { attributeOf, decodeEntities } from '../../../shared/office/xml'
import { wordsIn } from './sheet-xml'
import { usualXml, type WorkbookFile } from './workbook-file'

const [mostTold, longest] = [100, 500]

/**
 * What people wrote beside cells: `K21 "Ask before signing"`. A talk is one, with its answers; for older programs, the file
 * has it as a note, too.
 */
export async function toldComments({ file, sheets }: WorkbookFile): Promise<string> {
  const told: string[] = []
  for (const { name, part } of sheets) {
    const links = await file.linksOf(part)
    const read = async (kind: string, element: string, wordsOf: (inner: string) => string) => {
      const found = new Map<string, string>()
      for (const link of links.filter(link => link.kind === kind)) {
        const xml = usualXml(await file.text(link.part))
        const all = xml.matchAll(new RegExp(`<${element}(\\s[^<>]*)>((?:(?!</${element}>)[\\s\\S])*)`, 'g'))
        for (const [, attributes = '', inner = ''] of all) {
          const cell = attributeOf(attributes, 'ref') ?? ''
          // Several of one cell, such as a question and its answer, come out as "Paid? / Not yet".
          found.set(cell, [found.get(cell), wordsOf(inner).replace(/\s+/g, ' ').trim()].filter(Boolean).join(' / '))
        }
      }
      return found
    }
    const notes = await read('comments', 'comment', wordsIn)
    const talks = await read('threadedComment', 'threadedComment', inner =>
      decodeEntities(/<text>([^<]*)/.exec(inner)?.[1] ?? ''),
    )
    // A replaced note keeps its place in the order. Cells that have just a talk come after those
    // with notes.
    for (const [cell, words] of new Map([...notes, ...talks]))
      if (words) told.push(`${sheets.length > 1 ? `${name}!` : ''}${cell} "${ellipsize(words, longest)}"`)
  }
  const more = told.length > mostTold ? `; and ${told.length - mostTold} more` : ''
  return told.length > 0 ? `Comments: ${told.slice(0, mostTold).join('; ')}${more}` : ''
}
