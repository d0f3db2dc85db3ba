import type { AgentCall } from '../../../shared/agents'
import type { TurnEvent } from '../../../shared/chat'

/** Follows the events of one turn of an agent: what it has answered so far, and what it is doing. */
export class ReplyCollector {
  /** Its last answer. What it wrote before a call is none. */
  text = ''
  failed: string | null = null
  steps = 0
  tokens = 0
  /** The calls at work, by id. */
  private readonly open = new Map<string, AgentCall>()
  private readonly asking = new Set<string>()

  /** The newest call at work. */
  get now(): AgentCall | null {
    return [...this.open.values()].at(-1) ?? null
  }

  /** A call waits for the user's approval. */
  get wait(): boolean {
    return this.asking.size > 0
  }

  /** Answers whether there is news of its progress; more text is none. */
  take(event: TurnEvent): boolean {
    switch (event.type) {
      case 'text':
        this.text += event.delta
        return false
      case 'retro_reasoning':
        this.text = this.text.slice(0, Math.max(0, this.text.length - event.length))
        return false
      case 'retract':
        if (this.text.endsWith(event.text)) this.text = this.text.slice(0, this.text.length - event.text.length)
        return false
      case 'error':
        this.failed = event.message
        return false
      case 'tool_start':
        this.text = ''
        if (!this.open.has(event.id)) this.steps++ // a call starts twice: when it is written, and when it runs
        this.open.set(event.id, { name: event.name, args: event.args.slice(0, 400) })
        return true
      case 'tool_end':
        this.open.delete(event.id)
        this.asking.delete(event.id)
        return true
      case 'tool_wait':
        this.asking.add(event.id)
        return true
      case 'tool_resume':
        this.asking.delete(event.id)
        return true
      case 'usage':
        this.tokens += event.usage.input + event.usage.output
        return true
      default:
        return false
    }
  }
}
