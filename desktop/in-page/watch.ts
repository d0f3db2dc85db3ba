import { zoomFactor } from './keys'

const restsAfter = 500

/** Reports what only the page notices on every system: whether it has the keyboard, and that its window changed. */
export function watchWindow(tell: (channel: string, ...args: unknown[]) => void): void {
  let focused = false
  const reportFocus = () => {
    if (focused === document.hasFocus()) return
    focused = !focused
    tell('@focused', focused)
  }
  // The focus may only have gone into a frame of the page, which shows a moment later.
  for (const name of ['focus', 'blur', 'pointerdown', 'keydown']) addEventListener(name, () => setTimeout(reportFocus))
  document.addEventListener('DOMContentLoaded', reportFocus)
  reportPointer(tell)
  reportZoom(tell)
  addEventListener('resize', () => tell('@moved'))
  document.addEventListener('visibilitychange', () => tell('@moved'))
}

/** While a window changes its size, its outer width may lag behind. Only where the zoom changes do the pixels, too. */
function reportZoom(tell: (channel: string, ...args: unknown[]) => void): void {
  let zoom = 1
  let pixels = devicePixelRatio
  let rest: ReturnType<typeof setTimeout> | undefined
  const report = () => {
    if (zoom !== zoomFactor()) tell('@zoomed', (zoom = zoomFactor()))
  }
  addEventListener('resize', () => {
    if (pixels !== devicePixelRatio) report()
    pixels = devicePixelRatio
    clearTimeout(rest)
    rest = setTimeout(report, restsAfter)
  })
}

/** With a click or a key the user may ask for something that depends on where the pointer is. */
function reportPointer(tell: (channel: string, ...args: unknown[]) => void): void {
  let pointer: { x: number; y: number } | null = null
  const note = (event: PointerEvent) => {
    pointer = { x: event.screenX, y: event.screenY }
  }
  const report = () => {
    if (pointer) tell('@pointer', pointer)
    pointer = null
  }
  for (const name of ['pointermove', 'pointerdown'] as const) addEventListener(name, note, { capture: true })
  for (const name of ['pointerdown', 'keydown']) addEventListener(name, report, { capture: true })
}
