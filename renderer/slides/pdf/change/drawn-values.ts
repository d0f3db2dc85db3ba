import { newCanvas, type Pen } from '../../pictures/canvas'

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
export async function withDrawnValues(saved: Uint8Array, before: number, values: FieldValue[]): Promise<Uint8Array> {
  const added = new TextDecoder('latin1').decode(saved.subarray(before)) // a letter for each byte
  const table = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(added)?.[1])
  const trailer = added.slice(table - before)
  const [size, root, info] = [/\/Size (\d+)/, /\/Root (\d+ \d+ R)/, /\/Info (\d+ \d+ R)/].map(
    part => part.exec(trailer)?.[1],
  )
  if (!size || !root || trailer.includes('/Encrypt ')) return saved
  const update = new Update(saved, Number(size))
  for (const { id, rect, text } of values) {
    const number = Number.parseInt(id, 10)
    const start = added.search(new RegExp(`(?<=(?:^|\\n)${number} 0 obj\\n)<<`))
    const end = added.indexOf('\nendobj', start)
    const field = added.slice(start, end)
    if (start < 0 || !text || / \/AP /.test(field)) continue
    const [left = 0, bottom = 0, right = 0, top = 0] = rect
    const [width, height] = [right - left, top - bottom]
    const { bits, w, h } = drawn(text, width, height, field)
    const mask = await update.stream(
      `/Type /XObject /Subtype /Image /ImageMask true /BitsPerComponent 1 /Width ${w} /Height ${h} /Filter /FlateDecode`,
      new Uint8Array(
        await new Response(new Blob([bits]).stream().pipeThrough(new CompressionStream('deflate'))).arrayBuffer(),
      ),
    )
    const look = await update.stream(
      `/Type /XObject /Subtype /Form /BBox [0 0 ${width} ${height}] /Resources << /XObject << /V ${mask} 0 R>>>>`,
      latin(`${boxOf(field, width, height)}/Tx BMC q 0 g ${width} 0 0 ${height} 0 0 cm /V Do Q EMC`),
    )
    update.object(number, saved.slice(before + start, before + end - 2), latin(` /AP << /N ${look} 0 R>>>>`))
  }
  if (update.isEmpty) return saved
  // Else some programs would draw them anew, with a font that lacks the letters.
  const asked = added.indexOf('/NeedAppearances true')
  if (asked >= 0) saved.set(latin('null'), before + asked + '/NeedAppearances '.length)
  return update.finish(table, `/Root ${root}${info ? ` /Info ${info}` : ''}`, !trailer.startsWith('xref'))
}

/** What the field has behind its value and around it. */
function boxOf(field: string, width: number, height: number): string {
  const [ground, edge] = [/\/BG \[([\d. ]+)\]/, /\/BC \[([\d. ]+)\]/].map(part => part.exec(field)?.[1]?.trim())
  const paint = (colour: string, signs: string[]) => `${colour} ${signs[colour.split(' ').length - 1]}`
  const thick = Number(/\/BS <<[^<>]*\/W ([\d.]+)/.exec(field)?.[1] ?? 1)
  const inner = `${thick / 2} ${thick / 2} ${width - thick} ${height - thick} re S`
  return [
    ground && `q ${paint(ground, ['g', '', 'rg', 'k'])} 0 0 ${width} ${height} re f Q `,
    edge && thick && `q ${paint(edge, ['G', '', 'RG', 'K'])} ${thick} w ${inner} Q `,
  ]
    .filter(Boolean)
    .join('')
}

const latin = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))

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

  get isEmpty(): boolean {
    return this.places.size === 0
  }

  private add(...parts: Uint8Array[]): void {
    this.parts.push(...parts)
    for (const { length } of parts) this.length += length
  }

  object(number: number, ...content: Uint8Array[]): void {
    this.places.set(number, this.length)
    this.add(latin(`${number} 0 obj\n`), ...content, latin('\nendobj\n'))
  }

  /** Answers its number. */
  stream(facts: string, bytes: Uint8Array): number {
    const number = this.next++
    this.object(number, latin(`<< ${facts} /Length ${bytes.length}>> stream\n`), bytes, latin('\nendstream'))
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
      this.add(latin(head), new Uint8Array(table.buffer), latin('\nendstream\nendobj\n'))
    } else {
      const lines = places.map(([number, place]) => `${number} 1\n${`${place}`.padStart(10, '0')} 00000 n \n`)
      this.add(latin(`xref\n${lines.join('')}trailer\n<< ${all}>>\n`))
    }
    this.add(latin(`startxref\n${start}\n%%EOF\n`))
    const file = new Uint8Array(this.length)
    let at = 0
    for (const part of this.parts) {
      file.set(part, at)
      at += part.length
    }
    return file
  }
}

/** Dots to a point: as sharp as print. */
const dots = 5
const isManyLined = 4096

/** A text as its field would show it, a bit for each dot. `field` is its description in the file. */
function drawn(text: string, width: number, height: number, field: string) {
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
