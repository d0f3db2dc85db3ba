import { randomId } from '../../../shared/basics/random-id'
import type { Attachment } from '../../../shared/chat/conversation'
import { ipcClient } from '../../state'
import { urlExt } from './addresses'

/** Copies a picture from any address into the attachment store; null when it can't be read. */
export async function importImageAttachment(
  source: string,
  baseName: string,
  more: Partial<Attachment> = {},
): Promise<Attachment | null> {
  const bytes = await ipcClient.readFile(source)
  if (!bytes) return null
  const extension = urlExt(source) || 'png'
  const name = `${baseName}.${extension}`
  const file = await ipcClient.saveAttachment(name, bytes)
  const mime = `image/${extension === 'jpg' ? 'jpeg' : extension}`
  return { id: randomId(12), kind: 'image', name, mime, size: bytes.length, file, ...more }
}
