import type { SteerMessage } from '../../../shared/chat/turn-events'
import { ownNote } from '../../../shared/model-texts/own-notes'

/** Waits for the running turns to take it. Only a request that runs has a list. */
export class SteerQueue {
  private readonly lists = new Map<string, SteerMessage[]>()
  private readonly listeners = new Map<string, () => void>()
  private readonly interrupts = new Map<string, AbortController>()
  /** What ended turns have not read. Their page sends it on, or the one that is just taking its place. */
  private readonly left = new Map<string, SteerMessage[]>()

  open(requestId: string): void {
    this.lists.set(requestId, [])
  }

  close(requestId: string): void {
    const unread = this.take(requestId)
    if (unread.length > 0) this.left.set(requestId, unread)
    this.lists.delete(requestId)
    this.listeners.delete(requestId)
    this.interrupts.delete(requestId)
  }

  /** Called from now on, in place of the one before, when the user adds something or takes it back. */
  onChange(requestId: string, listener: () => void): void {
    this.listeners.set(requestId, listener)
  }

  /** Aborted as soon as a message waits: for long work that the turn can do later. */
  nextMessage(requestId: string): AbortSignal {
    const interrupt = new AbortController()
    this.interrupts.set(requestId, interrupt)
    if (this.waiting(requestId).length > 0) interrupt.abort()
    return interrupt.signal
  }

  waiting(requestId: string): readonly SteerMessage[] {
    return this.lists.get(requestId) ?? this.left.get(requestId) ?? []
  }

  push(requestId: string, message: SteerMessage): boolean {
    const list = this.lists.get(requestId)
    list?.push(message)
    this.listeners.get(requestId)?.()
    this.interrupts.get(requestId)?.abort()
    return list !== undefined
  }

  /** False when the turn has taken it already. */
  remove(requestId: string, id: string): boolean {
    const list = this.lists.get(requestId) ?? []
    const index = list.findIndex(message => message.id === id)
    if (index < 0) return false
    list.splice(index, 1)
    this.listeners.get(requestId)?.()
    return true
  }

  take(requestId: string): SteerMessage[] {
    return this.lists.get(requestId)?.splice(0) ?? []
  }
}

export function wrapSteerMessage(text: string): string {
  const note =
    '[Tavrin: the user sent this while you were working. Take it into account from here on — it may change what you should do next.]'
  return `${text}\n\n${ownNote(note)}`
}
