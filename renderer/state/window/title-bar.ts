import { backgroundUnderPoint, hexColor, parseCssColor } from '../../kit/color-under-point'
import { relativeLuminance } from '../../kit/colors'
import { ipcClient } from '../ipc'

const symbolsOnDark = '#d9d6cd'
const symbolsOnLight = '#3d3b36'

/** Changes inside these never reach the window's buttons, and come all the time while an answer streams. */
const busyPlaces = '.thread-inner, .composer'

/**
 * Keeps the window's buttons in the colours of what the page shows under them, also while something fades. It looks only
 * for a moment after something has changed, because looking costs a layout.
 */
export function startTitleBarTracker(): () => void {
  if (ipcClient.titleBar === 'system') return () => {}
  let lookUntil = 0
  let frame: number | undefined
  let sent = ''

  const look = () => {
    const colors = buttonColors()
    const text = JSON.stringify(colors)
    const changed = text !== sent
    if (changed) {
      sent = text
      void ipcClient.setOverlay(colors.color, colors.symbol, colors.base).catch(() => {}) // the next change tells again
      lookUntil = Math.max(lookUntil, performance.now() + 160)
    }
    frame = performance.now() < lookUntil ? requestAnimationFrame(look) : undefined
  }
  const lookFor = (milliseconds: number) => {
    lookUntil = Math.max(lookUntil, performance.now() + milliseconds)
    frame ??= requestAnimationFrame(look)
  }

  const onChange = () => lookFor(140)
  const rootObserver = new MutationObserver(onChange)
  rootObserver.observe(document.documentElement, { attributeFilter: ['data-theme', 'style', 'class'] })
  const bodyObserver = new MutationObserver(changes => {
    if (changes.some(change => !isBusyPlace(change.target))) onChange()
  })
  bodyObserver.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class'] })
  window.addEventListener('resize', onChange)
  lookFor(400)

  return () => {
    rootObserver.disconnect()
    bodyObserver.disconnect()
    window.removeEventListener('resize', onChange)
    if (frame !== undefined) cancelAnimationFrame(frame)
  }
}

// What is out of the page by now stood in such a place: answers are redrawn all the time.
const isBusyPlace = (target: Node) =>
  !target.isConnected || (target instanceof Element && target.closest(busyPlaces) !== null)

function buttonColors() {
  const style = getComputedStyle(document.documentElement)
  const themeDark = document.documentElement.dataset.theme === 'dark'
  const background = style.getPropertyValue('--bg').trim() || (themeDark ? '#262624' : '#faf9f5')
  const color = backgroundUnderPoint(window.innerWidth - 69, 12, background)
  const dark = relativeLuminance(color) < 0.3
  const text = style.getPropertyValue('--text-2').trim()
  return {
    color,
    symbol: dark === themeDark && text ? text : dark ? symbolsOnDark : symbolsOnLight,
    base: hexColor(parseCssColor(background)),
  }
}
