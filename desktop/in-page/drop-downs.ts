/**
 * Runs in a foreign page whose picture is shown. Lists that open are windows of their own, which that picture lacks: so
 * they are drawn in the page. All else of a drop-down is left to the browser, also what the arrow keys do.
 */

const mostRows = 20
let opened: { list: HTMLSelectElement; host: HTMLElement } | null = null
/**
 * While a list is open, `open` puts its own cleanup here; otherwise calling it does nothing.
 */
let close = () => {}

export function start(): void {
  addEventListener('mousedown', press, true)
  addEventListener('keydown', stroke, true)
  // Each event looks up `close` anew, since `open` replaces it. Capture also hears scrolling
  // inside the page's boxes, which does not bubble.
  for (const name of ['scroll', 'blur', 'resize']) addEventListener(name, () => close(), true)
}

function press(event: MouseEvent): void {
  // The shadow root is closed, so from out here a press on any row has the host as its first
  // target.
  if (opened && event.composedPath()[0] === opened.host) {
    event.preventDefault() // the keyboard stays where it is
    return
  }
  const list = dropDownAt(event)
  // Must be read before `close` clears `opened`: a press on the list that is already open only
  // closes it.
  const wasOpen = list !== null && list === opened?.list
  close()
  if (!list || event.button !== 0) return
  event.preventDefault()
  list.focus({ focusVisible: false })
  if (!wasOpen) open(list)
}

function stroke(event: KeyboardEvent): void {
  const list = dropDownAt(event)
  if (!list) return
  const { key, altKey } = event
  const opens = key === ' ' || key === 'F4' || (altKey && /^Arrow(Up|Down)$/.test(key))
  if (!opens && !(opened && /^(Enter|Escape)$/.test(key))) return
  event.preventDefault()
  if (opened) close()
  else open(list)
}

function dropDownAt(event: Event): HTMLSelectElement | null {
  const [target] = event.composedPath()
  // `size` is 0 without the attribute, so both 0 and 1 mean a drop-down.
  return target instanceof HTMLSelectElement && !target.multiple && target.size < 2 ? target : null
}

function open(list: HTMLSelectElement): void {
  const host = document.createElement('div')
  const rows = document.createElement('select')
  rows.append(...[...list.children].map(child => child.cloneNode(true)))
  // From 2 on, a select shows its rows in the page instead of being a drop-down itself. Three
  // options in one group make 4 rows, 50 options make 20 and scroll.
  rows.size = Math.max(2, Math.min(mostRows, rows.querySelectorAll('option, optgroup').length))
  const mark = () => {
    rows.selectedIndex = list.selectedIndex
  }
  mark()
  const { font, direction, colorScheme } = getComputedStyle(list)
  const { left, top, bottom, width } = list.getBoundingClientRect()
  rows.style.cssText = `font: ${font}; direction: ${direction}; min-width: ${width}px; outline: 0; border-radius: 0; overflow: auto`
  host.style.cssText = `all: initial; position: fixed; color-scheme: ${colorScheme}; left: ${left}px; top: ${bottom}px`
  host.popover = 'manual'
  host.attachShadow({ mode: 'closed' }).append(rows)
  ;(list.closest('dialog') ?? document.documentElement).append(host) // nothing else can be pressed beside a dialog
  host.showPopover()
  const { height } = host.getBoundingClientRect()
  // With top 670, bottom 700, height 200 and a window of 800, 900 is too far down and 670 leaves
  // room, so it moves up to 470.
  if (bottom + height > innerHeight && top > height) host.style.top = `${top - height}px`

  const optionAt = ({ target }: Event) => (target instanceof HTMLOptionElement && !target.disabled ? target : null)
  rows.addEventListener('mousemove', event => {
    rows.selectedIndex = optionAt(event)?.index ?? rows.selectedIndex
  })
  rows.addEventListener('mouseup', event => {
    const option = optionAt(event)
    if (!option) return
    close()
    if (list.selectedIndex === option.index) return
    list.selectedIndex = option.index
    // Setting `selectedIndex` from a script fires no events, so the page would not learn of the
    // choice.
    for (const type of ['input', 'change']) list.dispatchEvent(new Event(type, { bubbles: true }))
  })
  // Arrow keys still go to the page's own list, and the highlighted row follows it.
  list.addEventListener('input', mark)
  opened = { list, host }
  close = () => {
    close = () => {}
    opened = null
    list.removeEventListener('input', mark)
    host.remove()
  }
}
