// Colours are counted and looked up by cells: five bits each of red, green and blue.

export interface QuantizedFrame {
  /** Red, green and blue of 256 colours. Those that are not needed are black. */
  palette: Uint8Array
  /** The place in the palette for each pixel. */
  indices: Uint8Array
}

/** Cells that get one colour together. */
interface ColourBox {
  cells: number[]
  pixels: number
}

const cellCount = 1 << 15
/** Where red, green and blue lie in a cell's number. */
const shifts = [10, 5, 0]
/** How much of the error is handed on: all of it would make flat areas crawl from frame to frame. */
const ditherStrength = 0.75

const cellOf = (r: number, g: number, b: number) => ((r >> 3) << 10) | ((g >> 3) << 5) | (b >> 3)

/** A palette by median cut, and the pixels in it with Floyd–Steinberg dithering. */
export function quantizeFrame(rgba: Uint8ClampedArray, width: number, height: number): QuantizedFrame {
  const counts = histogramOf(rgba)
  const boxes = medianCut(counts)
  const palette = new Uint8Array(768)
  palette.set(boxes.flatMap(box => colourOf(box, counts)))
  return { palette, indices: dither(rgba, width, height, palette.subarray(0, 3 * boxes.length)) }
}

function histogramOf(rgba: Uint8ClampedArray): Uint32Array {
  const counts = new Uint32Array(cellCount)
  for (let at = 0; at < rgba.length; at += 4) {
    const cell = cellOf(rgba[at] ?? 0, rgba[at + 1] ?? 0, rgba[at + 2] ?? 0)
    counts[cell] = (counts[cell] ?? 0) + 1
  }
  return counts
}

/** Halves the box with the most pixels, again and again. */
function medianCut(counts: Uint32Array): ColourBox[] {
  const used: number[] = []
  for (let cell = 0; cell < cellCount; cell++) if (counts[cell]) used.push(cell)
  const boxes = [{ cells: used, pixels: used.reduce((sum, cell) => sum + (counts[cell] ?? 0), 0) }]
  while (boxes.length < 256) {
    let fullest: ColourBox | undefined
    for (const box of boxes) if (box.cells.length > 1 && box.pixels > (fullest?.pixels ?? 0)) fullest = box
    if (!fullest) break
    boxes.splice(boxes.indexOf(fullest), 1, ...halves(fullest, counts))
  }
  return boxes
}

function halves({ cells, pixels }: ColourBox, counts: Uint32Array): ColourBox[] {
  const sorted = alongWidestSide(cells)
  let [cut, before] = [0, 0]
  do before += counts[sorted[cut++] ?? 0] ?? 0
  while (2 * before < pixels && cut < sorted.length - 1)
  return [
    { cells: sorted.slice(0, cut), pixels: before },
    { cells: sorted.slice(cut), pixels: pixels - before },
  ]
}

function alongWidestSide(cells: number[]): number[] {
  const ranges = shifts.map(shift => {
    const seen = cells.reduce((bits, cell) => bits | (1 << ((cell >> shift) & 31)), 0)
    return Math.clz32(seen & -seen) - Math.clz32(seen)
  })
  const shift = shifts[ranges.indexOf(Math.max(...ranges))] ?? 0
  return cells.sort((a, b) => ((a >> shift) & 31) - ((b >> shift) & 31))
}

/** The mean of its cells' centres. */
function colourOf({ cells, pixels }: ColourBox, counts: Uint32Array): number[] {
  return shifts.map(shift =>
    Math.round(cells.reduce((sum, cell) => sum + (((cell >> shift) & 31) * 8 + 4) * (counts[cell] ?? 0), 0) / pixels),
  )
}

function dither(rgba: Uint8ClampedArray, width: number, height: number, colours: Uint8Array): Uint8Array {
  const indices = new Uint8Array(width * height)
  const known = new Int16Array(cellCount).fill(-1)
  // The errors that this row and the next one get. A spare pixel at each end takes what leaves the picture.
  let [row, below] = [new Float32Array(3 * (width + 2)), new Float32Array(3 * (width + 2))]
  for (let y = 0, pixel = 0; y < height; y++) {
    for (let at = 3; at <= 3 * width; at += 3, pixel++) {
      const r = withinByte((rgba[4 * pixel] ?? 0) + (row[at] ?? 0))
      const g = withinByte((rgba[4 * pixel + 1] ?? 0) + (row[at + 1] ?? 0))
      const b = withinByte((rgba[4 * pixel + 2] ?? 0) + (row[at + 2] ?? 0))
      const cell = cellOf(r, g, b)
      let index = known[cell] ?? -1
      if (index < 0) index = known[cell] = nearest(colours, r, g, b)
      indices[pixel] = index
      passOn(r - (colours[3 * index] ?? 0), at, row, below)
      passOn(g - (colours[3 * index + 1] ?? 0), at + 1, row, below)
      passOn(b - (colours[3 * index + 2] ?? 0), at + 2, row, below)
    }
    ;[row, below] = [below, row.fill(0)]
  }
  return indices
}

function withinByte(value: number): number {
  return value >= 0 && value <= 255 ? value : value < 0 ? 0 : 255
}

function passOn(error: number, at: number, row: Float32Array, below: Float32Array): void {
  const sixteenth = error * (ditherStrength / 16)
  row[at + 3] = (row[at + 3] ?? 0) + 7 * sixteenth
  below[at - 3] = (below[at - 3] ?? 0) + 3 * sixteenth
  below[at] = (below[at] ?? 0) + 5 * sixteenth
  below[at + 3] = sixteenth
}

/** The eye sees green best and red least. */
function nearest(colours: Uint8Array, r: number, g: number, b: number): number {
  let best = 0
  let least = Number.POSITIVE_INFINITY
  for (let at = 0; at < colours.length; at += 3) {
    const distance =
      2 * (r - (colours[at] ?? 0)) ** 2 + 4 * (g - (colours[at + 1] ?? 0)) ** 2 + 3 * (b - (colours[at + 2] ?? 0)) ** 2
    if (distance >= least) continue
    least = distance
    best = at / 3
  }
  return best
}
