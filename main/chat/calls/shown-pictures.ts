import type { ContentPart } from '../../../shared/chat'
import type { RunningTurn } from '../state/running-turn'

/** Lets the model see what its tools have made in this round. */
export function showPictures(turn: RunningTurn): void {
  if (turn.toShow.length === 0) return
  const text =
    '[Tavrin: what your tools just made or returned — the user sees it too. This is not a message from the user.]'
  turn.messages = [...turn.messages, { role: 'user', _tavrin: true, content: [{ type: 'text', text }, ...turn.toShow] }]
  turn.toShow = []
}

/** A deck is made over and over until it is right. Only its newest pictures are worth their tokens. */
export function replaceSlidePictures(turn: RunningTurn, next: ContentPart[]): void {
  const old = new Set(turn.slidePictures)
  const note: ContentPart = {
    type: 'text',
    text: '[Tavrin: the pictures of an earlier version of the slides were here — left out; the newest are further on]',
  }
  const replace = (parts: ContentPart[]) =>
    parts.flatMap((part, i) => {
      if (!old.has(part)) return [part]
      const before = parts[i - 1]
      return before && old.has(before) ? [] : [note]
    })
  turn.messages = turn.messages.map(message =>
    message.role === 'user' && message._tavrin && typeof message.content !== 'string'
      ? { ...message, content: replace(message.content) }
      : message,
  )
  turn.toShow = replace(turn.toShow)
  turn.slidePictures = next
}
