import type { Revisions } from './revisions'
import type { Change, Piece } from './text-pieces'
import { runLook } from './word-paragraphs'

/** Text that Word writes itself: a citation, a reference to a figure, a date. */
interface Field {
  start: number
  end: number
  /** What makes it a field, without its text. */
  marks: { at: number; markup: string }[]
}

const fieldMarks =
  /<(?:\/w:p|\/?w:fldSimple\b[^<>]*)>|<w:instrText\b[^<>]*>[^<]*<\/w:instrText>|<w:fldChar\b[^<>]*>(?:(?:<w:fldData\b[^<>]*>[^<]*<\/w:fldData>)?<\/w:fldChar>)?/g

/** The gaps of a form stay when they are empty. */
const form = /\bFORM(?:TEXT|CHECKBOX|DROPDOWN)\b|^<w:fldChar\b[^<>]*[^/<>]>$/

/** Those that begin and end in the same paragraph. */
function fieldsOf(xml: string): Field[] {
  const fields: Field[] = []
  let open: Field[] = []
  for (const { index, 0: markup } of xml.matchAll(fieldMarks)) {
    const [, kind] = /^<w:fldChar\b[^<>]*w:fldCharType="(\w+)"/.exec(markup) ?? []
    if (markup === '</w:p>') open = []
    if (kind === 'begin' || markup.startsWith('<w:fldSimple')) open.push({ start: index, end: index, marks: [] })
    const field = open.at(-1)
    field?.marks.push({ at: index, markup })
    if (!field || (kind !== 'end' && markup !== '</w:fldSimple>')) continue
    field.end = index + markup.length
    open.pop()
    if (!field.marks.some(({ markup }) => form.test(markup))) fields.push(field)
  }
  return fields
}

/** A field whose whole text goes must go with it: Word would write the text again. `now` is what the pieces become. */
export function emptiedFields(
  xml: string,
  pieces: readonly Piece[],
  now: readonly string[],
  revisions?: Revisions,
): Change[] {
  // How many letters stand above each piece, before and now.
  const [before, after] = [[0], [0]]
  pieces.forEach(({ text }, i) => {
    before.push((before[i] ?? 0) + text.length)
    after.push((after[i] ?? 0) + (now[i] ?? '').length)
  })
  return fieldsOf(xml).flatMap(({ start, end, marks }) => {
    const [first, next] = [firstFrom(pieces, start), firstFrom(pieces, end)]
    if (before[first] === before[next] || after[first] !== after[next]) return []
    return marks.map(({ at, markup }) => ({
      start: at,
      end: at + markup.length,
      markup: revisions ? goneMark(xml, at, markup, revisions) : '',
    }))
  })
}

function firstFrom(pieces: readonly Piece[], place: number): number {
  let [low, high] = [0, pieces.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((pieces[middle]?.start ?? 0) < place) low = middle + 1
    else high = middle
  }
  return low
}

function goneMark(xml: string, at: number, markup: string, revisions: Revisions): string {
  const mark = (kind: string) => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`
  if (markup === '</w:fldSimple>') return revisions.mark('del', mark('end'))
  if (!markup.startsWith('<w:fldSimple')) {
    return revisions.inRun('del', markup.replace(/(<\/?w:)instrText/g, '$1delInstrText'), runLook(xml, at))
  }
  const [, code = ''] = /w:instr="([^"]*)"/.exec(markup) ?? []
  const words = `<w:r><w:delInstrText xml:space="preserve">${code}</w:delInstrText></w:r>`
  return revisions.mark('del', mark('begin') + words + mark('separate'))
}
