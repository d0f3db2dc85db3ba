export interface Glide {
  /** Glides to an item of the list; null hides the highlight where it is. */
  moveTo(item: HTMLElement | null): void
  close(): void
}

/** Moves a highlight over the items of the list it lies in, and keeps it on its item when the list changes its size. */
export function createGlide(highlight: HTMLElement): Glide {
  const list = highlight.parentElement
  if (list) holdHighlight(list)
  let item: HTMLElement | null = null
  const observer = new ResizeObserver(() => item && list && place(highlight, list, item, 'at once'))
  if (list) observer.observe(list)
  return {
    moveTo(next) {
      // One that was hidden appears on its item, instead of flying in from its last place.
      if (next && list) place(highlight, list, next, item ? 'gliding' : 'at once')
      highlight.classList.toggle('on', next !== null)
      item = next
    },
    close: () => observer.disconnect(),
  }
}

/** The list is what the highlight moves in: above its background, below its items. */
function holdHighlight(list: HTMLElement) {
  if (getComputedStyle(list).position === 'static') list.style.position = 'relative'
  list.style.isolation = 'isolate'
}

function place(highlight: HTMLElement, list: HTMLElement, item: HTMLElement, how: 'gliding' | 'at once') {
  const { x, y } = offsetIn(list, item)
  if (how === 'at once') highlight.style.transitionProperty = 'opacity'
  highlight.style.translate = `${x}px ${y}px`
  highlight.style.width = `${item.offsetWidth}px`
  highlight.style.height = `${item.offsetHeight}px`
  highlight.style.borderRadius = getComputedStyle(item).borderRadius
  if (how === 'gliding') return
  highlight.getBoundingClientRect() // the browser must take in the new place before it may animate again
  highlight.style.transitionProperty = ''
}

function offsetIn(list: HTMLElement, item: HTMLElement) {
  if (item.offsetParent === list) return { x: item.offsetLeft, y: item.offsetTop }
  const listBox = list.getBoundingClientRect()
  const itemBox = item.getBoundingClientRect()
  return {
    x: itemBox.left - listBox.left + list.scrollLeft - list.clientLeft,
    y: itemBox.top - listBox.top + list.scrollTop - list.clientTop,
  }
}
