/** An entry of `reasoning_details`: thinking as a text, as a summary or sealed, often with a signature. */
export type ReasoningDetail = Record<string, unknown>

const growing = ['text', 'summary']

/** Adds a piece from a stream to the entries so far. A signature only holds for an entry that is put together exactly. */
export function addReasoningPiece(entries: ReasoningDetail[], piece: ReasoningDetail): void {
  const isSealed = /encrypted/.test(String(piece.type))
  const entry = isSealed ? undefined : entries.find(({ index, type }) => index === piece.index && type === piece.type)
  if (!entry) {
    entries.push({ ...piece })
    return
  }
  for (const [field, value] of Object.entries(piece)) {
    if (value === null || value === '') continue
    entry[field] = growing.includes(field) ? `${entry[field] ?? ''}${value}` : value
  }
}

/** What of it can be read. */
export function reasoningText({ text, summary }: ReasoningDetail): string {
  return [text, summary].find((words): words is string => typeof words === 'string' && words !== '') ?? ''
}
