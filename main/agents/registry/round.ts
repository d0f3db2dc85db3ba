/**
 * Why a round ends before its agent has nothing left to do. Each reason outweighs those before it: an agent that the user
 * has stopped did not just reach its limit.
 */
const reasons = [
  /** It has used up its steps. */
  'limit',
  /** Its task has used up its tokens. */
  'tokens',
  /** By the user; a teammate stays on the team. */
  'interrupted',
  /** Who waited for it was stopped. */
  'caller',
  /** A teammate leaves the team, as its lead has asked. */
  'shutdown',
  /** Then its end is no news to the model. */
  'model',
  'user',
  /** Nobody is left who would hear of it. */
  'program',
] as const

export type EndReason = (typeof reasons)[number]

/** It had to write its report before it was done. */
export function ranOut(reason: EndReason | undefined): boolean {
  return reason === 'limit' || reason === 'tokens'
}

/** One turn of an agent's work. A message to one that has ended begins another, which knows nothing of the earlier end. */
export class Round {
  /** Undefined while it goes on, and when the agent came to its own end. */
  reason: EndReason | undefined
  /** Handed in by a teammate that plans first: it is carried out in the next round. */
  plan: string | undefined
  private readonly stopper = new AbortController()
  private resolveOver = () => {}
  /** Its agent has done its last step, whatever was asked of it before. */
  readonly over = new Promise<void>(resolve => {
    this.resolveOver = resolve
  })

  /** `number`: counts the rounds after the first. */
  constructor(readonly number = 0) {}

  get signal(): AbortSignal {
    return this.stopper.signal
  }

  /** The step at work still comes to its end. */
  end(reason: EndReason): void {
    if (!this.reason || reasons.indexOf(reason) > reasons.indexOf(this.reason)) this.reason = reason
  }

  close(): void {
    this.resolveOver()
  }

  /** Breaks it off. */
  stop(reason: EndReason): void {
    this.end(reason)
    this.stopper.abort()
  }
}
