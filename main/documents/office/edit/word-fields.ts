import { FieldCommands } from '../../../../shared/office/field-commands'
import { type TextPiece, textOf } from '../../../../shared/office/text-lines'
import type { Revisions } from './revisions'
import type { Change } from './text-pieces'
import { runLook } from './word-runs'

/** Text that Word writes itself: a citation, a reference to a figure, a date. */
interface Field {
  start: number
  end: number
  /** What makes it a field, without its text. Other fields may stand in its command. */
  marks: { at: number; markup: string }[]
}

const fieldMarks =
  /<(?:\/w:p|\/?w:fldSimple\b[^<>]*)>|<w:(?:instrText|t)\b[^<>]*>[^<]*<\/w:(?:instrText|t)>|<w:fldChar\b[^<>]*>(?:(?:<w:fldData\b[^<>]*>[^<]*<\/w:fldData>)?<\/w:fldChar>)?/g

/**
 * What Word takes from elsewhere, such as a list of customers or the clock, whenever it shows or prints the document. Where
 * another text is wanted, it has to be a text. References and contents are worked out again from the document itself.
 */
const toldByOthers = /(?:^<w:instrText\b[^<>]*>|w:instr=")\s*(?:IF|MERGE\w+|\w*DATE|TIME|AUTHOR|DOC\w+)\b/

/** The gaps of a form stay when they are empty. */
const form = /\bFORM(?:TEXT|CHECKBOX|DROPDOWN)\b|^<w:fldChar\b[^<>]*[^/<>]>$/

/** Those that begin and end in the same paragraph. */
function fieldsOf(xml: string): Field[] {
  const fields: Field[] = []
  let open: Field[] = []
  const commands = new FieldCommands()
  for (const { index, 0: markup } of xml.matchAll(fieldMarks)) {
    const [, kind] = /^<w:fldChar\b[^<>]*w:fldCharType="(\w+)"/.exec(markup) ?? []
    if (markup === '</w:p>') {
      open = []
      commands.endParagraph()
    }
    if (markup.startsWith('<w:t') && !commands.areRead) continue
    if (kind) commands.pass(kind)
    if (kind === 'begin' || markup.startsWith('<w:fldSimple')) open.push({ start: index, end: index, marks: [] })
    const field = open.at(-1)
    field?.marks.push({ at: index, markup })
    if (!field || (kind !== 'end' && markup !== '</w:fldSimple>')) continue
    field.end = index + markup.length
    open.pop()
    if (commands.areRead) open.at(-1)?.marks.push(...field.marks)
    else if (!field.marks.some(({ markup }) => form.test(markup))) fields.push(field)
  }
  return fields
}

export const fieldsToldByOthers = (xml: string) =>
  fieldsOf(xml).filter(({ marks }) => marks.slice(0, 2).some(({ markup }) => toldByOthers.test(markup)))

/** What the pieces of a line become: another text for such a field comes behind it. */
export function besideFields(old: readonly TextPiece[], now: TextPiece[], fields: readonly Field[]): TextPiece[] {
  const [first = 0, last = 0] = [old[0]?.start, old.at(-1)?.end]
  for (const { start, end } of fields.filter(field => field.start >= first && field.end <= last)) {
    const inner = now.slice(firstFrom(now, start + 1), firstFrom(now, end))
    const behind = now[firstFrom(now, end)]
    if (!behind || inner.every(({ text }, i) => text === old[firstFrom(old, start + 1) + i]?.text)) continue
    behind.text = textOf(inner) + behind.text
    for (const piece of inner) piece.text = ''
  }
  return now
}

/** A field whose whole text goes must go with it: Word would write the text again. `now` is what the pieces become. */
export function emptiedFields(
  xml: string,
  pieces: readonly TextPiece[],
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
    const [first, next] = [firstFrom(pieces, start + 1), firstFrom(pieces, end)]
    if (before[first] === before[next] || after[first] !== after[next]) return []
    return marks.map(({ at, markup }) => ({
      start: at,
      end: at + markup.length,
      markup: revisions ? goneMark(xml, at, markup, revisions) : '',
    }))
  })
}

function firstFrom(pieces: readonly TextPiece[], place: number): number {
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
