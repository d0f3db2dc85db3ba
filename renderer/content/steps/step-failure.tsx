import type { ReactNode } from 'react'
import type { ToolPart } from '../../../shared/conversation'
import { translate } from '../../../shared/texts/translate'

/** Why a call failed, for its line to open to. False for any other call: a line with nothing in it doesn't open. */
export function stepFailure({ status, meta }: ToolPart): ReactNode {
  return status === 'error' && <p className="tool-text">{meta?.error || translate('执行失败')}</p>
}
