import type { Display, Point, Rect, Screen, Size } from '../../../desktop'

/** How a screenshot lies on the screen. */
export interface ShotGeometry {
  display: Display
  /** The display in pixels of the screen, which the helper counts in. */
  phys: Rect
  /** The picture that the model gets. */
  size: Size
}

/** The longer side of a screenshot, at most. */
export const screenshotEdge = Number(process.env.TAVRIN_COMPUTER_EDGE) || 1366

export function physicalBounds(screen: Screen, { bounds }: Display): Rect {
  const { x, y, width, height } = screen.toPixels(bounds)
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) }
}

export function screenshotSize({ bounds: { width, height } }: Display): Size {
  return scaledSize({ width, height }, Math.min(1, screenshotEdge / Math.max(width, height)))
}

export function scaledSize({ width, height }: Size, scale: number): Size {
  return { width: Math.max(16, Math.round(width * scale)), height: Math.max(16, Math.round(height * scale)) }
}

export function displayAtPhysicalPoint(screen: Screen, point: Point): Display {
  return screen.displays().find(display => holds(physicalBounds(screen, display), point)) ?? screen.primary()
}

/** The middle of a screenshot's pixel. Halves go down: at the same scale, every pixel must stay itself. */
export function toPhysicalPoint({ phys, size }: ShotGeometry, { x, y }: Point): Point {
  return {
    x: phys.x + Math.ceil(((x + 0.5) * phys.width) / size.width - 0.5),
    y: phys.y + Math.ceil(((y + 0.5) * phys.height) / size.height - 0.5),
  }
}

/** May lie outside the picture. */
export function toShotPoint({ phys, size }: ShotGeometry, { x, y }: Point): Point {
  return {
    x: Math.floor(((x - phys.x) * size.width) / phys.width),
    y: Math.floor(((y - phys.y) * size.height) / phys.height),
  }
}

export function holds({ x = 0, y = 0, width, height }: Size & Partial<Point>, point: Point): boolean {
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height
}

/** Empty when they don't meet. */
export function overlapOf(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  const width = Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x)
  return { x, y, width, height: Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y) }
}

export function areaOf({ width, height }: Size): number {
  return width * height
}
