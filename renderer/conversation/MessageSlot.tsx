import { createContext, type ReactNode, useContext } from 'react'
import { activeVariant, type Message } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { NearSlot } from '../content/NearSlot'
import { answerText, useStore } from '../state'

/** Tells of a message whether it is among the last ones, with which a thread opens. */
export const OpeningContext = createContext<(messageId: string) => boolean>(() => true)

interface MessageSlotProps {
  message: Message
  /** The conversation's last message: it goes on wherever the user is. */
  last: boolean
  children: ReactNode
}

export function MessageSlot({ message, last, children }: MessageSlotProps) {
  const isOpening = useContext(OpeningContext)
  const sought = useStore(({ focusAgent }) => focusAgent?.msgId === message.id)
  const from = message.role === 'user' && message.notice ? 'agents' : message.role
  return (
    <NearSlot
      className={`msg-slot from-${from}`}
      start={last || isOpening(message.id)}
      keep={last || sought}
      guessHeight={() => guessHeight(message)}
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
