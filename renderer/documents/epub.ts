import { decodePercent } from '../../shared/basics/values'
import { resolvePartPath } from '../../shared/office/relationships'
import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'
import { paragraphsOfHtml } from './html-paragraphs'
import type { TextBudget } from './text-budget'
import { openZip } from './zip'

/** The text of an electronic book, chapter by chapter. */
export function epubText(bytes: Uint8Array, budget: TextBudget): { text: string } {
  const zip = openZip(bytes)
  const list = zip.names.find(name => name.endsWith('.opf') && !name.startsWith('__macosx/'))
  if (!list) throw new ClosedFile(translate('文件已损坏'))
  const locked = lockedFiles(zip.text('META-INF/encryption.xml'))
  /** Where each chapter lies. It goes once it is read: a hostile book names one again and again. */
  const files = new Map<string, string>()
  const texts: string[] = []
  walkXml(zip.text(list) ?? '', {
    open(name, attributes) {
      const attribute = (wanted: string) => attributeOf(attributes, wanted) ?? ''
      if (/(?:^|:)item$/.test(name)) files.set(attribute('id'), resolvePartPath(list, decodePercent(attribute('href'))))
      if (!/(?:^|:)itemref$/.test(name) || budget.isSpent) return
      const place = files.get(attribute('idref')) ?? ''
      files.delete(attribute('idref'))
      if (locked.has(place.toLowerCase())) throw new ClosedFile(translate('这个文件有密码保护，打不开'))
      const text = paragraphsOfHtml(zip.text(place) ?? '')
      budget.take(text.length)
      texts.push(text)
    },
  })
  return { text: texts.filter(Boolean).join('\n\n') }
}

/** What a shop has locked. Fonts are often in the list of books that anybody can read. */
function lockedFiles(xml = ''): Set<string> {
  const files = new Set<string>()
  walkXml(xml, {
    open(name, attributes) {
      if (name.endsWith('CipherReference')) files.add(decodePercent(attributeOf(attributes, 'URI') ?? '').toLowerCase())
    },
  })
  return files
}
