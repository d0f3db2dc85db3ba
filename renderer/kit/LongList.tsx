import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'

interface LongListProps<Item> {
  items: readonly Item[]
  keyOf(item: Item): string
  /** The height of an item in px, to be known before it is drawn. */
  heightOf(item: Item): number
  children(item: Item, index: number): ReactNode
  /** Key of an item that is in the page wherever it lies. By default the one that had the focus last. */
  keep?: string
  /** Scrolling has brought other items into the page. */
  onScrolled?(): void
}

/**
 * A list of any length inside a box that scrolls. Only what is near the view is in the page, and the item that had the
 * focus, so that nothing that is typed or open there gets lost.
 */
export function LongList<Item>({ items, keyOf, heightOf, children, keep, onScrolled }: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const { from, to } = useView(list)
  const [focused, setFocused] = useState<string>()
  const held = keep ?? focused
  const tops = useMemo(() => topsOf(items, heightOf), [items, heightOf])

  // biome-ignore lint/correctness/useExhaustiveDependencies: told when the view has moved, not when the list is another
  useEffect(() => onScrolled?.(), [from, to])

  let below = 0
  return (
    <div
      ref={list}
      style={{ height: tops.at(-1), display: 'flow-root' }} // else the gap above the first item would move the list
      onFocus={({ target }) => setFocused(target.closest<HTMLElement>('[data-long]')?.dataset.long ?? focused)}
    >
      {drawnOf(tops, from, to, held === undefined ? -1 : items.findIndex(item => keyOf(item) === held)).map(index => {
        const item = items[index]
        const top = tops[index] ?? 0
        const gap = top - below
        if (item === undefined) return null
        below = top + heightOf(item)
        return (
          <div key={keyOf(item)} data-long={keyOf(item)} style={{ height: heightOf(item), marginTop: gap }}>
            {children(item, index)}
          </div>
        )
      })}
    </div>
  )
}

/** Where each item begins, and at the end how high they are together. */
function topsOf<Item>(items: readonly Item[], heightOf: (item: Item) => number): number[] {
  const tops = [0]
  let top = 0
  for (const item of items) tops.push((top += heightOf(item)))
  return tops
}

/** The places of the items between two heights, and of the one that is held. */
function drawnOf(tops: number[], from: number, to: number, held: number): number[] {
  const count = tops.length - 1
  const first = Math.max(0, tops.findIndex(top => top > from) - 1)
  const beyond = tops.findIndex(top => top >= to)
  const end = beyond < 0 ? count : Math.min(beyond, count)
  const near = Array.from({ length: Math.max(0, end - first) }, (_, i) => first + i)
  if (held < 0 || near.includes(held)) return near
  return held < first ? [held, ...near] : [...near, held]
}

/** The view moves on in steps, so that most of the scrolling draws nothing anew. */
const step = 240

/** What to draw, as heights in the list: what is seen of it, and about a step more on both sides. */
function useView(list: RefObject<HTMLElement | null>): { from: number; to: number } {
  const [view, setView] = useState(() => ({ from: 0, to: window.innerHeight }))
  useLayoutEffect(() => {
    const box = list.current && scrollBoxAround(list.current)
    if (!box) return
    const look = () => {
      const { top, height } = box.getBoundingClientRect()
      // A dialog that is just opening is drawn smaller than it is. Far down in a list that is a whole screen.
      const scale = height / box.offsetHeight || 1
      const above = (top - (list.current?.getBoundingClientRect().top ?? 0)) / scale
      const from = (Math.floor(above / step) - 1) * step
      const to = (Math.ceil((above + box.clientHeight) / step) + 1) * step
      setView(old => (old.from === from && old.to === to ? old : { from, to }))
    }
    look()
    box.addEventListener('scroll', look, { passive: true })
    // What stands above the list may grow and push it down.
    const observer = new ResizeObserver(look)
    for (let around = list.current?.parentElement; around; around = around.parentElement) {
      observer.observe(around)
      if (around === box) break
    }
    return () => {
      box.removeEventListener('scroll', look)
      observer.disconnect()
    }
  }, [list])
  return view
}

function scrollBoxAround(element: Element): HTMLElement | null {
  for (let box = element.parentElement; box; box = box.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(box).overflowY)) return box
  }
  return null
}
