/*
 * Turns the state of a call into the small mark at the end of its line. The first condition that
 * holds wins, so the order of the checks decides what is shown, and the children come last.
 */
import type { ReactNode } from 'react'
import { isQueued, type ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { wasStopped } from '../../state'

interface ToolStatusTagProps {
  part: ToolPart
  /** What came of the call, when all went well. */
  children?: ReactNode
}

export function ToolStatusTag({ part, children }: ToolStatusTagProps) {
  if (part.status === 'running') return <span className="spin" />
  // Must come before the check for waiting, as a queued call can have that status too.
  if (isQueued(part)) return <span className="tag">{translate('排队中')}</span>
  if (part.status === 'waiting') return <span className="tag wait">{translate('等待确认')}</span>
  if (part.status === 'denied') {
    return <span className="tag">{translate(part.meta?.kind === 'held' ? '没有执行' : '已拒绝')}</span>
  }
  // What the user stopped also ends as an error, so it is told apart before the failure.
  if (part.status === 'error' && wasStopped(part)) return <span className="tag">{translate('已停止')}</span>
  if (part.status === 'error') return <span className="fail">{translate('失败')}</span>
  const undone = part.meta && ['fs', 'memory'].includes(part.meta.kind) && 'undone' in part.meta && part.meta.undone
  return undone ? <span className="tag">{translate('已撤销')}</span> : children
}
