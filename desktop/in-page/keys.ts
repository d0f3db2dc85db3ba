/** Keys by their numbers, which the browser goes by too: they stay the same with a keyboard for other letters. */
const codesOf = (letters: string) => [...letters].map(letter => letter.charCodeAt(0))

const movingKeys = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'Backspace', 'Delete', 'Insert']
const zoomKeys = ['+', '=', '-', '_', '0']
export const mac = /^Mac/.test(navigator.platform)
/** With Ctrl these edit, or undo the zoom. With Command some more are the system's: hide, minimise, close. */
const editing = codesOf(mac ? 'ACVXYZ0HMW' : 'ACVXYZ0')
const [quitKey] = codesOf('Q')
/** With Ctrl and Shift: paste as plain text, redo, the developer tools. */
const editingWithShift = codesOf('VZI')

/** The farthest that the page may be zoomed, as factors. The browser's own steps lie between. */
const zoomLimits = { least: 0.67, most: 2 }

/**
 * Whether the browser might take a key for something that has no place in a program's window: closing, printing, tabs,
 * history, its task manager … Every version brings more of those, so this knows the keys that it may have.
 */
function isBrowserKey(event: KeyboardEvent): boolean {
  const { key, keyCode, shiftKey, altKey } = event
  const command = mac ? event.metaKey : event.ctrlKey
  if (event.isComposing || event.getModifierState('AltGraph') || (command && altKey)) return false // they write letters
  if (/^F\d+$/.test(key)) return !(key === 'F12' || (key === 'F10' && shiftKey) || (key === 'F4' && altKey))
  if (key === 'Escape') return shiftKey
  if (key.startsWith('Browser')) return true
  if (altKey) return !mac && !['Alt', 'ArrowUp', 'ArrowDown', ' '].includes(key)
  if (!command || zoomKeys.includes(key) || key === 'Control' || key === 'Shift') return false
  if (movingKeys.includes(key)) return shiftKey && key === 'Delete'
  return !(shiftKey ? editingWithShift : editing).includes(keyCode)
}

/**
 * Pages get every key first. What they leave, the browser would take for itself. `zoom` is how far the page is zoomed.
 * `quit`: Command and Q, with which the browser alone would end.
 */
export function swallowBrowserKeys(zoom: () => number, quit: () => void): void {
  const zoomsTooFar = (key: string) => {
    if (key === '+' || key === '=') return zoom() >= zoomLimits.most
    return key === '-' && zoom() <= zoomLimits.least
  }
  const look = (event: KeyboardEvent) => {
    if (mac && event.isTrusted && event.metaKey && event.keyCode === quitKey) {
      event.preventDefault()
      event.stopImmediatePropagation()
      quit()
    } else if (isBrowserKey(event) || ((event.ctrlKey || event.metaKey) && zoomsTooFar(event.key))) swallowLast(event)
  }
  addEventListener('keydown', look, { capture: true })
  addEventListener(
    'wheel',
    event => event.ctrlKey && zoomsTooFar(event.deltaY < 0 ? '+' : '-') && event.preventDefault(),
    { passive: false },
  )
}

/** After all of the page's listeners, which leave alone a key that was taken; also where one of them ends its way. */
function swallowLast(event: KeyboardEvent): void {
  const over = new AbortController()
  const atEnd = ({ currentTarget, eventPhase }: Event) => {
    if (event.cancelBubble || (currentTarget === window && eventPhase === Event.BUBBLING_PHASE)) event.preventDefault()
  }
  for (const node of event.composedPath()) {
    for (const capture of [true, false]) node.addEventListener('keydown', atEnd, { capture, signal: over.signal })
  }
  setTimeout(() => over.abort())
}

/** How much the user has enlarged the page. */
export const zoomFactor = () => Math.round((outerWidth / innerWidth) * 100) / 100 || 1
