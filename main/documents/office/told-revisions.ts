/*
 * Shows the pending changes of a Word document as marked lines of text, one for each paragraph
 * that has some. A quick search of the raw markup comes first, so that a document without changes
 * is never parsed. After that, the paragraphs are read recursively, and each is cut to begin
 * shortly before its first mark.
 */
import { ellipsize } from '../../../shared/basics/values'
import { allInside, attributeOf, elementsOf, parseXml, textInside, type XmlElement } from '../../../shared/office/xml'
import { OfficePackage } from '../../shell/disk/office-package'

/**
 * Paragraphs at most, letters of each, and letters kept before its first mark.
 */
const [mostTold, longest, mostBefore] = [30, 300, 40]

/** What the text of a Word file leaves out: `each time [-100-]{+80+} yuan`. It has the words as if all changes were accepted. */
export async function toldRevisions(bytes: Uint8Array): Promise<string> {
  const file = await OfficePackage.open(Buffer.from(bytes)).catch(() => null)
  const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
  const xml = (main && (await file?.text(main))) || ''
  if (!/<w:(?:ins|del|moveFrom|moveTo)\s/.test(xml)) return ''
  const whole = parseXml(xml)
  // Word may split one change into several neighbours: [-10-][-0-] becomes [-100-] here.
  const lines = allInside(whole, 'w:p').map(paragraph => withMarks(paragraph).replace(/-\]\[-|\+\}\{\+/g, ''))
  const told = lines.flatMap(line => {
    const at = line.search(/\[-|\{\+/)
    return at < 0 ? [] : `"${ellipsize(line.slice(Math.max(0, at - mostBefore)), longest)}"`
  })
  // Moves count as changes in the text, but authors are gathered from insertions and deletions
  // alone.
  const marks = ['w:ins', 'w:del'].flatMap(name => allInside(whole, name))
  const authors = new Set(marks.flatMap(({ attributes }) => attributeOf(attributes, 'w:author') ?? []))
  const more = told.length > mostTold ? `; and ${told.length - mostTold} more` : ''
  return told.length > 0
    ? `Changes by ${[...authors].join(', ')} that nobody has accepted yet, as [-old-]{+new+}: ${told.slice(0, mostTold).join('; ')}${more}`
    : ''
}

function withMarks(element: XmlElement): string {
  if (/^w:(?:t|delText)$/.test(element.name)) return textInside(element)
  // Inner marks are made first, so a deletion within an insertion stays inside its braces. Without
  // text there is no mark.
  const text = elementsOf(element).map(withMarks).join('')
  if (text && /^w:(?:del|moveFrom)$/.test(element.name)) return `[-${text}-]`
  return text && /^w:(?:ins|moveTo)$/.test(element.name) ? `{+${text}+}` : text
}
