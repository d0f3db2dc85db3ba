import { lineRuns, wordsOf } from '../../../../shared/edits/line-runs'
import { type TextLine, type TextPiece, textOf } from '../../../../shared/office/text-lines'
import { areNumbers } from '../../../../shared/tables/numbers'
import { translate } from '../../../../shared/texts/translate'
import { withProperties } from '../restyle/word-properties'
import type { Blocks, Fate, TableRow } from './line-fates'
import { again, hasNewEnd, type Revisions } from './revisions'
import { type Change, isMostlyOf, likestIn, pictureSigns, rewritten, wordsLike } from './text-pieces'
import type { Cell } from './word-cells'
import { asNew } from './word-restarts'
import { isBold, lookFor, markLook, paragraphMarkup, runLook, runOf, withMark, wordMarkup } from './word-runs'
import {
  cellSettings,
  isDrawn,
  isTable,
  plainTable,
  rowSettings,
  type TableLook,
  tableMarkup,
  tableSettings,
  textWidth,
} from './word-tables'

export interface WordLine extends TextLine {
  text: string
}

/** What holds lines: a paragraph, a cell with paragraphs, a row, a table. */
interface Holder {
  name: string
  start: number
  end: number
  parent: Holder | undefined
  inner: Holder[]
  /** Of a paragraph, by their places. */
  lines: number[]
}

const holderTags = /<(\/?)w:(p|tc|tr|tbl|txbxContent)(?=[\s/>])[^<>]*>/g

/** Short lines with a colon are greetings. */
const endsSentence = /[.。!！?？]$|.{60}[:：]$/

const digits = String.raw`[\d一二三四五六七八九十百]`
/** What a paragraph may begin with: "Article 15" or "Rent:". */
const leads = [new RegExp(`^(?:(?!${digits})\\S)*\\s?${digits}+\\S*`), /^[^:：]{1,40}[:：]/]

/** So many lines away, a paragraph may still be the model for a new one. */
const farthest = 200

/** The table in which it stands, or itself. */
function outermost(holder: Holder): Holder {
  let outer = holder
  while (outer.parent && /^t(?:c|r|bl)$/.test(outer.parent.name)) outer = outer.parent
  return outer
}

/** The look that most letters have: a name or a date in bold says nothing of what is new. */
function mostOf(texts: readonly { look: string; length: number }[]): string | undefined {
  const letters = new Map<string, number>()
  for (const { look, length } of texts) letters.set(look, (letters.get(look) ?? 0) + length)
  return [...letters].sort((one, other) => other[1] - one[1])[0]?.[0]
}

/** Changes by which lines go and come. Their words are changed elsewhere. */
export class Paragraphs {
  private readonly body: Holder = { name: '', start: 0, end: 0, parent: undefined, inner: [], lines: [] }
  /** By the line. */
  private readonly holders: (Holder | undefined)[] = []
  private readonly rowHolders: Holder[] = []
  private removed: ReadonlySet<number> = new Set()
  /** The line that says nearly the same, before the edit or after it. Negative where there is none. */
  private likest: (text: string) => number = () => -1

  /** `titles` are the names of their styles. */
  constructor(
    private readonly xml: string,
    private readonly lines: readonly WordLine[],
    private readonly titles: ReadonlySet<string>,
    private readonly revisions?: Revisions,
  ) {
    const closed = new Map<number, Holder>()
    let open = this.body
    for (const { index, 0: tag, 1: closes, 2: name = '' } of xml.matchAll(holderTags)) {
      if (!closes) {
        const holder = { name, start: index, end: index, parent: open, inner: [], lines: [] }
        open.inner.push(holder)
        if (name === 'tr') this.rowHolders.push(holder)
        open = holder
      } else if (open.parent && open.name === name) {
        open.end = index + tag.length
        closed.set(index, open)
        open = open.parent
      }
    }
    let broken: number[] = []
    lines.forEach(({ end, isBroken }, i) => {
      const holder = isBroken ? undefined : closed.get(end?.start ?? -1)
      if (holder) {
        for (const line of [...broken, i]) this.holders[line] = holder
        holder.lines = [...broken, i]
      }
      if (isBroken) broken.push(i)
      else broken = []
    })
  }

  /** Those of several cells that hold no other table. */
  get rows(): TableRow[] {
    return this.rowHolders.flatMap(({ inner }) => {
      const lines = inner.flatMap(cell => cell.inner.flatMap(({ lines }) => lines))
      const [start = 0, end = 0] = [lines[0], (lines.at(-1) ?? 0) + 1]
      return inner.length > 1 && end - start === lines.length ? { start, end, cells: inner.length } : []
    })
  }

  /** The cells of these rows. */
  get cells(): Cell[][] {
    return this.rowHolders.flatMap(({ inner }) => {
      const cells = inner.map(cell => {
        const lines = cell.inner.flatMap(({ lines }) => lines)
        const start = this.xml.slice(cell.start, cell.inner[0]?.start)
        const isClosed =
          /<w:vMerge(?: w:val="continue")?\s*\/>/.test(start) || cell.inner.some(({ name }) => name !== 'p')
        return { start: lines[0] ?? 0, end: (lines.at(-1) ?? -1) + 1, isClosed, size: lines.length }
      })
      const isWhole = cells.every(({ start, end, size }) => size > 0 && end - start === size)
      return cells.length > 1 && isWhole ? [cells] : []
    })
  }

  get blocks(): Blocks {
    const blocks = this.lines.map((_, i) => this.holders[i] && outermost(this.holders[i]))
    const places = [...blocks.keys()]
    return {
      starts: new Set(places.filter(i => i === 0 || blocks[i] !== blocks[i - 1])),
      broken: new Set(places.filter(i => this.lines[i]?.isBroken)),
    }
  }

  /** A table stands beside paragraphs, never in them: what an edit has below it is a paragraph of its own. */
  splitByTables(fates: readonly Fate[]): void {
    for (const [i, { added }] of fates.entries()) {
      if (!added.some(isTable)) continue
      for (let line = i; this.lines[line]?.isBroken; line++) {
        const below = fates[line + 1]
        if (below?.next !== undefined) added.push(below.next)
        added.push(...(below?.added.splice(0) ?? []))
        if (below) below.next = undefined
      }
    }
  }

  /** The ends of paragraphs that an edit divides or joins. With these changed, their words stay where they are. */
  changedEnds(fates: readonly Fate[]): Change[] {
    return fates.flatMap((fate, line) => {
      const ends = this.newEnds(line, fate)
      return ends.length > 0 ? ends : this.endsGone(line, fates)
    })
  }

  private newEnds(line: number, { next = '', added }: Fate): Change[] {
    const { text = '', pieces = [], isBroken } = this.lines[line] ?? {}
    const holder = this.holders[line]
    let same = 0
    while (same < next.length && next[same] === text[same]) same++
    const kept = new Set(wordsOf(next.slice(same)))
    const words = new Set(wordsOf(text.slice(same)).filter(word => !kept.has(word)))
    const moved = added.filter(one => !isTable(one) && isMostlyOf(one, words))
    if (!holder || isBroken || next === text || moved.length === 0 || this.newRows(holder, line, added)) return []
    const [before, after] = [wordsOf(text), wordsOf([next, ...moved].join('\n'))]
    const places = new Set<number>()
    let [i, j] = [0, 0]
    for (const { t, count } of lineRuns(before, after)) {
      if (t === '+' && after.slice(j, j + count).includes('\n')) places.add(before.slice(0, i).join('').length)
      if (t !== '+') i += count
      if (t !== '-') j += count
    }
    return this.divided(holder, pieces, [...places])
  }

  private divided(holder: Holder, pieces: readonly TextPiece[], places: readonly number[]): Change[] {
    const { start, end, settings } = this.settingsOf(holder)
    const look = this.lookOf(holder)
    const own = this.revisions?.paragraph('ins', look) ?? look
    const isOnNewPage = settings.includes('<w:pageBreakBefore')
    const last = isOnNewPage ? withProperties('pPr', settings, { pageBreakBefore: null }, this.revisions) : settings
    let [to, done] = [0, 0]
    const cuts = pieces.flatMap((piece): Change[] => {
      const from = to
      to += piece.text.length
      const inside = places.filter(place => place > 0 && place >= from && place < to).map(place => place - from)
      const around = inside.length > 0 && this.around(holder, piece.start)
      if (!around || ((piece.isSign || piece.isField) && inside.some(Boolean))) return []
      const parts = [0, ...inside].map((place, i) => piece.text.slice(place, inside[i]))
      const markup = parts.map((part, i) => {
        const isLast = i > 0 && ++done === places.length
        const start = i > 0 ? `${around.closing}</w:p><w:p>${isLast ? last : own}${around.opening}` : ''
        return start + (inside.some(Boolean) ? wordMarkup(part) : i > 0 ? this.xml.slice(piece.start, piece.end) : '')
      })
      return [{ start: piece.start, end: piece.end, markup: markup.join('') }]
    })
    if (done === 0 || done < places.length) return []
    const first = isOnNewPage ? withProperties('pPr', own, { pageBreakBefore: {} }) : own
    return [{ start, end, markup: first }, ...cuts]
  }

  /** What ends all that is open in a paragraph at a place, and begins it again. */
  private around({ start }: Holder, at: number): { closing: string; opening: string } | null {
    const open: [name: string, tag: string][] = []
    for (const [tag, closes, name = ''] of this.xml.slice(start, at).matchAll(/<(\/?)([\w:]+)[^<>]*(?<!\/)>/g)) {
      if (closes) open.pop()
      else open.push([name, tag])
    }
    const inner = open.slice(1)
    if (!inner.every(([name]) => /^w:(?:r|ins|hyperlink|smartTag)$/.test(name))) return null
    return {
      closing: inner
        .map(([name]) => `</${name}>`)
        .toReversed()
        .join(''),
      opening: inner.map(([name, tag]) => (name === 'w:r' ? `<w:r>${runLook(this.xml, at)}` : again(tag))).join(''),
    }
  }

  private endsGone(line: number, fates: readonly Fate[]): Change[] {
    const { next = '' } = fates[line] ?? {}
    const more = next.length - (this.lines[line]?.text.length ?? 0)
    /** The last line that has come to this one from there. */
    const lastFrom = (step: number, came: string) => {
      const words = new Set(wordsOf(came))
      let last = line
      for (let i = line + step; words.size > 0 && i in fates && fates[i]?.next === undefined; i += step) {
        const { text = '' } = this.lines[i] ?? {}
        if (text && !isMostlyOf(text, words)) break
        if (text) last = i
      }
      return last
    }
    if (more <= 0) return []
    const [first, last] = [lastFrom(-1, next.slice(0, more)), lastFrom(1, next.slice(-more))]
    let open = this.holders[first]
    return this.lines.slice(first, last).flatMap(({ end, isBroken }, i): Change[] => {
      const [holder, below] = [this.holders[first + i], this.holders[first + i + 1]]
      if (!holder || !below || !end || !open) return []
      if (isBroken) return [{ ...end, markup: this.inRun('del', this.xml.slice(end.start, end.end), end.start) }]
      const next = this.settingsOf(below)
      const isApart = this.xml.slice(holder.end, below.start).trim() || next.settings.includes('<w:sectPr')
      const { start, end: to, settings } = this.settingsOf(open)
      if (!isApart && (!this.revisions || hasNewEnd(next.settings)))
        return [{ start: end.start, end: next.end, markup: '' }]
      open = below
      return isApart || !this.revisions ? [] : [{ start, end: to, markup: this.revisions.paragraph('del', settings) }]
    })
  }

  changes(fates: readonly Fate[]): Change[] {
    const removed = new Set(fates.flatMap(({ next }, i) => (next === undefined ? i : [])))
    this.removed = removed
    const likest = likestIn([...this.lines.map(({ text }) => text), ...fates.map(({ next = '' }) => next)])
    this.likest = text => (likest(text) ?? -1) % this.lines.length
    const added = fates.flatMap((fate, i) => [...this.additionsAbove(i, fate), ...this.additions(i, fate)])
    const gone = this.revisions ? this.marked(removed, this.revisions) : this.removals(this.body, removed)
    return [...gone, ...this.breaksOf(removed), ...added]
  }

  /** Paragraphs that go stay to be seen until the user has agreed. */
  private marked(removed: ReadonlySet<number>, revisions: Revisions): Change[] {
    const rows = this.rowHolders.flatMap(row => {
      const [start, end] = [row.start, row.inner[0]?.start ?? row.start]
      return this.isGone(row, removed)
        ? { start, end, markup: withMark(this.xml.slice(start, end), revisions.mark('del')) }
        : []
    })
    const holders = [...removed].flatMap(line => this.holders[line] ?? [])
    const gone = new Set(holders.filter(({ lines }) => lines.every(line => removed.has(line))))
    const paragraphs = [...gone].flatMap(holder => {
      const marked = this.endGoneWith(holder, gone)
      if (!marked) return []
      const { start, end, settings } = this.settingsOf(marked)
      return [{ start, end, markup: revisions.paragraph('del', settings) }]
    })
    return [...rows, ...paragraphs]
  }

  /** A paragraph goes with its own end. The last one of a text has to keep that: there, the one above loses its end. */
  private endGoneWith(holder: Holder, gone: ReadonlySet<Holder>): Holder | undefined {
    const { inner = [] } = holder.parent ?? {}
    const at = inner.indexOf(holder)
    if (!inner.slice(at).every(one => gone.has(one))) return holder
    const above = inner[at - 1]
    return above?.name === 'p' ? above : undefined
  }

  /** A line that goes takes its line break with it, and at the end of its paragraph the one before it. */
  private breaksOf(removed: ReadonlySet<number>): Change[] {
    const breaks = [...removed].map(line => {
      const { lines = [] } = this.holders[line] ?? {}
      const isAtEnd = lines.includes(line - 1) && lines.every(other => other < line || removed.has(other))
      return this.lines[isAtEnd ? line - 1 : line]
    })
    return [...new Set(breaks)].flatMap(line => {
      if (!line?.isBroken || !line.end) return []
      const { start, end } = line.end
      return { start, end, markup: this.inRun('del', this.xml.slice(start, end), start) }
    })
  }

  /** Whole rows and tables go when nothing is left in them. A cell keeps its last paragraph. */
  private removals(parent: Holder, removed: ReadonlySet<number>): Change[] {
    const last = parent.name === 'tc' ? this.lastOf(parent, removed) : undefined
    return parent.inner.flatMap((holder): Change[] => {
      if (holder.name !== 'tc' && holder !== last && this.isGone(holder, removed)) {
        const { start, end } = holder
        const marks = this.xml.slice(start, end).match(/<w:(?:bookmark|commentRange)(?:Start|End)[^<>]*>/g) ?? []
        return [{ start, end, markup: marks.join('') }]
      }
      return this.removals(holder, removed)
    })
  }

  /** The paragraph with which a cell ends once others are gone. It needs one. */
  private lastOf({ inner }: Holder, removed: ReadonlySet<number>): Holder | undefined {
    const left = inner.findLast(one => !this.isGone(one, removed))
    return left?.name === 'p' ? left : inner.at(-1)
  }

  private isGone({ name, inner, lines, start, end }: Holder, removed: ReadonlySet<number>): boolean {
    if (name !== 'p') return inner.length > 0 && inner.every(one => this.isGone(one, removed))
    const own = this.xml.slice(start, end)
    const pictures = lines.flatMap(
      line => this.lines[line]?.pieces.filter(({ isSign, end }) => isSign && end > start) ?? [],
    )
    const others = pictures.reduceRight((xml, one) => xml.slice(0, one.start - start) + xml.slice(one.end - start), own)
    const isMore = /<w:(?:drawing|pict|object|sectPr|footnoteReference|commentReference)\b/.test(others)
    // One that reaches into other paragraphs keeps its ends.
    const isPartOfField = own.split('w:fldCharType="begin"').length !== own.split('w:fldCharType="end"').length
    return lines.length > 0 && lines.every(line => removed.has(line)) && !isMore && !isPartOfField
  }

  private additionsAbove(line: number, { next, above: texts }: Fate): Change[] {
    if (texts.length === 0) return []
    const [last, holder] = [this.holders[line - 1], this.holders[line]]
    if (holder && (next === undefined || texts.some(isTable)))
      return this.addedTo(this.usualText ?? holder, texts, outermost(holder).start)
    const isBesideLast = line > 0 && (!holder || last?.parent === holder.parent)
    // A text is written with the one below it, and may follow a list. What stands above a title belongs to the text before.
    if (isBesideLast && holder && holder !== last && this.textOf(holder) && !this.isTitle(holder))
      return this.addedTo(holder, texts, holder.start)
    if (isBesideLast) return this.additions(line - 1, { next: this.lines[line - 1]?.text, added: texts })
    if (!holder) return []
    const [above, own] = [last?.parent?.parent, holder.parent?.parent]
    // Above a row with merged cells, such as a sum, the others are the model.
    const isMerged = last && above && own && above.parent === own.parent && above.inner.length > own.inner.length
    return (
      (isMerged && this.newRows(last, line - 1, texts)) ||
      this.newRows(holder, line, texts, 'above') ||
      this.addedTo(holder, texts, holder.start)
    )
  }

  private additions(line: number, fate: Omit<Fate, 'above'>): Change[] {
    const texts = fate.added
    if (texts.length === 0) return []
    let near = line
    while (near >= 0 && !this.holders[near]) near--
    const [holder, { end, isBroken } = {}] = [this.holders[near], this.lines[near]]
    if (!holder || !end) return []
    const isApart = texts.some(isTable) || (!isBroken && texts[0]?.startsWith('\f'))
    if (isApart) return this.addedTo(this.usualText ?? holder, texts, outermost(holder).end)
    if (isBroken) {
      const markup = texts.map(text => `<w:br/>${wordMarkup(text)}`).join('')
      return [{ start: end.start, end: end.start, markup: this.inRun('ins', markup, end.start) }]
    }
    return this.newRows(holder, near, texts) ?? this.addedTo(holder, texts, holder.end)
  }

  private inRun(kind: 'ins' | 'del', markup: string, at: number): string {
    return this.revisions?.inRun(kind, markup, runLook(this.xml, at)) ?? (kind === 'ins' ? markup : '')
  }

  /** Beside a row, as many lines as it has, or as it has cells, are more rows. */
  private newRows(
    { parent }: Holder,
    line: number,
    texts: readonly string[],
    place: 'above' | 'below' = 'below',
  ): Change[] | null {
    const row = parent?.name === 'tc' ? parent.parent : undefined
    const own = row?.inner.flatMap(cell => cell.inner.flatMap(({ lines }) => lines)) ?? []
    if (!row || row.inner.length < 2 || own.at(place === 'above' ? 0 : -1) !== line) return null
    const isLike = texts.length % own.length === 0
    const size = isLike ? own.length : row.inner.length
    // In a cell of several lines, they are more of these.
    if (!isLike && (texts.length % size > 0 || (parent?.inner.length ?? 0) > 1)) return null
    const rows = Array.from({ length: texts.length / size }, (_, i) => {
      const words = texts.slice(i * size, (i + 1) * size)
      const model = this.rowLike(row, words)
      const cells = model.inner.map(cell => {
        const [first, last] = [cell.inner[0], cell.inner.at(-1)]
        const models = isLike ? cell.inner : cell.inner.slice(0, 1)
        const said = models.map(({ lines }) => words.splice(0, isLike ? lines.length : 1).join('\n'))
        const inner = models.map((model, i) => this.paragraph(model, said[i] ?? ''))
        // One that reaches over several rows hides all words but its first.
        const merged = place === 'below' && !said.join('') ? '<w:vMerge/>' : ''
        const start = this.xml.slice(cell.start, first?.start).replace(/<w:vMerge\b[^<>]*>/, merged)
        return start + inner.join('') + this.xml.slice(last?.end, cell.end)
      })
      const start = this.xml.slice(model.start, model.inner[0]?.start).replace(/<w:tblHeader[^<>]*>/, '')
      return `${this.revisions ? withMark(start, this.revisions.mark('ins')) : start}${cells.join('')}</w:tr>`
    })
    const at = place === 'above' ? row.start : row.end
    return [{ start: at, end: at, markup: rows.join('') }]
  }

  /** For pictures a row of pictures, and for their captions one with words. */
  private rowLike(row: Holder, texts: readonly string[]): Holder {
    const areOfPictures = (words: string) => `${[...wordsLike(words)]}` === `${[...wordsLike(translate('[图片]'))]}`
    const textIn = (one: Holder) => one.inner.flatMap(cell => cell.inner.map(text => this.textOf(text))).join(' ')
    const shapeOf = (one: Holder) => one.inner.map(cell => cell.inner.map(({ lines }) => lines.length)).join(';')
    const isLike = (one: Holder) => areOfPictures(textIn(one)) === areOfPictures(texts.join(' '))
    return (!isLike(row) && row.parent?.inner.findLast(one => shapeOf(one) === shapeOf(row) && isLike(one))) || row
  }

  private addedTo(holder: Holder, texts: readonly string[], at: number): Change[] {
    const { revisions } = this
    // The last one of a text keeps its end: what comes below it comes before that.
    const isLast = revisions && at === holder.end && holder === holder.parent?.inner.at(-1) && !isTable(texts.at(-1))
    const markup = texts.map((text, i) => {
      const isPicture = pictureSigns.test(text) // and no title, whatever stands below
      const model = this.modelFor(holder, isPicture ? [text] : texts, isPicture ? 0 : i)
      return isTable(text)
        ? this.table(model, text, at)
        : asNew(this.paragraph(model, text, isLast && i === texts.length - 1))
    })
    const added = { start: at, end: at, markup: markup.join('') }
    if (!isLast) return [added]
    const { start, end, settings } = this.settingsOf(holder)
    return [{ start, end, markup: revisions.paragraph('ins', settings) }, added]
  }

  /** The model for what has none beside it: what most of the text looks like, of that which goes if any does. */
  private get usualText(): Holder | undefined {
    const texts = [...new Set(this.holders)].flatMap(holder => {
      // What stands at the right or in the middle is no usual text.
      if (!holder || outermost(holder) !== holder || /<w:jc w:val="(?:right|end|center)"/.test(this.lookOf(holder)))
        return []
      return { holder, look: this.lookOf(holder) + mostOf(this.runLooks(holder)), length: this.textOf(holder).length }
    })
    const gone = texts.filter(({ holder }) => holder.lines.some(line => this.removed.has(line)))
    const among = gone.length > 0 ? gone : texts
    const usual = mostOf(among)
    return among.find(({ look }) => look === usual)?.holder
  }

  /** Below another one without a paragraph between them, it would be a part of that. */
  private table(near: Holder, text: string, at: number): string {
    const look = this.lookOf(near)
    const own = this.tableNear(at) ?? plainTable(look, mostOf(this.runLooks(near)) ?? markLook(look))
    const isBelowTable = this.xml.slice(0, at).trimEnd().endsWith('</w:tbl>')
    return tableMarkup(isBelowTable ? `\v${text}` : text, own, textWidth(this.xml, at), look, this.revisions)
  }

  /** The look of the one that goes, or of the nearest one with lines or colours. Others only keep texts in their places. */
  private tableNear(at: number): TableLook | undefined {
    const tables = [...new Set(this.rowHolders.map(({ parent }) => parent))].flatMap(table => {
      const [head, ...rows] = table?.inner ?? []
      const isWhole = (row: Holder) => !/<w:(?:gridSpan|vMerge)\b/.test(this.xml.slice(row.start, row.end))
      const others = rows.filter(row => row.inner.length > 1 && isWhole(row))
      const isModel = table && (isDrawn(this.xml.slice(table.start, table.end)) || this.isGone(table, this.removed))
      return isModel && head && others.length > 0 ? { table, head, others } : []
    })
    const distance = ({ table }: { table: Holder }) => Math.abs(table.start - at)
    const [nearest] = tables.sort((one, other) => distance(one) - distance(other))
    if (!nearest) return undefined
    const { table, head, others } = nearest
    const textsIn = (row: Holder) => row.inner.map(cell => cell.inner.map(one => this.textOf(one)).join(' '))
    const texts = others.map(textsIn)
    const hasWords = (cell: Holder) => cell.inner.some(one => this.textOf(one))
    return {
      ...tableSettings(this.xml.slice(table.start, head.start)),
      rows: [head, ...others.slice(0, others.length > 2 ? 2 : 1)].map(row => ({
        settings: rowSettings(this.xml.slice(row.start, row.inner[0]?.start), this.xml.slice(table.start, table.end)),
        cells: row.inner.map(own => {
          // An empty one doesn't tell how words look.
          const cell = (!hasWords(own) && row.inner.find(hasWords)) || own
          const [first] = cell.inner
          const paragraph = first ? this.lookOf(first) : ''
          const run = (first && mostOf(this.runLooks(first))) ?? markLook(paragraph)
          return { settings: cellSettings(this.xml.slice(cell.start, first?.start)), paragraph, run }
        }),
      })),
      numbers: (texts[0] ?? []).map((_, column) => areNumbers(texts.map(cells => cells[column] ?? ''))),
    }
  }

  /**
   * Which paragraph a new one looks like: the one that it shares its words with, or the one above it. But a text below a title
   * is no title, and the other way round.
   */
  private modelFor(above: Holder, texts: readonly string[], place: number): Holder {
    const [text = '', next = ''] = texts.slice(place)
    if (!text || above.parent?.name === 'tc') return above
    // In what has sentences, titles stand above them. Other lines are those of an address.
    const isAboveText = next.length > text.length && endsSentence.test(next)
    const isTitle = isAboveText && !isTable(text) && text.length < 60 && !/[.。!！?？;；:：,，]$/.test(text)
    const like = this.holders[this.likest(text)]
    const isListed = text.includes('\t') // in the contents, before its page
    if (like && like.parent === above.parent && !(isListed && this.isTitle(like))) return like
    if (this.isTitle(above) === isTitle) return above
    const line = above.lines[0] ?? 0
    const near = [
      ...this.holders.slice(line + above.lines.length, line + farthest),
      ...this.holders.slice(Math.max(0, line - farthest), line).reverse(),
    ].filter(holder => holder !== undefined)
    const isLike = (one: Holder) =>
      this.isTitle(one) === isTitle && one.parent === above.parent && this.textOf(one) !== ''
    return near.find(isLike) ?? above
  }

  private isTitle(paragraph: Holder): boolean {
    const look = this.lookOf(paragraph)
    const [, style = ''] = /<w:pStyle w:val="([^"]*)"/.exec(look) ?? []
    return (
      this.titles.has(style) || /<w:outlineLvl\b/.test(look) || (!/<w:numPr\b/.test(look) && this.isBold(paragraph))
    )
  }

  private isBold(paragraph: Holder): boolean {
    const runs = this.runLooks(paragraph)
    return runs.length > 0 && runs.every(({ look }) => isBold(look))
  }

  private textOf({ lines }: Holder): string {
    return lines.map(line => this.lines[line]?.text ?? '').join('')
  }

  /** One that says nearly the same as its model has that one's looks, word for word. */
  private paragraph(model: Holder, text: string, hasOldEnd = false): string {
    const look = this.lookOf(model)
    const like = this.likest(text)
    const { pieces = [] } = (model.lines.includes(like) && this.lines[like]) || {}
    const runs =
      pieces.length > 0
        ? rewritten(pieces, text).map(({ start, text }) => runOf(lookFor(this.xml, start), text))
        : this.withLead(model, text, mostOf(this.runLooks(model)) ?? markLook(look))
    return paragraphMarkup(look, runs.join(''), this.revisions, hasOldEnd)
  }

  /** Below "**Article 15** …" comes "**Article 16** …", and below "**Rent:** …" comes "**Gas:** …". */
  private withLead(model: Holder, text: string, look: string): string[] {
    const own = this.textOf(model)
    const pieces = this.lines[model.lines[0] ?? -1]?.pieces ?? []
    const looks = pieces.map(({ start }) => runLook(this.xml, start))
    const end = looks.findIndex(one => one !== looks[0])
    const first = textOf(pieces.slice(0, Math.max(0, end))).trim()
    const found = leads.find(lead => first && lead.exec(own)?.[0] === first)?.exec(text)?.[0]
    return found ? [runOf(looks[0] ?? look, found), runOf(look, text.slice(found.length))] : [runOf(look, text)]
  }

  /** Without what belongs to one paragraph alone. */
  private lookOf(holder: Holder): string {
    const { settings } = this.settingsOf(holder)
    const [kept = ''] = settings.split(/<w:(?:sectPr|pPrChange)\b|<\/w:pPr>/)
    return settings && `${kept.replace(/<w:(?:pageBreakBefore|ins|del)\b[^<>]*>/g, '')}</w:pPr>`
  }

  private settingsOf({ start, end }: Holder) {
    const from = this.xml.indexOf('>', start) + 1
    if (!/^\s*<w:pPr>/.test(this.xml.slice(from, from + 100))) return { start: from, end: from, settings: '' }
    // Settings that were changed hold the old ones.
    const last = this.xml.slice(from, end).search(/<\/w:pPr>(?!\s*<\/w:pPrChange>)/)
    const to = from + last + '</w:pPr>'.length
    return { start: from, end: to, settings: this.xml.slice(from, to) }
  }

  private runLooks({ lines }: Holder): { look: string; length: number }[] {
    const pieces = lines.flatMap(line => this.lines[line]?.pieces ?? []).slice(0, 50)
    return pieces.flatMap(({ start, text }) => {
      return text ? { look: runLook(this.xml, start), length: text.length } : []
    })
  }
}
