/*
 * Turns the main part of a Word file into plain lines, headed by a notice where it holds tracked
 * changes. `mainPart` throws when the archive yields no text for that part.
 */
import { translate } from '../../shared/texts/translate'
import { paragraphLines } from './paragraph-lines'
import { mainEntry } from './relationships'
import { TextBudget } from './text-budget'
import { openZip, type Zip } from './zip'

export function docxText(bytes: Uint8Array, budget = new TextBudget()): string {
  const { xml } = mainPart(openZip(bytes))
  // The white space required after the name keeps `<w:delText>` and `<w:insideH>` from counting as
  // revisions.
  const revised = /<(?:\w+:)?(?:ins|del|moveFrom|moveTo)\s/.test(xml)
  return [
    ...(revised ? [translate('[文档里有修订：这是接受全部修订后的文字]')] : []),
    ...paragraphLines(xml, 'w', budget),
  ].join('\n')
}

export function mainPart(zip: Zip): { entry: string; xml: string } {
  const entry = mainEntry(zip, 'word/document.xml')
  const xml = zip.text(entry)
  if (xml === undefined) throw new Error(translate('无法读取这个 Word 文档'))
  return { entry, xml }
}
