import { getLanguage, translate } from '../../../shared/texts/translate'
import type { SmallPicture } from './shrink-picture'
import type { ShrinkAnswer, ShrinkOrder } from './shrink-thread'

/** Makes a picture smaller beside the page, which goes on meanwhile. */
export function shrinkInThread(file: File): Promise<SmallPicture> {
  const worker = new Worker(new URL('./shrink-thread.ts', import.meta.url), { type: 'module' })
  return new Promise<SmallPicture>((resolve, reject) => {
    worker.onerror = () => reject(new Error(translate('无法读取这张图片')))
    worker.onmessage = ({ data }: MessageEvent<ShrinkAnswer>) =>
      'failure' in data ? reject(new Error(data.failure)) : resolve(data)
    worker.postMessage({ file, language: getLanguage() } satisfies ShrinkOrder)
  }).finally(() => worker.terminate())
}
