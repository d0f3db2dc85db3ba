import { easeOutQuick, isReducedMotion, springLinearEasing } from './motion'

const tag = 'flip'

/**
 * Lets the items of a list slide to their new places and new ones fade in. Items carry a key in `data-flip`. Call the
 * returned function after every drawing of the list; the first call only remembers where everything is, and so does one
 * with "still", for items that only scrolled into the page.
 */
export function createFlipAnimator(): (list: HTMLElement | null, how?: 'still') => void {
  let tops: Map<string, number> | undefined
  return (list, how) => {
    if (!list) return
    const before = tops
    const still = !before || how === 'still' || isReducedMotion()
    tops = new Map()
    for (const item of list.querySelectorAll<HTMLElement>('[data-flip]')) {
      const key = item.dataset.flip ?? ''
      const top = item.offsetTop
      tops.set(key, top)
      if (still) continue
      const old = before.get(key)
      if (old === undefined) enter(item)
      else slide(item, old - top)
    }
  }
}

function enter(item: HTMLElement) {
  const from = { opacity: 0, transform: 'translateY(-8px) scale(0.97)' }
  item.animate([from, {}], { id: tag, duration: 460, delay: 60, easing: easeOutQuick, fill: 'backwards' })
}

function slide(item: HTMLElement, distance: number) {
  const running = item.getAnimations().filter(animation => animation.id === tag)
  // One that is still on its way goes on from where it is drawn.
  const delta = distance + (running.length > 0 ? currentTranslateY(item) : 0)
  if (Math.abs(delta) < 1) return
  for (const animation of running) animation.cancel()
  item.animate([{ transform: `translateY(${delta}px)` }, {}], { id: tag, duration: 560, easing: springLinearEasing })
}

/** How far the element is drawn below its place, in px. */
function currentTranslateY(element: Element): number {
  return new DOMMatrix(getComputedStyle(element).transform).m42
}
