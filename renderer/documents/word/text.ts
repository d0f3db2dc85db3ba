/*
 * Draws the plain text out of a Word archive, as lines. The main part comes first, since its
 * relationships lead to the notes, headers, footers and comments, and comments also look up the
 * words they are about in its XML. One budget passes through all the steps in the order of the
 * output, so the body draws on it before the rest.
 */
import { ellipsize } from '../../../shared/basics/values'
import { commentsBegin, edgesBegin } from '../../../shared/basics/word-count'
import {
  allInside,
  attributeOf,
  decodeEntities,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../shared/office/xml'
import { translate } from '../../../shared/texts/translate'
import { entryOfKind, mainEntry, relationshipsOf } from '../relationships'
import { TextBudget } from '../text-budget'
import { textLines } from '../text-lines'
import { openZip, type Zip } from '../zip'
import { numberedLines } from './lists'
import { withPageNumbers } from './page-numbers'

export function docxText(bytes: Uint8Array, budget = new TextBudget()): string {
  const zip = openZip(bytes)
  const { entry, xml } = mainPart(zip)
  // The blank after the name keeps out tags that merely begin alike, such as w:instrText or
  // w:delText.
  const revised = /<(?:\w+:)?(?:ins|del|moveFrom|moveTo)\s/.test(xml)
  return [
    ...(revised ? [translate('[文档里有修订：这是接受全部修订后的文字]')] : []),
    ...bodyLines(zip, entry, xml, budget),
    ...notesIn(zip, entry, budget),
    ...edgesIn(zip, entry, budget),
    ...commentsIn(zip, entry, xml, budget),
  ].join('\n')
}

/**
 * Page fields are filled in first, or those without a written result would leave a gap in the
 * line.
 */
const linesIn = (xml: string, budget: TextBudget) => textLines(withPageNumbers(xml), 'w', budget)

function bodyLines(zip: Zip, entry: string, xml: string, budget: TextBudget): string[] {
  const related = relationshipsOf(zip, entry)
  const numbering = zip.text(entryOfKind(related, 'numbering', 'word/numbering.xml'))
  const lines = linesIn(xml, budget)
  // Without a numbering part there are no marks to work out. Otherwise the styles are needed too,
  // because a style can put its paragraphs in a list.
  if (!numbering) return lines.map(({ text }) => text)
  return numberedLines(lines, zip.text(entryOfKind(related, 'styles', 'word/styles.xml')), numbering)
}

/** Lines that say something. */
const writtenIn = (zip: Zip, entries: readonly string[], budget: TextBudget) =>
  entries.flatMap(entry => linesIn(zip.text(entry) ?? '', budget).map(({ text }) => text)).filter(line => line.trim())

function notesIn(zip: Zip, entry: string, budget: TextBudget): string[] {
  const related = relationshipsOf(zip, entry)
  const entries = ['footnotes', 'endnotes'].map(kind => entryOfKind(related, kind, `word/${kind}.xml`))
  const notes = writtenIn(zip, entries, budget)
  return notes.length > 0 ? [translate('--- 脚注 ---'), ...notes] : []
}

function edgesIn(zip: Zip, entry: string, budget: TextBudget): string[] {
  const related = relationshipsOf(zip, entry)
  const entries = ['header', 'footer'].flatMap(kind => related.filter(one => one.kind === kind).map(one => one.entry))
  // One part can serve several sections, so each is read, and charged to the budget, once.
  const lines = edgeLines(writtenIn(zip, [...new Set(entries)], budget))
  return lines.length > 0 ? [edgesBegin(), ...lines] : []
}

/** What headers and footers say, each line once: sections, and left and right pages, repeat each other's. */
function edgeLines(lines: string[]): string[] {
  // Blanks and dashes go first: "– 12 –" and "iv" are dropped, "2024" stays with its four digits,
  // and so does "Page 3". A line of nothing but dashes goes too.
  const isPageNumber = (line: string) => /^(?:\d{1,3}|[ivxlc]+)?$/.test(line.replace(/[\s–—-]+/g, ''))
  return [...new Set(lines)].filter(line => !isPageNumber(line))
}

/** More would take too long to find in the text. */
const mostComments = 500
/**
 * Counted in characters of XML, markup included, from where the comment's range starts. A longer
 * range is quoted up to there.
 */
const longestQuote = 5000

/** What others have written beside the text, and about which words. */
function commentsIn(zip: Zip, entry: string, text: string, budget: TextBudget): string[] {
  const xml = zip.text(entryOfKind(relationshipsOf(zip, entry), 'comments', 'word/comments.xml')) ?? ''
  const comments = allInside(parseXml(xml), 'w:comment').slice(0, mostComments)
  const lines = comments.map(comment => {
    const [id, author = ''] = ['w:id', 'w:author'].map(name => attributeOf(comment.attributes, name))
    // The closing quotation mark belongs to the search, or comment 1 would be found at comment 12.
    const start = text.indexOf(`<w:commentRangeStart w:id="${id}"`)
    const [range = ''] = text.slice(start, start + longestQuote).split(`<w:commentRangeEnd w:id="${id}"`)
    // A comment without a range gets no quote; a start of -1 would otherwise cut from the wrong
    // end. The pattern asks for a blank or the bracket after w:t, which leaves out w:tab and
    // w:tbl.
    const quoted =
      start < 0 ? '' : Array.from(range.matchAll(/<w:t(?:\s[^<>]*)?>([^<]*)/g), ([, words = '']) => words).join('')
    // Decoded before it is shortened, so that no entity is cut in half.
    const about = quoted && translate('（对「{0}」）', ellipsize(decodeEntities(quoted), 80))
    return `${author}${about}: ${wordsOf(comment, budget)}`
  })
  return lines.length > 0 ? [commentsBegin(), ...lines] : []
}

function wordsOf(element: XmlElement, budget: TextBudget): string {
  const words = allInside(element, 'w:t').map(textInside).join('').trim()
  // Comments don't pass through the lines above, so their words are charged here.
  budget.take(words.length)
  return words
}

/**
 * The entry is handed back with its XML because the other parts are found through its
 * relationships. Fails when the archive has no such part.
 */
export function mainPart(zip: Zip): { entry: string; xml: string } {
  const entry = mainEntry(zip, 'word/document.xml')
  const xml = zip.text(entry)
  if (xml === undefined) throw new Error(translate('无法读取这个 Word 文档'))
  return { entry, xml }
}
