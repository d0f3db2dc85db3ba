/*
 * Describes an answer's usage in one line: media alone, or tokens followed by media for a tooltip.
 * Missing and zero amounts are left out, except input and output, which are listed even at zero.
 */
import type { RequestUsage } from '../../shared/chat'
import type { VariantUsage } from '../../shared/conversation'
import { formatInteger, formatSeconds } from '../../shared/format'
import { translate } from '../../shared/texts/translate'

type Usage = VariantUsage & Partial<RequestUsage>

/** What an answer used besides tokens; empty when nothing. */
export function mediaUsageText(usage: Partial<Usage>, long = false): string {
  const { images, videos, videoSec, audioSec, searches } = usage
  // Three images and two searches give "3 张图 · 官方搜索 2 次"; the empty entries would otherwise leave
  // stray dots.
  return [
    images && translate('{0} 张图', images),
    videos && videoSec
      ? translate(long ? '{0} 段视频 ' : '视频 ', videos) + formatSeconds(videoSec)
      : videos && translate('{0} 段视频', videos),
    audioSec && translate('语音 {0}', formatSeconds(audioSec)),
    searches && translate('官方搜索 {0} 次', searches),
  ]
    .filter(Boolean)
    .join(' · ')
}

export function usageTooltip(usage: Usage): string {
  const { input, output, reasoning, cached, cacheWrite, estimated } = usage
  const media = mediaUsageText(usage, true)
  // Stands in brackets behind the output instead of being a part of its own.
  const thinking = reasoning ? translate('（推理 {0}）', formatInteger(reasoning)) : ''
  const parts = [
    translate('输入 {0}', formatInteger(input)),
    translate('输出 {0}', formatInteger(output)) + thinking,
    cached && translate('缓存命中 {0}', formatInteger(cached)),
    cacheWrite && translate('写入缓存 {0}', formatInteger(cacheWrite)),
    media && translate('生成 {0}', media),
  ]
  const note = ' · ≈ 含估算：服务商没有返回（完整的）用量，文字按字数、图片按尺寸、音视频按时长折算'
  // The note follows only when `estimated` is set, and brings its own leading dot.
  return parts.filter(Boolean).join(' · ') + (estimated ? translate(note) : '')
}
