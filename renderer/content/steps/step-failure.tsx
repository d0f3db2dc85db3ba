import type { ReactNode } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { wasStopped } from '../../state'

/** Why a call failed, for its line to open to. False for any other call: a line with nothing in it doesn't open. */
export function stepFailure(part: ToolPart): ReactNode {
  if (part.status !== 'error' || wasStopped(part)) return false
  return <p className="tool-text">{part.meta?.error || translate('执行失败')}</p>
}
