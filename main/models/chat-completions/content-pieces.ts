import type { SortedPiece } from '../stream/think-tags'

interface Part {
  type?: unknown
  text?: unknown
  refusal?: unknown
  /** A text, or parts again. */
  thinking?: unknown
}

/** The words in a message's `content`, which is a text or a list of parts. Media are not among them. */
export function contentPieces(content: unknown): SortedPiece[] {
  if (typeof content === 'string') return content ? [{ think: false, text: content }] : []
  if (!Array.isArray(content)) return []
  return content.flatMap((part: Part | null) => {
    if (!part || /image|video|audio/.test(String(part.type ?? ''))) return []
    if (part.type !== 'thinking') return contentPieces(part.text ?? part.refusal)
    return contentPieces(part.thinking ?? part.text).map(({ text }) => ({ think: true, text }))
  })
}

/** The text of a message's `content`, without the thinking. */
export function contentText(content: unknown): string {
  return contentPieces(content)
    .map(({ think, text }) => (think ? '' : text))
    .join('')
}
