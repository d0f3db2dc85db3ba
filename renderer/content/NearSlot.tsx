import { type ReactNode, useEffect, useRef, useState } from 'react'

interface NearSlotProps {
  className: string
  /** Drawn from the beginning, before anything could be measured. */
  start: boolean
  /** Stays drawn wherever the user is. */
  keep?: boolean
  /** About how high it is; the true height counts from the first drawing on. */
  guessHeight(): number
  /** Tells a screen reader that there is something, also while it is a gap. */
  heading?: ReactNode
  children: ReactNode
}

/**
 * Draws its content only near the visible part of whatever it scrolls in, and where it is selected; elsewhere it is a gap
 * of the same height. So a chat may be as long as it likes.
 */
export function NearSlot({ className, start, keep = false, guessHeight, heading, children }: NearSlotProps) {
  const slot = useRef<HTMLDivElement>(null)
  const [near, setNear] = useState(start)
  const [height, setHeight] = useState<number>()

  useEffect(() => {
    const element = slot.current
    if (!element) return
    return observeNear(element, isNear => {
      if (!isNear && isInUse(element)) return
      if (!isNear && !element.style.height) setHeight(element.offsetHeight)
      setNear(isNear)
    })
  }, [])

  const drawn = near || keep
  return (
    <div ref={slot} className={className} style={drawn ? undefined : { height: height ?? guessHeight() }}>
      {heading}
      {drawn && children}
    </div>
  )
}

/** Taking these away would lose what the user has typed, or cut off what plays. */
function isInUse(element: Element): boolean {
  if (element.contains(document.activeElement) || element.querySelector('textarea')) return true
  return [...element.querySelectorAll<HTMLMediaElement>('video, audio')].some(player => !player.paused)
}

/** Some screens above and below, so that nobody ever sees a gap. */
const margin = '3000px 0px'

interface Slot {
  near: boolean
  /** What its listener was told last. */
  drawn?: boolean
  listener(drawn: boolean): void
}

const slots = new Map<Element, Slot>()
let observer: IntersectionObserver | undefined
/** What is selected has to be there, or it would be missing from what is copied; and so has the place where that may begin. */
let selected: Range | undefined

function observeNear(element: Element, listener: (near: boolean) => void): () => void {
  observer ??= startObserver()
  slots.set(element, { near: false, listener })
  observer.observe(element)
  return () => {
    slots.delete(element)
    observer?.unobserve(element)
  }
}

function startObserver(): IntersectionObserver {
  document.addEventListener('selectionchange', () => {
    const before = selected
    selected = selectedRange()
    if (before || selected) for (const [element, slot] of slots) tell(element, slot)
  })
  const options: IntersectionObserverInit & { scrollMargin: string } = { rootMargin: margin, scrollMargin: margin }
  return new IntersectionObserver(entries => {
    for (const { target, isIntersecting } of entries) {
      const slot = slots.get(target)
      if (!slot) continue
      slot.near = isIntersecting
      tell(target, slot)
    }
  }, options)
}

function tell(element: Element, slot: Slot): void {
  const drawn = slot.near || selected?.intersectsNode(element) === true
  if (drawn === slot.drawn) return
  slot.drawn = drawn
  slot.listener(drawn)
}

/** In px. With a longer chat, selecting the whole window would stop it for seconds. */
const mostAtOnce = 500_000

function selectedRange(): Range | undefined {
  const selection = getSelection()
  if (!selection?.rangeCount) return undefined
  const range = selection.getRangeAt(0)
  if (isInSlot(range.startContainer) && isInSlot(range.endContainer)) return range
  if (selection.isCollapsed) return undefined
  let height = 0
  for (const element of slots.keys()) if (range.intersectsNode(element)) height += element.clientHeight
  return height < mostAtOnce ? range : undefined
}

function isInSlot(node: Node | null): boolean {
  for (let at = node; at; at = at.parentNode) if (at instanceof Element && slots.has(at)) return true
  return false
}
