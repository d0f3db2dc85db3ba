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
  let pointer = { x: 0, y: 0 }
  const notePointer = (event: PointerEvent) => {
    pointer = { x: event.screenX, y: event.screenY }
  }
  addEventListener('pointermove', notePointer, { passive: true })
  addEventListener('pointerdown', notePointer, { capture: true })
  for (const name of ['pointerdown', 'keydown'])
    addEventListener(name, () => tell('@pointer', pointer), { capture: true })
  addEventListener('resize', () => tell('@moved'))
  document.addEventListener('visibilitychange', () => tell('@moved'))
}
