import type { SharedResource, Turn } from '../turn'

type Worker = Pick<Turn, 'convId' | 'sub' | 'request'>

/** The turns that work for each conversation, main and nested, and what they hold for themselves. */
export class ConversationTurns {
  private readonly turns = new Map<Worker, Set<SharedResource>>()

  /** The folders that the user has ticked since turns began in a conversation. */
  private readonly ticked = new Map<string, readonly string[]>()

  constructor(private readonly onQuiet: (convId: string) => void) {}

  began(turn: Worker): void {
    this.turns.set(turn, new Set())
    const { convId, sub, request } = turn
    if (!sub && this.ticked.has(convId)) this.ticked.set(convId, request.folders) // agents of earlier turns may go on
  }

  tickFolders(convId: string, folders: readonly string[]): void {
    this.ticked.set(convId, folders)
  }

  isUnticked(convId: string, folder: string): boolean {
    return this.ticked.get(convId)?.includes(folder) === false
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
