import { isReducedMotion } from './motion'

/** A place in pixels of the window. */
export interface Rect {
  x: number
  y: number
  w: number
  h: number
}

interface SpringOptions {
  stiffness?: number
  damping?: number
  /** Told the covered share of the way, 0 to 1. */
  onFrame?(progress: number): void
}

const sides = ['x', 'y', 'w', 'h'] as const
const still: Rect = { x: 0, y: 0, w: 0, h: 0 }
const longestMs = 2000

/** Flies a fixed element onto a place that may itself be moving. Resolves when it has arrived. */
export function springToRect(
  element: HTMLElement,
  start: Rect,
  targetNow: () => Rect | null | undefined,
  { stiffness = 230, damping = 25, onFrame }: SpringOptions = {},
): Promise<void> {
  const first = targetNow() ?? start
  element.style.position = 'fixed'
  if (isReducedMotion()) {
    draw(element, first)
    return Promise.resolve()
  }
  draw(element, start)
  const wholeWay = Math.max(1, distance(start, first))
  const position = { ...start }
  const speed = { ...still }

  return new Promise(resolve => {
    const begun = performance.now()
    let last = begun
    const step = (now: number) => {
      const target = targetNow() ?? first
      const seconds = Math.min(0.05, Math.max(0, now - last) / 1000) // a frame that came late must not throw it off
      last = now
      advance(position, speed, target, { stiffness, damping, seconds })
      const left = distance(position, target)
      const arrived = left < 0.5 && sides.every(side => Math.abs(speed[side]) < 6)
      if (arrived || now - begun > longestMs) {
        draw(element, target)
        onFrame?.(1)
        resolve()
        return
      }
      draw(element, position)
      onFrame?.(Math.max(0, Math.min(1, 1 - left / wholeWay)))
      requestAnimationFrame(step)
    }
    requestAnimationFrame(step)
  })
}

/** A damped spring on each side, in steps small enough to stay stable. */
function advance(
  position: Rect,
  speed: Rect,
  target: Rect,
  { stiffness, damping, seconds }: { stiffness: number; damping: number; seconds: number },
) {
  const steps = Math.ceil(seconds * 240)
  const step = seconds / steps
  for (let i = 0; i < steps; i++) {
    for (const side of sides) {
      speed[side] += (-stiffness * (position[side] - target[side]) - damping * speed[side]) * step
      position[side] += speed[side] * step
    }
  }
}

const distance = (a: Rect, b: Rect) => Math.hypot(...sides.map(side => a[side] - b[side]))

function draw({ style }: HTMLElement, { x, y, w, h }: Rect) {
  style.left = `${x}px`
  style.top = `${y}px`
  style.width = `${Math.max(0, w)}px`
  style.height = `${Math.max(0, h)}px`
}

export function rectOf(element: Element): Rect {
  const { x, y, width: w, height: h } = element.getBoundingClientRect()
  return { x, y, w, h }
}
