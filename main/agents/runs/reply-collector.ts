import type { AgentCall } from '../../../shared/agents'
import { ellipsize, oneLine } from '../../../shared/basics/values'
import type { AgentEvent, TurnEvent } from '../../../shared/chat/turn-events'
import { onlyLooks } from '../../../shared/tools/tool-facts'

/** Follows the events of one turn of an agent: what it has answered so far, and what it is doing. */
export class ReplyCollector {
  /** Its answer. What it wrote before a call is none. */
  text = ''
  /** So much of it stands, whatever follows. */
  private answered = 0
  private isNewParagraph = false
  failed: string | null = null
  /** By its service, which has taken the answer back or stopped the task. */
  withdrawn = false
  /** The answer ends at a length limit, before its end. */
  breaksOff = false
  steps = 0
  tokens = 0
  /** The calls that may have changed something, its own agents' too. */
  private readonly deeds = new Map<string, string>()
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

  /** What it has done other than to look, a line each. */
  get changes(): string[] {
    return [...this.deeds.values()]
  }

  /** What it has written is a whole answer, also when the program has it go on. */
  keep(): void {
    this.answered = this.text.length
  }

  /** Answers whether there is news of its progress; more text is none. */
  take(event: TurnEvent): boolean {
    this.noteDeed(event)
    switch (event.type) {
      case 'text':
        if (this.isNewParagraph && !event.delta.startsWith('\n')) this.text += '\n\n'
        this.text += event.delta
        this.isNewParagraph = false
        return false
      case 'retro_reasoning':
        this.cut(this.text.length - event.length)
        return false
      case 'retract':
        if (this.text.endsWith(event.text)) this.cut(this.text.length - event.text.length)
        return false
      case 'error':
        this.failed = event.message
        for (const id of this.open.keys()) this.deeds.delete(id) // they were written, but have not run
        this.withdrawn = event.kind === 'filter'
        if (this.withdrawn) this.cut(this.answered) // no model reads again what its service has withdrawn
        return false
      case 'notice':
        this.breaksOff ||= event.cut === true
        return false
      case 'tool_start':
        this.cut(this.answered)
        this.isNewParagraph = this.answered > 0
        if (!this.open.has(event.id)) this.steps++ // a call starts twice: when it is written, and when it runs
        this.open.set(event.id, { name: event.name, args: event.args.slice(0, 400) })
        return true
      case 'tool_args':
        if (!event.queued || !this.open.delete(event.id)) return false
        this.steps-- // it counts when it runs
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

  /** `rid`: of the agent that does it. Some services number the calls of each anew. */
  private noteDeed(event: AgentEvent['event'], rid = ''): void {
    if (event.type === 'agent') this.noteDeed(event.event, event.rid)
    else if (event.type === 'tool_start' && !onlyLooks(event.name)) {
      this.deeds.set(rid + event.id, `${event.name} ${ellipsize(oneLine(event.args), 160)}`)
    } else if (event.type === 'tool_end' && (event.denied || event.meta.error)) this.deeds.delete(rid + event.id)
  }

  private cut(length: number): void {
    this.text = this.text.slice(0, Math.max(0, length))
    this.answered = Math.min(this.answered, this.text.length)
  }
}
