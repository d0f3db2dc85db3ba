/*
 * Turns the XML of one Word part into lines of pieces, each with its place in the markup, and
 * writes edited text back as changes at those places. linesOf does the reading and passes over
 * deleted or moved-away text and the commands of fields. withWords pairs old lines with new ones,
 * spreads the new words over the old pieces, and has emptied fields and whole paragraphs worked
 * out apart. All places count from the same unchanged `xml`, so changes are gathered first and put
 * in together at the end.
 */
import { lineRuns, wordsOf } from '../../../../shared/edits/line-runs'
import { FieldCommands } from '../../../../shared/office/field-commands'
import { decodeEntities } from '../../../../shared/office/xml'
import type { OfficePackage } from '../../../shell/disk/office-package'
import type { Revisions } from './revisions'
import { type Change, changed, isMostlyOf, type Piece, rewritten, textOf } from './text-pieces'
import { besideFields, emptiedFields, fieldsToldByOthers } from './word-fields'
import { fatesOf, markLook, Paragraphs, runLook, type WordLine, wordMarkup } from './word-paragraphs'

/** A part of a Word file that holds text: its body, a header, the footnotes. */
export class WordPart {
  readonly lines: readonly WordLine[]

  private constructor(
    readonly name: string,
    readonly xml: string,
    private readonly styles: string,
  ) {
    const ends: NonNullable<WordLine['end']>[] = []
    this.lines = linesOf(xml, ends).map((pieces, i) => ({ pieces, text: textOf(pieces), end: ends[i] }))
  }

  /** `styles` are those of the file. */
  static async read(file: OfficePackage, name: string, styles: string): Promise<WordPart> {
    // A self-closed paragraph is opened into a pair, because linesOf ends a line at the closing
    // tag and would miss it otherwise.
    const xml = (await file.text(name)).replace(/(<w:p(?:\s[^<>]*)?)\/>/g, '$1></w:p>')
    return new WordPart(name, xml, styles)
  }

  get text(): string {
    return this.lines.map(({ text }) => text).join('\n')
  }

  /** Each word that stays keeps its look. New ones have that of the word in whose place they come, or of the lines beside. */
  withWords(text: string, revisions?: Revisions): string {
    const fates = fatesOf(
      this.lines.map(({ text }) => text),
      text.split('\n'),
    )
    const texts = new Map<number, string>()
    const told = fieldsToldByOthers(this.xml)
    const words = this.lines.flatMap(({ pieces, text }, i): Change[] => {
      // Fates are one ahead of the lines: entry i + 1 tells of line i. Without `next` the line
      // goes, which counts as empty text here, so a line that was empty already needs no change to
      // its words.
      const next = fates[i + 1]?.next
      if ((next ?? '') === text) return []
      const below = revisions ? [] : this.joinedTo(i, fates)
      const now = besideFields(pieces, rewritten([...pieces, ...below], next ?? ''), told)
      // What falls to pieces from below can't stay there, since those lines go. It moves up as new
      // runs, with the piece's own look or that at its old place.
      const runs = now.slice(pieces.length).map(({ text, look, start }) => {
        return text && `<w:r>${look ?? runLook(this.xml, start)}${wordMarkup(text)}</w:r>`
      })
      for (const piece of now.slice(0, pieces.length)) texts.set(piece.start, piece.text)
      return now.slice(0, pieces.length).flatMap((piece, at) => {
        const old = pieces[at]?.text ?? ''
        const joined = at === pieces.length - 1 ? runs.join('') : ''
        if (piece.text === old && !joined) return []
        const markup = revisions ? this.revised(old, piece, revisions) : markupOf(piece.text, piece.look)
        const isRun = piece.look !== undefined
        // A piece with a look stands outside any run, so new runs can follow it directly. Others
        // lie within a run, which must be closed first and opened again after, with the same look,
        // for whatever it still holds.
        const rest = joined && (isRun ? joined : `</w:r>${joined}<w:r>${runLook(this.xml, piece.start)}`)
        return { start: piece.start, end: piece.end, markup: markup + rest }
      })
    })
    const isLonger = fates.some(({ next, added }) => next === undefined || added.length > 0)
    const lines = isLonger
      ? new Paragraphs(this.xml, this.lines, titleStyles(this.styles), revisions).changes(fates)
      : []
    const all = this.lines.flatMap(({ pieces }) => pieces)
    const now = all.map(({ start, text }) => texts.get(start) ?? text)
    return changed(this.xml, [...words, ...emptiedFields(this.xml, all, now, revisions), ...lines])
  }

  /** The pieces of the lines below that have become a part of this one. */
  private joinedTo(line: number, fates: readonly { next: string | undefined }[]): Piece[] {
    // With "Dear" and "Anna Smith" joined to "Dear Anna Smith", the four letters of the first line
    // are cut off, and the words of the rest are looked for below. The search ends at the first
    // line that stays, is empty, or has mostly other words.
    const own = this.lines[line]?.text ?? ''
    const words = new Set(wordsOf(fates[line + 1]?.next?.slice(own.length) ?? ''))
    const pieces: Piece[] = []
    for (let i = line + 1; words.size > 0 && i < this.lines.length && fates[i + 1]?.next === undefined; i++) {
      const below = this.lines[i]
      if (!below?.text || !isMostlyOf(below.text, words)) break
      pieces.push(...below.pieces)
    }
    return pieces
  }

  /**
   * A piece with a look had no text, so all of it is an insertion in a run of its own. Otherwise
   * old and new words are compared: `i` walks the old ones and `j` the new ones. Words that stay
   * move both and get no mark.
   */
  private revised(old: string, { text, look, start }: Piece, revisions: Revisions): string {
    if (look !== undefined) return revisions.mark('ins', markupOf(text, look))
    const [before, after] = [wordsOf(old), wordsOf(text)]
    let [i, j] = [0, 0]
    const parts = lineRuns(before, after).map(({ t, count }) => {
      const words = wordMarkup((t === '+' ? after.slice(j, j + count) : before.slice(i, i + count)).join(''))
      if (t !== '+') i += count
      if (t !== '-') j += count
      return t === ' ' ? words : revisions.inRun(t === '+' ? 'ins' : 'del', words, runLook(this.xml, start))
    })
    return parts.join('')
  }
}

function titleStyles(xml: string): Set<string> {
  const styles = xml.split('<w:style ').slice(1)
  const titles = styles.filter(style => /<w:name w:val="(?:heading|title|subtitle|标题|副标题)/i.test(style))
  return new Set(titles.map(style => /w:styleId="([^"]*)"/.exec(style)?.[1] ?? ''))
}

const signs: Record<string, string> = { tab: '\t', noBreakHyphen: '-' }

/** What holds no text of the document as it stands, the texts, signs, the marks of fields, and what ends a line. */
const wordTokens =
  /<(\/?)(?:w:del|w:moveFrom|w:pPr|mc:Fallback)(?:\s[^<>]*?)?(\/?)>|<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>|<w:(tab|noBreakHyphen)\s*\/>|<w:fldChar\b[^<>]*?w:fldCharType="(\w+)"[^<>]*>|<(\/?)w:fldSimple\b[^<>]*(?<!\/)>|<(?:\/w:p|w:txbxContent|w:(?:br|cr)(?:\s[^<>]*)?\/)>/g

/** `ends` gets what ended each line. */
export function linesOf(xml: string, ends: NonNullable<WordLine['end']>[] = []): Piece[][] {
  const lines: Piece[][] = [[]]
  let leftOut = 0
  const commands = new FieldCommands()
  let isForm = false
  for (const { index, 0: token, 1: closes, 2: isEmpty, 3: text, 4: sign, 5: mark, 6: simple } of xml.matchAll(
    wordTokens,
  )) {
    if (closes !== undefined) {
      // A self-closed element holds nothing and must not change the depth. A stray end can't take
      // it below 0, or the next left-out element would be read as text.
      if (!isEmpty) leftOut = Math.max(0, leftOut + (closes ? -1 : 1))
      continue
    }
    if (leftOut > 0) continue
    if (token === '</w:p>') commands.endParagraph()
    if (mark || simple !== undefined) {
      const kind = mark ?? (simple ? 'end' : 'begin')
      const at = kind === 'end' ? index + token.length : index
      // Words may come before and behind a field, which Word writes itself.
      const edge = { start: at, end: at, text: '', ...(!mark && { look: runLook(xml, at) }) }
      // A begin is weighed before it is passed and an end after, so both go by the state outside
      // the field. A field within another's command gets no edges.
      if (kind === 'begin' && !commands.areRead) lines.at(-1)?.push(edge)
      commands.pass(kind)
      if (kind === 'end' && !commands.areRead) lines.at(-1)?.push(edge)
      if (!mark && !simple) commands.pass('separate')
      if (kind === 'begin') isForm = Boolean(mark) && !token.endsWith('/>')
      continue
    }
    if (commands.areRead) continue
    const written = sign ? signs[sign] : text && decodeEntities(text)
    // A paragraph that ends on a line without pieces gets an empty one just before its end, so
    // that new words have a place to go.
    if (token === '</w:p>' && lines.at(-1)?.length === 0) {
      lines.at(-1)?.push({ start: index, end: index, text: '', look: lookBefore(xml, index) })
    }
    const isField = commands.areOpen && !isForm
    if (written) lines.at(-1)?.push({ start: index, end: index + token.length, text: written, isField })
    else if (text === undefined) {
      ends.push({ at: index, token })
      lines.push([])
    }
  }
  return lines
}

/** That of the paragraph's mark. */
function lookBefore(xml: string, end: number): string {
  // Looking for the tag with its closing sign or a space keeps out longer names that begin alike.
  const start = Math.max(xml.lastIndexOf('<w:p>', end), xml.lastIndexOf('<w:p ', end))
  return markLook(xml.slice(start, end))
}

function markupOf(text: string, look?: string): string {
  return look === undefined ? wordMarkup(text) : `<w:r>${look}${wordMarkup(text)}</w:r>`
}
