/*
 * Connects the capture feature to the program: it answers the main page's requests to prepare or
 * start a capture, and the overlay pages' questions while one runs. A capture puts the main window
 * aside, grabs the displays, hands pictures and overlays to a session and waits for its result.
 * The one session variable is shared by all handlers and also serves as the lock against a second
 * capture. Closing the main window ends both the prepared overlays and the session.
 */
import type { AppWindow, Display, Page, Picture, Screen } from '../../desktop'
import type { CaptureResult } from '../../shared/capture'
import { captureRequests } from '../../shared/channels/capture'
import { capturePage } from '../../shared/helper-pages/capture'
import { getLanguage } from '../../shared/texts/translate'
import { answerHelperPage, answerRequests, log, type Program } from '../shell'
import { CaptureOverlay, overlayOf } from './overlay'
import { PreparedOverlays } from './prepared-overlays'
import { CaptureSession } from './session'

type Host = Pick<Program, 'platform' | 'appDir' | 'captures' | 'settings' | 'mainWindow' | 'onMainWindowClosed'>

/** The user freezes the screen and cuts a piece out of it. */
export function setup(program: Host): void {
  const { platform } = program
  const { screen, caps } = platform
  const prepared = new PreparedOverlays(display => new CaptureOverlay(platform.windows, program.appDir, display))
  let session: CaptureSession | null = null

  async function capture(hideWindow: boolean): Promise<CaptureResult> {
    if (!(await platform.app.access('screen'))) return { error: 'permission' }
    // No await may come between this check and the assignment of the session below, or two
    // requests could both get through.
    if (session) return { error: 'busy' }
    if (!caps.overlays || !caps.screenPictures) return { error: 'failed', message: 'no screen image' }
    const window = program.mainWindow()
    const aside = hideWindow && window?.visible ? stepAside(window) : undefined
    const displays = screen.displays()
    // The grab starts after the window has had its 260 ms to vanish; with nothing to hide the
    // delay is undefined and the timer fires at once. Overlays open meanwhile, but stay hidden
    // until the pictures are there.
    const pictures = new Promise(gone => setTimeout(gone, aside?.goneAfterMs)).then(() =>
      grabDisplays(screen, displays),
    )
    // Taking the prepared overlays wakes pages that wait in info, yet they go on only after this
    // synchronous stretch, when the session is already set.
    session = new CaptureSession(program, prepared.take(displays), pictures)
    const result = await session.result
    session = null
    // The session has destroyed its overlays by now, so the window does not come back beneath
    // them. It may have been closed itself, which is one way for a capture to end.
    if (window && !window.destroyed) {
      aside?.comeBack()
      window.focus()
    }
    return result
  }

  answerRequests(platform.channels, captureRequests, {
    capture: (_, options) => capture(options?.hideWindow === true),
    async prepareCapture() {
      if (session || !caps.overlays) return
      prepared.prepare(screen.displays())
      await platform.pictures.fromPixels(new Uint8Array(4), { width: 1, height: 1 }).jpeg(95) // loads the codec
    },
  })

  const overlayInSession = (page: Page) => overlayOf(session?.overlays ?? [], page)
  answerHelperPage(platform.channels, capturePage, {
    async info(page) {
      await prepared.releaseOf(page)
      const overlay = await overlayInSession(page)
      if (!overlay) return null
      const { id, bounds, scale } = overlay.display
      const { accent } = program.settings.current
      const { width, height } = bounds
      return { id, width, height, scale, lang: getLanguage(), platform: process.platform, accent }
    },
    async pixels(page) {
      const overlay = await overlayInSession(page)
      const picture = overlay && (await session?.pictureOf(overlay))
      return picture ? { width: picture.width, height: picture.height, data: picture.bgra } : null
    },
    async finish(page, region, mode = 'send') {
      // Held in a variable because the session can end during the await. A page that belongs to no
      // overlay gives null, which cancels the capture.
      const running = session
      await running?.finish(await overlayInSession(page), region, mode)
      return running !== null
    },
    shown: page => void overlayInSession(page).then(overlay => overlay && session?.show(overlay)),
    focus: page => session?.focus(page),
    claim: page => session?.claim(page),
  })

  program.onMainWindowClosed(() => {
    prepared.discard()
    session?.cancel()
  })
}

/** Desktops animate a window that hides. One that has been made transparent first is gone sooner. */
function stepAside(window: AppWindow) {
  window.hide()
  return { goneAfterMs: 260, comeBack: () => window.show() }
}

/** A picture of each display in its own pixels, by its id. A display that gives none is left out. */
async function grabDisplays(screen: Screen, displays: readonly Display[]): Promise<Map<string, Picture>> {
  const begun = Date.now()
  const taken = await screen.capture()
  const pictures = new Map<string, Picture>()
  for (const { id, bounds, scale } of displays) {
    const picture = taken.get(id)
    if (!picture || picture.empty) continue
    // A 400x300 display at scale 2 should give 800x600. A picture of 799x600 is off by no more
    // than the scale and is kept; one of 400x300 is resized.
    const size = { width: Math.round(bounds.width * scale), height: Math.round(bounds.height * scale) }
    // Bounds are rounded: a picture that differs by just that is the true one, and resizing would blur it.
    const fits = Math.abs(picture.width - size.width) <= scale && Math.abs(picture.height - size.height) <= scale
    pictures.set(id, fits ? picture : await picture.resize(size))
  }
  log(`capture: grabbed ${pictures.size} display(s) in ${Date.now() - begun} ms`)
  return pictures
}
