/**
 * Runs in a foreign page whose picture is shown. The browser's calendars and colours are windows of their own, which that
 * picture lacks: so the page that shows it opens them, and sends back what the user picks.
 */

/** A field whose picker the user has pressed. Its place is told in parts of the page's size. */
export interface PickerField {
  type: string
  value: string
  min: string
  max: string
  step: string
  x: number
  y: number
  w: number
  h: number
}

const kinds = /^(date|time|datetime-local|month|week|color)$/
/** What opens a calendar stands at the end of its field. */
const signWidth = 28

let pressed: HTMLInputElement | null = null

export function start(tell: (field: string) => void): void {
  if (window !== top) return
  addEventListener('click', event => press(event, tell), true)
}

function press(event: MouseEvent, tell: (field: string) => void): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLInputElement) || !kinds.test(field.type) || field.disabled || field.readOnly) return
  const { left, top, right, width, height } = field.getBoundingClientRect()
  const fromEnd = getComputedStyle(field).direction === 'rtl' ? event.clientX - left : right - event.clientX
  if (field.type !== 'color' && fromEnd > signWidth) return
  event.preventDefault()
  pressed = field
  const { type, value, min, max, step } = field
  const place = { x: left / innerWidth, y: top / innerHeight, w: width / innerWidth, h: height / innerHeight }
  tell(JSON.stringify({ type, value, min, max, step, ...place } satisfies PickerField))
}

export function take(value: string): void {
  if (!pressed || pressed.value === value) return
  pressed.value = value
  for (const type of ['input', 'change']) pressed.dispatchEvent(new Event(type, { bubbles: true }))
}
