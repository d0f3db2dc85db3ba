import { type Attachment, attachmentUrl } from '../../shared/chat/conversation'
import type { ToolMeta } from '../../shared/tools/tool'
import type { FileToolMeta } from '../../shared/tools/tool-cards'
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

/** A file that the model has made, as the preview takes it. Null for a call that made none. */
export function madeAttachment(callId: string, { src, name = '', bytes = 0, pages }: FileToolMeta): Attachment | null {
  if (!src) return null
  const file = src.slice(attachmentUrl('').length)
  return { id: callId, kind: 'file', name, mime: '', size: bytes, file, text: '', ...(pages && { pages }) }
}
