/** How memory files are shown to a model. */

import type { MemoryFile } from '../../../shared/memory'
import { textBlock } from '../../../shared/model-texts/text-block'

/** Its path, and what it covers. */
export function fileHeadline({ path, description }: MemoryFile): string {
  return description ? `${path} — ${description}` : path
}

export function fileBlock(path: string, text: string, description = ''): string {
  return textBlock('file', text, { path, description })
}

/** Of a long text the lines that fit, taken in this order. They stand where they were, with "…" for those between them. */
export function partOf(text: string, most: number, order: (lines: string[]) => number[]): string {
  const lines = text.split('\n')
  const shown = new Set<number>()
  let room = most + 1
  for (const at of order(lines)) {
    const gap = shown.has(at - 1) || shown.has(at + 1) ? 0 : 2
    room -= (lines[at]?.length ?? 0) + 1 + gap
    if (room < 0) break
    shown.add(at)
  }
  if (shown.size === 0) return ''
  return lines.flatMap((line, at) => (shown.has(at) ? line : at === 0 || shown.has(at - 1) ? '…' : [])).join('\n')
}

export const hasBody = ({ body }: MemoryFile) => body.trim() !== ''
