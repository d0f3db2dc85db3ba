import { type TextPiece, textLines, textOf } from '../../../../shared/office/text-lines'
import { escapeXml } from '../../../../shared/office/write-xml'
import type { TagPlace } from '../../../../shared/office/xml'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { comparedFates, type Fate, fatesOf, type TableRow } from './line-fates'
import { assertSigns, changed, rewritten } from './text-pieces'

/** A paragraph's text up to a line break, or to its end. */
interface Row {
  markup: string
  text: string
  /** What it shall say. Undefined when it is taken out. */
  next: string | undefined
  /** New ones beside it, which look like it. */
  before: string[]
  after: string[]
  paragraph: Paragraph
}

interface Paragraph {
  start: number
  markup: string
  /** What stands before the text, and after it. */
  head: string
  tail: string
  rows: Row[]
  /** Where all that is written in the shape begins. */
  body: number
  isInCell: boolean
  /** What the shape is for, such as `<p:ph type="title"/>`. Empty for one that isn't from the layout. */
  role: string
}

/** The lines on a slide, without the blank ones. */
export function slideLines(xml: string): string[] {
  return writtenRows(paragraphsIn(xml)).map(({ text }) => text)
}

/** The slide with other lines. Words change in their place, and a new line has the look of the one before it. */
export function withSlideLines(given: string, next: readonly string[], isCopy = false): string {
  const whole = given.replace(/<a:p\s*\/>/g, '<a:p></a:p>')
  const isNew = isCopy && !slideLines(whole).some(text => next.includes(text))
  const tables = isNew ? undefined : withTableRows(whole, next)
  const xml = tables?.xml ?? whole
  const paragraphs = paragraphsIn(xml)
  const rows = isNew ? asTold(writtenRows(paragraphs)) : writtenRows(paragraphs)
  if (rows.length === 0 && next.length > 0) add([...next], { last: undefined, next: undefined }, paragraphs)
  const fates = tables?.fates ?? comparedFates(textsOf(rows), next)
  for (const [i, { next, above, added }] of fates.entries()) {
    const row = rows[i] as Row
    row.next = next
    if (above.length > 0) add(above, { last: rows[i - 1], next: row }, paragraphs)
    if (added.length > 0) add(added, { last: row, next: rows[i + 1] }, paragraphs)
  }
  let [result, done] = ['', 0]
  for (const paragraph of paragraphs) {
    result += xml.slice(done, paragraph.start) + markupOf(paragraph)
    done = paragraph.start + paragraph.markup.length
  }
  // Without any paragraph in it, a shape would break the file.
  const made = (result + xml.slice(done)).replace(
    /<([pa]):txBody(?:\s[^<>]*)?>(?:(?!<a:p[\s>]|<\/?\1:txBody[\s>]).)*(?=<\/\1:txBody>)/gs,
    body => `${body}<a:p/>`,
  )
  assertSigns(next.join('\n'), textLines(xml, 'a'), textLines(made, 'a'))
  return made
}

/** With as many rows in its tables as the new lines fill, and what then becomes of all lines. A new row is a copy. */
function withTableRows(xml: string, next: readonly string[]): { xml: string; fates: Fate[] } {
  const lines = writtenRows(paragraphsIn(xml))
  const rows = tableRows(xml, lines)
  const fates = fatesOf(textsOf(lines), next, rows)
  let made = xml
  for (const { start, end, cells, place } of rows.reverse()) {
    const row = xml.slice(place.start, place.end)
    const [first, last] = [fates[start] as Fate, fates[end - 1] as Fate]
    const isGone = !reachesOut.test(row) && fates.slice(start, end).every(({ next }) => next === undefined)
    const addRows = (texts: string[], line: number, at: number) => {
      if (texts.length === 0 || cells === 0 || texts.length % cells > 0) return
      const copy = row.replace(/<a:extLst>(?:(?!<a:extLst>).)*<\/a:extLst>(?=\s*<\/a:tr>)/s, '') // its own number
      made = made.slice(0, at) + copy.repeat(texts.length / cells) + made.slice(at)
      fates.splice(line, 0, ...texts.splice(0).map(next => ({ next, above: [], added: [] })))
    }
    addRows(last.added, end, place.end)
    const others = isGone ? made.slice(0, place.start) + made.slice(place.end) : ''
    if (hasRows(others, place.start)) {
      made = others
      fates.splice(start, end - start)
    }
    addRows(first.above, start, place.start)
  }
  return { xml: made, fates }
}

/** Whether the table at this place has any. */
function hasRows(xml: string, at: number): boolean {
  const start = xml.lastIndexOf('<a:tbl>', at)
  return /<a:tr[\s>]/.test(xml.slice(start, xml.indexOf('</a:tbl>', start)))
}

/** Whether cells of a row reach into others. */
const reachesOut = / (?:rowSpan|vMerge)=/

/** `cells` is 0 where new rows can't be like it: it reaches into others, or hasn't one line in each cell. */
function tableRows(xml: string, lines: readonly Row[]): (TableRow & { place: TagPlace })[] {
  const rows: (TableRow & { place: TagPlace })[] = []
  let line = 0
  const pass = (place: number) => {
    while ((lines[line]?.paragraph.start ?? Infinity) < place) line++
    return line
  }
  for (const { index } of xml.matchAll(/<a:tr[\s>]/g)) {
    const to = xml.indexOf('</a:tr>', index) + '</a:tr>'.length
    if (to < index) break
    const [start, end, markup] = [pass(index), pass(to), xml.slice(index, to)]
    const cells = markup.split('</a:tc>').length - 1
    const isModel = cells > 1 && end - start === cells && !reachesOut.test(markup)
    if (end > start) rows.push({ start, end, cells: isModel ? cells : 0, place: { start: index, end: to } })
  }
  return rows
}

/** One that holds no other of its name. */
const element = (name: string) => `<${name}(?=[\\s/>])[^<>]*?(?:/>|>(?:(?!<${name}[\\s/>]).)*?</${name}>)`
const titleRole = /type="(?:ctrT|t)itle"/
const marginRole = /type="(?:dt|ftr|hdr|sldNum)"/
/** What comes again for old programs, the beginnings of shapes and of their texts, their roles, and their paragraphs. */
const textPattern = new RegExp(
  `${element('mc:Fallback')}|<p:nv\\w+Pr[\\s>]|<[pa]:txBody[\\s>]|<p:ph(?=[\\s/>])[^<>]*>|(<a:p(?:\\s[^<>]*)?>)((?:(?!<a:p[\\s>]).)*?)</a:p>`,
  'gs',
)
const settingsPattern = new RegExp(`^\\s*${element('a:pPr')}`, 's')
const breakPattern = new RegExp(element('a:br'), 's')

function paragraphsIn(xml: string): Paragraph[] {
  const paragraphs: Paragraph[] = []
  let [body, isInCell, role] = [0, false, '']
  for (const { index: start, 0: markup, 1: opening, 2: content = '' } of xml.matchAll(textPattern)) {
    if (/^<[pa]:txBody/.test(markup)) [body, isInCell] = [start, markup.startsWith('<a:')]
    else if (/^<p:(?:nv|ph)/.test(markup)) role = markup.startsWith('<p:ph') ? markup : ''
    if (opening === undefined) continue
    const settings = settingsPattern.exec(content)?.[0] ?? ''
    const end = content.lastIndexOf('<a:endParaRPr')
    const text = content.slice(settings.length, end < 0 ? undefined : end)
    const tail = `${end < 0 ? '' : content.slice(end)}</a:p>`
    const paragraph: Paragraph = { start, markup, head: opening + settings, tail, rows: [], body, isInCell, role }
    paragraph.rows = text.split(breakPattern).map(markup => {
      const text = textOf(piecesIn(markup))
      return { markup, text, next: text, before: [], after: [], paragraph }
    })
    paragraphs.push(paragraph)
  }
  return paragraphs
}

const piecesIn = (markup: string): TextPiece[] =>
  textLines(`<a:p>${markup}</a:p>`, 'a').flatMap(({ pieces }) =>
    pieces.filter(({ text }) => text).map(piece => ({ ...piece, start: piece.start - 5, end: piece.end - 5 })),
  )

const textsOf = (rows: readonly Row[]) => rows.map(({ text }) => text)

const writtenRows = (paragraphs: readonly Paragraph[]) =>
  paragraphs.flatMap(({ rows }) => rows.filter(({ text }) => text.trim()))

/** What is new begins with its title, wherever the slide that it is modelled on has that, and names no page number. */
function asTold(rows: readonly Row[]): Row[] {
  const isTitle = ({ paragraph: { role } }: Row) => titleRole.test(role)
  const others = rows.filter(row => !isTitle(row) && !marginRole.test(row.paragraph.role))
  return [...rows.filter(isTitle), ...others]
}

/** Puts new lines between two others, of which one may be missing. */
function add(
  lines: string[],
  { last, next }: { last: Row | undefined; next: Row | undefined },
  paragraphs: readonly Paragraph[],
): void {
  const rowsIn = (body: number) => writtenRows(paragraphs.filter(one => one.body === body))
  // What comes below a title or a table begins the text there.
  const isBelow =
    last &&
    last.paragraph.body !== next?.paragraph.body &&
    !next?.paragraph.isInCell &&
    (titleRole.test(last.paragraph.role) ||
      (next &&
        (last.paragraph.isInCell ||
          (rowsIn(last.paragraph.body).length === 1 && rowsIn(next.paragraph.body).length > 1))))
  if (last && !isBelow) last.after.push(...lines)
  else if (next) next.before.push(...lines)
  else {
    const isFree = ({ role, body }: Paragraph) =>
      role && !titleRole.test(role) && !marginRole.test(role) && rowsIn(body).length === 0
    const [row] = paragraphs.find(isFree)?.rows ?? []
    if (row) [row.next, ...row.after] = lines
    else if (last) last.after.push(...lines)
    else throw new ToolInputError(translate('这张幻灯片上没有能写字的地方'))
  }
}

function markupOf({ markup, head, tail, rows }: Paragraph): string {
  if (rows.every(({ text, next, before, after }) => next === text && before.length + after.length === 0)) return markup
  const [first, last] = [rows[0], rows.at(-1)]
  const inner = rows.flatMap(row => [
    ...(row === first ? [] : row.before.map(line => newRun(row, line))),
    ...(row.next === undefined ? [] : [rewrittenRow(row, row.next)]),
    ...(row === last ? [] : row.after.map(line => newRun(row, line))),
  ])
  const own = inner.length > 0 ? head + inner.join(breakPattern.exec(markup)?.[0] ?? '') + tail : ''
  const beside = (side: 'before' | 'after', row?: Row) => row?.[side].map(line => head + newRun(row, line) + tail) ?? []
  return [...beside('before', first), own, ...beside('after', last)].join('')
}

function rewrittenRow(row: Row, next: string): string {
  const pieces = piecesIn(row.markup)
  if (next === row.text) return row.markup
  if (pieces.length === 0) return newRun(row, next)
  const words = rewritten(pieces, next).map(({ start, end, text, isSign }) => {
    const beside = text.replace('~~', '')
    return { start, end, markup: isSign ? beside && newRun(row, beside) : textMarkup(text) }
  })
  return changed(row.markup, words)
}

const textMarkup = (text: string) => `<a:t>${escapeXml(text)}</a:t>`

const lookPattern = new RegExp(`(${element('a:rPr')})?<a:t(?:\\s[^<>]*)?>([^<]*)`, 'gs')

/** With the look that most of the row has. A link leads to what the old words are about. */
function newRun({ markup, paragraph }: Row, text: string): string {
  const looks = Array.from(markup.matchAll(lookPattern), ([, look = '', words = '']) => ({
    look,
    length: words.length,
  }))
  const [most] = looks.sort((one, other) => other.length - one.length)
  const look =
    most?.look ??
    (new RegExp(element('a:endParaRPr'), 's').exec(paragraph.tail)?.[0] ?? '').replaceAll('a:endParaRPr', 'a:rPr')
  return `<a:r>${look.replace(links, '').replace(/ strike="(?:sng|dbl)Strike"/, '')}${textMarkup(text)}</a:r>`
}

const links = new RegExp(element('a:hlink(?:Click|MouseOver)'), 'gs')
