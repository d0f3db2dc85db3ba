import type { ReactNode } from 'react'
import { closeSettings, openConversation } from '../state'

interface ConversationRowProps {
  /** Only with a conversation that is still there does the row lead somewhere. */
  convId?: string
  className: string
  tip?: string
  children: ReactNode
}

/** A row of a list that opens the chat it is about. */
export function ConversationRow({ convId, className, tip, children }: ConversationRowProps) {
  if (!convId) {
    return (
      <div className={className} data-tip={tip}>
        {children}
      </div>
    )
  }
  const open = () => {
    closeSettings()
    void openConversation(convId)
  }
  return (
    <button type="button" className={`${className} linked`} data-tip={tip} onClick={open}>
      {children}
    </button>
  )
}
