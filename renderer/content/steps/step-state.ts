import type { ToolPart } from '../../../shared/conversation'

/** How the stylesheet knows a step that runs, waits or came to nothing. */
export function stepStateClass({ status }: Pick<ToolPart, 'status'>): string | undefined {
  return stateClass[status]
}

const stateClass: Partial<Record<ToolPart['status'], string>> = {
  running: 'running',
  waiting: 'waiting',
  error: 'failed',
}
