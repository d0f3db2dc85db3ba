/*
 * Starts a new worker for a call, hands it the kind, bytes and limit, and promises the text, so
 * that parsing does not hold up the page.
 */
import { translate } from '../../../shared/texts/translate'
import { askThread } from '../../kit/threads'
import type { DocumentText } from './office-readers'
import type { OfficeOrder } from './office-thread'

/** Reads an Office file beside the page. */
export function readInThread(kind: string, bytes: Uint8Array, enough?: number): Promise<DocumentText> {
  const thread = new Worker(new URL('./office-thread.ts', import.meta.url), { type: 'module' })
  return askThread<OfficeOrder, DocumentText>(thread, { kind, bytes, enough }, translate('文件太大，无法提取文字'))
}
