/** How memory files are shown to a model. */
import type { MemoryFile } from '../../../shared/memory'

/** Its path, and what it covers. */
export function fileHeadline({ path, description }: MemoryFile): string {
  return description ? `${path} — ${description}` : path
}

export function fileBlock(path: string, text: string, description = ''): string {
  return `<file path="${path}"${description && ` description="${asAttribute(description)}"`}>\n${text}\n</file>`
}

export const asAttribute = (text: string) => text.replaceAll('"', "'")

export const hasBody = ({ body }: MemoryFile) => body.trim() !== ''
