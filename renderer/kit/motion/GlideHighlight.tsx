import { useEffect, useLayoutEffect, useRef } from 'react'
import { classNames } from '../class-names'
import { createGlide, type Glide } from './glide'
import './GlideHighlight.css'

interface GlideHighlightProps {
  /** Selector of the list's items. */
  item: string
  /** Selector of the item to rest on, if there is one. */
  active?: string
  /** Whether it follows the pointer and the keyboard, as it does by default. */
  hover?: boolean
  className?: string
}

/** Highlights that glide to the item under the pointer and to the active one. Draw it inside the list's own element. */
export function GlideHighlight({ item, active, hover = true, className }: GlideHighlightProps) {
  return (
    <>
      {active && <ActiveGlide active={active} className={classNames('glide', 'glide-active', className)} />}
      {hover && <HoverGlide item={item} className={classNames('glide', 'glide-hover', className)} />}
    </>
  )
}

function ActiveGlide({ active, className }: { active: string; className: string }) {
  const element = useRef<HTMLSpanElement>(null)
  const glide = useRef<Glide>(null)
  useLayoutEffect(() => {
    if (!element.current) return
    glide.current = createGlide(element.current)
    return glide.current.close
  }, [])
  // After every drawing of the owner, which may have made another item the active one.
  useLayoutEffect(() => {
    glide.current?.moveTo(element.current?.parentElement?.querySelector<HTMLElement>(active) ?? null)
  })
  return <span ref={element} className={className} aria-hidden />
}

function HoverGlide({ item, className }: { item: string; className: string }) {
  const element = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const list = element.current?.parentElement
    if (!element.current || !list) return
    const glide = createGlide(element.current)
    const unfollow = followItems(list, item, glide.moveTo)
    return () => {
      unfollow()
      glide.close()
    }
  }, [item])
  return <span ref={element} className={className} aria-hidden />
}

/** Keeps the highlight alive across the gap between two items. */
const leaveDelay = 90

/** Reports the item that comes under the pointer or is reached by the keyboard, and null when there is none any more. */
function followItems(list: HTMLElement, selector: string, report: (item: HTMLElement | null) => void) {
  const controller = new AbortController()
  let current: HTMLElement | null = null
  let leaving: ReturnType<typeof setTimeout> | undefined

  const show = (item: HTMLElement | null) => {
    clearTimeout(leaving)
    leaving = undefined
    if (item !== current) report(item)
    current = item
  }
  const hideSoon = () => {
    if (current) leaving ??= setTimeout(() => show(null), leaveDelay)
  }
  const itemAt = (target: EventTarget | null) => {
    const item = target instanceof Element ? target.closest<HTMLElement>(selector) : null
    const usable = item && list.contains(item) && !item.matches(':disabled, [aria-disabled="true"]')
    return usable ? item : null
  }
  const on = (name: string, run: (event: Event) => void) =>
    list.addEventListener(name, run, { signal: controller.signal })

  on('pointerover', event => {
    const item = itemAt(event.target)
    if (item) show(item)
    else hideSoon()
  })
  on('pointerleave', () => show(null))
  on('focusin', event => {
    const item = itemAt(event.target)
    if (item?.matches(':focus-visible')) show(item)
  })
  on('focusout', () => {
    if (!current?.matches(':hover')) hideSoon()
  })
  return () => {
    controller.abort()
    clearTimeout(leaving)
  }
}
