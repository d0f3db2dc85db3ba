import type { Box } from '../../../shared/slides/elements'
import { overlapOf } from '../layouts/pieces/geometry'
import { newCanvas } from '../pictures/canvas'

/** By how much a channel changes at the edge of a cream box on white. */
const pale = 18
/** The same at an edge that can be seen, at one in a picture, and at one that can't be overlooked. */
const [faint, clear, strong] = [22, 34, 50]

/** The width of an edge with a shadow. */
const soft = 4

/** What a template draws on a page, with a pixel for each point: thin lines show here. */
export class CloseUp {
  private readonly rgba: Uint8ClampedArray
  private readonly width: number

  constructor(
    private readonly page: Box,
    ground: string,
    picture: HTMLImageElement | undefined,
  ) {
    const pen = newCanvas(page, ground)
    if (picture) pen.drawImage(picture, 0, 0, page.w, page.h)
    this.width = pen.canvas.width
    this.rgba = pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data
  }

  /** Something crosses or touches words that fill this box. Of what is pale, only a line through all of them counts. */
  disturbs({ x, y, w, h }: Box): boolean {
    const around = { x: x - 2, y: y - 2, w: w + 4, h: h + 4 }
    const middle = { x, y: y + 0.25 * h, w, h: 0.5 * h }
    return this.edgesIn(around, strong) >= Math.max(10, 0.7 * h) || this.edgesIn(middle, faint) >= 0.9 * w
  }

  /** Words that stand on plain ground run into a thing that a picture shows. On a busy one they are meant to stand. */
  isBlotted({ x, y, w, h }: Box): boolean {
    const length = Math.max(8, 0.5 * h)
    const pieces = Array.from({ length: Math.floor(w / length) }, (_, i) => ({ x: x + i * length, y, w: length, h }))
    const plain = pieces.filter(piece => this.edgesIn(piece, faint) === 0)
    return plain.length >= 0.7 * pieces.length && pieces.some(piece => this.edgesIn(piece, clear) >= 0.6 * h)
  }

  /** A line that begins or ends on plain ground has its other end on a thing, also on one that slants or has a soft edge. */
  endsOn({ x, y, w, h }: Box, margin = 0): boolean {
    const isPlain = (half: number) => this.edgesIn({ x: half, y, w: w / 2, h }, clear, soft) === 0
    const isOnThing = (end: number) => {
      const around = { x: end - margin, y: y - margin, w: h + 2 * margin, h: h + 2 * margin }
      return this.edgesIn(around, clear, soft) >= 0.5 * soft * h
    }
    return w > 4 * h && ((isPlain(x) && isOnThing(x + w - h)) || (isPlain(x + w / 2) && isOnThing(x)))
  }

  /** The ground changes along the whole of a line, between its top and its foot. */
  isSplit(box: Box): boolean {
    return this.changesAcross(box, box.y + box.h, box.h, strong)
  }

  /** What the words stand on ends right beside them, or at their top or foot, or leaves hardly any air on both sides. */
  endsAt({ x, y, w, h }: Box): boolean {
    const isNear = (at: number, isUpright: boolean) =>
      [-1, 0, 1].some(by => this.isEdge({ x, y, w, h }, at + by, isUpright))
    // The end of a bar may be round.
    const isBeyond = (at: number, side: number) =>
      [2, 3].some(by => this.isEdge({ x, y, w, h }, at + side * by, true, 0.6))
    const isFilled = isBeyond(x, -1) && isBeyond(x + w, 1)
    return isFilled || isNear(x, true) || isNear(x + w, true) || isNear(y, false) || isNear(y + h, false)
  }

  /** Something is seen in the box that the other picture of the page lacks. */
  differsFrom(other: CloseUp, { x, y, w, h }: Box): boolean {
    const rows = Array.from({ length: Math.ceil(h) }, (_, i) => 4 * ((Math.floor(y) + i) * this.width + Math.floor(x)))
    return rows.some(start => {
      const row = this.rgba.subarray(start, start + 4 * Math.ceil(w))
      return row.some((value, i) => Math.abs(value - (other.rgba[start + i] ?? value)) > faint)
    })
  }

  /** The share of a box's outline along which the other picture of the page is another by that much. */
  changedAlong(other: CloseUp, { x, y, w, h }: Box, least = faint): number {
    const [left, top, right, bottom] = [x, y, x + w, y + h].map(Math.round) as [number, number, number, number]
    const across = Array.from({ length: right - left }, (_, i) => left + i)
    const down = Array.from({ length: bottom - top }, (_, i) => top + i)
    const points = [
      ...across.flatMap(column => [top, bottom].map(row => row * this.width + column)),
      ...down.flatMap(row => [left, right].map(column => row * this.width + column)),
    ]
    const step = (i: number) => Math.abs((this.rgba[i] ?? 0) - (other.rgba[i] ?? 0))
    const changed = points.filter(pixel => [0, 1, 2].some(channel => step(4 * pixel + channel) > least))
    return changed.length / Math.max(1, points.length)
  }

  /**
   * Several upright lines go through the words, as on squared paper, where level ones cross them: where one meets their end
   * says nothing.
   */
  isRuled(words: Box): boolean {
    const across = Array.from({ length: Math.max(0, Math.round(words.w)) }, (_, i) => words.x + i)
    const isLine = (at: number) => this.isEdge(words, at, true, 0.75)
    const edges = across.filter(at => isLine(at) && !isLine(at - 1))
    return edges.length > 3
  }

  /** Along so much of the box, an upright edge or a level one. */
  private isEdge({ x, y, w, h }: Box, at: number, isUpright: boolean, share = 0.9): boolean {
    const [start, length, end] = isUpright ? [y, h, this.page.w] : [x, w, this.page.h]
    const [along, across] = isUpright ? [this.width, 1] : [1, this.width]
    const first = Math.round(at) * across + Math.round(start) * along
    const points = Array.from({ length: Math.max(1, Math.round(length)) }, (_, i) => first + i * along)
    const isOnPage = at > 2 && at < end - 2
    return isOnPage && points.filter(pixel => this.changeAt(pixel, across) > pale).length >= share * points.length
  }

  /** So close above the words, and as close below them, the band ends on which they stand. */
  isFull(box: Box, air: number): boolean {
    return [box.y, box.y + box.h].every(edge => this.changesAcross(box, edge + air, 2 * Math.round(air), faint))
  }

  /** Along nearly all of a row of the box, from the one so far above it. */
  private changesAcross({ x, w }: Box, row: number, above: number, least: number): boolean {
    const [start, length] = [Math.round(row) * this.width + Math.round(x), Math.round(w)]
    const pixels = Array.from({ length }, (_, i) => start + i)
    const back = Math.round(above) * this.width
    return pixels.filter(pixel => this.changeAt(pixel, back) > least).length >= 0.9 * length
  }

  /** A box covers some of it, or comes close. */
  isUnder({ x, y, w, h }: Box): boolean {
    return this.edgesIn({ x: x - 1, y: y - 1, w: w + 2, h: h + 2 }, strong + 10) >= 16
  }

  /** A shape goes on under the edge of the box: along that, one plain ground ends and another begins. A line is none. */
  isCutBy(box: Box): boolean {
    const around = { x: box.x - 3, y: box.y - 3, w: box.w + 6, h: box.h + 6 }
    const { x, y, w, h } = overlapOf(around, { ...this.page, w: this.page.w - 2, h: this.page.h - 2 })
    const [across, down] = [Math.floor(w), Math.floor(h)]
    const corner = Math.round(y) * this.width + Math.round(x)
    return (
      [corner, corner + down * this.width].some(start => this.changesAlong(start, 1, across)) ||
      [corner, corner + across].some(start => this.changesAlong(start, this.width, down))
    )
  }

  private changesAlong(start: number, step: number, length: number): boolean {
    const [near, far] = [12, 24]
    const difference = (one: number, other: number) => this.difference(start + one * step, start + other * step)
    const isPlain = (from: number) => difference(from, from + far - near) < faint / 4
    const isChange = (at: number) => difference(at - near, at + near) > faint && isPlain(at - far) && isPlain(at + near)
    // On old paper, single points seem so by chance.
    let inRow = 0
    for (let at = far; at < length - far && inRow < near; at++) inRow = isChange(at) ? inRow + 1 : 0
    return inRow >= near
  }

  /** How many of its points lie on edges. `width`: of an edge. */
  private edgesIn(box: Box, step: number, width = 1): number {
    const { x, y, w, h } = overlapOf(box, this.page)
    const [right, bottom] = [Math.min(this.width, Math.round(x + w)), Math.round(y + h)]
    let count = 0
    for (let row = Math.max(1, Math.round(y)); row < bottom; row++) {
      for (let column = Math.max(1, Math.round(x)); column < right; column++) {
        const pixel = row * this.width + column
        if (this.changeAt(pixel, width) > step || this.changeAt(pixel, width * this.width) > step) count++
      }
    }
    return count
  }

  /** From the pixel so many before it. */
  private changeAt(pixel: number, back: number): number {
    return this.difference(pixel, pixel - back)
  }

  /** On a dark ground, a line that is only more blue is hardly seen. */
  private difference(one: number, other: number): number {
    const valueAt = (pixel: number, channel: number) => this.rgba[4 * pixel + channel] ?? 0
    const change = (channel: number) => Math.abs(valueAt(one, channel) - valueAt(other, channel))
    const isDark = Math.max(valueAt(one, 1), valueAt(other, 1)) < 64
    return Math.max(change(0), change(1), (isDark ? 0.6 : 1) * change(2))
  }
}
