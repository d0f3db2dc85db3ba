import type { AgentEvent, TimedEvent, TurnEvent } from '../../../shared/chat/turn-events'

const outputKept = 80_000
const agentLookBack = 64

type AnyEvent = AgentEvent['event']

/** Pieces of a text that grows while the user watches: they may wait for more, whatever else is told at once. */
export function isStreamed(event: AnyEvent): boolean {
  if (event.type === 'agent') return isStreamed(event.event)
  return event.type === 'text' || event.type === 'reasoning' || event.type === 'tool_output'
}

export function endsTurn({ type }: TurnEvent): boolean {
  return type === 'done' || type === 'error' || type === 'aborted'
}

/** Adds an event to a list, or joins it with one that it continues: then it began with that. */
export function appendEvent(list: TimedEvent[], event: TimedEvent): void {
  // Many sub-agents write at once, so what an event continues may lie a little further back.
  const lookBack = event.type === 'agent' ? agentLookBack : 1
  for (let i = list.length - 1; i >= Math.max(0, list.length - lookBack); i--) {
    const earlier = list[i]
    if (!earlier || endsTurn(earlier)) break // a reloaded page looks for late work behind the end
    if (!isOfSameAgent(earlier, event)) continue
    const joined = join(earlier, event)
    if (!joined) break
    list[i] = { ...joined, at: earlier.at }
    return
  }
  list.push(event)
}

/** Also true for two that come from the turn itself. */
function isOfSameAgent(one: AnyEvent, other: AnyEvent): boolean {
  if (one.type !== 'agent' || other.type !== 'agent') return one.type !== 'agent' && other.type !== 'agent'
  return one.id === other.id && isOfSameAgent(one.event, other.event)
}

/** Null when the second doesn't continue the first. */
function join<Event extends AnyEvent>(first: Event, second: Event): TurnEvent | null {
  if (first.type === 'agent' && second.type === 'agent') {
    const event = join(first.event, second.event)
    return event && { ...first, event }
  }
  if (first.type === 'text' && second.type === 'text') return { ...first, delta: first.delta + second.delta }
  if (first.type === 'reasoning' && second.type === 'reasoning') {
    return { ...first, delta: first.delta + second.delta }
  }
  if (first.type === 'tool_output' && second.type === 'tool_output' && first.id === second.id) {
    return { ...first, text: (first.text + second.text).slice(-outputKept) }
  }
  // Each has all arguments so far: a long file that is being written would be kept a hundred times over.
  if (first.type === 'tool_args' && second.type === 'tool_args' && first.id === second.id) return second
  return null
}
