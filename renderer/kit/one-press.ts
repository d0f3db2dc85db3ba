/** What is pressed as a whole: the icon in a button may be another by the second click. */
const controls = 'a, button, input, label, select, summary, textarea, [tabindex]'

const pressedByEnter = 'a, button, summary, [role="button"]'

/** What a click takes back again: a double click on them does what one does. */
const toggles = '[aria-expanded], [aria-pressed], [role="switch"], summary'

/**
 * A press belongs to what the user saw when they began it. By the second click of a double click a dialog may have opened
 * under the pointer, the next row have moved there, or "Stop" have become "Retry": it counts only where the first one hit,
 * and only while that still says the same.
 */
export function keepToFirstPress(): void {
  let [pressed, words]: [Element | null, string | null] = [null, null]
  const isPressed = (control: Element | null) => control === pressed && wordsOf(control) === words
  const hear = (event: MouseEvent) => {
    const { type, detail } = event
    if (detail === 0) return // a key or a script
    const control = controlAt(event.target)
    if (detail === 1) {
      pressed = control
      words = wordsOf(control)
    } else if (
      !isPressed(control) ||
      (type !== 'mousedown' && control?.matches(toggles)) // pressing a field that has a list open marks a word in it
    ) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  // What is only pressed down takes the keyboard.
  for (const type of ['mousedown', 'click', 'dblclick'] as const) window.addEventListener(type, hear, { capture: true })

  // Drawing and dragging begin with an event that doesn't tell whether it is the second one.
  let last: PointerEvent | undefined
  const hearPointer = (event: PointerEvent) => {
    if (last && isDoubleClick(last, event) && !isPressed(controlAt(event.target))) event.stopImmediatePropagation()
    last = event
  }
  window.addEventListener('pointerdown', hearPointer, { capture: true })

  // Held down, Enter would press again and again, and by then perhaps something else.
  const hearKey = (event: KeyboardEvent) => {
    if (!event.repeat || event.key !== 'Enter' || !controlAt(event.target)?.matches(pressedByEnter)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', hearKey, { capture: true })
}

/** As browsers judge it. */
function isDoubleClick(first: PointerEvent, second: PointerEvent): boolean {
  const distance = Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY)
  return second.timeStamp - first.timeStamp < 500 && distance < 5
}

function controlAt(target: EventTarget | null): Element | null {
  if (!(target instanceof Element)) return null
  const control = target.closest(controls) ?? target
  return (control instanceof HTMLLabelElement && control.control) || control // the browser clicks the box after its label
}

function wordsOf(control: Element | null): string | null {
  return control?.matches('button, a') ? (control.ariaLabel ?? control.textContent) : null
}

/**
 * Does it by the first click of a double click only. For a button that says the same by the second, but means something
 * else: it answers the next question, or closes what the first has opened.
 */
export function byOnePress(act: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail <= 1) act()
  }
}
