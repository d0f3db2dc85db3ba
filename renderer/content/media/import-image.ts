import { isWebAddress } from '../../../shared/basics/addresses'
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
  // Addresses of the web often name a program: without an extension, the file gets the one that its bytes deserve.
  const known = isWebAddress(source) ? '' : `.${urlExt(source) || 'png'}`
  const file = await ipcClient.saveAttachment(baseName + known, bytes)
  const extension = urlExt(file)
  const name = `${baseName}.${extension}`
  const mime = `image/${extension === 'jpg' ? 'jpeg' : extension}`
  return { id: randomId(12), kind: 'image', name, mime, size: bytes.length, file, ...more }
}
