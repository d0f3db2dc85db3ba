import type { PDFDocumentProxy } from 'pdfjs-dist'
import { asciiBytes, asciiOf, concatBytes } from '../../../../shared/basics/bytes'
import { newCanvas, type Pen } from '../../pictures/canvas'
import { stampKind } from './stamp'

/** What stands in a field of a form. */
export interface FieldValue {
  /** Of the field's place, as the reader names it: "7R". */
  id: string
  /** Left, bottom, right, top. */
  rect: number[]
  text: string
}

/**
 * The reader draws no values for which a form has no font, such as Chinese ones, and leaves it to the program that shows
 * the form. Many don't, and the field seems to be empty. So it gets a drawing of its value, in a further update of the
 * file. `before` is the length of the file before it was filled.
 */
export async function withDrawnValues(
  pdf: PDFDocumentProxy,
  before: number,
  values: FieldValue[],
): Promise<Uint8Array> {
  const saved = await pdf.saveDocument()
  const { added, table, size, facts, isLocked, isStream } = lastUpdate(saved, before)
  const undrawn = fieldsIn(added, values).filter(({ text, field }) => text && !/ \/AP /.test(field))
  if (undrawn.length === 0 || !size) return saved
  if (isLocked) return withLentDrawings(pdf, before, undrawn)
  const update = new Update(saved, size)
  for (const { number, start, field, text, width, height } of undrawn) {
    const { bits, w, h } = inkOf(drawn(text, width, height, field))
    const mask = await update.stream(
      `/Type /XObject /Subtype /Image /ImageMask true /BitsPerComponent 1 /Width ${w} /Height ${h} /Filter /FlateDecode`,
      new Uint8Array(
        await new Response(new Blob([bits]).stream().pipeThrough(new CompressionStream('deflate'))).arrayBuffer(),
      ),
    )
    const look = await update.stream(
      `/Type /XObject /Subtype /Form /BBox [0 0 ${width} ${height}] /Resources << /XObject << /V ${mask} 0 R>>>>`,
      asciiBytes(`${boxOf(field, width, height)}/Tx BMC q 0 g ${width} 0 0 ${height} 0 0 cm /V Do Q EMC`),
    )
    update.object(number, withLook(saved, before + start, field, `${look} 0 R`))
  }
  keepDrawings(saved, before, added)
  return update.finish(table, facts, isStream)
}

/** Else some programs would draw them anew, with a font that lacks the letters. */
function keepDrawings(saved: Uint8Array, before: number, added: string): void {
  const asked = added.indexOf('/NeedAppearances true')
  if (asked >= 0) saved.set(asciiBytes('null'), before + asked + '/NeedAppearances '.length)
}

/** What was added to a file when it was saved, a letter for each byte, and what its next update has to repeat. */
function lastUpdate(saved: Uint8Array, before: number) {
  const added = new TextDecoder('latin1').decode(saved.subarray(before))
  const table = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(added)?.[1])
  const trailer = asciiOf(saved.subarray(table)) // a decoder would take some bytes for others
  const facts = trailerFacts.flatMap(fact => fact.exec(trailer)?.[0] ?? []).join(' ')
  const size = facts.includes('/Root') ? Number(/\/Size (\d+)/.exec(trailer)?.[1]) : 0
  return { added, table, size, facts, isLocked: facts.includes('/Encrypt'), isStream: !trailer.startsWith('xref') }
}

const trailerFacts = [
  /\/Root \d+ \d+ R/,
  /\/Info \d+ \d+ R/,
  /\/Encrypt \d+ \d+ R/,
  /\/ID \[(?:\s*(?:\((?:[^\\)]|\\.)*\)|<[\da-f]*>))+\s*\]/is,
]

interface WrittenField extends FieldValue {
  number: number
  width: number
  height: number
  /** Its description in the file, and where that begins. */
  field: string
  start: number
}

function fieldsIn(added: string, values: FieldValue[]): WrittenField[] {
  return values.flatMap(({ id, rect, text }) => {
    const number = Number.parseInt(id, 10)
    const start = added.search(new RegExp(`(?<=(?:^|\\n)${number} 0 obj\\n)<<`))
    const [left = 0, bottom = 0, right = 0, top = 0] = rect
    const field = added.slice(start, added.indexOf('\nendobj', start))
    return start < 0 ? [] : [{ id, rect, text, number, width: right - left, height: top - bottom, field, start }]
  })
}

/** The description of a field, with its drawing. */
function withLook(saved: Uint8Array, start: number, field: string, look: string): Uint8Array {
  return concatBytes([saved.subarray(start, start + field.length - 2), asciiBytes(` /AP << /N ${look}>>>>`)])
}

/**
 * What is added to a locked file has to be locked in its way. The reader does that with pictures which it puts on a page:
 * fields take over their drawings, and the pictures go.
 */
async function withLentDrawings(pdf: PDFDocumentProxy, before: number, undrawn: WrittenField[]): Promise<Uint8Array> {
  for (const [i, { text, width, height, field }] of undrawn.entries()) {
    const pen = drawn(text, width, height, field)
    paintBox(pen, field)
    pdf.annotationStorage.setValue(`pdfjs_internal_editor_value_${i}`, {
      annotationType: stampKind,
      bitmapId: `value_${i}`,
      bitmap: await createImageBitmap(pen.canvas),
      pageIndex: 0,
      rect: [i, 0, i + 1, 1], // by which it is found again
      rotation: 0,
    })
  }
  const saved = await pdf.saveDocument()
  const { added, table, size, facts, isStream } = lastUpdate(saved, before)
  const update = new Update(saved, size)
  const objects = [...added.matchAll(/(?<=\n)(\d+) 0 obj\n(<<.*?)\nendobj/gs)]
  const stamps = objects.filter(([, , description = '']) => description.includes('/Subtype /Stamp'))
  for (const [i, { number, start, field }] of fieldsIn(added, undrawn).entries()) {
    const [stamp = ''] = stamps.find(([one]) => one.includes(`/Rect [${i} 0 ${i + 1} 1]`)) ?? []
    const look = /\/AP << \/N (\d+ \d+ R)/.exec(stamp)?.[1]
    if (look) update.object(number, withLook(saved, before + start, field, look))
  }
  const page = objects.find(([one]) => one.includes('/Annots ['))
  if (page) {
    const start = before + page.index + page[0].indexOf('<<')
    const description = asciiOf(saved.subarray(start, before + page.index + page[0].indexOf('\nendobj')))
    const gone = stamps.map(([, number]) => `${number} 0 R`)
    const kept = (list: string) => list.replace(/\d+ 0 R/g, one => (gone.includes(one) ? '' : one))
    update.object(Number(page[1]), asciiBytes(description.replace(/\/Annots \[[^\]]*\]/, kept)))
  }
  keepDrawings(saved, before, added)
  return update.finish(table, facts, isStream)
}

/** The colours of what a field has behind its value and around it, and how thick its edge is. */
function frameOf(field: string) {
  const [ground, edge] = [/\/BG \[([\d. ]+)\]/, /\/BC \[([\d. ]+)\]/].map(part => part.exec(field)?.[1]?.trim())
  return { ground, edge, thick: Number(/\/BS <<[^<>]*\/W ([\d.]+)/.exec(field)?.[1] ?? 1) }
}

/** Below what is drawn already. */
function paintBox(pen: Pen, field: string): void {
  const { ground, edge, thick } = frameOf(field)
  const { width, height } = pen.canvas
  const border = thick * dots
  pen.globalCompositeOperation = 'destination-over'
  pen.lineWidth = border
  pen.strokeStyle = cssOf(edge)
  pen.fillStyle = cssOf(ground)
  if (edge && thick) pen.strokeRect(border / 2, border / 2, width - border, height - border)
  if (ground) pen.fillRect(0, 0, width, height)
}

/** Grey, RGB or CMYK, each part from 0 to 1. */
function cssOf(colour = ''): string {
  const parts = colour.split(' ').map(Number)
  const [first = 0, , , black = 0] = parts
  const light = parts.length === 4 ? parts.slice(0, 3).map(part => (1 - part) * (1 - black)) : parts
  return `rgb(${(light.length === 3 ? light : [first, first, first]).map(part => part * 255).join(' ')})`
}

/** What the field has behind its value and around it. */
function boxOf(field: string, width: number, height: number): string {
  const { ground, edge, thick } = frameOf(field)
  const paint = (colour: string, signs: string[]) => `${colour} ${signs[colour.split(' ').length - 1]}`
  const inner = `${thick / 2} ${thick / 2} ${width - thick} ${height - thick} re S`
  return [
    ground && `q ${paint(ground, ['g', '', 'rg', 'k'])} 0 0 ${width} ${height} re f Q `,
    edge && thick && `q ${paint(edge, ['G', '', 'RG', 'K'])} ${thick} w ${inner} Q `,
  ]
    .filter(Boolean)
    .join('')
}

/** Objects behind the end of a file, by which it has new ones and others in the place of old ones. */
class Update {
  private readonly parts: Uint8Array[]
  private length = 0
  private readonly places = new Map<number, number>()

  constructor(
    file: Uint8Array,
    private next: number,
  ) {
    this.parts = []
    this.add(file)
  }

  private add(...parts: Uint8Array[]): void {
    this.parts.push(...parts)
    for (const { length } of parts) this.length += length
  }

  object(number: number, ...content: Uint8Array[]): void {
    this.places.set(number, this.length)
    this.add(asciiBytes(`${number} 0 obj\n`), ...content, asciiBytes('\nendobj\n'))
  }

  /** Answers its number. */
  stream(facts: string, bytes: Uint8Array): number {
    const number = this.next++
    this.object(number, asciiBytes(`<< ${facts} /Length ${bytes.length}>> stream\n`), bytes, asciiBytes('\nendstream'))
    return number
  }

  /** `isStream`: the file has its tables of objects in streams, and takes no others. */
  finish(earlier: number, facts: string, isStream: boolean): Uint8Array {
    const start = this.length
    if (isStream) this.places.set(this.next++, start)
    const places = [...this.places].sort(([one], [other]) => one - other)
    const all = `/Prev ${earlier} /Size ${this.next} ${facts}`
    if (isStream) {
      const table = new DataView(new ArrayBuffer(places.length * 6))
      for (const [i, [, place]] of places.entries()) {
        table.setUint8(i * 6, 1)
        table.setUint32(i * 6 + 1, place)
      }
      const index = places.map(([number]) => `${number} 1`).join(' ')
      const head = `${this.next - 1} 0 obj\n<< /Type /XRef ${all} /Index [${index}] /W [1 4 1] /Length ${table.byteLength}>> stream\n`
      this.add(asciiBytes(head), new Uint8Array(table.buffer), asciiBytes('\nendstream\nendobj\n'))
    } else {
      const lines = places.map(([number, place]) => `${number} 1\n${`${place}`.padStart(10, '0')} 00000 n \n`)
      this.add(asciiBytes(`xref\n${lines.join('')}trailer\n<< ${all}>>\n`))
    }
    this.add(asciiBytes(`startxref\n${start}\n%%EOF\n`))
    return concatBytes(this.parts)
  }
}

/** Dots to a point: as sharp as print. */
const dots = 5
const isManyLined = 4096

/** A text as its field would show it. `field` is its description in the file. */
function drawn(text: string, width: number, height: number, field: string): Pen {
  const [w, h] = [Math.max(8, Math.round(width * dots)), Math.max(8, Math.round(height * dots))]
  const pen = newCanvas({ w, h })
  const isLong = (Number(/\/Ff (\d+)/.exec(field)?.[1]) & isManyLined) !== 0
  const asked = Number(/([\d.]+) Tf/.exec(field)?.[1]) || (isLong ? 10 : Math.min(12, height * 0.65))
  const room = w - 4 * dots
  const setSize = (size: number) => (pen.font = `${size * dots}px Helvetica, Arial, sans-serif`)
  setSize(asked)
  if (!isLong) setSize(asked * Math.min(1, room / pen.measureText(text).width))
  const align = (['left', 'center', 'right'] as const)[Number(/\/Q (\d)/.exec(field)?.[1] ?? 0)] ?? 'left'
  pen.textAlign = align
  pen.textBaseline = 'middle'
  const x = { left: 2 * dots, center: w / 2, right: w - 2 * dots }[align]
  const lines = isLong ? text.split('\n').flatMap(line => wrapped(line, room, pen)) : [text]
  for (const [i, line] of lines.entries()) {
    pen.fillText(line, x, isLong ? (2 + asked * (0.6 + 1.2 * i)) * dots : h / 2)
  }
  return pen
}

/** A bit for each dot. */
function inkOf(pen: Pen) {
  const { width: w, height: h } = pen.canvas
  const { data } = pen.getImageData(0, 0, w, h)
  const row = Math.ceil(w / 8)
  const bits = new Uint8Array(row * h).fill(255)
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const at = y * row + (x >> 3)
      if ((data[(y * w + x) * 4 + 3] ?? 0) > 127) bits[at] = (bits[at] ?? 0) & ~(128 >> (x & 7))
    }
  }
  return { bits, w, h }
}

function wrapped(text: string, room: number, pen: Pen): string[] {
  const lines = ['']
  for (const word of text.match(/\p{Script=Han}|[^\s\p{Script=Han}]+\s*|\s+/gu) ?? []) {
    const line = lines.at(-1) ?? ''
    if (line && pen.measureText((line + word).trimEnd()).width > room) lines.push(word)
    else lines[lines.length - 1] = line + word
  }
  return lines
}
