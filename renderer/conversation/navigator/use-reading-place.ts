import { type RefObject, useEffect, useState } from 'react'
import { offsetWithin } from '../thread-scroll'
import { type ReadingPlace, readingPlace } from './rail-geometry'

interface Reading extends ReadingPlace {
  /** The height of the visible part of the thread. */
  height: number
  /** There is no room beside the text. */
  away: boolean
}

/** The questions of a thread as they stand in the page. */
export function userMessageNodes(column: Element): HTMLCollectionOf<Element> {
  return column.getElementsByClassName('from-user')
}

/** Where a turn begins in the thread. */
export function turnTop(index: number, column: Element, scroller: HTMLElement): number {
  const node = userMessageNodes(column)[index]
  return node instanceof HTMLElement ? offsetWithin(node, scroller) : 0
}

/** Follows the scrolling: which turn is read, which ones can be seen, and whether the rail has room. */
export function useReadingPlace(
  count: number,
  scroller: RefObject<HTMLElement | null>,
  column: RefObject<HTMLElement | null>,
): Reading {
  const [reading, setReading] = useState<Reading>({
    current: count - 1,
    visible: [count - 1, count - 1],
    height: 0,
    away: false,
  })
  useEffect(() => {
    const box = scroller.current
    const text = column.current
    if (!box || !text) return
    let frame = 0
    const read = () => {
      frame = 0
      const place = readingPlace(count, index => turnTop(index, text, box), box)
      const height = box.clientHeight
      setReading(before => settled(before, { ...place, height, away: isCrowded(text, box, before.away) }))
    }
    const soon = () => {
      frame ||= requestAnimationFrame(read)
    }
    const sizes = new ResizeObserver(soon)
    sizes.observe(box)
    sizes.observe(text)
    box.addEventListener('scroll', soon, { passive: true })
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
      box.removeEventListener('scroll', soon)
    }
  }, [count, scroller, column])
  return reading
}

/** The rail goes when the text comes too near, and comes back only with some room to spare. */
function isCrowded(column: HTMLElement, scroller: HTMLElement, away: boolean): boolean {
  const text = column.getBoundingClientRect().left + Number.parseFloat(getComputedStyle(column).paddingLeft)
  return text - scroller.getBoundingClientRect().left - 4 < (away ? 58 : 50)
}

/** The old reading when nothing has changed, so that nothing is drawn again. */
function settled(before: Reading, now: Reading): Reading {
  const same =
    before.current === now.current &&
    before.visible[0] === now.visible[0] &&
    before.visible[1] === now.visible[1] &&
    before.height === now.height &&
    before.away === now.away
  return same ? before : now
}
