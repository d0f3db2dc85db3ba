import { type RefObject, useEffect, useState } from 'react'
import type { Conversation } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { openQuestions } from '../state'
import './QuestionButton.css'

/** The card on which the answer waits for the user, while it is out of sight: above pictures, or below what they read. */
export function useHiddenQuestion(conv: Conversation, scroller: RefObject<HTMLElement | null>): HTMLElement | null {
  const [hidden, setHidden] = useState<HTMLElement | null>(null)
  const callId = openQuestions(conv).at(-1)?.id
  useEffect(() => {
    const card = callId && scroller.current?.querySelector<HTMLElement>(`.approve[data-id="${CSS.escape(callId)}"]`)
    if (!card) return
    const observer = new IntersectionObserver(entries => setHidden(entries.at(-1)?.isIntersecting ? null : card), {
      root: scroller.current,
      rootMargin: '-40px 0px', // the edges are faded, and a line of it says nothing
    })
    observer.observe(card)
    return () => {
      observer.disconnect()
      setHidden(null)
    }
  }, [callId, scroller])
  return hidden
}

export function QuestionButton({ onClick }: { onClick(): void }) {
  return (
    <button type="button" className="to-question" onClick={onClick}>
      {translate('等你确认')}
    </button>
  )
}
