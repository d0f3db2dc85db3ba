import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { activeVariant, type Message } from '../../shared/conversation'
import { answerText } from '../state'
import { NearViewContext } from './near-view'

interface MessageSlotProps {
  message: Message
  /** Stays drawn wherever the user is. */
  keep: boolean
  children: ReactNode
}

/** The place of a message. Far from what the user sees it is only a gap of the right height. */
export function MessageSlot({ message, keep, children }: MessageSlotProps) {
  const slot = useRef<HTMLDivElement>(null)
  const view = useContext(NearViewContext)
  const [near, setNear] = useState(() => view?.beginsNear(message.id) ?? true)
  const [height, setHeight] = useState<number>()

  useEffect(() => {
    const element = slot.current
    if (!element || !view) return
    return view.observe(element, isNear => {
      if (!isNear && isInUse(element)) return
      if (!isNear && element.firstElementChild) setHeight(element.offsetHeight)
      setNear(isNear)
    })
  }, [view])

  const drawn = near || keep
  const gap = drawn ? undefined : { height: height ?? guessHeight(message) }
  return (
    <div ref={slot} className={`msg-slot from-${message.role}`} style={gap}>
      {drawn && children}
    </div>
  )
}

/** Taking these away would lose what the user has typed, or cut off what plays. */
function isInUse(element: Element): boolean {
  if (element.contains(document.activeElement) || element.querySelector('textarea')) return true
  return [...element.querySelectorAll<HTMLMediaElement>('video, audio')].some(player => !player.paused)
}

/** Near enough for the scroll bar; the true height counts from the first drawing on. */
function guessHeight(message: Message): number {
  if (message.role === 'user') return 90 + Math.min(12, Math.ceil(message.text.length / 36)) * 25
  const variant = activeVariant(message)
  return 60 + Math.ceil(answerText(variant).length / 40) * 29 + (variant?.parts.length ?? 0) * 20
}
