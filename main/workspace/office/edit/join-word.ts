/*
 * Joins Word packages into the first of them. Each body is cut into its start, its blocks and its
 * last section; every further file is then added in turn under a mark of its own, which keeps its
 * ids and part names apart from those already there. Lists, styles, notes and other parts are
 * brought over one kind after the other, and each step hands on the body text with its references
 * changed to match. Parts go into the package at once, while the body and its links wait in the
 * object until it is finished.
 */
import { basename, dirname } from 'node:path/posix'
import { el, elementPattern, namespaces, wrap } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { type Link, OfficePackage, relationship } from '../../../shell/disk/office-package'

/** Parts that belong to the file as a whole: the joined one has its own. */
const ofTheFile =
  /^(?:styles|stylesWithEffects|settings|webSettings|fontTable|theme|numbering|customXml|glossaryDocument|comments\w|people)/
/**
 * Kinds whose entries are merged one by one. Their parts are linked under the same word with an s.
 */
const notes = ['footnote', 'endnote', 'comment'] as const
const style = elementPattern('w:style')

/** Word files as one, each on a new page, with its own styles, lists, pictures, heads and feet. */
export async function joinWord(files: readonly Uint8Array[]): Promise<Uint8Array> {
  // The first package is changed in place and becomes the result.
  const [first, ...others] = await Promise.all(files.map(bytes => OfficePackage.open(Buffer.from(bytes))))
  if (!first) throw new Error('there is nothing to join')
  const joined = await WordBody.open(first)
  // One after the other, since each file gets numbers above those taken so far. The others begin
  // with the second file, so i = 0 gives d2.
  for (const [i, other] of others.entries()) await joined.add(await WordBody.open(other), `d${i + 2}`)
  return joined.finish()
}

class WordBody {
  /** Up to the first block, and from the last section on. */
  private start = ''
  private blocks = ''
  /**
   * Has at least an empty sectPr after opening, and adding relies on finding one.
   */
  private section = ''
  /**
   * Those of the main part. What is brought over is entered here, and finishing writes them out.
   */
  private links: Link[] = []

  private constructor(
    private readonly file: OfficePackage,
    private readonly main: string,
  ) {}

  static async open(file: OfficePackage): Promise<WordBody> {
    const main = (await file.linksOf('')).find(({ kind }) => kind === 'officeDocument')?.part ?? ''
    const xml = await file.text(main)
    const [, start, inner] = /^([\s\S]*?<w:body>)([\s\S]*)<\/w:body>/.exec(xml) ?? []
    if (start === undefined || inner === undefined) throw new Error('this Word file is of an unusual kind')
    const body = new WordBody(file, main)
    // The last sectPr is that of the whole body only if no paragraph ends after it. Otherwise it
    // closes an earlier section from within a paragraph and belongs to the blocks.
    const end =
      inner.lastIndexOf('<w:sectPr') > inner.lastIndexOf('</w:p>') ? inner.lastIndexOf('<w:sectPr') : inner.length
    body.start = start
    body.blocks = inner.slice(0, end)
    body.section = inner.slice(end) || '<w:sectPr/>'
    body.links = await file.linksOf(main)
    return body
  }

  async add(other: WordBody, mark: string): Promise<void> {
    let added = other.blocks + other.section
    // Lists come first: that step also moves the list numbers in the other file's styles, which
    // are copied right after.
    added = await this.takeStyles(other, mark, await this.takeLists(other, added))
    // Notes have to come before the other parts. Those may bring a whole part of notes, and if it
    // were already linked, the same notes would be added to it once more.
    added = await this.takeNotes(other, mark, added)
    added = await this.takeParts(other, mark, added)
    // Start and end of a bookmark are moved by the same number, so they still belong together. The
    // number grows with each file that is added.
    added = added.replace(
      /(<w:bookmark(?:Start|End)\b[^<>]*?w:id=")(\d+)/g,
      (_, start, id) => start + (Number(id) + this.blocks.length),
    )
    this.start = withPrefixes(this.start, other.start)
    const from = added.lastIndexOf('<w:sectPr')
    // The section that was last so far is closed with a paragraph, and the new file's last one
    // takes its place.
    this.blocks = endSection(this.blocks, this.section) + this.withOwnEdges(added.slice(0, from), mark, true)
    // Only the first section of the added file needs edges of its own. That is the last one just
    // when no other stands in the blocks.
    this.section = this.withOwnEdges(added.slice(from), mark, !added.slice(0, from).includes('<w:sectPr'))
  }

  finish(): Promise<Uint8Array> {
    this.file.putXml(
      this.main,
      `${this.start}${this.blocks}${this.section}</w:body></w:document>`,
      undefined,
      this.links,
    )
    return this.file.bytes()
  }

  /** One that the file was without. */
  private addPart(kind: 'styles' | 'numbering', root = '', inner = ''): string {
    // The name is fixed, which works because the link entered below makes the part findable: the
    // next file adds to it and doesn't come here again.
    const part = `word/${kind}OfOthers.xml`
    this.file.putXml(part, `${root}${inner}</w:${kind}>`, `wordprocessingml.${kind}+xml`)
    this.links.push({ ...relationship(`${kind}OfOthers`, kind, this.main, part), kind, part })
    return part
  }

  private partOf(kind: string): string {
    // An empty string stands for a part that isn't there, and callers test for that.
    return this.links.find(link => link.kind === kind)?.part ?? ''
  }

  /** A section without a head takes over that of the one before it, and begins where the file that it came from began. */
  private withOwnEdges(xml: string, mark: string, isFirst: boolean): string {
    if (!isFirst) return xml
    return xml.replace(
      /<w:sectPr\b([^<>]*?)(?:\/>|>((?:(?!<w:sectPr\b)[\s\S])*?)<\/w:sectPr>)/,
      (_, attributes, inner = '') => {
        // Without a head or foot linked here there is nothing to take over, so none has to be
        // made.
        const missing = (['header', 'footer'] as const).filter(
          kind => this.partOf(kind) && !new RegExp(`<w:${kind}Reference[^<>]*w:type="default"`).test(inner),
        )
        // An empty head stops the one before it from showing. For the second file it is d2header
        // in word/d2header.xml.
        const empty = missing.map(kind => {
          const id = `${mark}${kind}`
          const part = `word/${id}.xml`
          const root = kind === 'header' ? 'w:hdr' : 'w:ftr'
          const xmlns = { 'xmlns:w': 'http://schemas.openxmlformats.org/wordprocessingml/2006/main' }
          this.file.putXml(part, el(root, xmlns, '<w:p/>'), `wordprocessingml.${kind}+xml`)
          this.links.push({ ...relationship(id, kind, this.main, part), kind, part })
          return el(`w:${kind}Reference`, { 'xmlns:r': namespaces.r, 'w:type': 'default', 'r:id': id })
        })
        // The references stand first in a section, as the schema wants. Without a type it begins
        // on a new page, which is the default.
        return `<w:sectPr${attributes}>${empty.join('')}${inner.replace(/<w:type\b[^<>]*\/>/, '')}</w:sectPr>`
      },
    )
  }

  /** Styles of one name may look different in each file. Those that are the same in both are one. */
  private async takeStyles(other: WordBody, mark: string, body: string): Promise<string> {
    const from = other.partOf('styles')
    const theirs = from && (await other.file.text(from))
    if (!theirs) return body
    const part = this.partOf('styles') || this.addPart('styles', /<w:styles\b[^<>]*>/.exec(theirs)?.[0])
    const own = withPrefixes(await this.file.text(part), theirs)
    // Save marks (rsid) and blanks between tags don't change how a style looks, so they don't
    // count in the comparison.
    const plain = (xml = '') =>
      xml.replace(/<w:rsid\b[^<>]*>|(?<!\s)\s+w:rsid\w*="[^"]*"|>\s+(?=<)/g, found => (found[0] === '>' ? '>' : ''))
    const defaults = (xml: string) => plain(xml.match(elementPattern('w:docDefaults'))?.[0])
    // Styles build on the defaults of their file. If those differ, even styles with the same text
    // look different, and all are taken over.
    const isAlike = defaults(own) === defaults(theirs)
    const known = new Set((own.match(style) ?? []).map(plain))
    const idOf = (xml: string) => attributeOf(xml.slice('<w:style'.length, xml.indexOf('>')), 'w:styleId') ?? ''
    const all = theirs.match(style) ?? []
    const renamed = new Set(all.filter(one => !isAlike || !known.has(plain(one))).map(idOf))
    // What builds on a style that differs does, too.
    for (let count = -1; count !== renamed.size; ) {
      // Goes on until a pass adds nothing. With C built on B, B on A, and only A different, a list
      // in the order C, B, A finds B in the first pass and C in the second.
      count = renamed.size
      for (const one of all) if (renamed.has(/<w:basedOn w:val="([^"]*)"/.exec(one)?.[1] ?? '')) renamed.add(idOf(one))
    }
    const renameIn = (xml: string, names: string) =>
      xml.replace(new RegExp(`(<w:(?:${names}) w:val=")([^"]*)`, 'g'), (whole, start, id) =>
        renamed.has(id) ? `${start}${mark}${id}` : whole,
      )
    const root = `${mark}Defaults`
    const added = all
      .filter(one => renamed.has(idOf(one)))
      .map(one => {
        const isUsual = /^<w:style\b[^<>]*w:default="(?:1|true)"/.test(one)
        // References, id and name all get the mark, as a style's name has to be unique, too:
        // "Quote" becomes "Quote (2)". The default flag goes, since this file has its own default.
        const copy = renameIn(one, 'basedOn|next|link')
          .replace(/(<w:style\b[^<>]*w:styleId=")([^"]*)/, `$1${mark}$2`)
          .replace(/^(<w:style\b[^<>]*?) w:default="[^"]*"/, '$1')
          .replace(/(<w:name w:val="[^"]*)/, `$1 (${mark.slice(1)})`)
        // The usual paragraph style gets the other file's defaults as its base, and what builds on
        // it has them through it.
        const isRoot = isUsual && !isAlike && /w:type="paragraph"/.test(one.slice(0, one.indexOf('>')))
        return isRoot
          ? copy.replace(/(<w:name\b[^<>]*\/>(?:<w:aliases\b[^<>]*\/>)?)/, `$1<w:basedOn w:val="${root}"/>`)
          : copy
      })
    if (!isAlike) added.unshift(defaultStyle(theirs, root, mark))
    // The new text is given by a function, because a dollar sign in it would otherwise be read as
    // a pattern.
    this.file.putXml(
      part,
      own.replace('</w:styles>', () => `${added.join('')}</w:styles>`),
    )
    // Paragraphs without a style would fall to the default of this file. If the other file's
    // default was copied, they are given its new id.
    const usual = all.find(one => /^<w:style\b(?=[^<>]*w:default="(?:1|true)")(?=[^<>]*w:type="paragraph")/.test(one))
    const usualId = usual && renamed.has(idOf(usual)) ? mark + idOf(usual) : ''
    const restyled = renameIn(body, 'pStyle|rStyle|tblStyle')
    return usualId ? withStyle(restyled, usualId) : restyled
  }

  /** Answers the body with its lists as they are called here. */
  private async takeLists(other: WordBody, body: string): Promise<string> {
    const from = other.partOf('numbering')
    const theirs = from && (await other.file.text(from))
    // Without a single list there is nothing to move.
    if (!theirs || !/<w:num\s/.test(theirs)) return body
    const part = this.partOf('numbering')
    const written = (part && (await this.file.text(part))) || ''
    const own = withPrefixes(written, theirs)
    const numbers = [...own.matchAll(/w:(?:abstractNumId|numId)="(\d+)"/g)].map(([, id]) => Number(id))
    // Above the highest number in use: with 4 as the highest, by is 5 and their list 1 becomes 6.
    // With no lists here it is 1.
    const by = Math.max(0, ...numbers) + 1
    // The number 0 says that a paragraph is in no list, so it stays.
    const move = (xml: string) =>
      xml.replace(/(<w:numId w:val=")([1-9]\d*)/g, (_, start, id) => start + (Number(id) + by))
    // Picture bullets are not brought over, so the references to them go.
    const moved = theirs
      .replace(/<w:lvlPicBulletId\b[^<>]*>/g, '')
      .replace(
        /(w:(?:abstractNumId|numId)="|<w:abstractNumId w:val=")(\d+)/g,
        (_, start, id) => start + (Number(id) + by),
      )
      .replace(/<w:nsid\b[^<>]*>/g, '') // Word takes lists with the same one for the same list
    const lists = (name: string) => moved.match(elementPattern(name))?.join('') ?? ''
    if (part) {
      // The schema wants the abstract lists before the lists that use them, so each kind is put in
      // at the end of its own group.
      const at = own.search(/<w:num[ >]|<w:numIdMacAtCleanup|<\/w:numbering>/)
      const end = own.search(/<w:numIdMacAtCleanup|<\/w:numbering>/)
      this.file.putXml(
        part,
        own.slice(0, at) + lists('w:abstractNum') + own.slice(at, end) + lists('w:num') + own.slice(end),
      )
    } else {
      const root = /<w:numbering\b[^<>]*>/.exec(theirs)?.[0]
      this.addPart('numbering', root, lists('w:abstractNum') + lists('w:num'))
    }
    const styles = other.partOf('styles')
    // A style with a list number now differs from its twin here, so it is copied with its new
    // number and not taken for the same.
    if (styles) other.file.putXml(styles, move(await other.file.text(styles)))
    return move(body)
  }

  private async takeNotes(other: WordBody, mark: string, body: string): Promise<string> {
    let moved = body
    for (const kind of notes) {
      const [part, from] = [this.partOf(`${kind}s`), other.partOf(`${kind}s`)]
      const places = `<w:${kind}(?:Reference|Range)[^<>]*?`
      if (!from) moved = moved.replace(new RegExp(`${places}/>`, 'g'), '') // of notes that somebody took out
      if (!part || !from) continue // without notes of its own, the file takes over the whole part
      const written = await other.file.text(from)
      // A root that was closed in itself is opened here, too. The insertion below needs its
      // closing tag.
      const own = withPrefixes(await this.file.text(part), written)
      // With no numbered note yet, by is 0 and the ids stay. With 0 as the highest it is 1, and
      // their 0 becomes 1.
      const by = Math.max(-1, ...[...own.matchAll(/\sw:id="(\d+)"/g)].map(([, id]) => Number(id))) + 1
      const move = (_: string, start: string, id: string) => start + (Number(id) + by)
      const theirs = written.match(elementPattern(`w:${kind}`)) ?? []
      // Notes with a type are separators and the like, of which this file has its own. Paragraph
      // ids are taken out, as they could come twice.
      const added = theirs.flatMap(note =>
        /\sw:type="/.test(note.slice(0, note.indexOf('>')))
          ? []
          : note.replace(/\sw14:paraId="[^"]*"/g, '').replace(/(\sw:id=")(\d+)/, move),
      )
      const links = await other.file.linksOf(from)
      const inNotes = withMarkedLinks(added.join(''), links, mark)
      this.file.putXml(
        part,
        own.replace(`</w:${kind}s>`, () => `${inNotes}</w:${kind}s>`),
        undefined,
        [...(await this.file.linksOf(part)), ...(await this.taken(other, mark, links, part))],
      )
      // The places in the body move by the same number as the notes, so each still finds its own.
      moved = moved.replace(new RegExp(`(${places}w:id=")(\\d+)`, 'g'), move)
    }
    return moved
  }

  /** Pictures, charts, heads and feet, each under a name of its own. */
  private async takeParts(other: WordBody, mark: string, body: string): Promise<string> {
    const links = other.links.filter(({ kind }) => {
      // Notes that were merged are here already. A part of notes that this file is without goes
      // over whole.
      const isHere = notes.some(note => kind === `${note}s`) && this.partOf(kind)
      return !ofTheFile.test(kind) && !isHere
    })
    this.links.push(...(await this.taken(other, mark, links, this.main)))
    return withMarkedLinks(body, other.links, mark)
  }

  /** The links as a part of this file has them, with all that they lead to. */
  private async taken(other: WordBody, mark: string, links: readonly Link[], from: string): Promise<Link[]> {
    const taken = new Map<string, string>()
    const take = async (part: string): Promise<string> => {
      const name = taken.get(part) ?? `${dirname(part)}/${mark}-${basename(part)}`
      if (taken.has(part)) return name
      // Entered before its links are followed, so parts that point to each other don't lead round
      // in a circle.
      taken.set(part, name)
      this.file.take(other.file, part, name)
      const inner = await other.file.linksOf(part)
      // Links inside a copied part keep their ids, because its text is copied as it is. Just their
      // targets get the new names.
      const own = await Promise.all(
        inner.map(async link => ({
          ...link,
          ...(link.part && relationship(link.id, link.type, name, await take(link.part))),
        })),
      )
      if (own.length > 0) this.file.setRelationships(name, own)
      return name
    }
    const own: Link[] = []
    for (const link of links) {
      const id = mark + link.id
      const part = link.part && (await take(link.part))
      // A link without a part, to a web page for example, gets a new id and keeps the rest.
      own.push(part ? { ...relationship(id, link.type, from, part), kind: link.kind, part } : { ...link, id })
    }
    return own
  }
}

function withMarkedLinks(xml: string, links: readonly Link[], mark: string): string {
  // Ids that are not among the links stay untouched.
  const ids = new Set(links.map(({ id }) => id))
  return xml.replace(/(\s(?:r|o):[a-z]+=")([^"]+)(?=")/gi, (whole, start, id) =>
    ids.has(id) ? start + mark + id : whole,
  )
}

/** What comes from another part may speak of names that its own root explains. Word takes a file without them for a damaged one. */
function withPrefixes(xml: string, others: string): string {
  const root = /<w:\w+(?=[\s>])[^<>]*>/
  const [own = '', theirs = ''] = [xml, others].map(part => root.exec(part)?.[0])
  // A prefix that the own root explains stays as it is; the rest are added.
  const missing = [...theirs.matchAll(/\sxmlns:(\w+)="[^"]*"/g)].flatMap(([text, prefix]) =>
    new RegExp(`\\sxmlns:${prefix}=`).test(own) ? [] : text,
  )
  // Both lists are joined, so that a prefix which a reader may skip in one file can still be
  // skipped here.
  const ignorable = new Set([own, theirs].flatMap(tag => /mc:Ignorable="([^"]*)"/.exec(tag)?.[1]?.split(/\s+/) ?? []))
  const tag = own.replace(/\smc:Ignorable="[^"]*"|\s*\/?>$/g, '') + missing.join('')
  const ignored = ignorable.size > 0 ? ` mc:Ignorable="${[...ignorable].join(' ')}"` : ''
  const end = own.endsWith('/>') ? `</${/[\w:]+/.exec(own)?.[0]}>` : '' // it was empty
  return xml.replace(root, () => `${tag}${ignored}>${end}`)
}

/** What holds for all text of a file, as a style that its others build on. */
function defaultStyle(styles: string, id: string, mark: string): string {
  // Stops at the next opening of the same kind, so many unclosed ones are passed over quickly.
  const inner = (name: string) =>
    new RegExp(`<w:${name}Default>\\s*<w:${name}>((?:(?!<w:${name}Default>)[\\s\\S])*?)</w:${name}>`).exec(
      styles,
    )?.[1] ?? ''
  const [paragraph, run] = [inner('pPr'), inner('rPr')]
  // Used where the other file's defaults say nothing about spacing, so that those of the joined
  // file don't show through.
  const spacing = '<w:spacing w:before="0" w:after="0" w:line="240" w:lineRule="auto"/>'
  /** Word wants them in their order. */
  const into = (settings: string, added: string, after: RegExp) => {
    if (settings.includes(added.slice(0, added.indexOf(' ')))) return settings
    // Goes in before the first setting that has to come later, or at the end if there is none.
    const at = settings.search(after)
    return at < 0 ? settings + added : settings.slice(0, at) + added + settings.slice(at)
  }
  return el(
    'w:style',
    { 'w:type': 'paragraph', 'w:customStyle': 1, 'w:styleId': id },
    el('w:name', { 'w:val': `Defaults (${mark.slice(1)})` }),
    wrap(
      'w:pPr',
      into(paragraph, spacing, /<w:(?:ind|contextualSpacing|mirrorIndents|suppressOverlap|jc|text|outlineLvl)/),
    ),
    wrap(
      'w:rPr',
      into(
        run,
        '<w:sz w:val="20"/>',
        /<w:(?:szCs|highlight|u|effect|bdr|shd|fitText|vertAlign|rtl|cs|em|lang|eastAsian|specVanish|oMath)\b/,
      ),
    ),
  )
}

/** Paragraphs that name no style have the usual one of their file. */
function withStyle(xml: string, id: string): string {
  const own = el('w:pStyle', { 'w:val': id })
  // Empty paragraphs and empty settings are opened first, so that the last step has one form to
  // deal with: a bare w:p ends up with settings that hold just the style.
  return xml
    .replace(/<w:p(\s[^<>]*)?\/>/g, (_, attributes = '') => `<w:p${attributes}></w:p>`)
    .replace(/<w:pPr\s*\/>/g, '<w:pPr></w:pPr>')
    .replace(/<w:p(\s[^<>]*)?>\s*(<w:pPr>)?\s*(<w:pStyle\b)?/g, (whole, attributes = '', settings, named) => {
      if (named) return whole
      // The style goes in front of the other settings, where the schema wants it.
      return `<w:p${attributes}>${settings ? `<w:pPr>${own}` : `<w:pPr>${own}</w:pPr>`}`
    })
}

/** The settings of a section stand in its last paragraph. */
function endSection(blocks: string, section: string): string {
  // A line of exactly 20 twentieths of a point, so this extra paragraph takes up next to no room.
  return `${blocks}<w:p><w:pPr><w:spacing w:before="0" w:after="0" w:line="20" w:lineRule="exact"/>${section}</w:pPr></w:p>`
}
