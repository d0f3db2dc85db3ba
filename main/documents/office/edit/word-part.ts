/*
 * Turns the xml of one part of a Word package into lines of text, and puts an edited text back
 * into that xml so that unchanged markup stays. An edit first looks for repeated pages, new table
 * columns and divided or joined paragraphs; each of these needs other xml, so the work starts
 * again on a new part. Otherwise every line gets a fate, and the changes to words, fields,
 * paragraphs and boxes are gathered as offsets into the same xml and applied together. The xml of
 * a part stays as it was read, while the map of frames fills up during writing.
 */
import { wordsOf } from '../../../../shared/edits/line-runs'
import { withPageNumbers } from '../../../../shared/office/page-numbers'
import { type TextPiece, textLines, textOf } from '../../../../shared/office/text-lines'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { fatesOf, type Kept } from './line-fates'
import { type Revisions, withoutTakenBack } from './revisions'
import { assertSigns, type Change, changed, isLike, readableReplacements, rewritten } from './text-pieces'
import { emptiedBoxes } from './word-boxes'
import { filledForm, keepCells } from './word-cells'
import { withNewColumns } from './word-columns'
import { joined, lastPageOf } from './word-copies'
import { besideFields, emptiedFields, fieldsToldByOthers } from './word-fields'
import { inOrderOf } from './word-order'
import { withNewPages } from './word-pages'
import { Paragraphs, type WordLine } from './word-paragraphs'
import { withPlaces } from './word-places'
import { lookFor, runLook, wordMarkup } from './word-runs'
import { isTable } from './word-tables'

/** A part of a Word file that holds text: its body, a header, the footnotes. */
export class WordPart {
  /**
   * Has one more line than the xml: an empty one without pieces or an end. So `text` ends with a
   * line break, and a new text has as many lines only if it ends with one too.
   */
  readonly lines: readonly WordLine[]
  private constructor(
    readonly name: string,
    readonly xml: string,
    private readonly styles: string,
    /** Drawings in whose places new pictures come, by the signs of these. */
    readonly frames = new Map<string, string>(),
  ) {
    // Behind the last one, others can come.
    this.lines = [...textLines(xml, 'w'), { pieces: [] }].map(line => ({ ...line, text: textOf(line.pieces) }))
  }

  /** `styles` are those of the file. */
  static async read(file: OfficePackage, name: string, styles: string): Promise<WordPart> {
    // A paragraph closed in its own tag becomes a pair of tags, since paragraphs are later found
    // by their closing tags. The settings tag `<w:pPr/>` doesn't match.
    const xml = (await file.text(name)).replace(/(<w:p(?:\s[^<>]*)?)\/>/g, '$1></w:p>')
    return new WordPart(name, withPlaces(withPageNumbers(xml)), styles)
  }

  get text(): string {
    return this.lines.map(({ text }) => text).join('\n')
  }

  /** On the way to what it becomes. */
  private like(xml: string): WordPart {
    return new WordPart(this.name, xml, this.styles, this.frames)
  }

  /** Where one letter becomes several: the pages of a new text, each with what says nearly the same. */
  private copiesIn(text: string): [WordPart, string][] {
    // The lookahead leaves each form feed at the head of its page: "A\fB" gives "A" and "\fB".
    const [first = '', ...others] = text.split(/(?=\f)/)
    const canRepeat = this.xml.includes('</w:body>') && !/<w:(?:foot|end)noteReference\b/.test(this.xml)
    if (others.length === 0 || !canRepeat) return []
    const last = lastPageOf(this.xml)
    const model = last === this.xml ? this : new WordPart(this.name, last, this.styles)
    // The form feed may have stood on the empty line of a logo or a text box.
    const start = model.lines[0]?.text ? '' : '\n'
    // With an empty first line in the model, "\fDear" and "\f\nDear" both become "\nDear". No form
    // feed is left in these pages, so writing one can't look for copies again.
    const pages: [WordPart, string][] = [
      [this, first],
      ...others.map((page): [WordPart, string] => [model, page.replace(/^\f(?!\n)/, start).replace('\f', '')]),
    ]
    const hasTable = this.xml.includes('</w:tbl>') // its cells would take words of other letters
    const copies = pages.filter(([{ text, lines }, page]) => {
      return 2 * page.split('\n').length > lines.length && (isLike(text, page) || (!hasTable && isLike(first, page)))
    })
    // More than half must be copies: two of three pages are enough (4 > 3), one of two is not (2 >
    // 2). Then all pages are returned, also those that didn't count.
    return 2 * copies.length > pages.length ? pages : []
  }

  /** With its paragraphs and tables in the order of a new text. */
  arranged(text: string): WordPart {
    if (this.copiesIn(text).length > 1) return this
    const xml = inOrderOf(text.replaceAll('\f', '').split('\n'), this.xml, this.lines)
    return xml === this.xml ? this : new WordPart(this.name, xml, this.styles)
  }

  /** Each word that stays keeps its look. New ones have that of the word in whose place they come, or of the lines beside. */
  withWords(text: string, revisions?: Revisions, kept?: Kept, hasEnds = false): string {
    const copies = revisions ? [] : this.copiesIn(text)
    if (copies.length > 1) return joined(copies.map(([model, page]) => model.withWords(page)))
    const wider = withNewColumns(this.xml, text, revisions)
    if (wider) return this.like(wider.xml).withWords(wider.text, revisions, kept)
    const next = text.split('\n')
    // Here no line comes or goes, so the paragraphs needn't be worked out. A changed line that
    // ends in a line break inside its paragraph, or a table in the text, still needs them.
    const areSame =
      next.length === this.lines.length &&
      !isTable(text) &&
      this.lines.every(({ isBroken, text }, i) => !isBroken || text === next[i])
    const paragraphs = areSame ? undefined : new Paragraphs(this.xml, this.lines, titleStyles(this.styles), revisions)
    const texts = this.lines.map(({ text }) => text)
    const cells = paragraphs?.cells ?? []
    const fates = filledForm(texts, next, cells) ?? fatesOf(texts, next, paragraphs?.rows, kept, paragraphs?.blocks)
    keepCells(texts, fates, cells)
    if (isTable(text)) paragraphs?.splitByTables(fates)
    const ends = (!hasEnds && paragraphs?.changedEnds(fates)) || []
    // New ends shift all offsets, so the changed xml is read afresh. The last argument keeps the
    // second pass from looking for ends again.
    if (ends.length > 0) return this.like(changed(this.xml, ends)).withWords(text, revisions, kept, true)
    const written = new Map<number, string>()
    const told = fieldsToldByOthers(this.xml)
    const words = this.lines.flatMap(({ pieces, text }, i): Change[] => {
      const next = fates[i]?.next
      // A line that goes has no next text and counts as emptied: its words are cleared here, its
      // paragraph by the changes to lines.
      if ((next ?? '') === text) return []
      const now = besideFields(pieces, rewritten(pieces, next ?? ''), told)
      for (const piece of now) written.set(piece.start, piece.text)
      // Just for a line that was empty and now gets words.
      const cell = text ? [] : this.unmergedCell(pieces[0]?.start ?? 0)
      const changes = now.flatMap((piece, at) => {
        const old = pieces[at]?.text ?? ''
        if (piece.text === old) return []
        return { start: piece.start, end: piece.end, markup: this.markupOf(old, piece, revisions) }
      })
      return [...cell, ...changes]
    })
    // Put in the order of the xml, with the new words by their starts, for the steps that look at
    // fields and boxes across lines.
    const all = this.lines.flatMap(({ pieces }) => pieces).sort((one, other) => one.start - other.start)
    const now = all.map(({ start, text }) => written.get(start) ?? text)
    const lines = paragraphs?.changes(fates) ?? []
    const changes = [...words, ...emptiedFields(this.xml, all, now, revisions), ...lines]
    const boxes = emptiedBoxes(this.xml, all, now, changes, revisions)
    // New pages come last, because they look at what already stands in the finished paragraph
    // before the form feed.
    const made = withNewPages(changed(this.xml, [...changes, ...boxes]), revisions)
    const xml = revisions ? withoutTakenBack(made) : made
    assertSigns(text, this.lines, textLines(xml, 'w'))
    return xml
  }

  /** A cell that goes on from the row above would hide the words at this place. */
  private unmergedCell(at: number): Change[] {
    // The nearest cell settings before the place may belong to a cell that has already ended; a
    // closing tag in between shows that. A merge with the value "restart" begins the merged cell
    // and stays.
    const cell = this.xml.lastIndexOf('<w:tcPr>', at)
    const before = cell < 0 ? '' : this.xml.slice(cell, at)
    const merged = before.includes('</w:tc>') ? null : /<w:vMerge(?: w:val="continue")?\s*\/>/.exec(before)
    if (!merged) return []
    const start = cell + merged.index
    return [{ start, end: start + merged[0].length, markup: '' }]
  }

  /** What comes in the place of a piece. */
  private markupOf(old: string, piece: TextPiece, revisions?: Revisions): string {
    const { text, start, end, lookAt, isSign } = piece
    const add = (words: string) => {
      if (!words) return ''
      // With a place to take its look from, the piece needs a run of its own, and the mark goes
      // around that. Without one, the words land inside a run that is already open.
      if (lookAt !== undefined) return revisions?.mark('ins', this.run(words, lookAt)) ?? this.run(words, lookAt)
      return revisions?.inRun('ins', wordMarkup(words), runLook(this.xml, start)) ?? wordMarkup(words)
    }
    if (isSign) {
      const own = this.xml.slice(start, end)
      this.frames.set(text, own)
      const at = text.indexOf(old)
      // If the new text still has the sign, its markup stays and only the words around it are
      // added: "[x]" becoming "a[x]b" gives "a", the old markup, "b".
      if (at >= 0) return add(text.slice(0, at)) + own + add(text.slice(at + old.length))
      const isGone = revisions && own
      if (!isGone) return add(text)
      return (
        (lookAt === undefined ? revisions.inRun('del', own, runLook(this.xml, start)) : revisions.mark('del', own)) +
        add(text)
      )
    }
    if (!revisions || lookAt !== undefined) return add(text)
    const before = wordsOf(old)
    const mark = (kind: 'ins' | 'del', words: readonly string[]) =>
      words.length > 0 ? revisions.inRun(kind, wordMarkup(words.join('')), runLook(this.xml, start)) : ''
    let done = 0
    // `done` is the first old word not yet written. For "The rent is" with "rent" replaced by
    // "fee", "The " is kept, "rent" marked as deleted and "fee" as inserted; " is" follows after
    // the loop.
    const parts = readableReplacements(before, wordsOf(text)).map(({ from, to, words }) => {
      const kept = wordMarkup(before.slice(done, from).join(''))
      done = to
      return kept + mark('del', before.slice(from, to)) + mark('ins', words)
    })
    return parts.join('') + wordMarkup(before.slice(done).join(''))
  }

  private run(text: string, lookAt: number): string {
    return text && `<w:r>${lookFor(this.xml, lookAt)}${wordMarkup(text)}</w:r>`
  }
}

export function titleStyles(xml: string): Set<string> {
  // Titles are told by name but returned by id, which is what paragraphs refer to: id "1" with the
  // name "heading 1" gives "1". The piece before the first style is dropped.
  const styles = xml.split('<w:style ').slice(1)
  const titles = styles.filter(style => /<w:name w:val="(?:heading|title|subtitle|标题|副标题)/i.test(style))
  return new Set(titles.map(style => /w:styleId="([^"]*)"/.exec(style)?.[1] ?? ''))
}
