import { alike, commonest } from '../../../shared/basics/commonest'
import { colorOfChannels, luminance } from '../../../shared/slides/colors'
import type { Box, Size } from '../../../shared/slides/elements'
import { areaOf, grown, overlapOf } from '../layouts/pieces/geometry'
import { white } from '../layouts/pieces/ink'

/** Points of the page to a pixel of a ground: words are much larger than that. */
export const grain = 4

/** How many pixels a ground has each way. */
export function grainsOf({ w, h }: Size): Size {
  return { w: Math.ceil(w / grain), h: Math.ceil(h / grain) }
}

/** White and black words have the same contrast on it. */
const middle = Math.sqrt(1.05 * 0.05)

/** How bright a channel's value is. Working each pixel out anew would take a second. */
const greys = Array.from({ length: 256 }, (_, value) => luminance(colorOfChannels([value, value, value])))

/** What lies beneath the words of a slide, as it is seen: a shape, a gradient and a photograph are all alike here. */
export class Ground {
  private readonly light: Float32Array
  private readonly fields: Int32Array

  /** `rgba` has a pixel for each `grain` of the page. */
  constructor(
    readonly page: Box,
    private readonly rgba: Uint8ClampedArray,
  ) {
    const lightOf = (i: number) => greys[rgba[i] ?? 0] ?? 0
    this.light = Float32Array.from({ length: rgba.length / 4 }, (_, pixel) => {
      const i = 4 * pixel
      return 0.2126 * lightOf(i) + 0.7152 * lightOf(i + 1) + 0.0722 * lightOf(i + 2)
    })
    this.fields = fieldsOf(rgba, grainsOf(page).w)
  }

  /** The share of the box on which words of that colour reach the contrast. On a dark ground, dark ones never do. */
  readable(color: string, box: Box, ratio: number): number {
    const own = luminance(color) + 0.05
    return this.shareOf(box, i => {
      const other = (this.light[i] ?? 0) + 0.05
      return Math.max(own, other) > middle && Math.max(own / other, other / own) >= ratio
    })
  }

  /** Light words or dark ones can be read nearly everywhere in the box. */
  takesWords(box: Box): boolean {
    return ['#FFFFFF', '#000000'].some(color => this.readable(color, box, 3) > 0.9)
  }

  /** Nothing in the box is seen on one of them only. */
  looksLike(other: Ground, box: Box): boolean {
    return this.pixelsIn(box).every(i =>
      [0, 1, 2].every(channel => this.rgba[4 * i + channel] === other.rgba[4 * i + channel]),
    )
  }

  /** The colour that most of the box has, or nearly. */
  main(box: Box): string {
    return this.colors(box)[0] ?? white
  }

  /** That and each other that takes as much of the box as a logo, the commonest first. */
  colors(box: Box): string[] {
    const pixels = this.pixelsIn(box)
    const channelsAt = (i = 0) => [...this.rgba.subarray(4 * i, 4 * i + 3)]
    const areas = alike(pixels, i => `${channelsAt(i).map(value => value >> 4)}`)
    const large = areas.filter((area, rank) => rank === 0 || area.length > 0.005 * pixels.length)
    return large.map(([first]) => colorOfChannels(channelsAt(first)))
  }

  /** The largest share of the box in which there is no edge. */
  evenness(box: Box): number {
    const field = this.fieldIn(box)
    return this.shareOf(box, i => this.fields[i] === field)
  }

  /**
   * The largest part of the box that nothing reaches into, if it is most of it. Gradients, pale shapes and what is smaller
   * than a letter are ground, and so is that on which others have `written`.
   */
  freeRoom(box: Box, written: Box[] = []): Box | undefined {
    const above = Math.min(margin, box.h / 4)
    const around = grown(box, margin, above)
    const inside = this.pixelsIn(around)
    const field = this.fieldIn(around)
    const usual = luminance(this.main(box)) + 0.05
    const taken = new Set(written.flatMap(line => this.pixelsIn(grown(line, margin))))
    const isEmpty = (i: number) => {
      const ratio = ((this.light[i] ?? 0) + 0.05) / usual
      return taken.has(i) || this.fields[i] === field || Math.abs(Math.log(ratio)) < paleStep
    }
    const { w: width } = grainsOf(this.page)
    const isFree = (i: number) => isEmpty(i) || [2, 2 * width].every(step => isEmpty(i - step) && isEmpty(i + step))
    const free = largestBox(inside, width, isFree)
    const room = overlapOf(grown(free, -margin, -above), box)
    return areaOf(room) > 0.45 * areaOf(box) ? room : undefined
  }

  private fieldIn(box: Box): number | undefined {
    return this.fields[commonest(this.pixelsIn(box), i => this.fields[i])[0] ?? 0]
  }

  private shareOf(box: Box, holds: (pixel: number) => boolean): number {
    const pixels = this.pixelsIn(box)
    return pixels.length > 0 ? pixels.filter(holds).length / pixels.length : 1
  }

  private pixelsIn(box: Box): number[] {
    const { w: width, h: height } = grainsOf(this.page)
    const { x, y, w, h } = overlapOf(box, this.page)
    const [left, right] = [Math.floor(x / grain), Math.min(width, Math.ceil((x + w) / grain))]
    const [top, bottom] = [Math.floor(y / grain), Math.min(height, Math.ceil((y + h) / grain))]
    const pixels: number[] = []
    for (let row = top; row < bottom; row++) for (let i = left; i < right; i++) pixels.push(row * width + i)
    return pixels
  }
}

/** The largest box of free pixels. Words need width more than height. `pixels` come row by row. */
function largestBox(pixels: number[], width: number, isFree: (pixel: number) => boolean): Box {
  const heights = new Map<number, number>()
  let largest: Box = { x: 0, y: 0, w: 0, h: 0 }
  for (const pixel of pixels) {
    const [column, row] = [pixel % width, Math.floor(pixel / width)]
    heights.set(column, isFree(pixel) ? (heights.get(column) ?? 0) + 1 : 0)
    let h = Number.POSITIVE_INFINITY
    for (let x = column; (h = Math.min(h, heights.get(x) ?? 0)) > 0; x--) {
      const box = { x: x * grain, y: (row + 1 - h) * grain, w: (column + 1 - x) * grain, h: h * grain }
      if (box.w * areaOf(box) > largest.w * areaOf(largest)) largest = box
    }
  }
  return largest
}

/** What is written keeps that far from what is drawn. */
const margin = 12

/** By how much the logarithm of the light may differ where words are still read as easily. */
const paleStep = 0.3

/** By how much a channel may change from one pixel to the next without an edge: gradients and pale shapes have none. */
const softStep = 14

/** Numbers the parts of a ground between which there are edges. */
function fieldsOf(rgba: Uint8ClampedArray, width: number): Int32Array {
  const fields = new Int32Array(rgba.length / 4)
  const isAlike = (one: number, other: number) =>
    [0, 1, 2].every(channel => Math.abs((rgba[4 * one + channel] ?? 0) - (rgba[4 * other + channel] ?? 0)) <= softStep)
  let count = 0
  for (let start = 0; start < fields.length; start++) {
    if (fields[start]) continue
    fields[start] = ++count
    const open = [start]
    for (let i = open.pop(); i !== undefined; i = open.pop()) {
      const column = i % width
      for (const next of [column > 0 ? i - 1 : -1, column < width - 1 ? i + 1 : -1, i - width, i + width]) {
        if (next < 0 || next >= fields.length || fields[next] || !isAlike(i, next)) continue
        fields[next] = count
        open.push(next)
      }
    }
  }
  return fields
}
