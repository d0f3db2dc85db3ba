import { allInside, attributeOf, childOf, elementsOf, parseXml } from '../../../shared/office/xml'
import { entryOfKind, relationshipsOf } from '../relationships'
import { openZip } from '../zip'
import { readLists } from './lists'
import { WordPage } from './page'
import { wordPictures } from './pictures'
import { isOn, readStyles } from './styles'
import { mainPart } from './text'

/**
 * A Word document for the preview: headings, lists, tables and pictures, between what stands above and below its pages.
 * The caller cleans the HTML before it shows it.
 */
export function docxToHtml(bytes: Uint8Array): string {
  const zip = openZip(bytes)
  const { entry, xml } = mainPart(zip)
  const related = relationshipsOf(zip, entry)
  const [body] = allInside(parseXml(xml), 'w:body')
  const styles = readStyles(zip.text(entryOfKind(related, 'styles', 'word/styles.xml')))
  const lists = readLists(zip.text(entryOfKind(related, 'numbering', 'word/numbering.xml')), styles)
  const page = (pictures = related) => new WordPage(styles, lists, wordPictures(zip, pictures))
  const section = elementsOf(body).findLast(({ name }) => name === 'w:sectPr')

  /** What stands above the first page, or below all others. */
  const edge = (kind: 'header' | 'footer') => {
    const pages = kind === 'header' && isOn(childOf(section, 'w:titlePg')) ? 'first' : 'default'
    const named = elementsOf(section).find(
      ({ name, attributes }) => name === `w:${kind}Reference` && attributeOf(attributes, 'w:type') === pages,
    )
    const place = named && related.find(({ id }) => id === attributeOf(named.attributes, 'r:id'))?.entry
    const [element] = place ? allInside(parseXml(zip.text(place) ?? ''), kind === 'header' ? 'w:hdr' : 'w:ftr') : []
    const html = element && place ? page(relationshipsOf(zip, place)).blocks(element) : ''
    return html.replace(/<(?!img)[^<>]*>/g, '').trim() ? `<${kind} class="doc-edge">${html}</${kind}>` : ''
  }
  return [edge('header'), body && page().blocks(body), edge('footer')].filter(Boolean).join('\n')
}
