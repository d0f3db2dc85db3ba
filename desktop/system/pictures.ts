import type { Region, Sharp } from 'sharp'
import type { Picture, PictureFormat, Pictures, Rect, Size } from '../api'

const formats = ['Png', 'Jpeg', 'Webp', 'Nsgif', 'Tiff', 'Svg'].map(name => `VipsForeignLoad${name}`)

/** The picture codec. It is large, so the first use loads it. */
async function codec() {
  const { default: sharp } = await import('sharp')
  // The codec reads many more formats, which hardly anybody sends: less to go wrong with pictures from outside.
  sharp.block({ operation: ['VipsForeignLoad'] })
  sharp.unblock({ operation: formats })
  return sharp
}

export const pictures: Pictures = {
  async decode(bytes) {
    if (bytes.length === 0) return none
    try {
      const { data, info } = await (await codec())(bytes)
        .rotate() // photos say in a note which side is up
        .toColourspace('srgb')
        .ensureAlpha()
        .raw()
        .toBuffer({ resolveWithObject: true })
      return new Pixels(swapColours(data), info)
    } catch {
      return none // no picture, or a broken one
    }
  },
  async lighten(bytes, side, heavy) {
    try {
      const file = (await codec())(bytes)
      const { width, height, hasAlpha, format, orientation = 1 } = await file.metadata()
      const isLarge = Math.max(width, height) > side
      const isPlain = format !== 'svg' && format !== 'tiff' && orientation === 1
      if (!isLarge && bytes.length <= heavy && isPlain) return null
      file.rotate().toColourspace('srgb')
      const isClear = hasAlpha && (await isTransparent(file))
      if (isLarge) file.resize({ width: side, height: side, fit: 'inside' })
      const encoded = isClear ? file.png({ compressionLevel: 6 }) : file.flatten({ background: 'white' }).jpeg(photo)
      return { bytes: await encoded.toBuffer(), mime: isClear ? 'image/png' : 'image/jpeg' }
    } catch {
      return null // no picture, or a broken one
    }
  },
  async encode(bytes, format, { part, turn, size, most = Number.POSITIVE_INFINITY } = {}) {
    try {
      const open = await codec()
      const file = open(part || turn ? await cutOut(open(bytes), part, turn) : bytes)
        .rotate()
        .toColourspace('srgb')
      if (format === 'jpeg') file.flatten({ background: 'white' })
      const { width, height } = wanted(size, (await file.metadata()).autoOrient)
      const useful = size ? 1 : Math.sqrt((most * mostPixelsInByte) / (width * height))
      for (let scale = Math.min(1, useful); ; ) {
        const area = { width: side(width * scale), height: side(height * scale) }
        const sized = file.clone().resize({ ...area, ...(size?.width && size.height && { position: 'attention' }) })
        const encoded = await lightest(sized, format, most)
        const weight = encoded.bytes.length / most
        if (weight <= 1) return encoded
        if (size || area.width === 1) return null
        scale *= Math.min(0.9, 0.95 / Math.sqrt(weight))
      }
    } catch {
      return null // no picture, or a broken one
    }
  },
  fromPixels: (bgra, size) => new Pixels(bgra, size),
}

function wanted({ width, height }: Partial<Size> = {}, whole: Size): Size {
  const scale = (width ?? height ?? whole.width) / (width || !height ? whole.width : whole.height)
  return { width: width ?? whole.width * scale, height: height ?? whole.height * scale }
}

/** In a step of its own: the codec would resize before it turns. */
async function cutOut(file: Sharp, part?: Rect, turn = 0): Promise<Uint8Array> {
  const whole = (await file.metadata()).autoOrient
  file.autoOrient().extract(partOf(whole, part ?? { x: 0, y: 0, width: 100, height: 100 }))
  return file.rotate(turn).png({ compressionLevel: 1 }).toBuffer()
}

/** At least a pixel, and nothing beyond the edges. */
function partOf(whole: Size, part: Rect): Region {
  const left = Math.min(whole.width - 1, Math.round((part.x / 100) * whole.width))
  const top = Math.min(whole.height - 1, Math.round((part.y / 100) * whole.height))
  const width = Math.min(whole.width - left, Math.max(1, Math.round((part.width / 100) * whole.width)))
  const height = Math.min(whole.height - top, Math.max(1, Math.round((part.height / 100) * whole.height)))
  return { left, top, width, height }
}

/** Where a byte has to do for more, fewer pixels look better, and a large photo takes seconds less. */
const mostPixelsInByte = 16
const qualities = [90, 80, 65, 50].map(quality => ({ quality }))
/** Each lighter than the one before. */
const waysToEncode = { jpeg: qualities, webp: qualities, png: [{ compressionLevel: 9 }, { palette: true }] }

/** No more than `most` bytes, if there is a way. */
async function lightest(file: Sharp, format: PictureFormat, most: number) {
  let encoded = { bytes: new Uint8Array(), width: 0, height: 0 }
  for (const options of waysToEncode[format]) {
    const { data, info } = await file.clone().toFormat(format, options).toBuffer({ resolveWithObject: true })
    encoded = { bytes: data, width: info.width, height: info.height }
    if (data.length <= most) break
  }
  return encoded
}

/** Tables made for the picture would save a fifth of the bytes, in three times the time. Somebody waits for these. */
const photo = { quality: 85, optimiseCoding: false }

async function isTransparent(file: Sharp): Promise<boolean> {
  const alpha = await file
    .clone()
    .resize({ width: 1024, height: 1024, fit: 'inside', withoutEnlargement: true })
    .extractChannel('alpha')
    .raw()
    .toBuffer()
  return alpha.some(value => value < 250)
}

class Pixels implements Picture {
  readonly width: number
  readonly height: number

  constructor(
    readonly bgra: Uint8Array,
    size: Size,
  ) {
    this.width = size.width
    this.height = size.height
  }

  get empty(): boolean {
    return this.bgra.length === 0
  }

  crop(area: Rect): Picture {
    const left = clamp(area.x, this.width)
    const top = clamp(area.y, this.height)
    const width = clamp(area.x + area.width, this.width) - left
    const height = clamp(area.y + area.height, this.height) - top
    if (width <= 0 || height <= 0) return none
    const bgra = new Uint8Array(width * height * 4)
    for (let row = 0; row < height; row++) {
      const start = ((top + row) * this.width + left) * 4
      bgra.set(this.bgra.subarray(start, start + width * 4), row * width * 4)
    }
    return new Pixels(bgra, { width, height })
  }

  async resize(size: Partial<Size>): Promise<Picture> {
    if (this.empty) return this
    // Scaling treats all colours alike, so they can stay in the screen's order.
    const { data, info } = await (await this.encoder(this.bgra))
      .resize({ width: side(size.width), height: side(size.height), fit: size.width && size.height ? 'fill' : 'cover' })
      .raw()
      .toBuffer({ resolveWithObject: true })
    return new Pixels(data, info)
  }

  async png(): Promise<Uint8Array> {
    return this.empty ? this.bgra : (await this.encoder()).png({ compressionLevel: 6 }).toBuffer()
  }

  async jpeg(quality: number): Promise<Uint8Array> {
    if (this.empty) return this.bgra
    return (await this.encoder())
      .flatten({ background: 'white' })
      .jpeg({ ...photo, quality })
      .toBuffer()
  }

  private async encoder(pixels = swapColours(new Uint8Array(this.bgra))): Promise<Sharp> {
    const raw = { width: this.width, height: this.height, channels: 4 } as const
    return (await codec())(pixels, { raw })
  }
}

const none = new Pixels(new Uint8Array(), { width: 0, height: 0 })

const clamp = (value: number, most: number) => Math.min(Math.max(Math.round(value), 0), most)
const side = (length: number | undefined) => length && Math.max(1, Math.round(length))

/**
 * Exchanges red and blue: the screen has BGRA, the codec RGBA. It does so in place, as memory that was never used before
 * costs ten times as much as the exchange.
 */
function swapColours(pixels: Uint8Array): Uint8Array {
  for (let i = 0; i < pixels.length; i += 4) {
    const first = pixels[i] ?? 0
    pixels[i] = pixels[i + 2] ?? 0
    pixels[i + 2] = first
  }
  return pixels
}
