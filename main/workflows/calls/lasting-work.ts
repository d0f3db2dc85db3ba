import { fieldsOf } from '../../../shared/basics/values'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { Turn } from '../../chat'
import type { WorkflowAgent } from '../runs/workflow-agent'

/** A file's whole text stands in the file. */
const longestArgs = 2000

/**
 * Brings to a run's card what its agents make for the user, who sees it there, and what they change in the user's
 * folders, which a rewind takes back. Nothing else of their work appears in the chat.
 */
export class LastingWork {
  private requestId = ''

  constructor(
    private readonly turn: Turn,
    private readonly callId: string,
  ) {}

  /** Takes the events of an agent. */
  follow({ id, requestId, worktree }: WorkflowAgent): (event: TurnEvent) => void {
    const calls = new Map<string, TurnEvent & { type: 'tool_start' }>()
    return event => {
      if (event.type === 'gen_start' || event.type === 'gen_job') this.show(event, requestId)
      if (event.type === 'tool_start') calls.set(event.id, event)
      if (event.type !== 'tool_end') return
      const call = calls.get(event.id)
      calls.delete(event.id)
      const { kind, src, at, changes } = fieldsOf(event.meta)
      const isChange = ((kind === 'fs' && at !== undefined) || (kind === 'cmd' && changes !== undefined)) && !worktree
      if (!call || !(isChange || (event.ok && src))) return
      const own = { id: `${id}:${event.id}` } // agents may call theirs alike
      this.show({ ...call, ...own, args: call.args.length > longestArgs ? '' : call.args }, requestId)
      this.show({ ...event, ...own, meta: withoutDiff(event.meta) }, requestId)
    }
  }

  /** The run has ended. */
  end(): void {
    if (this.requestId) this.show({ type: 'done' })
  }

  private show(event: TurnEvent, rid = this.requestId): void {
    this.requestId = rid
    this.turn.emit({ type: 'agent', id: this.callId, rid, event })
  }
}

/** A run may change a thousand files. */
function withoutDiff(meta: ToolMeta): ToolMeta {
  return 'diff' in meta ? { ...meta, diff: undefined } : meta
}
