import type { Display, Off, Page, Picture, Platform } from '../../desktop'
import { messageOf } from '../../shared/basics/values'
import type { CaptureMode, CaptureResult, Region } from '../../shared/capture'
import { capturePage } from '../../shared/helper-pages/capture'
import { log, type Program, tellHelperPage } from '../shell'
import { type CaptureOverlay, displayLayoutKey } from './overlay'

/** An overlay whose page has not said that it is painted is shown all the same. */
const paintWaitMs = 2500

/** One capture, from the frozen pictures to the user's choice. However it ends, no overlay stays on the screen. */
export class CaptureSession {
  readonly result: Promise<CaptureResult>
  private readonly platform: Platform
  private readonly pointerDisplay: Promise<Display>
  private readonly cleanUps: Off[] = []
  private answer: ((result: CaptureResult) => void) | null = null
  /** The user has chosen; the piece is still being cut. */
  private finishing = false
  /** Where the selection is. Keys are for it, also when the pointer has gone on to another display. */
  private selecting: Page | null = null

  constructor(
    { platform, captures }: Pick<Program, 'platform' | 'captures'>,
    readonly overlays: readonly CaptureOverlay[],
    private readonly pictures: Promise<Map<string, Picture>>,
  ) {
    this.platform = platform
    this.result = new Promise(resolve => (this.answer = resolve))
    const { screen, keys } = platform
    this.pointerDisplay = screen.pointer().then(point => screen.nearest(point))
    for (const overlay of overlays) {
      const jpeg = this.pictureOf(overlay).then(picture => picture?.jpeg(95) ?? null)
      captures.register(overlay.display.id, jpeg)
      overlay.opened.catch(error => this.fail('capture overlay load failed', error))
      void overlay.lost.then(this.cancel)
    }
    pictures.then(
      taken => this.keepPictured(taken),
      error => this.fail('capture failed', error),
    )
    const layout = displayLayoutKey(overlays.map(overlay => overlay.display))
    this.cleanUps.push(
      () => captures.clear(),
      screen.on('changed', () => displayLayoutKey(screen.displays()) !== layout && this.cancel()),
    )
    // No window manager can close an overlay: the way out must not depend on a page that may never have come up.
    void keys.take('Escape', this.cancel).then(off => off && this.atEnd(off))
  }

  async pictureOf({ display }: CaptureOverlay): Promise<Picture | undefined> {
    return (await this.pictures.catch(() => undefined))?.get(display.id) // a failure ends the session by itself
  }

  /** Never before the pictures are taken: the overlay would be in them. */
  async show(overlay: CaptureOverlay): Promise<void> {
    const [{ id }, picture] = await Promise.all([this.pointerDisplay, this.pictureOf(overlay)])
    const window = await overlay.opened.catch(() => null)
    if (!picture || !window || !overlay.alive || window.visible || this.finishing) return
    window.setBounds(overlay.display.bounds)
    window.show({ focus: false })
    const withKeys = this.overlays.find(({ display, alive }) => alive && display.id === id) ?? overlay
    if (withKeys.window) this.focus(withKeys.window.page)
  }

  /** Without a selection, keys go where the pointer is. Each of several overlays may believe that it has them already. */
  focus(page: Page): void {
    const { window } = this.selecting ?? page
    if (window?.visible) window.focus()
  }

  claim(page: Page): void {
    this.selecting = page
    this.focus(page)
    for (const { window } of this.overlays) {
      if (window && window.page !== page) tellHelperPage(window.page, capturePage.hears.onReset)
    }
  }

  async finish(overlay: CaptureOverlay | null, region: Region | null, mode: CaptureMode): Promise<void> {
    if (this.finishing) return
    this.finishing = true
    const picture = overlay && (await this.pictureOf(overlay))
    if (!overlay || !region || !picture) return this.cancel()
    const { bounds } = overlay.display
    const piece = cutOut(picture, region, picture.width / bounds.width)
    const size = { width: piece.width, height: piece.height }
    for (const { window } of this.overlays) window?.hide()
    try {
      if (mode === 'copy') {
        await this.platform.clipboard.writePicture(piece)
        return this.end({ copied: true, ...size })
      }
      const from = { ...region, x: bounds.x + region.x, y: bounds.y + region.y }
      this.end({ png: await piece.png(), ...size, from })
    } catch (error) {
      this.fail(mode === 'copy' ? 'capture copy failed' : 'capture failed', error)
    }
  }

  readonly cancel = (): void => this.end({ cancelled: true })

  private keepPictured(pictures: Map<string, Picture>): void {
    const error = process.platform === 'darwin' ? 'permission' : 'failed'
    if (pictures.size === 0) this.end({ error, message: 'no screen image' })
    for (const overlay of this.overlays) {
      if (!pictures.has(overlay.display.id)) overlay.destroy()
      const timer = setTimeout(() => void this.show(overlay), paintWaitMs)
      this.atEnd(() => clearTimeout(timer))
    }
  }

  private fail(what: string, error: unknown): void {
    if (this.answer) log(what, error)
    this.end({ error: 'failed', message: messageOf(error) })
  }

  private atEnd(cleanUp: Off): void {
    if (this.answer) this.cleanUps.push(cleanUp)
    else cleanUp()
  }

  /** Only the first end counts. */
  private end(result: CaptureResult): void {
    this.answer?.(result)
    this.answer = null
    for (const overlay of this.overlays) overlay.destroy()
    for (const cleanUp of this.cleanUps.splice(0)) cleanUp()
  }
}

/** At least one pixel, and none from outside the picture. */
function cutOut(picture: Picture, region: Region, scale: number): Picture {
  const pixels = (length: number, least: number, most: number) =>
    Math.min(Math.max(Math.round(length * scale) || 0, least), most)
  const x = pixels(region.x, 0, picture.width - 1)
  const y = pixels(region.y, 0, picture.height - 1)
  const width = pixels(region.w, 1, picture.width - x)
  return picture.crop({ x, y, width, height: pixels(region.h, 1, picture.height - y) })
}
