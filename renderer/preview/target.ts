import { attachmentUrl } from '../../shared/chat/conversation'
import type { PreviewTarget } from '../state'

/** What `readFile` calls the file; empty for attachments that never had one. */
export function previewFileUrl(target: PreviewTarget): string {
  if ('path' in target) return target.path
  return target.att.file ? attachmentUrl(target.att.file) : ''
}

export function previewName(target: PreviewTarget): string {
  return 'path' in target ? target.name : target.att.name
}
