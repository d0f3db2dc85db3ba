import type { ReactNode } from 'react'
import { ErrorIcon, InfoIcon, WarningIcon } from '../../../kit/icons'

const icons = { news: InfoIcon, calm: InfoIcon, warning: WarningIcon, error: ErrorIcon }

interface CalloutProps {
  kind: keyof typeof icons
  text: string
  hint?: string
  /** Buttons. */
  children?: ReactNode
}

/** Something in a card that the user should know of, and what can be done about it. */
export function Callout({ kind, text, hint, children }: CalloutProps) {
  const Icon = icons[kind]
  return (
    <div className={`kilnor-callout ${kind}`}>
      <Icon weight="fill" />
      <div>
        <p>{text}</p>
        {hint && <p className="s-hint">{hint}</p>}
        {children && <div className="kilnor-buttons">{children}</div>}
      </div>
    </div>
  )
}
