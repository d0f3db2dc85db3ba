import { getLanguage, translate } from '../../../shared/texts/translate'
import { ClosedFile } from '../closed-file'
import type { DocumentText } from './office-readers'
import type { OfficeAnswer, OfficeOrder } from './office-thread'

/** Reads an Office file beside the page, which goes on meanwhile. */
export function readInThread(kind: string, bytes: Uint8Array, enough?: number): Promise<DocumentText> {
  const worker = new Worker(new URL('./office-thread.ts', import.meta.url), { type: 'module' })
  return new Promise<DocumentText>((resolve, reject) => {
    worker.onerror = () => reject(new Error(translate('文件太大，无法提取文字'))) // out of memory
    worker.onmessage = ({ data }: MessageEvent<OfficeAnswer>) => {
      if (!('failure' in data)) resolve(data)
      else reject(data.isClosed ? new ClosedFile(data.failure) : new Error(data.failure))
    }
    worker.postMessage({ kind, bytes, enough, language: getLanguage() } satisfies OfficeOrder)
  }).finally(() => worker.terminate())
}
