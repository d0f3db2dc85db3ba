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

export const hasBody = ({ body }: MemoryFile) => body.trim() !== ''
