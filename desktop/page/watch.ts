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
  addEventListener('resize', () => tell('@moved'))
  document.addEventListener('visibilitychange', () => tell('@moved'))
}
