import { colorDistance, colorOfChannels, luminance } from '../../../shared/slides/colors'
import type { Box, Size } from '../../../shared/slides/elements'
import { areaOf, middleAcross, overlapOf } from '../layouts/pieces/geometry'
import { fieldsOf, mostCommon, softStep } from './ground-fields'

/** Points of the page to a pixel of a ground: words are much larger than that. */
export const grain = 4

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

  /** The share of the box on which words of that colour reach the contrast. */
  readable(color: string, box: Box, ratio: number): number {
    const own = luminance(color) + 0.05
    return this.shareOf(box, i => {
      const other = (this.light[i] ?? 0) + 0.05
      return Math.max(own / other, other / own) >= ratio
    })
  }

  /** The colour that most of the box has, or nearly. */
  main(box: Box): string {
    const shade = (i: number) => (this.rgba[i] ?? 0) >> 4
    const pixels = this.pixelsIn(box)
    const shadeOf = (i: number) => (shade(4 * i) << 8) | (shade(4 * i + 1) << 4) | shade(4 * i + 2)
    const most = mostCommon(pixels, shadeOf) ?? 0
    // Beside white there may be a pale tone that counts as the same.
    const alike = pixels.filter(i => shadeOf(i) === shadeOf(most))
    const exactly = (i: number) =>
      ((this.rgba[4 * i] ?? 0) << 16) | ((this.rgba[4 * i + 1] ?? 0) << 8) | (this.rgba[4 * i + 2] ?? 0)
    return this.colorAt(mostCommon(alike, exactly) ?? most)
  }

  /** The strong colours of the page, as far as there is much of them. The most common comes first. */
  vivid(paper: string): string[] {
    const groups = new Map<string, { pixel: number; count: number; same: number }>()
    for (const pixel of this.pixelsIn(this.page)) {
      const channels = [...this.rgba.subarray(4 * pixel, 4 * pixel + 3)]
      if (Math.max(...channels) - Math.min(...channels) < 60 || (this.light[pixel] ?? 0) > 0.7) continue
      const key = channels.map(value => value >> 5).join()
      const group = groups.get(key) ?? { pixel, count: 0, same: 0 }
      group.count++
      if (this.colorAt(pixel) === this.colorAt(group.pixel)) group.same++
      groups.set(key, group)
    }
    // A dark page is vivid itself, and would hide the tones of what is drawn on it.
    const isPaper = (pixel: number) => luminance(paper) < 0.1 && colorDistance(this.colorAt(pixel), paper) <= 60
    const large = [...groups.values()].filter(
      ({ pixel, count }) => count > 0.002 * this.light.length && !isPaper(pixel),
    )
    // The tones of a photograph or a gradient are nobody's choice, as long as there are others.
    const chosen = large.filter(({ same, count }) => same > 0.3 * count)
    return (chosen.length > 0 ? chosen : large)
      .sort((a, b) => b.count - a.count)
      .map(({ pixel }) => this.colorAt(pixel))
  }

  /**
   * What is left of a box without the edges of shapes and the details of pictures that reach into it. One that is all
   * details stays as it is: then words are meant to stand on them.
   */
  clearPart(box: Box): Box {
    const evenness = this.fieldOf(box)
    let clear = overlapOf(box, this.page)
    if (evenness(clear) < 0.5) return clear
    const isClear = (strip: Box) => piecesOf(strip).every(piece => evenness(piece) >= 0.95)
    for (let round = 0; round < sides.length; round++) {
      const cuts = sides.flatMap(cut => {
        const length = cut === fromLeft || cut === fromRight ? box.w : box.h
        for (let depth = 0; depth <= 0.4 * length; depth += grain) {
          if (isClear(cut(clear, depth)[0])) return depth > 0 ? [cut(clear, depth + Math.min(12, 0.1 * length))[1]] : []
        }
        return []
      })
      const [largest] = cuts.sort((one, other) => areaOf(other) - areaOf(one))
      if (!largest && round === 0 && evenness(clear) < 0.95) clear = onSmallerField(clear, evenness)
      if (!largest) break
      clear = largest
    }
    const usual = this.withoutIslands(clear, isClear, evenness)
    // A ribbon or a stamp may hang in the far end of a line, with some paper after it.
    const ended = evenness(usual) < 0.95 ? this.besideCorner(usual, isClear, evenness, 0.995) : undefined
    if (ended) return ended
    const whole = overlapOf(box, this.page)
    const beside = areaOf(usual) < 0.85 * areaOf(whole) ? this.besideCorner(whole, isClear, evenness) : undefined
    return beside && 0.93 * areaOf(beside) > areaOf(usual) ? beside : usual
  }

  /** A badge or a logo may lie near the edge of a box and not touch it. One cut is made, if nothing is in the way after it. */
  private withoutIslands(box: Box, isClear: (strip: Box) => boolean, evenness: (part: Box) => number): Box {
    const rests = [fromTop, fromBottom].flatMap(cut => {
      const most = Math.max(0.2 * box.h, Math.min(40, 0.45 * box.h))
      const depths = Array.from({ length: Math.floor(most / grain) }, (_, i) => i * grain)
      const last = depths.findLast(depth => !isClear(cut(box, depth)[0]))
      const rest = last === undefined ? box : cut(box, last + grain + 8)[1]
      return rest !== box && evenness(rest) >= 0.998 ? [rest] : []
    })
    return rests.sort((one, other) => areaOf(other) - areaOf(one))[0] ?? box
  }

  /** A drawing in a corner at the far end of the lines takes from their length, where the rest is wholly free. */
  private besideCorner(
    box: Box,
    isClear: (strip: Box) => boolean,
    evenness: (part: Box) => number,
    least = 0.9995,
  ): Box | undefined {
    const depths = Array.from({ length: Math.floor((0.2 * box.w) / grain) }, (_, i) => i * grain)
    const last = depths.findLast(depth => !isClear(fromRight(box, depth)[0]))
    const rest = last === undefined ? undefined : fromRight(box, last + grain + 16)[1]
    return rest && evenness(rest) > least ? rest : undefined
  }

  /** What is left of a box in all its width: the highest part that nothing reaches into. */
  clearRows(box: Box): Box {
    const evenness = this.fieldOf(box)
    const { x, y, w, h } = overlapOf(box, this.page)
    const isClear = (row: number) => piecesOf({ x, y: row, w, h: grain }).every(piece => evenness(piece) >= 0.95)
    let [top, end] = [y, y]
    for (let [start, row] = [y, y]; row < y + h; row += grain) {
      if (!isClear(row)) start = row + grain
      else if (row + grain - start > end - top) [top, end] = [start, Math.min(row + grain, y + h)]
    }
    const [above, below] = [top > y ? 12 : 0, end < y + h ? 12 : 0]
    return { x, y: top + above, w, h: Math.max(0, end - below - top - above) }
  }

  /** The share of the box under which nothing lies but the ground itself. */
  evenness(box: Box): number {
    return this.fieldOf(box)(box)
  }

  /** From the top of a box down to the first thing that is in the way, but no further than `most`. */
  clearBelow(box: Box, most: number): Box {
    const evenness = this.fieldOf({ ...box, h: Math.min(box.h, 5 * grain) })
    if (evenness(box) < 0.5) return box
    const bottom = Math.min(box.y + most, this.page.h - 5 * grain)
    let h = 0
    // Stars in a picture of the sky are in nobody's way, but a logo is.
    const isClear = (strip: Box) => evenness(strip) >= 0.9 && piecesOf(strip).every(piece => evenness(piece) >= 0.4)
    while (box.y + h + grain <= bottom && isClear({ ...box, y: box.y + h, h: grain })) h += grain
    return { ...box, h: Math.max(h, 5 * grain) }
  }

  /** How far the sides of a box are from the next edges that are drawn beside it, or at the left from the page's own. */
  marginsOf(box: Box): { left: number; right?: number } {
    const middle = grain * Math.round(middleAcross(box) / grain)
    const nextEdge = (step: number) => {
      let x = middle + step
      while (x > 0 && x < this.page.w - grain && !this.isEdge({ ...box, x, w: grain })) x += step
      return x
    }
    const [left, right] = [nextEdge(-grain), nextEdge(grain) + grain]
    return { left: box.x - Math.max(0, left), right: right < this.page.w - grain ? right - box.x - box.w : undefined }
  }

  /** An edge runs across most of the box from side to side. */
  hasLevelEdge(box: Box): boolean {
    const rows = Array.from({ length: Math.max(0, Math.floor(box.h / grain)) }, (_, i) => box.y + i * grain)
    return rows.some(y => this.isEdge({ ...box, y, h: grain }, grainsOf(this.page).w))
  }

  /** Where it has another colour than that ground along most of the box from top to bottom: from the first place to the last. */
  changesFrom(other: Ground, box: Box): Pick<Box, 'x' | 'w'> | undefined {
    const step = (i: number) => Math.abs((this.rgba[i] ?? 0) - (other.rgba[i] ?? 0))
    const isOther = (i: number) => Math.max(step(4 * i), step(4 * i + 1), step(4 * i + 2)) > softStep / 2
    const columns = Array.from({ length: Math.max(0, Math.floor(box.w / grain)) }, (_, i) => box.x + i * grain)
    const changed = columns.filter(x => this.shareOf({ ...box, x, w: grain }, isOther) > 0.6)
    const [first, last] = [changed[0], changed.at(-1)]
    return first !== undefined && last !== undefined ? { x: first, w: last + grain - first } : undefined
  }

  /** Along most of a strip, the ground changes its colour from one of its sides to the other, `apart` pixels from it. */
  private isEdge(strip: Box, apart = 1): boolean {
    const pixels = this.pixelsIn(strip)
    const step = (i: number) => Math.abs((this.rgba[i - 4 * apart] ?? 0) - (this.rgba[i + 4 * apart] ?? 0))
    const changes = pixels.filter(i => Math.max(step(4 * i), step(4 * i + 1), step(4 * i + 2)) > softStep / 2)
    return changes.length > 0.6 * pixels.length
  }

  /** From its start on, a line stands on one tone, and further on there is another, though hardly paler or darker. */
  leavesTone(line: Box): boolean {
    const count = Math.floor(line.w / grain)
    const tones = Array.from({ length: count }, (_, i) => this.main({ ...line, x: line.x + i * grain, w: grain }))
    const [first = ''] = tones
    const isOther = (i: number) => colorDistance(tones[i] ?? first, first) > softStep
    const edge = tones.findIndex((_, i) => isOther(i) && isOther(i + 1))
    // A gradient has no edge, and in a photograph there are many.
    return edge > 0.4 * count && tones.slice(0, edge - 1).every(tone => colorDistance(tone, first) < softStep / 2)
  }

  /** A box with the free ground above it, up to `most`, but for the page's margin. */
  withRoomAbove(box: Box, most: number, margin = 24, least = 0.95): Box {
    const evenness = this.fieldOf(box)
    let { y } = box
    while (y - grain >= Math.max(margin, box.y - most) && evenness({ ...box, y: y - grain, h: grain }) >= least)
      y -= grain
    return { ...box, y, h: box.h + box.y - y }
  }

  /** Measures by how much a part of the page belongs to the field that most of the box lies in. */
  private fieldOf(box: Box): (part: Box) => number {
    const field = this.fields[mostCommon(this.pixelsIn(box), i => this.fields[i] ?? 0) ?? 0]
    return part => this.shareOf(part, i => this.fields[i] === field)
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

  private colorAt(i: number): string {
    const value = ((this.rgba[i * 4] ?? 0) << 16) | ((this.rgba[i * 4 + 1] ?? 0) << 8) | (this.rgba[i * 4 + 2] ?? 0)
    return `#${value.toString(16).padStart(6, '0').toUpperCase()}`
  }
}

/** How many pixels a ground has each way. */
export function grainsOf({ w, h }: Size): Size {
  return { w: Math.ceil(w / grain), h: Math.ceil(h / grain) }
}

/** Takes so much off one side of a box: the last strip that stays, and what stays. */
type Cut = (box: Box, depth: number) => [strip: Box, rest: Box]

const fromLeft: Cut = ({ x, w, ...box }, depth) => [
  { ...box, x: x + depth, w: grain },
  { ...box, x: x + depth, w: w - depth },
]
const fromRight: Cut = ({ x, w, ...box }, depth) => [
  { ...box, x: x + w - depth - grain, w: grain },
  { ...box, x, w: w - depth },
]
const fromTop: Cut = ({ y, h, ...box }, depth) => [
  { ...box, y: y + depth, h: grain },
  { ...box, y: y + depth, h: h - depth },
]
const fromBottom: Cut = ({ y, h, ...box }, depth) => [
  { ...box, y: y + h - depth - grain, h: grain },
  { ...box, y, h: h - depth },
]
const sides = [fromLeft, fromRight, fromTop, fromBottom]

/** A box that reaches a little over all sides of a bar has no side that is clear: what is left of it lies on the bar. */
function onSmallerField(box: Box, evenness: (part: Box) => number): Box {
  const { x, y, w, h } = box
  const depths = Array.from({ length: Math.floor((0.2 * h) / grain) }, (_, i) => (i + 1) * grain)
  const smaller = depths.map(depth => ({ x: x + depth, y: y + depth, w: w - 2 * depth, h: h - 2 * depth }))
  return smaller.find(one => evenness(one) >= 0.998) ?? box
}

/** A strip in lengths in which a small logo still shows. */
function piecesOf({ x, y, w, h }: Box): Box[] {
  const length = 40
  return Array.from({ length: Math.ceil(Math.max(w, h) / length) }, (_, i) =>
    w > h
      ? { x: x + i * length, y, w: Math.min(length, w - i * length), h }
      : { x, y: y + i * length, w, h: Math.min(length, h - i * length) },
  )
}
