/*
 * Tests sliding lists, flying elements, window transitions and the spring easing under a fake
 * clock, so frames and timeouts run only as a test advances time. The reduced-motion flag sits on
 * the root element, which emptying the body doesn't touch, so it is removed after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFlipAnimator } from './flip'
import { makeSpringEasing } from './spring-easing'
import { type Rect, springToRect } from './spring-to-rect'
import { runViewTransition } from './view-transition'

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = ''
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  delete document.documentElement.dataset.motion
})

/** A list whose items lie 30 px under each other. */
function listOf(...keys: string[]) {
  const list = document.createElement('ul')
  keys.forEach((key, i) => {
    const item = list.appendChild(document.createElement('li'))
    item.dataset.flip = key
    // An own property hides the inherited getter, so the animator reads these places without any
    // layout.
    Object.defineProperty(item, 'offsetTop', { value: i * 30 })
  })
  return list
}

test('items of a list slide to their new places, new ones fade in', () => {
  const animate = vi.spyOn(Element.prototype, 'animate')
  const animateList = createFlipAnimator()
  animateList(listOf('a', 'b'))
  expect(animate).not.toHaveBeenCalled()

  // These are new elements, so only their keys tie them to the first list. “a” went from 0 to 30
  // and starts at 0 - 30 = -30; so does “b”, from 30 to 60.
  animateList(listOf('new', 'a', 'b'))
  expect(animate.mock.calls.map(([frames]) => (frames as Keyframe[])[0]?.transform)).toEqual([
    'translateY(-8px) scale(0.97)',
    'translateY(-30px)',
    'translateY(-30px)',
  ])

  document.documentElement.dataset.motion = 'reduced'
  animateList(listOf('b', 'a'))
  expect(animate).toHaveBeenCalledTimes(3)
})

const start: Rect = { x: 0, y: 0, w: 100, h: 100 }
const target: Rect = { x: 300, y: 40, w: 20, h: 20 }
const leftOf = (element: HTMLElement) => Number.parseFloat(element.style.left)

test('an element flies after a target that moves, and stays with the first one when it is lost', async () => {
  const element = document.createElement('div')
  const progress: number[] = []
  let seen: Rect | null = target
  const arrival = springToRect(element, start, () => seen, { onFrame: share => progress.push(share) })
  vi.advanceTimersByTime(100)
  expect(leftOf(element)).toBeGreaterThan(0)
  seen = null
  // Together with the first 100 ms this passes the 2000 ms limit, so the flight ends even if the
  // spring hasn't settled. The last drawing uses the target itself, hence exactly 300.
  vi.advanceTimersByTime(2100)
  await arrival
  expect(leftOf(element)).toBe(300)
  expect(progress.at(-1)).toBe(1)
})

test('with reduced motion it is there at once', async () => {
  document.documentElement.dataset.motion = 'reduced'
  const element = document.createElement('div')
  const onFrame = vi.fn()
  await springToRect(element, start, () => target, { onFrame })
  expect(leftOf(element)).toBe(300)
  expect(onFrame).not.toHaveBeenCalled()
})

test('a second transition of the window outlives the end of the first', async () => {
  const ends: (() => void)[] = []
  const skipTransition = vi.fn()
  const transition = () => ({
    ready: new Promise(() => {}),
    finished: new Promise<void>(resolve => ends.push(resolve)),
    skipTransition,
  })
  Object.assign(document, { startViewTransition: transition })
  runViewTransition(() => {}, 'reveal')
  runViewTransition(() => {}, 'fade')
  expect(skipTransition).toHaveBeenCalledTimes(1)
  // The first transition ends while the second is current: its handler must leave the mark “fade”
  // alone. Advancing by 0 ms lets the promise callbacks run.
  ends[0]?.()
  await vi.advanceTimersByTimeAsync(0)
  expect(document.documentElement.dataset.vt).toBe('fade')
  ends[1]?.()
  await vi.advanceTimersByTimeAsync(0)
  expect(document.documentElement.dataset.vt).toBeUndefined()
})

test('a spring as an easing swings beyond its end and comes to rest there', () => {
  // 60 samples make 61 stops. The highest is stop 16, just past the spring's first peak.
  const stops = makeSpringEasing(0.5).slice('linear('.length, -1).split(', ').map(Number)
  expect([stops.length, stops[0], Math.max(...stops), stops.at(-1)]).toEqual([61, 0, 1.1622, 1])
})
