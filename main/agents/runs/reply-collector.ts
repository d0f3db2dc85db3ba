import type { AgentCall } from '../../../shared/agents'
import type { TurnEvent } from '../../../shared/chat'
import type { OwnStep } from '../../../shared/tool-facts'
import { paragraphs } from '../words/round-end'

const workCheck: OwnStep = 'verify'

/** Follows the events of one turn of an agent: what it has answered so far, and what it is doing. */
export class ReplyCollector {
  /** What it wrote since its last call. */
  private latest = ''
  /** What it had answered before its work was checked. That stands, also when the check gives it more to do. */
  private checked = ''
  failed: string | null = null
  steps = 0
  tokens = 0
  /** The calls at work, by id. */
  private readonly open = new Map<string, AgentCall>()
  private readonly asking = new Set<string>()

  /** Its answer. What it wrote before a call is none. */
  get text(): string {
    return paragraphs(this.checked, this.latest.trim())
  }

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
        this.latest += event.delta
        return false
      case 'retro_reasoning':
        this.latest = this.latest.slice(0, Math.max(0, this.latest.length - event.length))
        return false
      case 'retract':
        if (this.latest.endsWith(event.text)) this.latest = this.latest.slice(0, this.latest.length - event.text.length)
        return false
      case 'error':
        this.failed = event.message
        return false
      case 'tool_start':
        if (event.name === workCheck) this.checked = this.text
        this.latest = ''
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
