import { flushSync } from 'react-dom'
import { isReducedMotion } from './motion'
import './view-transition.css'

let currentViewTransition: ViewTransition | undefined

/**
 * Changes what the whole window shows: the old picture fades into the new one, or the new one is revealed in a circle
 * that grows from where the user clicked.
 */
export function runViewTransition(change: () => void, kind: 'fade' | 'reveal' = 'fade'): void {
  if (!document.startViewTransition || isReducedMotion()) {
    change()
    return
  }
  currentViewTransition?.skipTransition()
  const root = document.documentElement
  root.dataset.vt = kind
  const centre = lastPointerPoint()
  const transition = document.startViewTransition(() => flushSync(change))
  currentViewTransition = transition
  transition.ready.then(() => kind === 'reveal' && growCircle(centre)).catch(() => {}) // skipped by the next one
  const end = () => {
    if (currentViewTransition !== transition) return
    currentViewTransition = undefined
    delete root.dataset.vt
  }
  transition.finished.then(end, end)
}

function growCircle({ x, y }: Point) {
  const radius = Math.hypot(Math.max(x, window.innerWidth - x), Math.max(y, window.innerHeight - y))
  const circle = (size: number) => `circle(${size}px at ${x}px ${y}px)`
  document.documentElement.animate(
    { clipPath: [circle(0), circle(radius)] },
    { duration: 620, easing: 'cubic-bezier(0.4, 0, 0.2, 1)', pseudoElement: '::view-transition-new(root)' },
  )
}

interface Point {
  x: number
  y: number
}

let lastPress: (Point & { time: number }) | undefined

/** Remembers where the user presses. Called once, when the page starts. */
export function watchPointer(): void {
  const remember = ({ clientX: x, clientY: y }: PointerEvent) => {
    lastPress = { x, y, time: performance.now() }
  }
  window.addEventListener('pointerdown', remember, { capture: true, passive: true })
}

/** Where the user has just pressed; the window's middle when it was the keyboard that did something. */
function lastPointerPoint(): Point {
  if (lastPress && performance.now() - lastPress.time < 1500) return { x: lastPress.x, y: lastPress.y }
  return { x: window.innerWidth / 2, y: window.innerHeight / 2 }
}
