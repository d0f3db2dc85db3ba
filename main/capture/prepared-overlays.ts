import type { Display, Page } from '../../desktop'
import { type CaptureOverlay, displayLayoutKey, overlayOf } from './overlay'

const keptMs = 45_000

/** Overlays that were opened ahead, when the pointer came near the button. */
export class PreparedOverlays {
  private set: { key: string; overlays: CaptureOverlay[] } | null = null
  private timer: NodeJS.Timeout | undefined
  private waiters: (() => void)[] = []

  constructor(private readonly open: (display: Display) => CaptureOverlay) {}

  private get overlays(): readonly CaptureOverlay[] {
    return this.set?.overlays ?? []
  }

  prepare(displays: Display[]): void {
    if (!this.fit(displays)) {
      this.discard()
      this.set = { key: displayLayoutKey(displays), overlays: displays.map(this.open) }
    }
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.discard(), keptMs)
  }

  /** One overlay for each display: the prepared ones while they fit, else new ones. */
  take(displays: Display[]): CaptureOverlay[] {
    const overlays = this.set && this.fit(displays) ? this.set.overlays.splice(0) : displays.map(this.open)
    this.discard()
    return overlays
  }

  /** Waits until the overlay of this page has been taken or discarded. Any other page need not wait. */
  async releaseOf(page: Page): Promise<void> {
    const { set } = this
    if (!set || !(await overlayOf(set.overlays, page)) || set !== this.set) return
    await new Promise<void>(resolve => this.waiters.push(resolve))
  }

  discard(): void {
    clearTimeout(this.timer)
    for (const overlay of this.overlays) overlay.destroy()
    this.set = null
    for (const wake of this.waiters.splice(0)) wake()
  }

  private fit(displays: Display[]): boolean {
    return this.set?.key === displayLayoutKey(displays) && this.overlays.every(overlay => overlay.alive)
  }
}
