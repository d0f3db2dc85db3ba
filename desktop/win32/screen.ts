/*
 * Keeps the list of monitors and converts between their pixels and the browser's units. Both lists
 * are renewed together whenever the desktop changes, and a monitor and its display are matched by
 * id.
 */
import type { Picture, Pictures, Point, Rect } from '../api'
import { KnownScreen } from '../system/screen'
import { type Monitor, monitors, pointer } from './calls/screen'
import { inUnits, isIn, moved } from './displays'
import { listener } from './listener'
import { waitFor } from './waiting'

/** Windows counts in pixels over all monitors together, the browser in units of each monitor's own scale. */
export class WindowsScreen extends KnownScreen {
  private monitors: Monitor[] = []

  constructor(private readonly pictures: Pictures) {
    super(
      async () => new Map(),
      async () => pointer(),
    )
    listener().on('desktopChanged', () => this.look())
    this.look()
  }

  override async capture(): Promise<Map<string, Picture>> {
    const taken = await Promise.all(
      this.monitors.map(async ({ id, bounds }): Promise<[string, Picture][]> => {
        // A monitor that can't be photographed is left out, and the others are still returned.
        const pixels = await waitFor('photograph', bounds).catch(() => null)
        return pixels ? [[id, this.pictures.fromPixels(pixels, bounds)]] : []
      }),
    )
    return new Map(taken.flat())
  }

  override toPixels(area: Rect): Rect {
    // The middle decides which display an area belongs to, so one that straddles two is converted
    // by a single scale.
    const middle = { x: area.x + area.width / 2, y: area.y + area.height / 2 }
    const display = this.nearest(middle)
    const monitor = this.monitors.find(({ id }) => id === display.id)
    return monitor ? moved(area, display.bounds, monitor.bounds, monitor.scale) : area
  }

  override fromPixels(point: Point): Point {
    // A point outside all monitors is counted from the first one.
    const monitor = this.monitors.find(({ bounds }) => isIn(bounds, point)) ?? this.monitors[0]
    const display = this.displays().find(({ id }) => id === monitor?.id)
    if (!monitor || !display) return point
    // The way back divides by the scale: at 1.5, 300 pixels from the monitor's edge are 200 units.
    const { x, y } = moved({ ...point, width: 0, height: 0 }, monitor.bounds, display.bounds, 1 / monitor.scale)
    return { x, y }
  }

  private look(): void {
    this.monitors = monitors()
    this.setDisplays(inUnits(this.monitors))
  }
}
