// Metafiles of Windows, in which many companies keep their logo: lists of drawing calls, which no browser shows. Here the
// shapes, pictures and words among them become an SVG. The older kind (WMF) is read as if it were the newer one (EMF).
import { escapeXml } from '../../../../shared/office/write-xml'
import { colorOfChannels } from '../../../../shared/slides/colors'

/** The number of a drawing call, its values, and the bytes of a picture or a text that come with it. */
type Call = [type: number, values: Int32Array, bytes: Buffer]

/** The drawing calls that are heeded, by their numbers. Those for lines and curves are in `drawLines`. */
const calls = {
  windowSize: 9,
  windowAt: 10,
  viewSize: 11,
  viewAt: 12,
  fillRule: 19,
  textAlign: 22,
  textColor: 24,
  moveTo: 27,
  save: 33,
  restore: 34,
  setWorld: 35,
  changeWorld: 36,
  select: 37,
  makePen: 38,
  makeBrush: 39,
  ellipse: 42,
  rectangle: 43,
  roundedRectangle: 44,
  lineTo: 54,
  beginPath: 59,
  endPath: 60,
  closeLine: 61,
  fillPath: 62,
  fillAndStrokePath: 63,
  strokePath: 64,
  drawPicture: 81,
  makeFont: 82,
  drawText: 84,
  makeWidePen: 95,
} as const

/** As SVG has it: a to f. */
type Matrix = [number, number, number, number, number, number]

/** Brushes, pens and fonts, as the attributes that shapes and words get from them. */
interface Tools {
  fill: string
  stroke: string
  font: string
}

const unmoved: Matrix = [1, 0, 0, 1, 0, 0]

/** None when the bytes are no such file, or when nothing in it can be drawn. */
export function metafileToSvg(bytes: Uint8Array): string | undefined {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  if (file.length < 40) return undefined
  const isNewer = file.length >= 88 && file.toString('latin1', 40, 44) === ' EMF'
  const [left = 0, top = 0, right = 0, bottom = 0] = isNewer ? frameOf(file) : windowOf(file)
  const [w, h] = [right - left, bottom - top]
  if (!(w && h)) return undefined
  const drawing = isNewer ? new Drawing([0, 0], [1, 1]) : new Drawing([left, top], [w, h])
  for (const call of isNewer ? newerCalls(file) : olderCalls(file)) drawing.play(call)
  const shapes = drawing.shapes.join('')
  const view = [Math.min(left, right), Math.min(top, bottom), Math.abs(w), Math.abs(h)].join(' ')
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${view}" preserveAspectRatio="none"`
  return shapes ? `${svg} width="${Math.abs(w)}" height="${Math.abs(h)}">${shapes}</svg>` : undefined
}

/** The file has its picture's sides in hundredths of a millimetre, and the size of a screen in both units. */
function frameOf(file: Buffer): number[] {
  const scales = [72, 76].map(at => file.readInt32LE(at) / (file.readInt32LE(at + 8) || 1) / 100)
  return [0, 1, 2, 3].map(i => file.readInt32LE(24 + 4 * i) * (scales[i % 2] ?? 0))
}

function* newerCalls(file: Buffer): Generator<Call> {
  for (let at = 0; at + 8 <= file.length; ) {
    const size = file.readUInt32LE(at + 4)
    if (size < 8 || at + size > file.length) return
    const values = file.buffer.slice(file.byteOffset + at + 8, file.byteOffset + at + size - (size % 4))
    yield [file.readUInt32LE(at), new Int32Array(values), file.subarray(at, at + size)]
    at += size
  }
}

const placeable = 0x9ac6cdd7

/** The sides of an older file's picture: from the head that most have, or what the drawing says of itself. */
function windowOf(file: Buffer): number[] {
  if (file.readUInt32LE(0) === placeable) return [6, 8, 10, 12].map(at => file.readInt16LE(at))
  if (![1, 2].includes(file.readUInt16LE(0)) || file.readUInt16LE(2) !== 9) return []
  let [left, top] = [0, 0]
  for (const [type, [x = 0, y = 0]] of olderCalls(file)) {
    if (type === calls.windowAt) [left, top] = [x, y]
    if (type === calls.windowSize) return [left, top, left + x, top + y]
  }
  return []
}

/** Calls of the older kind that have the values of the newer one, but backwards. */
const backwards = new Map<number, number>([
  [0x01e, calls.save],
  [0x106, calls.fillRule],
  [0x127, calls.restore],
  [0x12d, calls.select],
  [0x20b, calls.windowAt],
  [0x20c, calls.windowSize],
  [0x213, calls.lineTo],
  [0x214, calls.moveTo],
  [0x418, calls.ellipse],
  [0x41b, calls.rectangle],
  [0x61c, calls.roundedRectangle],
])

function* olderCalls(file: Buffer): Generator<Call> {
  /** Which places for pens, brushes and the like are taken: a new one gets the first that is free. */
  const taken: boolean[] = []
  for (let at = file.readUInt32LE(0) === placeable ? 40 : 18; at + 6 <= file.length; ) {
    const [size, kind] = [2 * file.readUInt32LE(at), file.readUInt16LE(at + 4)]
    if (size < 6 || at + size > file.length) return
    const record = file.subarray(at + 6, at + size)
    const words = Array.from({ length: record.length >> 1 }, (_, i) => record.readInt16LE(2 * i))
    const [first = 0, second = 0, third = 0] = words
    const call = (type: number, ...values: number[]): Call => [type, Int32Array.from(values), record]
    const color = (i: number) => ((words[i] ?? 0) & 0xffff) | ((words[i + 1] ?? 0) << 16)
    at += size
    const like = backwards.get(kind)
    if (like) yield call(like, ...words.reverse())
    else if (kind === 0x1f0) taken[first] = false
    else if (kind === 0x324 || kind === 0x325) yield call(kind === 0x324 ? 3 : 4, 0, 0, 0, 0, ...words)
    else if (kind === 0x538) yield call(8, 0, 0, 0, 0, first, 0, ...words.slice(1))
    else if (kind === 0xf43 || kind === 0xb41) {
      const place = kind === 0xf43 ? 7 : 6
      const [h = 0, w = 0, y = 0, x = 0] = words.slice(place)
      yield [bitmap, Int32Array.of(x, y, w, h), record.subarray(2 * place + 8)]
    } else if ([0x2fa, 0x2fb, 0x2fc, 0x0f7, 0x1f9, 0x142, 0x6ff].includes(kind)) {
      const free = [...taken, false].indexOf(false)
      taken[free] = true
      if (kind === 0x2fa) yield call(calls.makePen, free, first, second, third, color(3))
      if (kind === 0x2fc) yield call(calls.makeBrush, free, first, color(1))
    }
  }
}

/** Stands for the several calls that draw one. */
const bitmap = -1

class Drawing {
  readonly shapes: string[] = []
  private readonly tools: (Partial<Tools> | undefined)[] = []
  private readonly saved: Drawing['state'][] = []
  private state
  private path = ''
  private isInPath = false
  /** Where the last line ended. */
  private at: number[] = [0, 0]

  /** The picture shows what lies in this window at first. */
  constructor(at: number[], size: number[]) {
    const tools: Tools = { fill: '#FFFFFF', stroke: penOf(0, 0), font: 'font-size="12"' }
    const window = { windowAt: at, windowSize: size, viewAt: at, viewSize: size }
    this.state = { ...tools, ...window, world: unmoved, ink: '#000000', align: 0, rule: 'evenodd' }
  }

  play([type, values, bytes]: Call): void {
    const act = this.acts[type]
    if (act) act(values, bytes)
    else this.drawLines(type, values)
  }

  /** What each call does, by its number. */
  private readonly acts: Record<number, (values: Int32Array, bytes: Buffer) => unknown> = {
    [calls.windowSize]: ([w = 0, h = 0]) => (this.state.windowSize = [w, h]),
    [calls.windowAt]: ([x = 0, y = 0]) => (this.state.windowAt = [x, y]),
    [calls.viewSize]: ([w = 0, h = 0]) => (this.state.viewSize = [w, h]),
    [calls.viewAt]: ([x = 0, y = 0]) => (this.state.viewAt = [x, y]),
    [calls.fillRule]: values => (this.state.rule = values.at(-1) === 1 ? 'evenodd' : 'nonzero'),
    [calls.textAlign]: ([align = 0]) => (this.state.align = align),
    [calls.textColor]: ([color]) => (this.state.ink = colorOf(color)),
    [calls.moveTo]: ([x = 0, y = 0]) => {
      this.at = [x, y]
      if (this.isInPath) this.path += `M${x} ${y}`
    },
    [calls.save]: () => this.saved.push({ ...this.state }),
    [calls.restore]: ([a = 0]) => (this.state = this.saved.splice(a < 0 ? a : a - 1)[0] ?? this.state),
    [calls.setWorld]: values => (this.state.world = matrixIn(values)),
    [calls.changeWorld]: values => {
      const [given, { world }] = [matrixIn(values), this.state]
      const ways = [unmoved, times(given, world), times(world, given), given]
      this.state.world = ways[(values[6] ?? 0) - 1] ?? world
    },
    [calls.select]: ([a = 0]) => Object.assign(this.state, a < 0 ? stock[a & 0xffff] : this.tools[a]),
    [calls.makePen]: ([a = 0, style, width, , color]) => (this.tools[a] = { stroke: penOf(style, width, color) }),
    [calls.makeWidePen]: values => (this.tools[values[0] ?? 0] = { stroke: penOf(values[5], values[6], values[8]) }),
    [calls.makeBrush]: ([a = 0, style, color]) => (this.tools[a] = { fill: style === 1 ? 'none' : colorOf(color) }),
    [calls.makeFont]: ([a = 0, height = 0, , , , weight = 0], bytes) => {
      const face = escapeXml(bytes.toString('utf16le', 40, 104).replace(/\0.*$/s, ''))
      const look = `font-family="${face}" font-weight="${weight >= 600 ? 'bold' : 'normal'}"`
      this.tools[a] = { font: `font-size="${Math.abs(height)}" ${look}` }
    },
    [calls.ellipse]: ([a = 0, b = 0, c = 0, d = 0]) => {
      const arc = `A${(c - a) / 2} ${(d - b) / 2} 0 0 0 `
      this.draw(`M${a} ${(b + d) / 2}${arc}${c} ${(b + d) / 2}${arc}${a} ${(b + d) / 2}Z`, true)
    },
    [calls.rectangle]: values => this.drawBox(values),
    [calls.roundedRectangle]: values => this.drawBox(values),
    [calls.lineTo]: ([x = 0, y = 0]) => this.follow('L', [x, y]),
    [calls.beginPath]: () => (this.isInPath = true),
    [calls.endPath]: () => (this.isInPath = false),
    [calls.closeLine]: () => (this.path += 'Z'),
    [calls.fillPath]: () => this.paint(true, false),
    [calls.fillAndStrokePath]: () => this.paint(true, true),
    [calls.strokePath]: () => this.paint(false, true),
    [calls.drawPicture]: (values, bytes) => {
      const [info = 0, infoSize = 0, bits = 0, bitsSize = 0] = values.slice(10)
      const parts = [bytes.subarray(info, info + infoSize), bytes.subarray(bits, bits + bitsSize)]
      const box = [4, 5, 16, 17].map(i => values[i] ?? 0)
      this.picture(box, Buffer.concat(parts))
    },
    [bitmap]: (values, bytes) => this.picture([...values], bytes),
    [calls.drawText]: (values, bytes) => {
      const { align, font, ink } = this.state
      const [x = 0, y = 0, letters = 0, at = 0] = values.slice(7)
      const words = escapeXml(bytes.toString('utf16le', at, at + 2 * letters).trim())
      const anchor = { 2: 'end', 6: 'middle' }[align & 6] ?? 'start'
      const line = (align & 24) === 24 ? 'auto' : 'text-before-edge'
      const look = `${font} fill="${ink}" text-anchor="${anchor}" dominant-baseline="${line}"`
      if (words) this.shapes.push(`<text ${this.place()} x="${x}" y="${y}" ${look}>${words}</text>`)
    },
  }

  private drawBox([left = 0, top = 0, right = 0, bottom = 0]: Int32Array): void {
    this.draw(`M${left} ${top}H${right}V${bottom}H${left}Z`, true)
  }

  /** The kinds from 85 on are those from 2 on with small numbers. Those from 7 on have several lines. */
  private drawLines(type: number, values: Int32Array): void {
    const isSmall = type >= 85 && type <= 91
    const kind = isSmall ? type - 83 : type
    if (kind < 2 || kind > 8) return
    const counts = kind >= 7 ? values.slice(6, 6 + (values[4] ?? 0)) : values.slice(4, 5)
    const rest = values.slice(kind >= 7 ? 6 + counts.length : 5)
    const numbers = Array.from(isSmall ? new Int16Array(rest.buffer) : rest)
    const command = kind === 2 || kind === 5 ? 'C' : 'L'
    if (kind === 5 || kind === 6) {
      this.follow(command, numbers.slice(0, 2 * (counts[0] ?? 0)))
      return
    }
    const isClosed = kind === 3 || kind === 8
    let from = 0
    const lines = Array.from(counts, count => {
      const [x, y, ...others] = numbers.slice(from, (from += 2 * count))
      return others.length > 0 ? `M${x} ${y}${command}${others.join(' ')}${isClosed ? 'Z' : ''}` : ''
    })
    this.draw(lines.join(''), isClosed)
  }

  /** Goes on from where the last line ended. */
  private follow(command: string, points: number[]): void {
    this.draw(`${this.path ? '' : `M${this.at.join(' ')}`}${command}${points.join(' ')}`, false)
    this.at = points.slice(-2)
  }

  private draw(outline: string, fills: boolean): void {
    this.path += outline
    if (!this.isInPath) this.paint(fills, true)
  }

  private paint(fills: boolean, strokes: boolean): void {
    const [fill, stroke] = [fills ? this.state.fill : 'none', strokes ? this.state.stroke : '']
    if (this.path && (fill !== 'none' || stroke))
      this.shapes.push(
        `<path ${this.place()} d="${this.path}" fill="${fill}" fill-rule="${this.state.rule}"${stroke}/>`,
      )
    this.path = ''
  }

  /** A bitmap without the head that it would have as a file. */
  private picture([x, y, w, h]: number[], bytes: Buffer): void {
    if (bytes.length < 40) return
    const [bits, masks] = [bytes.readUInt16LE(14), bytes.readUInt32LE(16) === 3 ? 12 : 0]
    const colors = bytes.readUInt32LE(32) || (bits <= 8 ? 2 ** bits : 0)
    const head = Buffer.alloc(14)
    head.write('BM')
    head.writeUInt32LE(14 + bytes.length, 2)
    head.writeUInt32LE(14 + 40 + masks + 4 * Math.min(colors, 256), 10)
    const href = `data:image/bmp;base64,${Buffer.concat([head, bytes]).toString('base64')}`
    const box = `x="${x}" y="${y}" width="${w}" height="${h}" preserveAspectRatio="none"`
    this.shapes.push(`<image ${this.place()} ${box} href="${href}"/>`)
  }

  private place(): string {
    const { windowAt, windowSize, viewAt, viewSize, world } = this.state
    const scale = viewSize.map((side, i) => side / (windowSize[i] || 1))
    const [x = 0, y = 0] = windowAt
    return `transform="translate(${viewAt}) scale(${scale}) translate(${-x} ${-y}) matrix(${world})"`
  }
}

const colorOf = (value = 0) => colorOfChannels([value & 255, (value >> 8) & 255, (value >> 16) & 255])

/** The thinnest is as thin as a screen has lines. */
function penOf(style = 0, width = 0, color = 0): string {
  const line = width > 0 ? `stroke-width="${width}"` : 'vector-effect="non-scaling-stroke"'
  return (style & 15) === 5 ? '' : ` stroke="${colorOf(color)}" ${line}`
}

/** Brushes and pens that every program has without making them. */
const stock: Partial<Tools>[] = [
  ...['#FFFFFF', '#C0C0C0', '#808080', '#404040', '#000000', 'none'].map(fill => ({ fill })),
  ...[penOf(0, 0, 0xffffff), penOf(), ''].map(stroke => ({ stroke })),
]

function matrixIn(values: Int32Array): Matrix {
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = new Float32Array(values.slice().buffer)
  return [a, b, c, d, e, f]
}

/** First one, then the other. */
function times([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + b * i, a * h + b * j, c * g + d * i, c * h + d * j, e * g + f * i + k, e * h + f * j + l]
}
