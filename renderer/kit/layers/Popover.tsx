/*
 * Draws a panel into the body, measures it there and places it beside its anchor. The first render
 * has no place yet; a layout effect measures and sets one before the browser paints. From then on,
 * changes of size and scrolling place it again or ask the owner to close it. Once placed, the
 * selected item is scrolled into view.
 */
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../class-names'
import { useLinger } from '../motion/use-linger'
import { useLayer } from './layers'
import { type Place, type Placement, popoverPlace } from './popover-place'
import './Popover.css'

interface PopoverProps {
  anchor: Element | null
  open: boolean
  /** Asked by a press elsewhere, Escape, when the anchor is scrolled away and when the window loses the focus. */
  onClose(): void
  placement?: Placement
  className?: string
  /** Distance to the anchor, 6 px by default. */
  offset?: number
  /** The panel is as wide as the anchor. */
  matchWidth?: boolean
  children: ReactNode
}

/**
 * A floating panel beside its anchor. On opening, an element with the class `selected` is scrolled into the middle,
 * below one with the class `pinned` at the panel's top.
 */
export function Popover(props: PopoverProps) {
  const drawn = useLinger(props.open, 150)
  return drawn && createPortal(<Panel {...props} />, document.body)
}

function Panel({ anchor, open, onClose, placement, className, offset, matchWidth, children }: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<Place & { width?: number }>()
  const placed = place !== undefined
  useLayer({ open, kind: 'popover', panel, anchor, close: onClose })
  // Calls the newest onClose without being a dependency below; an inline handler would otherwise
  // rebuild the observer and listeners at each render.
  const leave = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const box = panel.current
    // When open turns false the listeners go but place stays, so the panel closes where it stood.
    if (!open || !anchor || !box) return
    const put = () => setPlace(placeBeside(box, anchor, { placement, offset, matchWidth }))
    put()
    const observer = new ResizeObserver(put)
    observer.observe(box)
    observer.observe(anchor)
    const follow = ({ target }: Event) => {
      // Only a scrolling box around the anchor can move it; scrolling inside the panel's own list
      // is passed over.
      if (!(target instanceof Element) || !target.contains(anchor)) return
      if (isScrolledAway(anchor, target)) leave()
      else put()
    }
    window.addEventListener('resize', put)
    // Scroll events of elements don't bubble, so the window hears them only while capturing.
    window.addEventListener('scroll', follow, true)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', put)
      window.removeEventListener('scroll', follow, true)
    }
  }, [open, anchor, placement, offset, matchWidth])

  useEffect(() => {
    if (!placed) return
    // Placing may limit the height, and the middle can only be found after that. As placed stays
    // true, later moves don't scroll the list back under the user.
    const frame = requestAnimationFrame(() => panel.current && showSelected(panel.current))
    return () => cancelAnimationFrame(frame)
  }, [placed])

  return (
    <div
      ref={panel}
      data-layer
      data-side={place?.side}
      tabIndex={-1}
      className={classNames(
        'popover',
        className,
        placed && 'placed',
        place?.maxHeight !== undefined && 'scrolls',
        !open && 'closing',
      )}
      style={
        place && {
          left: place.left,
          top: place.top,
          width: place.width,
          maxHeight: place.maxHeight,
          transformOrigin: `${place.origin.x}px ${place.origin.y}px`,
        }
      }
    >
      {children}
    </div>
  )
}

function placeBeside(
  panel: HTMLElement,
  anchor: Element,
  { placement = 'bottom-start', offset = 6, matchWidth }: Pick<PopoverProps, 'placement' | 'offset' | 'matchWidth'>,
) {
  const anchorBox = anchor.getBoundingClientRect()
  const width = matchWidth ? anchorBox.width : undefined
  // The height is that of the whole content plus borders, even while maxHeight cuts it: content of
  // 400 in a box of 300 with borders of 1 gives 400 + 300 - 298 = 402.
  const place = popoverPlace({
    placement,
    anchor: anchorBox,
    width: width ?? panel.offsetWidth,
    height: panel.scrollHeight + panel.offsetHeight - panel.clientHeight,
    window: { width: window.innerWidth, height: window.innerHeight },
    offset,
  })
  return { ...place, width }
}

function isScrolledAway(anchor: Element, scroller: Element): boolean {
  const [{ top, bottom }, view] = [anchor.getBoundingClientRect(), scroller.getBoundingClientRect()]
  return bottom < view.top || top > view.bottom
}

function showSelected(panel: HTMLElement) {
  const item = panel.querySelector<HTMLElement>('.selected')
  const box = item && scrollBoxOf(item, panel)
  if (!item || !box) return
  // A pinned element hides part of the view only where the panel itself scrolls.
  const covered = box === panel ? (panel.querySelector<HTMLElement>('.pinned')?.offsetHeight ?? 0) : 0
  // Distance from the top of the content, whatever the present scroll position.
  const itemTop = item.getBoundingClientRect().top - box.getBoundingClientRect().top - box.clientTop + box.scrollTop
  // Centres the item in the uncovered part: itemTop 500, covered 40, view 300 and item 30 give 500
  // - 40 - 115 = 345. The browser clamps results beyond either end.
  box.scrollTop = itemTop - covered - (box.clientHeight - covered - item.offsetHeight) / 2
}

function scrollBoxOf(item: Element, panel: Element) {
  // Goes up from the item as far as the panel itself, taking the nearest box that scrolls.
  for (let box = item.parentElement; box && panel.contains(box); box = box.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(box).overflowY)
    // Both heights are rounded, so a difference of one pixel doesn't count as overflow.
    if (scrolls && box.scrollHeight > box.clientHeight + 1) return box
  }
  return null
}
