import type { Page } from '../../../desktop'
import { chatNews, type LiveReply } from '../../../shared/channels/chat'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { TimedEvent, TurnEvent } from '../../../shared/chat/turn-events'
import { log, tellPage } from '../../shell'
import { appendEvent, endsTurn, isStreamed } from './live-log'

const keptAfterEndMs = 300_000

/** All that one request has told. A page that was reloaded takes the running answer up from it. */
interface LiveLog {
  target: ReplyTarget | undefined
  events: TimedEvent[]
  seq: number
  ended: boolean
  forgetting?: NodeJS.Timeout
}

/** The answers that are being written, or were a moment ago. */
export class LiveReplies {
  /** The page that last showed an interest. It gets what was meant for a page that has gone. */
  window: Page | null = null
  private readonly logs = new Map<string, LiveLog>()

  /**
   * Answers the function by which everything in a request tells the page what happens. Background work goes on using
   * it after the request has ended.
   */
  open(page: Page, requestId: string, target?: ReplyTarget): (event: TurnEvent) => void {
    const live: LiveLog = { target, events: [], seq: 0, ended: false }
    this.logs.set(requestId, live)
    let waiting: TimedEvent[] = []
    let timer: NodeJS.Timeout | undefined

    const flush = () => {
      clearTimeout(timer)
      timer = undefined
      const events = waiting
      waiting = []
      for (const event of events) this.send(page, requestId, live, event)
    }
    return event => {
      appendEvent(waiting, { ...event, at: Date.now() })
      const wait = gatherTimeOf(event)
      if (wait === 0) flush()
      else timer ??= setTimeout(flush, wait)
    }
  }

  /** For a page that has just been loaded. */
  list(): LiveReply[] {
    return [...this.logs].map(([requestId, { target, forgetting: _, ...live }]) => ({
      requestId,
      ...(target && { target }),
      ...live,
    }))
  }

  /** The page itself while it lives, else the one that took its place. */
  receiver(page: Page): Page | null {
    return [page, this.window].find(candidate => candidate?.destroyed === false) ?? null
  }

  private send(page: Page, requestId: string, live: LiveLog, event: TimedEvent): void {
    live.seq++
    appendEvent(live.events, event)
    const ends = endsTurn(event)
    live.ended ||= ends
    if (live.ended) this.keepAWhile(requestId, live)
    const late = live.ended && !ends && live.target
    const receiver = this.receiver(page)
    try {
      const envelope = { requestId, seq: live.seq, ...(late && { late }) }
      if (receiver) tellPage(receiver, chatNews.onChatEvent, { ...event, ...envelope })
    } catch (error) {
      log('chat: event not sent', event.type, error)
    }
  }

  /** Counted from the last word of its background work, which a page that is being loaded would miss. */
  private keepAWhile(requestId: string, live: LiveLog): void {
    if (!this.logs.has(requestId)) this.logs.set(requestId, live)
    clearTimeout(live.forgetting)
    live.forgetting = setTimeout(() => {
      if (this.logs.get(requestId) === live) this.logs.delete(requestId)
    }, keptAfterEndMs).unref()
  }
}

/** How long an event may wait for more of its kind, so that a fast answer or many sub-agents don't flood the page. */
function gatherTimeOf(event: TurnEvent): number {
  if (event.type === 'text' || event.type === 'reasoning') return 24
  return event.type === 'agent' && isStreamed(event.event) ? 90 : 0
}
