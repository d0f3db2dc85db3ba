import { type ReactNode, useEffect, useRef, useState } from 'react'

interface NearSlotProps {
  className: string
  /** Drawn from the beginning, before anything could be measured. */
  start: boolean
  /** Stays drawn wherever the user is. */
  keep?: boolean
  /** About how high it is; the true height counts from the first drawing on. */
  guessHeight(): number
  children: ReactNode
}

/**
 * Draws its content only near the visible part of whatever it scrolls in; farther away it is a gap of the same height. So
 * a chat may be as long as it likes.
 */
export function NearSlot({ className, start, keep = false, guessHeight, children }: NearSlotProps) {
  const slot = useRef<HTMLDivElement>(null)
  const [near, setNear] = useState(start)
  const [height, setHeight] = useState<number>()

  useEffect(() => {
    const element = slot.current
    if (!element) return
    return observeNear(element, isNear => {
      if (!isNear && isInUse(element)) return
      if (!isNear && element.firstElementChild) setHeight(element.offsetHeight)
      setNear(isNear)
    })
  }, [])

  const drawn = near || keep
  return (
    <div ref={slot} className={className} style={drawn ? undefined : { height: height ?? guessHeight() }}>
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

const listeners = new Map<Element, (near: boolean) => void>()
let observer: IntersectionObserver | undefined

function observeNear(element: Element, listener: (near: boolean) => void): () => void {
  const options: IntersectionObserverInit & { scrollMargin: string } = { rootMargin: margin, scrollMargin: margin }
  observer ??= new IntersectionObserver(entries => {
    for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
  }, options)
  listeners.set(element, listener)
  observer.observe(element)
  return () => {
    listeners.delete(element)
    observer?.unobserve(element)
  }
}
