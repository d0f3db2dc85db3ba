/*
 * Turns the main part of a Word archive into plain text, joining its lines with newlines; without
 * that part it throws a translated message.
 */
import { translate } from '../../../shared/texts/translate'
import { paragraphLines } from './paragraph-lines'
import { openZip, type Zip } from './zip'

export function docxText(bytes: Uint8Array): string {
  return paragraphLines(mainPart(openZip(bytes)), 'w').join('\n')
}

export function mainPart(zip: Zip): string {
  const xml = zip.text('word/document.xml')
  if (xml === undefined) throw new Error(translate('无法读取这个 Word 文档'))
  return xml
}
