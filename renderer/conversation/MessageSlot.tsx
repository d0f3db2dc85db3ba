import { createContext, type ReactNode, useContext } from 'react'
import { activeVariant, type Message } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { NearSlot } from '../content/NearSlot'
import { answerText, useStore } from '../state'

/** What a thread tells its messages. */
export interface ThreadView {
  /** Whether the message is among the last ones, with which the thread opens. */
  isOpening(messageId: string): boolean
  /** How many messages there are. */
  count(): number
}

export const ThreadViewContext = createContext<ThreadView>({ isOpening: () => true, count: () => 1 })

/** In px. Browsers lay out 33 million at most: all that lies beyond would be in one place, and drawn at once. */
const tallestThread = 10_000_000

interface MessageSlotProps {
  message: Message
  /** The conversation's last message: it goes on wherever the user is. */
  last: boolean
  children: ReactNode
}

export function MessageSlot({ message, last, children }: MessageSlotProps) {
  const thread = useContext(ThreadViewContext)
  const sought = useStore(({ focusAgent }) => focusAgent?.msgId === message.id)
  const from = message.role === 'user' && message.notice ? 'agents' : message.role
  return (
    <NearSlot
      className={`msg-slot from-${from}`}
      start={last || thread.isOpening(message.id)}
      keep={last || sought}
      guessHeight={() => Math.min(guessHeight(message), tallestThread / thread.count())}
      heading={from !== 'agents' && <h1 className="only-spoken">{from === 'user' ? translate('你') : 'Tavrin'}</h1>}
    >
      {children}
    </NearSlot>
  )
}

/** In px. */
export function guessHeight(message: Message): number {
  if (message.role === 'user') return 90 + Math.min(12, Math.ceil(message.text.length / 36)) * 25
  const variant = activeVariant(message)
  return 60 + Math.ceil(answerText(variant).length / 40) * 29 + (variant?.parts.length ?? 0) * 20
}
