import type { TurnEvent } from '../../../shared/chat'
import { fieldsOf } from '../../../shared/values'
import type { Turn } from '../../chat'
import type { WorkflowAgent } from '../runs/workflow-agent'

/** Brings what the agents of a run make for the user to its card. Nothing else of their work appears in the chat. */
export class MadeForUser {
  private requestId = ''

  constructor(
    private readonly turn: Turn,
    private readonly callId: string,
  ) {}

  /** Takes the events of an agent. */
  follow({ id, requestId }: WorkflowAgent): (event: TurnEvent) => void {
    const calls = new Map<string, TurnEvent & { type: 'tool_start' }>()
    return event => {
      if (event.type === 'gen_start' || event.type === 'gen_job') this.show(event, requestId)
      if (event.type === 'tool_start') calls.set(event.id, event)
      if (event.type !== 'tool_end') return
      const call = calls.get(event.id)
      if (!call || !event.ok || !fieldsOf(event.meta).src) return
      for (const one of [call, event]) this.show({ ...one, id: `${id}:${one.id}` }, requestId)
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
