import type { MessagePart, SteerPart } from '../../../shared/conversation'

/** One round of a run: what the agent did, and what it answered. */
export interface RunSegment {
  /** The message that woke it; the first round begins with the task. */
  opening?: SteerPart
  /** Up to its last call, and what came in after that. Without its thinking. */
  work: MessagePart[]
  report: string
}

export function runSegments(parts: MessagePart[]): RunSegment[] {
  const rounds: { opening?: SteerPart; parts: MessagePart[] }[] = [{ parts: [] }]
  for (const part of parts) {
    if (part.type === 'steer' && part.resume) rounds.push({ opening: part, parts: [] })
    else if (part.type !== 'reasoning') rounds.at(-1)?.parts.push(part)
  }
  return rounds.map(({ opening, parts }) => {
    const end = parts.findLastIndex(part => part.type === 'tool') + 1
    const said = parts.slice(end).flatMap(part => (part.type === 'text' ? part.text.trim() : []))
    return {
      opening,
      work: parts.filter((part, i) => i < end || part.type !== 'text'),
      report: said.join('\n\n').trim(),
    }
  })
}
