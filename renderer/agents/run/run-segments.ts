import type { MessagePart, SteerPart, TextPart } from '../../../shared/chat/conversation'

/** One round of a run: what the agent did, and what it answered. */
export interface RunSegment {
  /** The message that woke it; the first round begins with the task. */
  opening?: SteerPart
  /** All but the report and its thinking. */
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
    const said = reportIn(parts)
    const paragraphs = said.map(({ text }) => text.trim())
    return {
      opening,
      work: parts.filter(part => !said.some(text => text === part)),
      report: paragraphs.join('\n\n').trim(),
    }
  })
}

/** What it wrote after its last call. What stood before its work was checked is an answer too, whatever came of the check. */
function reportIn(parts: MessagePart[]): TextPart[] {
  const checked: TextPart[] = []
  let latest: TextPart[] = []
  for (const part of parts) {
    if (part.type === 'text') latest.push(part)
    if (part.type !== 'tool') continue
    if (part.name === 'verify') checked.push(...latest)
    latest = []
  }
  return [...checked, ...latest]
}
