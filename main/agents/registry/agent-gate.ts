import { Slots } from '../../../shared/pacing/slots'

/** Lets only so many of a conversation's agents work at once. An agent holds one place, however often it asks. */
export class AgentGate {
  private readonly holding = new Set<string>()
  private readonly slots: Slots

  constructor(limit: number) {
    this.slots = new Slots(limit)
  }

  get running(): number {
    return this.slots.taken
  }

  get waiting(): number {
    return this.slots.waiting
  }

  get isFull(): boolean {
    return this.slots.isFull
  }

  /** False when the signal ended the wait. `front` is for an agent that only gave its place away for a while. */
  async take(id: string, signal: AbortSignal, front = false): Promise<boolean> {
    if (this.holding.has(id)) return !signal.aborted
    try {
      await this.slots.take(signal, front)
    } catch {
      return false
    }
    if (this.holding.has(id)) this.slots.give()
    this.holding.add(id)
    return true
  }

  give(id: string): void {
    if (this.holding.delete(id)) this.slots.give()
  }

  setLimit(limit: number): void {
    this.slots.setLimit(Math.max(1, Math.round(limit) || 1))
  }
}
