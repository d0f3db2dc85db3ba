import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'
import { paragraphsOfHtml } from './html-paragraphs'
import type { TextBudget } from './text-budget'
import { openZip } from './zip'

/** The text of an electronic book, chapter by chapter. */
export function epubText(bytes: Uint8Array, budget: TextBudget): { text: string } {
  const zip = openZip(bytes)
  const list = zip.names.find(name => name.endsWith('.opf'))
  if (!list) throw new ClosedFile(translate('文件已损坏'))
  const folder = list.slice(0, list.lastIndexOf('/') + 1)
  const files = new Map<string, string>()
  const texts: string[] = []
  walkXml(zip.text(list) ?? '', {
    open(name, attributes) {
      const attribute = (wanted: string) => attributeOf(attributes, wanted) ?? ''
      if (/(?:^|:)item$/.test(name)) files.set(attribute('id'), folder + decodeURIComponent(attribute('href')))
      const chapter = /(?:^|:)itemref$/.test(name) && !budget.isSpent && zip.text(files.get(attribute('idref')) ?? '')
      if (!chapter) return
      const text = paragraphsOfHtml(chapter)
      budget.take(text.length)
      texts.push(text)
    },
  })
  return { text: texts.filter(Boolean).join('\n\n') }
}
