import { useLayoutEffect, useState } from 'react'
import { useWindowKeys } from '../../kit/use-window-keys'
import { isFocusMoved } from '../artifacts/keep-focus'

type Card = { current: HTMLElement | null }

/** Whoever presses twice within this time means one question, and has not seen the next. */
const doublePressMs = 500
let allowedAt = Number.NEGATIVE_INFINITY

/**
 * Enter allows what stands lowest in the window, and never while the user writes or has something else open. A card that
 * is scrolled out of sight only comes into view. A key that is held down or pressed twice allows one thing only. Answers
 * whether Enter would allow this card now.
 */
export function useEnterKey(card: Card, allow: () => void): boolean {
  useWindowKeys(event => {
    if (event.key !== 'Enter' || event.repeat || event.defaultPrevented || event.isComposing) return
    if (!takesEnter(card)) return
    event.preventDefault()
    if (event.timeStamp - allowedAt < doublePressMs) return
    allowedAt = event.timeStamp
    const button = card.current?.querySelector('.btn-primary')
    if (button && !isInSight(button)) button.scrollIntoView({ block: 'center' })
    else allow()
  })

  const [allows, setAllows] = useState(false)
  useLayoutEffect(
    () => watchFocus(() => setAllows(takesEnter(card) || card.current?.querySelector('.btn-primary:focus') != null)),
    [card],
  )
  return allows
}

function takesEnter(card: Card): boolean {
  if (isFocusMoved()) return false
  const focused = document.activeElement
  const reads = !focused || focused.contains(card.current) // a click on the card, or beside it, leaves the focus there
  if (!reads && (focused.matches('button') || !focused.closest('.approve'))) return false
  if (document.querySelector('[data-layer]')) return false
  return [...document.querySelectorAll('.approve')].at(-1) === card.current
}

function isInSight(element: Element): boolean {
  const { top, height } = element.getBoundingClientRect()
  const middle = top + height / 2
  for (let box = element.parentElement; box; box = box.parentElement) {
    if (getComputedStyle(box).overflowY === 'visible') continue
    const view = box.getBoundingClientRect()
    if (middle < view.top || middle > view.bottom) return false
  }
  return true
}

/** The `look` of each card in the window. */
const looks = new Set<() => void>()

/** Looks now, and whenever the focus moves, a layer opens or closes, or another card comes or goes. */
function watchFocus(look: () => void): () => void {
  const end = new AbortController()
  const options = { signal: end.signal, capture: true }
  // Not during a press: the hint takes room, and the buttons beside it would slip from under the pointer.
  let pressed = false
  const lookUnlessPressed = () => pressed || look()
  for (const type of ['focusin', 'focusout', 'pointerdown', 'pointerup', 'pointercancel']) {
    const listener = () => {
      if (type.startsWith('pointer')) pressed = type === 'pointerdown'
      lookUnlessPressed()
    }
    window.addEventListener(type, listener, options)
  }
  const layers = new MutationObserver(lookUnlessPressed)
  layers.observe(document.body, { childList: true })
  const tellAll = () => {
    for (const other of looks) other()
  }
  looks.add(lookUnlessPressed)
  tellAll()
  return () => {
    end.abort()
    layers.disconnect()
    looks.delete(lookUnlessPressed)
    queueMicrotask(tellAll) // the card is still in the page
  }
}
