/*
 * Imitates picture handling without any codec. Encoding writes the format's name and the size as
 * text, and decoding reads the size back and makes a blank picture of it. Pixels survive only in
 * pictures made from them and in their crops; resizing or encoding keeps no more than the size.
 * Each step makes a new picture through `picture`.
 */
import type { Picture, PictureFormat, Pictures, Rect, Size } from '../api'

const encoder = new TextEncoder()

/** Knows sizes and pixels, but no picture format: encoded bytes are a text as "png 20x10", which can be decoded again. */
export class FakePictures implements Pictures {
  /** One sees through none of the pictures, not even PNG. */
  areOpaque?: boolean

  async decode(bytes: Uint8Array): Promise<Picture> {
    // Bytes that do not match give 0 by 0, thus an empty picture and no error.
    const [, width = 0, height = 0] = /^\w+ (\d+)x(\d+)/.exec(new TextDecoder().decode(bytes)) ?? []
    return picture({ width: Number(width), height: Number(height) })
  }

  async lighten(bytes: Uint8Array, side: number, heavy: number) {
    const { width, height, empty } = await this.decode(bytes)
    // Never enlarges: 400 by 200 with a side of 100 gets 0.25 and becomes 100 by 50, while a
    // smaller picture keeps 1.
    const scale = Math.min(1, side / Math.max(width, height))
    // Null means there is nothing to gain. A picture that is small enough but has more than
    // `heavy` bytes is still encoded again, at the same size.
    if (empty || (scale === 1 && bytes.length <= heavy)) return null
    const name = this.areOpaque || bytes[0] === 'j'.charCodeAt(0) ? 'jpeg' : 'png'
    const size = `${Math.round(width * scale)}x${Math.round(height * scale)}`
    return { bytes: encoder.encode(`${name} ${size}`), mime: `image/${name}` }
  }

  async encode(bytes: Uint8Array, format: PictureFormat) {
    const { width, height, empty } = await this.decode(bytes)
    return empty ? null : { bytes: encoder.encode(`${format} ${width}x${height}`), width, height }
  }

  fromPixels(bgra: Uint8Array, size: Size): Picture {
    return picture(size, bgra)
  }
}

export function picture({ width, height }: Size, bgra: Uint8Array = new Uint8Array(width * height * 4)): Picture {
  const encoded = (name: string) => encoder.encode(width * height === 0 ? '' : `${name} ${width}x${height}`)
  return {
    width,
    height,
    bgra,
    empty: width * height === 0,
    crop: area => picture(area, cut(bgra, width, area)),
    resize: async size => {
      // The missing side follows the given one: 200 by 100 with a width of 50 gets 0.25, so a
      // height of 25. If both are given, both are taken as they are.
      const scale = size.width !== undefined ? size.width / width : (size.height ?? height) / height
      return picture({
        width: size.width ?? Math.round(width * scale),
        height: size.height ?? Math.round(height * scale),
      })
    },
    png: async () => encoded('png'),
    jpeg: async () => encoded('jpeg'),
  }
}

function cut(bgra: Uint8Array, width: number, area: Rect): Uint8Array<ArrayBuffer> {
  const out = new Uint8Array(area.width * area.height * 4)
  for (let row = 0; row < area.height; row++) {
    // Four bytes a pixel, row after row: in a picture 10 wide, an area at 2, 3 starts at (3 × 10 +
    // 2) × 4 = 128. The area must lie within the picture, or a row would run on into the next.
    const start = ((area.y + row) * width + area.x) * 4
    out.set(bgra.subarray(start, start + area.width * 4), row * area.width * 4)
  }
  return out
}
