export type MarkTool = 'brush' | 'box' | 'eraser'

export interface Point {
  x: number
  y: number
}

/** What was done to the marks, in pixels of the picture. */
type Mark =
  | { tool: 'brush' | 'eraser'; size: number; points: Point[] }
  | { tool: 'box'; from: Point; to: Point }
  | { tool: 'clear' }

export const markColor = 'rgb(239, 68, 68)'
/** So many states can be gone back to, the empty start among them. */
const keptStates = 30
/** A smaller box was a click. */
const leastBox = 2

/**
 * The marks on a picture, remembered as what was done. So going back needs no copies of the layer, and the canvas that
 * the user draws on is only as large as the screen shows it, however large the picture is.
 */
export class MarkLayer {
  /** The marks, to be laid over the picture. */
  readonly canvas = document.createElement('canvas')
  private scale = 1
  private marks: Mark[] = []
  /** Marks that are drawn; those after it were undone. */
  private position = 0

  /** The size of the picture. */
  constructor(
    readonly width: number,
    readonly height: number,
  ) {}

  get canUndo(): boolean {
    return this.position > Math.max(0, this.marks.length - keptStates + 1)
  }

  get canRedo(): boolean {
    return this.position < this.marks.length
  }

  /** Begins a line with a dot. It grows with `drawTo`. */
  startLine(tool: 'brush' | 'eraser', size: number, from: Point): void {
    this.add({ tool, size, points: [from, { x: from.x + 0.01, y: from.y }] })
  }

  drawTo(point: Point): void {
    const line = this.marks.at(-1)
    if (!line || !('points' in line) || this.canRedo) return // undone while it was drawn
    const last = line.points.at(-1)
    line.points.push(point)
    if (last) this.draw([{ ...line, points: [last, point] }])
  }

  addBox(from: Point, to: Point): void {
    this.add({ tool: 'box', from, to })
  }

  clear(): void {
    this.add({ tool: 'clear' })
  }

  undo(): void {
    if (this.canUndo) this.position--
    this.drawAnew()
  }

  redo(): void {
    if (this.canRedo) this.position++
    this.drawAnew()
  }

  /** Canvas pixels for each one of the picture. */
  scaleTo(scale: number): void {
    this.scale = scale
    this.drawAnew()
  }

  /** What was drawn may have been erased. */
  isEmpty(): boolean {
    const { width, height } = this.canvas
    const pixels = this.canvas.getContext('2d')?.getImageData(0, 0, width, height)
    return !pixels || new Uint32Array(pixels.data.buffer).every(pixel => pixel === 0)
  }

  /** The marks alone, as large as the picture. */
  drawn(): OffscreenCanvas {
    const canvas = new OffscreenCanvas(this.width, this.height)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('no drawing surface')
    drawMarks(context, this.marks.slice(0, this.position))
    return canvas
  }

  private add(mark: Mark): void {
    this.marks = [...this.marks.slice(0, this.position), mark]
    this.position++
    this.draw([mark])
  }

  private drawAnew(): void {
    this.canvas.width = Math.round(this.width * this.scale) // empties it
    this.canvas.height = Math.round(this.height * this.scale)
    this.draw(this.marks.slice(0, this.position))
  }

  private draw(marks: Mark[]): void {
    const context = this.canvas.getContext('2d')
    context?.setTransform(this.scale, 0, 0, this.scale, 0, 0)
    if (context) drawMarks(context, marks)
  }
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

function drawMarks(context: Context, marks: Mark[]): void {
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.strokeStyle = markColor
  context.fillStyle = markColor
  for (const mark of marks) {
    context.globalCompositeOperation = mark.tool === 'eraser' ? 'destination-out' : 'source-over'
    if (mark.tool === 'clear') context.clearRect(0, 0, 1e5, 1e5)
    else if (mark.tool === 'box') {
      const { x, y, width, height } = boxBetween(mark.from, mark.to)
      if (width > leastBox && height > leastBox) context.fillRect(x, y, width, height)
    } else {
      context.lineWidth = mark.size
      context.beginPath()
      for (const { x, y } of mark.points) context.lineTo(x, y)
      context.stroke()
    }
  }
}

export function boxBetween(from: Point, to: Point) {
  return {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    width: Math.abs(to.x - from.x),
    height: Math.abs(to.y - from.y),
  }
}
