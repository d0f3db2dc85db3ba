import { isQueued, type ToolPart } from '../../../shared/chat/conversation'
import { wasStopped } from '../../state'

/** How the stylesheet knows a step that runs, asks or came to nothing. What the user stopped has not failed. */
export function stepStateClass(part: ToolPart): string | undefined {
  return isQueued(part) || (part.status === 'error' && wasStopped(part)) ? undefined : stateClass[part.status]
}

const stateClass: Partial<Record<ToolPart['status'], string>> = {
  running: 'running',
  waiting: 'waiting',
  error: 'failed',
}
