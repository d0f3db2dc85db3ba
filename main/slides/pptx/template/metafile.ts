// Windows' enhanced metafiles, in which many companies keep their logo: a list of drawing calls, of which a browser can
// show none. Here they become an SVG. What draws no outline, picture or text is passed over.
import { escapeXml } from '../../../../shared/office/write-xml'
import { colorOfChannels } from '../../../../shared/slides/colors'
import { wmfToEmf } from './wmf'

type Point = [x: number, y: number]
/** As SVG has it: a to f. */
type Matrix = [number, number, number, number, number, number]

interface Tool {
  /** None for a pen or a brush that leaves nothing. */
  color?: string
  width?: number
  face?: string
  size?: number
  bold?: boolean
}

interface State {
  brush: Tool
  pen: Tool
  font: Tool
  textColor: string
  /** Where text stands from its point: left, right or in the middle, and whether on the line or below. */
  textAlign: number
  isEvenOdd: boolean
  mapMode: number
  world: Matrix
  windowAt: Point
  windowSize: Point
  viewAt: Point
  viewSize: Point
}

const mostRecords = 200_000

/** How the colours of a picture go with those beneath it, where they don't replace them. */
const [lightened, darkened, inverted] = [0xee0086, 0x8800c6, 0x660046]
const identity: Matrix = [1, 0, 0, 1, 0, 0]
const [pens, brushes, fonts] = [{ color: '#000000' }, { color: '#FFFFFF' }, { size: 12 }]

/** Those that every program has without making them. */
const stock: Record<number, Tool> = {
  0: { color: '#FFFFFF' },
  1: { color: '#C0C0C0' },
  2: { color: '#808080' },
  3: { color: '#404040' },
  4: { color: '#000000' },
  5: {},
  6: { color: '#FFFFFF' },
  7: { color: '#000000' },
  8: {},
}

/** Millimetres to a unit in the modes that have a fixed one. Their y axis runs upwards. */
const unitOf: Record<number, number> = { 2: 0.1, 3: 0.01, 4: 0.254, 5: 0.0254, 6: 25.4 / 1440 }

/** None when the bytes are no such file, or when nothing in it can be drawn. */
export function metafileToSvg(given: Uint8Array): string | undefined {
  const bytes = wmfToEmf(given) ?? given
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (file.byteLength < 88 || file.getUint32(0, true) !== 1 || file.getUint32(40, true) !== 0x464d4520) return undefined
  const drawing = new Drawing(file)
  try {
    let at = 0
    for (let count = 0; at + 8 <= file.byteLength && count < mostRecords; count++) {
      const [type, size] = [file.getUint32(at, true), file.getUint32(at + 4, true)]
      if (type === 14 || size < 8 || at + size > file.byteLength) break
      drawing.play(type, new DataView(bytes.buffer, bytes.byteOffset + at, size))
      at += size
    }
  } catch (error) {
    // A record that ends too early: what came before it is there.
    if (!(error instanceof RangeError)) throw error
  }
  return drawing.svg()
}

class Drawing {
  private readonly shown: string[] = []
  /** Those that are to be drawn together, as the last one has its shape from another. */
  private pictures: { place: string; href: string; mode: number }[] = []
  private readonly tools = new Map<number, Tool>()
  private readonly saved: State[] = []
  private state: State = {
    brush: brushes,
    pen: pens,
    font: fonts,
    textColor: '#000000',
    textAlign: 0,
    isEvenOdd: true,
    mapMode: 1,
    world: identity,
    windowAt: [0, 0],
    windowSize: [1, 1],
    viewAt: [0, 0],
    viewSize: [1, 1],
  }
  private at: Point = [0, 0]
  /** What has been drawn since a path was begun. */
  private path = ''
  private isInPath = false
  /** Device units to a millimetre. */
  private readonly perMillimetre: Point
  /** What the picture shows, in device units. */
  private readonly frame: number[]

  constructor(header: DataView) {
    const [w, h, mmW, mmH] = [72, 76, 80, 84].map(at => header.getInt32(at, true)) as [number, number, number, number]
    this.perMillimetre = [w / (mmW || 1), h / (mmH || 1)]
    this.frame = [24, 28, 32, 36].map((at, i) => (header.getInt32(at, true) / 100) * (this.perMillimetre[i % 2] ?? 1))
  }

  svg(): string | undefined {
    const [left = 0, top = 0, right = 0, bottom = 0] = this.frame.map(round)
    const [w, h] = [right - left, bottom - top]
    if (this.shown.length === 0 || !(w > 0) || !(h > 0)) return undefined
    const box = `viewBox="${left} ${top} ${w} ${h}" width="${w}" height="${h}"`
    return `<svg xmlns="http://www.w3.org/2000/svg" ${box} preserveAspectRatio="none">${this.shown.join('')}</svg>`
  }

  play(type: number, record: DataView): void {
    const { state } = this
    const int = (at: number) => record.getInt32(at, true)
    const point = (at: number): Point => [int(at), int(at + 4)]
    const color = (at: number) =>
      colorOfChannels([record.getUint8(at), record.getUint8(at + 1), record.getUint8(at + 2)])
    const lines = linesOf(type, record)
    if (lines) this.drawLines(type, lines)
    switch (type) {
      case 9:
        state.windowSize = point(8)
        break
      case 10:
        state.windowAt = point(8)
        break
      case 11:
        state.viewSize = point(8)
        break
      case 12:
        state.viewAt = point(8)
        break
      case 17:
        state.mapMode = int(8)
        break
      case 19:
        state.isEvenOdd = int(8) === 1
        break
      case 22:
        state.textAlign = int(8)
        break
      case 24:
        state.textColor = color(8)
        break
      case 27:
        this.moveTo(point(8))
        break
      case 31:
      case 32: {
        const size = type === 31 ? 'viewSize' : 'windowSize'
        const [w, h] = state[size]
        state[size] = [(w * int(8)) / (int(12) || 1), (h * int(16)) / (int(20) || 1)]
        break
      }
      case 33:
        this.saved.push({ ...state })
        break
      case 34: {
        const count = int(8) < 0 ? -int(8) : this.saved.length - int(8) + 1
        const [old] = this.saved.splice(-count)
        if (old) this.state = old
        break
      }
      case 35:
        state.world = matrixAt(record, 8)
        break
      case 36: {
        const [given, mode] = [matrixAt(record, 8), int(32)]
        state.world = [identity, times(given, state.world), times(state.world, given), given][mode - 1] ?? state.world
        break
      }
      case 37:
        this.select(record.getUint32(8, true))
        break
      case 38:
        this.tools.set(int(8), (int(12) & 15) === 5 ? { width: 0 } : { width: int(16), color: color(24) })
        break
      case 39:
        this.tools.set(int(8), int(12) === 1 ? {} : { color: color(16) })
        break
      case 40:
        this.tools.delete(int(8))
        break
      case 82: {
        const face = textAt(record, 40, 32).replace(/\0.*$/s, '')
        this.tools.set(int(8), { face, size: Math.abs(int(12)), bold: int(28) >= 600 })
        break
      }
      case 95:
        this.tools.set(int(8), (int(28) & 15) === 5 ? { width: 0 } : { width: int(32), color: color(40) })
        break
      case 42:
        this.ellipse(point(8), point(16))
        break
      case 43:
      case 44:
        this.rectangle(point(8), point(16))
        break
      case 54:
        this.follow('L', [point(8)])
        if (!this.isInPath) this.paint(false, true)
        break
      case 59:
        this.isInPath = true
        this.path = ''
        break
      case 60:
        this.isInPath = false
        break
      case 61:
        this.path += 'Z'
        break
      case 62:
      case 63:
      case 64:
        this.paint(type !== 64, type !== 62)
        break
      case 81:
        this.picture(record)
        break
      case 84:
        this.text(record)
        break
    }
  }

  private select(index: number): void {
    const tool = index >= 0x80000000 ? stock[index - 0x80000000] : this.tools.get(index)
    if (!tool) return
    const isPen = index >= 0x80000000 ? index - 0x80000000 > 5 : tool.width !== undefined
    this.state[tool.size === undefined ? (isPen ? 'pen' : 'brush') : 'font'] = tool
  }

  /** From units of the file to those of the device. */
  private matrix(): Matrix {
    const { mapMode, world, windowAt, windowSize, viewAt, viewSize } = this.state
    const unit = unitOf[mapMode]
    const [x, y] = unit
      ? [unit * this.perMillimetre[0], -unit * this.perMillimetre[1]]
      : mapMode < 7
        ? [1, 1]
        : [viewSize[0] / (windowSize[0] || 1), viewSize[1] / (windowSize[1] || 1)]
    return times(world, [x, 0, 0, y, viewAt[0] - x * windowAt[0], viewAt[1] - y * windowAt[1]])
  }

  private placed([x, y]: Point): string {
    const [a, b, c, d, e, f] = this.matrix()
    return `${round(a * x + c * y + e)} ${round(b * x + d * y + f)}`
  }

  private moveTo(to: Point): void {
    this.at = to
    if (this.isInPath) this.path += `M${this.placed(to)}`
  }

  /** Goes on from where the last line ended. */
  private follow(command: 'L' | 'C', points: Point[]): void {
    if (!this.isInPath || !this.path) this.path = `${this.isInPath ? this.path : ''}M${this.placed(this.at)}`
    this.path += command + points.map(one => this.placed(one)).join(' ')
    this.at = points.at(-1) ?? this.at
  }

  private drawLines(type: number, lines: Point[][]): void {
    const kind = type >= 85 ? type - 83 : type
    const isCurve = kind === 2 || kind === 5
    if (kind === 5 || kind === 6) this.follow(isCurve ? 'C' : 'L', lines.flat())
    else {
      const isClosed = kind === 3 || kind === 8
      const drawn = lines.flatMap(([first, ...rest]) =>
        first && rest.length > 0
          ? `M${this.placed(first)}${isCurve ? 'C' : 'L'}${rest.map(one => this.placed(one)).join(' ')}${isClosed ? 'Z' : ''}`
          : [],
      )
      this.path = (this.isInPath ? this.path : '') + drawn.join('')
    }
    if (!this.isInPath) this.paint(kind === 3 || kind === 8, true)
  }

  private rectangle([left, top]: Point, [right, bottom]: Point): void {
    this.drawLines(3, [
      [
        [left, top],
        [right, top],
        [right, bottom],
        [left, bottom],
      ],
    ])
  }

  private ellipse([left, top]: Point, [right, bottom]: Point): void {
    const [x, y, w, h] = [(left + right) / 2, (top + bottom) / 2, (right - left) / 2, (bottom - top) / 2]
    const [across, down] = [0.5523 * w, 0.5523 * h]
    const quarter = (dx: number, dy: number, toX: number, toY: number): Point[] => [
      [x + dx * w + toX * across, y + dy * h + toY * down],
      [x + toX * w + dx * across, y + toY * h + dy * down],
      [x + toX * w, y + toY * h],
    ]
    const around = [quarter(1, 0, 0, 1), quarter(0, 1, -1, 0), quarter(-1, 0, 0, -1), quarter(0, -1, 1, 0)].flat()
    const drawn = `M${this.placed([x + w, y])}C${around.map(one => this.placed(one)).join(' ')}Z`
    this.path = (this.isInPath ? this.path : '') + drawn
    if (!this.isInPath) this.paint(true, true)
  }

  private paint(fills: boolean, strokes: boolean): void {
    const { brush, pen, isEvenOdd } = this.state
    const [fill, stroke] = [fills ? brush.color : undefined, strokes ? pen.color : undefined]
    const [a, b, c, d] = this.matrix()
    const width = round(Math.max(1, (pen.width ?? 0) * Math.sqrt(Math.abs(a * d - b * c))))
    const line = stroke ? ` stroke="${stroke}" stroke-width="${width}" stroke-linejoin="round"` : ''
    const rule = isEvenOdd ? ' fill-rule="evenodd"' : ''
    if (this.path && (fill || stroke))
      this.shown.push(`<path d="${this.path}" fill="${fill ?? 'none'}"${rule}${line}/>`)
    this.path = ''
  }

  /** A bitmap without the header that it would have as a file. */
  private picture(record: DataView): void {
    const [infoAt, infoSize, bitsAt, bitsSize] = [48, 52, 56, 60].map(at => record.getUint32(at, true)) as number[]
    const bytes = new Uint8Array(record.buffer, record.byteOffset, record.byteLength)
    const info = bytes.subarray(infoAt, (infoAt ?? 0) + (infoSize ?? 0))
    const bits = bytes.subarray(bitsAt, (bitsAt ?? 0) + (bitsSize ?? 0))
    if (info.length < 40 || bits.length === 0) return
    const head = new DataView(new ArrayBuffer(14))
    head.setUint16(0, 0x424d)
    head.setUint32(2, 14 + info.length + bits.length, true)
    head.setUint32(10, 14 + info.length, true)
    const file = Buffer.concat([new Uint8Array(head.buffer), info, bits]).toString('base64')
    const [x, y, w, h] = [24, 28, 72, 76].map(at => record.getInt32(at, true)) as [number, number, number, number]
    const box = `x="${x}" y="${y}" width="${w}" height="${h}" preserveAspectRatio="none"`
    this.bitmap(`href="data:image/bmp;base64,${file}"`, box, record.getUint32(68, true))
  }

  /** A picture with a shape of its own comes as two: one that cuts this out of the ground, and one to fill it. */
  private bitmap(href: string, box: string, mode: number): void {
    const place = `transform="matrix(${this.matrix().map(exact).join(' ')})" ${box}`
    if (this.pictures[0]?.place !== place || !this.shown.at(-1)?.startsWith('<image')) this.pictures = []
    const stencil = this.pictures.at(-1)
    const isCutOut = stencil?.mode === lightened && mode === darkened
    const isLeftOut = stencil?.mode === darkened && [lightened, inverted].includes(mode)
    if (!stencil || !(isCutOut || isLeftOut)) {
      this.pictures.push({ place, href, mode })
      this.shown.push(`<image ${place} ${href}/>`)
      return
    }
    this.shown.splice(-this.pictures.length)
    this.pictures = []
    const id = `cut${this.shown.length}`
    const swap = `<filter id="${id}n"><feColorMatrix values="-1 0 0 0 1 0 -1 0 0 1 0 0 -1 0 1 0 0 0 1 0"/></filter>`
    const shape = `<image ${box} ${stencil.href}${isLeftOut ? ` filter="url(#${id}n)"` : ''}/>`
    this.shown.push(
      `${isLeftOut ? swap : ''}<mask id="${id}">${shape}</mask><image ${place} ${href} mask="url(#${id})"/>`,
    )
  }

  private text(record: DataView): void {
    const { font, textColor, textAlign } = this.state
    const words = textAt(record, record.getUint32(48, true), record.getUint32(44, true)).trim()
    if (!words) return
    const [x, y] = this.placed([record.getInt32(36, true), record.getInt32(40, true)]).split(' ')
    const size = round((font.size ?? 12) * Math.abs(this.matrix()[3]))
    const look = [
      `x="${x}" y="${y}" fill="${textColor}" font-size="${size}" font-family="${escapeXml(font.face ?? '')}"`,
      font.bold ? 'font-weight="bold"' : '',
      `text-anchor="${{ 2: 'end', 6: 'middle' }[textAlign & 6] ?? 'start'}"`,
      (textAlign & 24) === 24 ? '' : 'dominant-baseline="text-before-edge"',
    ]
    this.shown.push(`<text ${look.join(' ')}>${escapeXml(words)}</text>`)
  }
}

/** The points of a record that draws lines: of each line its own. The numbers from 85 on have small ones. */
function linesOf(type: number, record: DataView): Point[][] | undefined {
  const isSmall = type >= 85 && type <= 91
  if (!isSmall && (type < 2 || type > 8)) return undefined
  const [size, isMany] = [isSmall ? 4 : 8, (isSmall ? type - 83 : type) >= 7]
  const counts = isMany
    ? Array.from({ length: Math.min(record.getUint32(24, true), record.byteLength / 4) }, (_, i) =>
        record.getUint32(32 + 4 * i, true),
      )
    : [record.getUint32(24, true)]
  let at = isMany ? 32 + 4 * counts.length : 28
  return counts.map(count =>
    Array.from({ length: Math.min(count, record.byteLength / size) }, (): Point => {
      const point: Point = isSmall
        ? [record.getInt16(at, true), record.getInt16(at + 2, true)]
        : [record.getInt32(at, true), record.getInt32(at + 4, true)]
      at += size
      return point
    }),
  )
}

function matrixAt(record: DataView, at: number): Matrix {
  return [0, 1, 2, 3, 4, 5].map(i => record.getFloat32(at + 4 * i, true)) as Matrix
}

/** First one, then the other. */
function times([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + b * i, a * h + b * j, c * g + d * i, c * h + d * j, e * g + f * i + k, e * h + f * j + l]
}

function textAt(record: DataView, at: number, length: number): string {
  return Buffer.from(record.buffer, record.byteOffset + at, Math.min(2 * length, record.byteLength - at)).toString(
    'utf16le',
  )
}

const round = (value: number) => Math.round(100 * value) / 100
/** What a length of thousands is multiplied with. */
const exact = (value: number) => Math.round(1e6 * value) / 1e6
