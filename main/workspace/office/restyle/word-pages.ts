/*
 * Changes the paper, margins, columns, background, headers and footers of a Word document. `write`
 * first makes sure there is a section to hold settings, then lets `writeEdges` fill the header and
 * footer parts, then sets the background, and at last rewrites the sections one after another. New
 * headers and footers are referred to from the first section only, while paper, margins and
 * columns go into each current section. Besides the XML that it returns, `write` changes other
 * parts of the package, so the caller has to store both.
 */
import type { Relationship } from '../../../../shared/office/relationships'
import { el, escapeXml, namespaces, wrap } from '../../../../shared/office/write-xml'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { relationship } from '../../../shell/disk/office-package'
import type { Words } from '../../style-words'
import { type Edge, type EdgeText, type PageWishes, pageWishesOf, sides } from './page-wishes'
import { type Properties, settingsAt, withProperties } from './word-properties'

/** Gives a document the paper that is wished for. */
export class WordPages {
  private readonly wishes: PageWishes

  constructor(words: Words) {
    this.wishes = pageWishesOf(words)
  }

  /** The document's own part with other settings of its sections. */
  async write(xml: string, part: string, file: OfficePackage): Promise<string> {
    const { shade } = this.wishes
    // Without any section settings, the loop below would find nothing to write on, so an empty
    // element goes in at the end of the body.
    let written = xml.includes('<w:sectPr') ? xml : xml.replace(/(?=<\/w:body>)/, '<w:sectPr></w:sectPr>')
    const references = await this.writeEdges(written, part, file)
    // `undefined` leaves the paper's colour as it is. Any other value takes the old background
    // out, and a new one is written only if there is a colour.
    if (shade !== undefined) {
      written = written.replace(/<w:background\b[^<>]*?(?:\/>|>.*?<\/w:background>)/s, '')
      // The format wants the background in front of the body.
      if (shade) written = written.replace(/(?=<w:body>)/, el('w:background', { 'w:color': shade }))
      await showBackground(part, file)
    }
    let [result, done] = ['', 0]
    for (const { index } of written.matchAll(/<w:sectPr(?=[\s/>])/g)) {
      const { start, end, xml } = settingsAt(written, index, 'sectPr')
      if (start < done) continue // that of an older look
      // `done` is 0 only at the first section. Later sections without a reference of their own
      // take over the header or footer of the one before. The existing references of that name are
      // put in front of the new one, or they would be lost with the replacement.
      const edges = done === 0 ? references.map(([name, added]) => [name, referencesIn(xml, name) + added]) : []
      result +=
        written.slice(done, start) +
        withProperties('sectPr', xml, { ...this.section(xml), ...Object.fromEntries(edges) })
      done = end
    }
    return result + written.slice(done)
  }

  private section(xml: string): Properties {
    const { paper, landscape, margins, columns } = this.wishes
    // Gives NaN if the attribute is missing, so each use needs a fallback behind `||`.
    const lengthIn = (name: string) => Number(new RegExp(`<w:pg(?:Sz|Mar)\\b[^<>]* w:${name}="(\\d+)`).exec(xml)?.[1])
    const properties: Properties = {}
    const old = [lengthIn('w') || 11906, lengthIn('h') || 16838]
    if (paper || landscape !== undefined) {
      // If only the paper is wished for, the page keeps the orientation that its old width and
      // height show.
      const isLying = landscape ?? (old[0] ?? 0) > (old[1] ?? 0)
      // Sorting makes the order of the two lengths irrelevant: 11906 and 16838 lying down give a
      // width of 16838 and a height of 11906.
      const [short, long] = [...(paper ?? old)].sort((one, other) => one - other)
      const [width, height] = isLying ? [long, short] : [short, long]
      properties.pgSz = { 'w:w': width, 'w:h': height, 'w:orient': isLying && 'landscape', 'w:code': undefined }
    }
    if (Object.keys(margins).length > 0) {
      // A side that isn't mentioned keeps the length it has in this section, with 1440 where none
      // is found.
      const own = sides.map(side => [`w:${side}`, margins[side] ?? (lengthIn(side) || 1440)])
      // What stands in a margin would push the text away.
      const edges = (['header', 'footer'] as const).map(edge => {
        // The header sits at most halfway into the margin: for a top margin of 1134 it moves from
        // 720 to 567, while one that is already closer to the edge stays.
        const margin = margins[edge === 'header' ? 'top' : 'bottom'] ?? 1440
        return [`w:${edge}`, Math.min(lengthIn(edge) || 720, Math.round(margin / 2))]
      })
      properties.pgMar = { 'w:gutter': lengthIn('gutter') || 0, ...Object.fromEntries([...own, ...edges]) }
    }
    if (columns) properties.cols = { 'w:num': columns, 'w:space': 720, 'w:equalWidth': undefined }
    return properties
  }

  /** Answers the references that the first section still needs. */
  private async writeEdges(xml: string, part: string, file: OfficePackage): Promise<[name: string, markup: string][]> {
    const links = await file.linksOf(part)
    const added: Relationship[] = []
    const references: [string, string][] = []
    for (const text of this.wishes.texts) {
      const name = `${text.edge}Reference`
      // Looks through the sections of the whole document, not just the first. A special header for
      // the first page is left alone.
      const shown = (referencesIn(xml, name).match(/<[^<>]*>/g) ?? []).filter(tag => !tag.includes('w:type="first"'))
      // Sections may share a part, and the set makes sure that it is rewritten once. A reference
      // whose link isn't found adds an empty name: it is skipped for writing, yet still counts as
      // present.
      const parts = new Set(shown.map(tag => links.find(({ id }) => tag.includes(`r:id="${id}"`))?.part ?? ''))
      for (const one of parts) if (one) file.putXml(one, withText(await file.text(one), text))
      if (parts.size > 0 || !text.text) continue
      // The part must be stored before the next text is handled, because `freePart` finds a free
      // name by asking the package.
      const target = freePart(part, text.edge, file)
      const id = `rIdLook${links.length + added.length + 1}`
      const root = text.edge === 'header' ? 'w:hdr' : 'w:ftr'
      // Taken from the document, so both parts use the same namespace for `w`.
      const xmlns = /xmlns:w="([^"]*)"/.exec(xml)?.[1]
      file.putXml(target, el(root, { 'xmlns:w': xmlns }, paragraphOf(text)), `wordprocessingml.${text.edge}+xml`)
      added.push(relationship(id, text.edge, part, target))
      // Declares the prefix `r` on the element itself, so the reference doesn't depend on what the
      // document's root declares.
      references.push([name, el(`w:${name}`, { 'w:type': 'default', 'r:id': id, 'xmlns:r': namespaces.r })])
    }
    // The old links are handed over together with the new ones.
    if (added.length > 0) file.setRelationships(part, [...links, ...added])
    return references
  }
}

const referencesIn = (xml: string, name: string) => (xml.match(new RegExp(`<w:${name}\\b[^<>]*>`, 'g')) ?? []).join('')

function freePart(part: string, edge: Edge, file: OfficePackage): string {
  // For `word/document.xml` this tries `word/header1.xml`, then `word/header2.xml`, until a name
  // is free.
  let number = 1
  const name = () => part.replace(/[^/]*$/, `${edge}${number}.xml`)
  while (file.has(name())) number++
  return name()
}

/**
 * `Page 1 of 9` consists of such pieces only; `Draft, page 1` doesn't, so that line is kept.
 */
const numberLine = /^(?:page|of|seite|von|第|页|共|[\s\d/\-–—|,，.·])*$/i

/** A line of nothing but page numbers makes room for the new one; all else stays. */
function withText(xml: string, text: EdgeText): string {
  const next = text.text ? paragraphOf(text) : '<w:p/>'
  let isDone = false
  // Matches only paragraphs that contain no further one, and so can't swallow the paragraphs of a
  // text box.
  const written = xml.replace(/<w:p(?:\s[^<>]*)?>(?:(?!<w:p[\s>]).)*?<\/w:p>/gs, paragraph => {
    const words = Array.from(paragraph.matchAll(/<w:t(?:\s[^<>]*)?>([^<]*)/g), ([, word]) => word).join('')
    const isNumber = /(?:instr="|<w:instrText[^<>]*>)\s*PAGE\b/.test(paragraph)
    // A paragraph without words may still hold a picture or a field, and then it isn't free.
    const isFree = !words && !/<w:(?:drawing|pict|object|instrText|fldSimple)\b/.test(paragraph)
    if (isDone || !(isFree || (text.isNumber && isNumber && numberLine.test(words)))) return paragraph
    isDone = true
    return next
  })
  // If no paragraph could be reused, the new one goes to the end of the part. When a text is only
  // to be cleared, nothing is added.
  return isDone || !text.text ? written : xml.replace(/(?=<\/w:(?:hdr|ftr)>\s*$)/, next)
}

function paragraphOf({ align, text, isNumber }: EdgeText): string {
  const fields = ['PAGE', 'NUMPAGES']
  // Splitting with a group keeps the numbers, at odd places: `Page 1 of 9` gives `Page `, `1`, `
  // of `, `9` and an empty rest. The first number becomes PAGE and the second NUMPAGES, whatever
  // their digits are; those stay as the text shown until Word updates the field.
  const pieces = (isNumber ? text.split(/(\d+)/) : [text]).map((piece, i) => {
    const words = piece && wrap('w:r', el('w:t', { 'xml:space': 'preserve' }, escapeXml(piece)))
    return i % 2 === 1 ? el('w:fldSimple', { 'w:instr': fields.shift() ?? 'PAGE' }, words) : words
  })
  return wrap('w:p', wrap('w:pPr', el('w:jc', { 'w:val': align })), ...pieces)
}

/** Else Word keeps the colour of the paper to itself. */
async function showBackground(part: string, file: OfficePackage): Promise<void> {
  const settings = (await file.linksOf(part)).find(({ kind }) => kind === 'settings')?.part
  const xml = settings ? await file.text(settings) : ''
  // Nothing to do without a settings part, or if the switch is there already.
  if (!settings || !xml || xml.includes('displayBackgroundShape')) return
  // Word's schema fixes the order of settings, and these stand before the switch. If none is
  // present, the match is empty and the switch comes first.
  const before =
    /^(?:\s*<w:(?:writeProtection|view|zoom|removePersonalInformation|removeDateAndTime|doNotDisplayPageBoundaries)\b[^<>]*\/>)*/
  const [, root = '', rest = ''] = /^(.*?<w:settings\b[^<>]*>)(.*)$/s.exec(xml) ?? []
  if (root) file.putXml(settings, root + rest.replace(before, found => `${found}<w:displayBackgroundShape/>`))
}
