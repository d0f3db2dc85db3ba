import { type Dispatch, type SetStateAction, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../class-names'
import './TooltipLayer.css'

interface Tip {
  text: string
  /** Middle of the target, and the edge of it that the tip points at. */
  x: number
  y: number
  below: boolean
}

const delay = 420
const margin = 8 // to the window's edges and to the target

/** The window's one tooltip. It shows the `data-tip` text of the element under the pointer or reached by the Tab key. */
export function TooltipLayer() {
  const [tip, setTip] = useState<Tip | null>(null)
  const box = useRef<HTMLDivElement>(null)

  useEffect(() => followTargets(setTip), [])

  useLayoutEffect(() => {
    if (!tip || !box.current) return
    const half = box.current.offsetWidth / 2
    const x = Math.max(margin + half, Math.min(window.innerWidth - margin - half, tip.x))
    box.current.style.left = `${Math.round(x - half)}px`
  }, [tip])

  if (!tip) return null
  return createPortal(
    <div ref={box} role="tooltip" className={classNames('tooltip', tip.below && 'below')} style={{ top: tip.y }}>
      {tip.text}
    </div>,
    document.body,
  )
}

function followTargets(show: Dispatch<SetStateAction<Tip | null>>) {
  const controller = new AbortController()
  const { signal } = controller
  let target: Element | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  // A button that sent may stop now, with the pointer still on it.
  const changes = new MutationObserver(() =>
    show(tip => (tip && target?.getAttribute('data-tip') ? tipOf(target) : null)),
  )

  const track = (next: Element | null) => {
    if (next === target) return
    target = next
    clearTimeout(timer)
    changes.disconnect()
    if (next) changes.observe(next, { attributeFilter: ['data-tip'] })
    show(null)
    if (next?.getAttribute('data-tip')) timer = setTimeout(() => show(next.isConnected ? tipOf(next) : null), delay)
  }
  const forget = () => track(null)

  document.addEventListener('mouseover', event => track(tipTarget(event.target)), { signal })
  // Tab leads here without the pointer: the key is released on what it reached.
  document.addEventListener('keyup', event => event.key === 'Tab' && track(tipTarget(event.target)), { signal })
  for (const name of ['mousedown', 'keydown', 'scroll']) {
    document.addEventListener(name, forget, { capture: true, passive: true, signal })
  }
  window.addEventListener('blur', forget, { signal })
  return () => {
    controller.abort()
    changes.disconnect()
    clearTimeout(timer)
  }
}

const tipTarget = (from: EventTarget | null) => (from instanceof Element ? from.closest('[data-tip]') : null)

function tipOf(target: Element): Tip {
  const { left, right, top, bottom } = target.getBoundingClientRect()
  const below = top < 48
  return {
    text: target.getAttribute('data-tip') ?? '',
    x: (left + right) / 2,
    y: below ? bottom + margin : top - margin,
    below,
  }
}
