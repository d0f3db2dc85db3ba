import type { ReactNode } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'

/** What the line of a finished call opens to: the words that it carried, and why it failed. Nothing without either. */
export function stepWords({ status, meta }: ToolPart, carried: string): ReactNode {
  const text = carried.trim()
  if (status === 'running' || (!text && status !== 'error')) return null
  return (
    <>
      {text && <p className="tool-text">{text}</p>}
      {status === 'error' && (
        <p className="tool-text">
          <span className="fail">{meta?.error || translate('失败')}</span>
        </p>
      )}
    </>
  )
}
