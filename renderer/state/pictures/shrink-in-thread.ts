/*
 * Gives each picture a worker of its own, so decoding and redrawing a large one don't hold up the
 * window meanwhile.
 */
import { translate } from '../../../shared/texts/translate'
import { askThread } from '../../kit/threads'
import type { SmallPicture } from './shrink-picture'

/** Makes a picture smaller beside the page. */
export function shrinkInThread(file: File): Promise<SmallPicture> {
  const thread = new Worker(new URL('./shrink-thread.ts', import.meta.url), { type: 'module' })
  return askThread<File, SmallPicture>(thread, file, { broken: new Error(translate('无法读取这张图片')) })
}
