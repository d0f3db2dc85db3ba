import { attachmentUrl } from '../../../shared/conversation'
import type { AttachmentStore } from '../data/attachment-store'

/** Keeps a file that a tool has made. Answers its address. */
export async function storeFile(
  { attachments }: { attachments: Pick<AttachmentStore, 'saveAttachment'> },
  name: string,
  bytes: Uint8Array | Uint8Array[],
): Promise<string> {
  return attachmentUrl(await attachments.saveAttachment(name, bytes))
}
