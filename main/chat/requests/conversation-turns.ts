import type { SharedResource, Turn } from '../turn'

type Worker = Pick<Turn, 'convId' | 'sub'>

/** The turns that work for each conversation, main and nested, and what they hold for themselves. */
export class ConversationTurns {
  private readonly turns = new Map<Worker, Set<SharedResource>>()

  constructor(private readonly onQuiet: (convId: string) => void) {}

  began(turn: Worker): void {
    this.turns.set(turn, new Set())
  }

  /** All that it has claimed is free again. */
  ended(turn: Worker): void {
    this.turns.delete(turn)
    // An agent that waited for this one's place begins before anybody is told.
    setImmediate(() => {
      if (this.of(turn.convId).length === 0) this.onQuiet(turn.convId)
    })
  }

  /** Null when granted; else the words that name the holder. */
  claim(turn: Worker, resource: SharedResource): string | null {
    const holder = this.of(turn.convId).find(
      other => other.sub?.agent.id !== turn.sub?.agent.id && this.turns.get(other)?.has(resource),
    )
    if (holder) return holder.sub ? `the sub-agent "${holder.sub.agent.label}"` : 'the main assistant'
    this.turns.get(turn)?.add(resource)
    return null
  }

  private of(convId: string): Worker[] {
    return [...this.turns.keys()].filter(turn => turn.convId === convId)
  }
}
