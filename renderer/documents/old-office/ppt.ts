import { viewOf } from '../../../shared/basics/bytes'
import { damaged, openCompoundFile } from '../../../shared/office/compound-file'
import { translate } from '../../../shared/texts/translate'
import { ClosedFile } from '../closed-file'
import type { SlideLines } from '../slides'
import { pptxSlides } from '../slides'
import { TextBudget } from '../text-budget'
import { isZip } from '../zip'

/** Kinds of records, by the names that their format has for them. */
const kinds = {
  ...{
    slideList: 4080,
    slidePersist: 1011,
    drawing: 1036,
    textHeader: 3999,
    textChars: 4000,
    textBytes: 4008,
    outlineTextRef: 3998,
  },
  ...{ currentUser: 4086, userEdit: 4085, persistDirectory: 6002, shapeOptions: 0xf00b },
}
const locked = 0xf3d1c4df
const wordArt = 0xc0

interface PptRecord {
  kind: number
  /** Which one of its kind it is. */
  instance: number
  content: Uint8Array
}

/** The lines of each slide of a PowerPoint file of before 2007. New ones go by the same name. */
export function pptSlides(bytes: Uint8Array, budget = new TextBudget()): SlideLines[] {
  if (isZip(bytes)) return pptxSlides(bytes, budget)
  const file = openCompoundFile(bytes)
  const [show, user] = [file('powerpoint document'), file('current user')]
  if (!show || !user || recordAt(user, 0).kind !== kinds.currentUser)
    throw new Error(translate('这个 PPT 太旧了（PowerPoint 97 之前），读不出来'))
  if (numberAt(user, 12) === locked) throw new ClosedFile(translate('这个文件有密码保护，打不开'))
  const { main, places } = placesIn(show, numberAt(user, 16))
  const partOf = (id: number) => recordAt(show, places.get(id) ?? show.length).content
  const slides: { part: number; outline: (PptRecord | null)[] }[] = []
  for (const { kind, instance, content } of recordsIn(partOf(main), budget)) {
    if (kind !== kinds.slideList || instance !== 0) continue // masters and notes have lists of their own
    for (const record of recordsIn(content, budget)) {
      const outline = slides.at(-1)?.outline
      if (record.kind === kinds.slidePersist) slides.push({ part: numberAt(record.content, 0), outline: [] })
      else if (record.kind === kinds.textHeader)
        outline?.push(null) // a text may be missing
      else if (outline?.length && isText(record)) outline[outline.length - 1] = record
    }
  }
  return slides.map(({ part, outline }) => ({ lines: budget.isSpent ? [] : linesOf(partOf(part), outline, budget) }))
}

/** Titles and points stand in the outline of the whole show; the slide says where it has them. */
function linesOf(slide: Uint8Array, outline: (PptRecord | null)[], budget: TextBudget): string[] {
  const texts: string[] = []
  for (const record of recordsIn(slide, budget)) {
    const named = record.kind === kinds.outlineTextRef ? outline[numberAt(record.content, 0)] : record
    const found = record.kind === kinds.shapeOptions ? wordArtIn(record) : named && isText(named) ? textIn(named) : ''
    budget.take(found.length) // many records may hold or name the same text
    texts.push(found)
  }
  const lines = texts.flatMap(text => text.split(/[\r\n\x0b]/)).map(line => line.replace(/[\0-\x08\x0e-\x1f]/g, ''))
  return lines.filter(line => line.trim() && line !== '*') // which stands for the number of the slide
}

const isText = ({ kind }: PptRecord) => kind === kinds.textChars || kind === kinds.textBytes

const textIn = ({ kind, content }: PptRecord) => (kind === kinds.textChars ? wide : narrow).decode(content)

/** Letters that are drawn are an option of their shape. Options that are too long for the list follow it. */
function wordArtIn({ instance, content }: PptRecord): string {
  let start = 6 * instance
  for (let at = 0; at + 6 <= Math.min(6 * instance, content.length); at += 6) {
    const id = viewOf(content).getUint16(at, true)
    if (!(id & 0x8000)) continue
    const end = start + numberAt(content, at + 2)
    if ((id & 0x3fff) === wordArt) return wide.decode(content.subarray(start, end))
    start = end
  }
  return ''
}

/** Where the parts of the show lie, by their numbers. Each saving may append what was changed, and a list of that. */
function placesIn(show: Uint8Array, last: number): { main: number; places: Map<number, number> } {
  const places = new Map<number, number>()
  let main = 0
  let left = show.length // the lists of several savings don't lie in each other
  for (let at = last, before = show.length; at > 0; ) {
    const edit = recordAt(show, at)
    if (edit.kind !== kinds.userEdit || at >= before) throw damaged()
    main ||= numberAt(edit.content, 16)
    const list = recordAt(show, numberAt(edit.content, 12))
    if (list.kind !== kinds.persistDirectory) throw damaged()
    for (let i = 0; i + 4 <= list.content.length; ) {
      const run = numberAt(list.content, i)
      const [first, count] = [run & 0xfffff, run >>> 20]
      left -= 4 * (count + 1)
      if (left < 0) throw damaged()
      for (let n = 0; n < count; n++) {
        if (!places.has(first + n)) places.set(first + n, numberAt(list.content, i + 4 * (n + 1)))
      }
      i += 4 * (count + 1)
    }
    before = at
    at = numberAt(edit.content, 8)
  }
  return { main, places }
}

/** All the records in a part. What holds others has them right behind its head. */
function* recordsIn(part: Uint8Array, budget: TextBudget): Generator<PptRecord> {
  for (let at = 0; at + 8 <= part.length && !budget.isSpent; ) {
    budget.take(1) // many slides may name the same part
    const record = recordAt(part, at)
    yield record
    at += 8 + (((part[at] ?? 0) & 15) === 15 ? 0 : record.content.length)
  }
}

function recordAt(bytes: Uint8Array, at: number): PptRecord {
  const length = numberAt(bytes, at + 4)
  const head = numberAt(bytes, at)
  return { kind: head >>> 16, instance: (head & 0xffff) >> 4, content: bytes.subarray(at + 8, at + 8 + length) }
}

function numberAt(bytes: Uint8Array, at: number): number {
  if (at + 4 > bytes.length) throw damaged()
  return viewOf(bytes).getUint32(at, true)
}

const wide = new TextDecoder('utf-16le')
const narrow = new TextDecoder('latin1')
