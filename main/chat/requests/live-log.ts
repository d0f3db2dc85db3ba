import type { AgentEvent, TurnEvent } from '../../../shared/chat'

const outputKept = 80_000
const agentLookBack = 64

/** Pieces of a text that grows while the user watches: they may be joined, whatever else stays an event of its own. */
export function isStreamed(event: { type: string }): boolean {
  return event.type === 'text' || event.type === 'reasoning' || event.type === 'tool_output'
}

/** Adds an event to a list, or joins it with one that it continues. */
export function appendEvent(list: TurnEvent[], event: TurnEvent): void {
  if (event.type === 'agent' ? joinAgentEvent(list, event) : joinLastEvent(list, event)) return
  list.push(event)
}

function joinLastEvent(list: TurnEvent[], event: TurnEvent): boolean {
  const last = list.at(-1)
  const joined = last && joinStreamed(last, event)
  if (joined) list[list.length - 1] = joined
  return Boolean(joined)
}

/** Many sub-agents write at once, so what an event continues may lie a little further back. */
function joinAgentEvent(list: TurnEvent[], event: AgentEvent): boolean {
  if (!isStreamed(event.event)) return false
  for (let i = list.length - 1; i >= Math.max(0, list.length - agentLookBack); i--) {
    const earlier = list[i]
    if (earlier?.type !== 'agent' || earlier.id !== event.id) continue
    const joined = joinStreamed(earlier.event, event.event)
    if (joined) list[i] = { ...earlier, event: joined }
    return Boolean(joined)
  }
  return false
}

function joinStreamed<Event extends AgentEvent['event']>(first: Event, second: Event): TurnEvent | null {
  if (first.type === 'text' && second.type === 'text') return { ...first, delta: first.delta + second.delta }
  if (first.type === 'reasoning' && second.type === 'reasoning') {
    return { ...first, delta: first.delta + second.delta }
  }
  if (first.type === 'tool_output' && second.type === 'tool_output' && first.id === second.id) {
    return { ...first, text: (first.text + second.text).slice(-outputKept) }
  }
  return null
}
