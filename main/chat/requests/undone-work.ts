import type { ChatRequest } from '../../../shared/chat/chat'
import type { Turn } from '../turn'

/**
 * What the user takes back, or brings back, of a conversation's work. Turns that are at work hear it before their next step:
 * their messages tell how it was before. Those of later requests tell it by themselves.
 */
export class UndoneWork {
  private readonly changes: { convId: string; call: string; line: string }[] = []
  /** How many each turn knows of. An agent goes on with its messages in later turns. */
  private readonly known = new Map<string, number>()

  /** The messages of a task that is taken up again are older than the request. */
  began({ requestId, resume }: ChatRequest): void {
    this.known.set(requestId, resume ? 0 : this.changes.length)
  }

  /** `lines`: what each call has come to, by its key. */
  note(convId: string, lines: Record<string, string>): void {
    for (const [call, line] of Object.entries(lines)) this.changes.push({ convId, call, line })
  }

  /** What the turn has not heard yet, each call as it stands now. */
  take({ convId, sub, request }: Pick<Turn, 'convId' | 'sub' | 'request'>): string[] {
    const reader = sub ? `${convId} ${sub.agent.id}` : request.requestId
    const { length } = this.changes
    const news = this.changes.slice(this.known.get(reader) ?? length).filter(change => change.convId === convId)
    this.known.set(reader, length)
    return [...new Map(news.map(({ call, line }) => [call, line])).values()]
  }
}
