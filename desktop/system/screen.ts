import type { Display, Picture, Point, Rect, Screen } from '../api'
import type { Session } from '../browser/devtools'
import { Emitter } from '../emitter'

const noDisplay: Display = {
  id: '0',
  bounds: { x: 0, y: 0, width: 1280, height: 800 },
  workArea: { x: 0, y: 0, width: 1280, height: 800 },
  scale: 1,
}

/** The displays as last heard of. Whoever knows the system's screens sets them; the first one is the primary one. */
export class KnownScreen extends Emitter<{ changed: void }> implements Screen {
  private known: Display[] = [noDisplay]
  private lastPointer: Point = { x: 0, y: 0 }

  constructor(
    private readonly takePictures: (displays: Display[]) => Promise<Map<string, Picture>>,
    /** In pixels. */
    private readonly findPointer?: () => Promise<Point>,
  ) {
    super()
  }

  displays(): Display[] {
    return this.known
  }

  primary(): Display {
    return this.known[0] ?? noDisplay
  }

  nearest(point: Point): Display {
    const distance = ({ bounds }: Display) =>
      Math.hypot(beyond(point.x, bounds.x, bounds.width), beyond(point.y, bounds.y, bounds.height))
    return this.known.reduce((best, display) => (distance(display) < distance(best) ? display : best), this.primary())
  }

  async pointer(): Promise<Point> {
    const found = await this.findPointer?.().catch(() => null) // the last known place is the next best
    return found ? this.fromPixels(found) : this.lastPointer
  }

  toPixels({ x, y, width, height }: Rect): Rect {
    const { scale } = this.primary()
    return { x: x * scale, y: y * scale, width: width * scale, height: height * scale }
  }

  fromPixels({ x, y }: Point): Point {
    const { scale } = this.primary()
    return { x: x / scale, y: y / scale }
  }

  capture(): Promise<Map<string, Picture>> {
    return this.takePictures(this.known)
  }

  setDisplays(displays: Display[]): void {
    if (displays.length === 0 || JSON.stringify(displays) === JSON.stringify(this.known)) return
    this.known = displays
    this.emit('changed')
  }

  /** A window of the program has been opened. */
  async openedPage(_page: Session): Promise<void> {}

  setPointer(point: Point): void {
    this.lastPointer = point
  }
}

/** Where the system tells of no displays, but an open page can. Until then one is made up. */
export class ScreenOfPages extends KnownScreen {
  constructor() {
    super(async () => new Map())
  }

  override async openedPage(page: Session): Promise<void> {
    const { screenInfos } = await page.send('Emulation.getScreenInfos')
    const primaryFirst = screenInfos.toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
    this.setDisplays(
      primaryFirst.map(one => ({
        id: one.id,
        bounds: { x: one.left, y: one.top, width: one.width, height: one.height },
        workArea: { x: one.availLeft, y: one.availTop, width: one.availWidth, height: one.availHeight },
        scale: one.devicePixelRatio,
      })),
    )
  }
}

/** How far a value lies outside a stretch. */
function beyond(value: number, start: number, length: number): number {
  return Math.max(start - value, 0, value - (start + length - 1))
}
