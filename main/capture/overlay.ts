import type { AppWindow, Display, Page, Windows } from '../../desktop'
import { capturePage } from '../../shared/helper-pages/capture'
import { helperPageOptions } from '../shell'

/** The window that covers one display. It can be given up at any time, also while it is still opening. */
export class CaptureOverlay {
  window: AppWindow | null = null
  /** Rejects when the window can't be opened. */
  readonly opened: Promise<AppWindow>
  /** The overlay's window is gone or its page has died, and not because we gave it up. */
  readonly lost: Promise<void>
  alive = true

  constructor(
    windows: Windows,
    appDir: string,
    readonly display: Display,
  ) {
    this.opened = this.open(windows, appDir)
    this.lost = new Promise(resolve => {
      const lose = () => {
        if (this.alive) resolve()
        this.destroy()
      }
      this.opened.then(window => {
        window.on('closed', lose)
        window.page.on('gone', lose)
      }, this.destroy)
    })
  }

  private async open(windows: Windows, appDir: string): Promise<AppWindow> {
    const page = helperPageOptions(appDir, capturePage)
    this.window = await windows.create({
      ...page,
      address: `${page.address}?d=${encodeURIComponent(this.display.id)}`,
      title: 'Tavrin',
      background: '#000000',
      bounds: this.display.bounds,
      overlay: { focusable: true },
    })
    if (!this.alive) this.window.destroy()
    return this.window
  }

  readonly destroy = (): void => {
    this.alive = false
    this.window?.destroy()
  }
}

/** A page asks its first question before its window is known to be open. */
export function overlayOf(overlays: readonly CaptureOverlay[], page: Page): Promise<CaptureOverlay | null> {
  const ifItIs = async (overlay: CaptureOverlay) => ((await overlay.opened).page === page ? overlay : Promise.reject())
  return Promise.any(overlays.map(ifItIs)).catch(() => null)
}

export function displayLayoutKey(displays: readonly Display[]): string {
  return displays
    .map(({ id, bounds: { x, y, width, height }, scale }) => `${id}:${x},${y},${width}x${height}@${scale}`)
    .join('|')
}
