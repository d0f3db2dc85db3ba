import type { ToolMeta } from '../../shared/tools/tool'
import { getStoreState, setStoreState } from './renderer-store'

/** A file that is open at the side is never older than what the chat has just written. */
export function renewPreview({ kind }: ToolMeta): void {
  const { preview } = getStoreState()
  // What a command has changed, nobody knows.
  if (preview && 'path' in preview && (kind === 'fs' || kind === 'cmd')) readPreviewAgain()
}

/** The file may be another one by now. */
export function readPreviewAgain(): void {
  setStoreState(({ preview }) => ({ preview: preview && { ...preview } }))
}
