import { readLists } from '../../../shared/office/word-lists'
import { isOn, readStyles, valueIn } from '../../../shared/office/word-styles'
import {
  allInside,
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../shared/office/xml'
import { entryOfKind, relationshipsOf } from '../relationships'
import { openZip } from '../zip'
import { WordNotes } from './notes'
import { WordPage } from './page'
import pageStyle from './page.css?raw'
import { wordPictures } from './pictures'
import { mainPart } from './text'

/**
 * A Word document for the preview: headings, lists, tables and pictures, between what stands above and below its pages.
 * The caller cleans the HTML before it shows it.
 */
export function docxToHtml(bytes: Uint8Array): string {
  const { body, page, edge } = openWord(bytes)
  const [header, footer] = (['header', 'footer'] as const).map(kind => {
    const { html } = edge(kind)
    return html.replace(/<(?!img)[^<>]*>/g, '').trim() ? `<${kind} class="doc-edge">${html}</${kind}>` : ''
  })
  return [header, body && page().blocks(body), footer].filter(Boolean).join('\n')
}

/** A whole web page that prints like the document: on its paper, and under its letterhead. */
export function docxToPrint(bytes: Uint8Array): string {
  const { body, section, styles, page, edge, notesOf } = openWord(bytes, pageBreak)
  const notes = new WordNotes(section)
  const text = body ? page(undefined, notes).blocks(body) : ''
  const letterhead = edge('header').html
  const footer = edge('footer').element
  const [width, height] = pointsOf(childOf(section, 'w:pgSz'), ['w', 'h'])
  const margins = pointsOf(childOf(section, 'w:pgMar'), ['top', 'right', 'bottom', 'left', 'header'])
  const [top = 57, right = 57, bottom = 57, left = 57, above = 36] = margins
  const style = `${pageStyle}
    * { box-sizing: border-box; margin: 0 }
    :root { --paper: #fff; --on-paper: #000 }
    @page { size: ${width && height ? `${width}pt ${height}pt` : 'A4'}; margin: ${top}pt ${right}pt ${bottom}pt ${left}pt;
      ${footer && footerRule(footer)} }
    ${letterhead && `@page :first { margin-top: ${above}pt } header { min-height: ${Math.max(0, top - above)}pt }`}
    .docx-page { font: ${styles.defaultSize / 2}pt/1.4 Calibri, Carlito, Arial, sans-serif }
    .docx-page > * { content-visibility: visible }
    tr, img { break-inside: avoid }
    .doc-notes { margin-top: 2em; padding-top: 0.7em; border-top: 0.5pt solid }
    .doc-notes .doc-mark { font-size: 0.8em }`
  const content = `${letterhead && `<header>${letterhead}</header>`}${text}${notes.html(notesOf)}`
  return `<!doctype html><style>${style}</style><article class="docx-page">${content}</article>`
}

/** A footer's words, with the numbers of the pages, in the margin below each. */
function footerRule(footer: XmlElement): string {
  const pieces: string[] = []
  let [instruction, isResult] = ['', false]
  const counterFor = (field = '') =>
    /\b(?:NUM)?PAGES?\b/.exec(field)?.[0].replace('NUMPAGES', 'pages').replace('PAGE', 'page')
  const visit = (parent: XmlElement) => {
    for (const child of elementsOf(parent)) {
      const kind = attributeOf(child.attributes, 'w:fldCharType')
      const counter = counterFor(kind === 'separate' ? instruction : attributeOf(child.attributes, 'w:instr'))
      if (counter) pieces.push(`counter(${counter})`)
      if (kind) isResult = kind === 'separate' && Boolean(counter)
      if (kind === 'begin') instruction = ''
      if (child.name === 'w:instrText') instruction += textInside(child)
      else if (child.name === 'w:tab') pieces.push('" "')
      else if (child.name === 'w:t' && !isResult)
        pieces.push(JSON.stringify(textInside(child)).replaceAll('<', '\\3c '))
      else if (!counter && child.name !== 'w:pPr') visit(child)
    }
  }
  visit(footer)
  const [align] = allInside(footer, 'w:jc').map(valueIn)
  const place = align === 'center' || align === 'right' ? align : 'left'
  return pieces.length > 0
    ? `@bottom-${place} { content: ${pieces.join(' ')}; font: 9pt Calibri, Carlito, sans-serif }`
    : ''
}

/** Word counts in twentieths of a point. */
function pointsOf(element: XmlElement | undefined, names: string[]): (number | undefined)[] {
  return names.map(name => {
    const length = Number(element && attributeOf(element.attributes, `w:${name}`))
    return Number.isFinite(length) ? Math.abs(length) / 20 : undefined
  })
}

const pageBreak = '<span style="display:block;break-before:page"></span>'

function openWord(bytes: Uint8Array, pageBreak = '') {
  const zip = openZip(bytes)
  const { entry, xml } = mainPart(zip)
  const related = relationshipsOf(zip, entry)
  const [body] = allInside(parseXml(xml), 'w:body')
  const styles = readStyles(zip.text(entryOfKind(related, 'styles', 'word/styles.xml')))
  const lists = readLists(zip.text(entryOfKind(related, 'numbering', 'word/numbering.xml')), styles)
  const page = (pictures = related, notes?: WordNotes) =>
    new WordPage(styles, lists, wordPictures(zip, pictures), pageBreak, notes)
  const section = elementsOf(body).findLast(({ name }) => name === 'w:sectPr')

  /** What stands above the first page, or below all others. */
  const edge = (kind: 'header' | 'footer') => {
    const pages = kind === 'header' && isOn(childOf(section, 'w:titlePg')) ? 'first' : 'default'
    const named = elementsOf(section).find(
      ({ name, attributes }) => name === `w:${kind}Reference` && attributeOf(attributes, 'w:type') === pages,
    )
    const place = named && related.find(({ id }) => id === attributeOf(named.attributes, 'r:id'))?.entry
    const [element] = place ? allInside(parseXml(zip.text(place) ?? ''), kind === 'header' ? 'w:hdr' : 'w:ftr') : []
    return { element, html: element && place ? page(relationshipsOf(zip, place)).blocks(element) : '' }
  }

  const notesOf = (kind: string) => {
    const place = entryOfKind(related, `${kind}s`, `word/${kind}s.xml`)
    const notes = allInside(parseXml(zip.text(place) ?? ''), `w:${kind}`)
    const byId = new Map(notes.map(note => [attributeOf(note.attributes, 'w:id'), note]))
    const inside = page(relationshipsOf(zip, place))
    return (id: string) => {
      const note = byId.get(id)
      return note ? inside.blocks(note) : ''
    }
  }
  return { body, section, styles, page, edge, notesOf }
}
