/** Shortcuts of the browser that make no sense in a program's window: printing, new tabs, history, bookmarks … */
const browserKeys = {
  plain: new Set(['F1', 'F3', 'F5', 'F7']),
  ctrl: new Set([...'dfghjnoprstu']),
  ctrlShift: new Set([...'abghmnorst', 'Delete']),
}

/** The farthest that the page may be zoomed, as factors. The browser's own steps lie between. */
const zoomLimits = { least: 0.67, most: 2 }

/** Pages get every key first. What they leave, the browser would take for itself. `zoom` is how far the page is zoomed. */
export function swallowBrowserKeys(zoom: () => number): void {
  const zoomsTooFar = (key: string) => {
    if (key === '+' || key === '=') return zoom() >= zoomLimits.most
    return key === '-' && zoom() <= zoomLimits.least
  }
  addEventListener('keydown', event => {
    if (event.defaultPrevented) return
    const key = event.key.length === 1 ? event.key.toLowerCase() : event.key
    const withCtrl = event.ctrlKey || event.metaKey
    const set = withCtrl ? (event.shiftKey ? browserKeys.ctrlShift : browserKeys.ctrl) : browserKeys.plain
    if (set.has(key) || (withCtrl && zoomsTooFar(key))) event.preventDefault()
  })
  addEventListener(
    'wheel',
    event => event.ctrlKey && zoomsTooFar(event.deltaY < 0 ? '+' : '-') && event.preventDefault(),
    { passive: false },
  )
}

/** How much the user has enlarged the page. */
export const zoomFactor = () => Math.round((outerWidth / innerWidth) * 100) / 100 || 1
