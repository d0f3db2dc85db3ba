import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import { createEmitter } from '../../buses'
import { without } from '../../records'
import { getStoreState, setStoreState } from '../../renderer-store'
import { effortRequests, liveRequests, requestModels } from './live-requests'
import { notifyTurnEnd } from './notify-turn'
import type { EndEvent } from './outcome'

export function isTerminalEvent<Event extends { type: string }>(
  event: Event,
): event is Event & { type: 'done' | 'error' | 'aborted' } {
  return event.type === 'done' || event.type === 'error' || event.type === 'aborted'
}

export interface EndedTurn {
  event: EndEvent
  target: ReplyTarget
  /** What the user said into the turn that it no longer read. */
  unread: string
}

/** What follows a turn may be the next one. It listens here, so that starting and ending don't need each other. */
export const turnEndedBus = createEmitter<EndedTurn>()

/** Sets the conversation free for what has waited. */
export function endTurn(event: EndEvent, target: ReplyTarget): void {
  const unread = release(event.requestId, target.convId)
  if (event.type !== 'aborted') notifyTurnEnd(target, event)
  turnEndedBus.emit({ event, target, unread })
}

/** Gives what the user said into the turn that it no longer read. */
function release(requestId: string, convId: string): string {
  for (const requests of [liveRequests, requestModels, effortRequests]) requests.delete(requestId)
  const unread = (getStoreState().steerQueue[convId] ?? []).map(({ text }) => text).join('\n\n')
  setStoreState(({ streaming, steerQueue }) => ({
    ...(streaming[convId] === requestId && { streaming: without(streaming, convId) }),
    steerQueue: without(steerQueue, convId),
  }))
  return unread
}
