import { oneLine } from '../basics/values'
import type { ContentPart } from '../models/provider-messages'
import { translate } from '../texts/translate'
import type { VideoFacts } from './media-item'

/** Tells of a video what was seen and heard in it. Without a frame size no frames are shown. */
export function videoFactsParts(facts: VideoFacts, label: string, frameSize: number): ContentPart[] {
  const frames = frameSize > 0 ? facts.frames : []
  const shown = frames.length ? translate('；{0} 帧画面，按时间顺序：', frames.length) : ''
  return [
    {
      type: 'text',
      text: translate('[{0}：{1} 秒，{2}×{3}{4}]', oneLine(label), facts.duration, facts.w, facts.h, shown),
    },
    ...frames.map(url => programPicture(url, frameSize)),
    { type: 'text', text: videoAudioText(facts) },
  ]
}

/** A picture that the program adds, scaled down before it is sent. */
export function programPicture(url: string, size: number): ContentPart {
  return { type: 'image_url', image_url: { url }, _thumb: size, _tavrin: true }
}

function videoAudioText({ audio, unheard, transcript, heardSec }: VideoFacts): string {
  if (audio === false) return translate('（没有声音）')
  if (unheard === 'model') return translate('（有声音，但这台电脑上没有离线语音识别模型，没有转成文字）')
  if (unheard === 'long') return translate('（视频太长，声音没有转成文字）')
  if (unheard) return translate('（有声音，但没能转成文字）')
  if (!transcript) return translate('（有声音，但没有人说话）')
  const start = heardSec ? translate('（前 {0} 分钟）', Math.round(heardSec / 60)) : ''
  return translate('里面说的话{0}：「{1}」', start, oneLine(transcript.slice(0, 4000)))
}
