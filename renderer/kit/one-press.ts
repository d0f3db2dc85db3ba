/** What is pressed as a whole: the icon in a button may be another by the second click. */
const controls = 'a, button, input, label, select, summary, textarea, [tabindex]'

/** They are open after a double click, too. */
const openers = '[aria-expanded], summary'

/**
 * A press belongs to what the user saw when they began it. By the second click of a double click a dialog may have opened
 * under the pointer, or the next row have moved there: it counts only where the first one hit.
 */
export function keepToFirstPress(): void {
  let pressed: Element | null = null
  const hear = (event: MouseEvent) => {
    const { detail } = event
    if (detail === 0) return // a key or a script
    const control = controlAt(event.target)
    if (detail === 1) pressed = control
    else if (control !== pressed || control?.matches(openers)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', hear, { capture: true })
  window.addEventListener('dblclick', hear, { capture: true })
}

function controlAt(target: EventTarget | null): Element | null {
  if (!(target instanceof Element)) return null
  const control = target.closest(controls) ?? target
  return (control instanceof HTMLLabelElement && control.control) || control // the browser clicks the box after its label
}

/**
 * Does it by the first click of a double click only. For a button that stays, but means something else by the second: it
 * answers the next question, or undoes what the first has done.
 */
export function byOnePress(act: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail <= 1) act()
  }
}
