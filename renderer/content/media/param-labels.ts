/*
 * Supplies the words for generation settings, for their values and for the reference media that go
 * with them. What has no text of its own is shown as it is.
 */
import { lookUp } from '../../../shared/basics/look-up'
import type { GenParamKey, MediaCounts } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'

/** Texts to translate. */
const mediaParamLabels: Record<GenParamKey, string> = { resolution: '清晰度', ratio: '画面比例', duration: '时长' }

const ratioLabels: Record<string, string> = {
  '16:9': '16:9 横屏',
  '9:16': '9:16 竖屏',
  '1:1': '1:1 方形',
  '21:9': '21:9 宽银幕',
  adaptive: '跟随图片',
}

/** The names of settings, as a list in a sentence. */
export function mediaParamNames(...keys: GenParamKey[]): string {
  return keys.map(key => translate(mediaParamLabels[key] ?? key)).join(translate('、'))
}

export function mediaValueLabel(key: GenParamKey, value: string): string {
  if (key === 'duration') return translate('{0} 秒', value)
  // Only ratios have a table: `16:9` gets its longer label, while a resolution is returned
  // unchanged.
  const label = key === 'ratio' && lookUp(ratioLabels, value)
  return label ? translate(label) : value
}

export function referenceLabels({ images, videos, audios }: MediaCounts = {}): string[] {
  // A count that is 0 or absent drops out, so `{ images: 2, videos: 0 }` gives a single label.
  return [
    images && translate('{0} 张参考图', images),
    videos && translate('{0} 个参考视频', videos),
    audios && translate('{0} 段参考音频', audios),
  ].flatMap(label => label || [])
}
