import type { ProviderMessage } from '../../../shared/models/provider-messages'

/** Cards and results find their call by its id: it must be there, and no other call's. */
export class CallIds {
  /** Some services count the calls of each answer anew, so those of earlier answers are taken, too. */
  private readonly taken: Set<string>

  constructor(messages: readonly ProviderMessage[]) {
    this.taken = new Set(messages.flatMap(message => (message.role === 'tool' ? message.tool_call_id : [])))
  }

  /** The id itself if it can be used, else a new one. */
  own(id: unknown): string {
    const own = typeof id === 'string' && id && !this.taken.has(id) ? id : `call_${Date.now()}_${this.taken.size}`
    this.taken.add(own)
    return own
  }
}
