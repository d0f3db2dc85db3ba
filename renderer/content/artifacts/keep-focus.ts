/**
 * Keeps the keyboard from pages that a model wrote. Whatever has the focus gets what the user types next: a message, a
 * key, or the Enter that allows a command. So such a page has it only after the user pressed in it, or came by Tab.
 */

/** With it the pages report presses. It is taken away before their own scripts run. */
export const pressWord = crypto.randomUUID()
/** Likewise, once the user has typed something into a field of the page. */
export const typedWord = `${pressWord} typed`

/** A press and the focus that it moves reach us by different ways: on a busy computer, so far apart. */
const reportMs = 200
/** A key that is pressed now may still reach the page. */
const soonMs = 80

let moved = false

/** Whether the focus stands where a page has brought it. Until the user's next press, Enter then allows nothing. */
export function isFocusMoved(): boolean {
  return moved
}

/** A page may open a dialog of its own, and mean no harm. */
const mostThefts = 3

/** `stolen`: the page takes the focus again and again. Some keys would reach it, however fast it is given back. */
export function keepFocus(frame: HTMLIFrameElement, stolen: () => void): () => void {
  const end = new AbortController()
  /** The next focus of the page is the user's wish. */
  let invited = false
  /** The user has gone into the page. */
  let isThere = false
  let thefts = 0
  const never = Number.NEGATIVE_INFINITY
  let [pressedInside, pressedOutside, takenBack] = [never, never, never]
  let left: { element?: EventTarget | null; at: number } = { at: never }
  const isNew = (time: number) => time > performance.now() - reportMs

  const pageHasFocus = () => {
    isThere = invited || (isNew(pressedInside) && pressedInside > pressedOutside)
    invited = false
    if (isThere) return
    const mayBePress = thefts === 0 && frame.matches(':hover')
    // Never at once: while the focus moves, the browser takes no other wish.
    setTimeout(
      () => {
        if (!isThere && !end.signal.aborted && document.activeElement === frame) takeBack()
      },
      mayBePress ? soonMs : 0,
    )
  }
  const takeBack = () => {
    const { element, at } = left
    const wasJustThere = at > performance.now() - 2 * reportMs
    moved = true
    takenBack = performance.now()
    frame.blur()
    if (wasJustThere && element instanceof HTMLElement && !element.closest('.approve')) {
      element.focus({ preventScroll: true })
    }
    if (++thefts === mostThefts) stolen()
  }
  const enter = () => {
    isThere = true
    if (document.activeElement === frame) return
    invited = true
    frame.focus()
  }
  /** Thrown out by the page, the user would type on into the window. */
  const pageGaveFocus = () => {
    isThere = false
    moved = true
    setTimeout(() => {
      if (!isNew(pressedOutside) && document.activeElement === document.body) enter()
    }, soonMs)
  }

  const hear = <Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void) =>
    window.addEventListener(type, listener, { signal: end.signal, capture: true })
  hear('message', ({ source, data }) => {
    if (source !== frame.contentWindow || data !== pressWord) return
    pressedInside = performance.now()
    thefts = 0 // what came just before was the press
    if (isNew(takenBack) || document.activeElement === frame) enter()
  })
  hear('blur', ({ target }) => {
    if (target === window && document.activeElement === frame) pageHasFocus()
  })
  hear('focus', ({ target }) => {
    if (target === window && isThere && document.activeElement === document.body) pageGaveFocus()
  })
  hear('focusin', ({ target }) => {
    if (target === frame) return
    invited = false
    isThere = false
  })
  hear('focusout', ({ target }) => {
    left = { element: target, at: performance.now() }
  })
  hear('pointerdown', () => {
    pressedOutside = performance.now()
    isThere = false
    moved = false
  })
  hear('keydown', ({ key }) => {
    invited = key === 'Tab'
    if (!invited) return
    moved = false
    setTimeout(() => {
      invited = false // the key meant something else
    }, reportMs)
  })
  return () => end.abort()
}
