/*
 * Draws one button that stays in the page and changes by class names alone, with inert keeping it
 * out of reach while it is not shown. While it is both shown and live, the pointer's distance from
 * its centre is measured as the pointer moves, and the result becomes the class near. Focus and
 * blur set that same state, so the keyboard gets the same look.
 */
import { useEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { ScrollDownIcon } from '../kit/icons'
import './ScrollDownButton.css'

interface ScrollDownButtonProps {
  show: boolean
  /** More is being written down there: dots say so until the pointer comes near. */
  live: boolean
  onClick(): void
}

export function ScrollDownButton({ show, live, onClick }: ScrollDownButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [near, setNear] = useState(false)

  useEffect(() => {
    if (!show || !live) return
    let frame = 0
    const track = ({ clientX, clientY }: PointerEvent) => {
      // Several moves within one frame leave only the newest measurement.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        const box = button.current?.getBoundingClientRect()
        if (!box) return
        const distance = Math.hypot(clientX - box.x - box.width / 2, clientY - box.y - box.height / 2)
        // Two limits stop flickering at the edge: at 80 px a pointer coming from outside is not
        // near yet, but one that was within 72 px stays near until 92.
        setNear(before => distance < (before ? 92 : 72))
      })
    }
    const away = () => setNear(false)
    window.addEventListener('pointermove', track)
    document.documentElement.addEventListener('pointerleave', away)
    return () => {
      cancelAnimationFrame(frame)
      window.removeEventListener('pointermove', track)
      document.documentElement.removeEventListener('pointerleave', away)
    }
  }, [show, live])

  return (
    <button
      ref={button}
      type="button"
      className={classNames('scroll-down', show && 'show', live && 'live', near && 'near')}
      aria-label={translate(live ? '回答还在继续，滚动到底部' : '滚动到底部')}
      inert={!show}
      onClick={onClick}
      onFocus={() => setNear(true)}
      onBlur={() => setNear(false)}
    >
      <ScrollDownIcon />
      <span className="scroll-dots" aria-hidden>
        <i />
        <i />
        <i />
      </span>
    </button>
  )
}
