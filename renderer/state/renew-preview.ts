import { type Attachment, attachmentUrl } from '../../shared/chat/conversation'
import type { ToolMeta } from '../../shared/tools/tool'
import type { FileToolMeta } from '../../shared/tools/tool-cards'
import { getStoreState, setStoreState } from './renderer-store'

/** What is open at the side is never older than what the chat has just made: the user may be about to save it. */
export function renewPreview(call: { id: string; meta: ToolMeta }): void {
  const { preview } = getStoreState()
  if (!preview) return
  if ('path' in preview) {
    // What a command has changed, nobody knows.
    if (call.meta.kind === 'fs' || call.meta.kind === 'cmd') readPreviewAgain()
    return
  }
  const att = call.meta.kind === 'file' && madeAttachment(call.id, call.meta as FileToolMeta)
  if (att && att.name === preview.att.name) setStoreState(() => ({ preview: { att } }))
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
