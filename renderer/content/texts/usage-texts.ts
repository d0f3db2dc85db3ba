/*
 * Puts the usage of an answer into words and estimates tokens while text still streams in. The
 * tooltip builds on the media text, asking for its long form, and both drop whatever is missing or
 * zero before joining the rest with dots. The label tables hold untranslated Chinese texts for
 * kinds and features of usage.
 */
import { formatInteger, formatSeconds } from '../../../shared/basics/format'
import type { VariantUsage } from '../../../shared/chat/conversation'
import type { RequestUsage, UsageFeature, UsageKind } from '../../../shared/chat/usage'
import { translate } from '../../../shared/texts/translate'

type Usage = VariantUsage & Partial<RequestUsage>

/** What an answer used besides tokens; empty when nothing. */
export function mediaUsageText(usage: Partial<Usage>, long = false): string {
  const { images, videos, videoSec, audioSec, searches } = usage
  // Seconds of video count only together with a number of videos. The short form then shows the
  // length alone, the long one also how many.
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
  const thinking = reasoning ? translate('（推理 {0}）', formatInteger(reasoning)) : ''
  const parts = [
    translate('输入 {0}', formatInteger(input)),
    translate('输出 {0}', formatInteger(output)) + thinking,
    cached && translate('缓存命中 {0}', formatInteger(cached)),
    cacheWrite && translate('写入缓存 {0}', formatInteger(cacheWrite)),
    media && translate('生成 {0}', media),
  ]
  // Begins with its own separator because it is added after the parts are joined.
  const note = ' · ≈ 含估算：服务商没有返回（完整的）用量，文字按字数、图片按尺寸、音视频按时长折算'
  return parts.filter(Boolean).join(' · ') + (estimated ? translate(note) : '')
}

/**
 * The `Record` type makes a new kind without a label a type error.
 */
export const usageKindLabels: Record<UsageKind, string> = {
  chat: '对话',
  title: '标题',
  image: '图片',
  video: '视频',
  summary: '整理摘要',
  transcribe: '语音转文字',
  memory: '整理记忆',
  digest: '读网页',
}

/** What tokens are used for, in the order in which it is listed. */
export const usageFeatureLabels: Record<UsageFeature, string> = {
  chat: '回答',
  search: '联网搜索',
  files: '读写文件',
  commands: '运行命令',
  image: '生成图片',
  video: '生成视频',
  studio: '剪辑和动画',
  browser: '浏览器',
  computer: '操作电脑',
  slides: '幻灯片',
  memory: '记忆',
  mcp: 'MCP 工具',
  skills: '技能',
  agents: '子智能体@@many',
  title: '起标题',
  summary: '整理长对话',
  transcribe: '语音转文字',
  digest: '本机读网页',
  other: '其他工具',
}

/** About how many tokens a text is that still streams in, before the service has counted them. */
export function estimateStreamTokens(text: string): number {
  // Chinese, Japanese and Korean characters and full-width signs weigh about one token each, other
  // characters far less.
  const wide = text.match(/[\u2e80-\u9fff\uac00-\ud7af\uff00-\uffef]/g)?.length ?? 0
  // Spreading counts an emoji outside the basic plane once, not twice. "你好 world" has 2 wide
  // characters and 6 others: 2.1 + 1.67, rounded up to 4.
  return Math.ceil(wide * 1.05 + ([...text].length - wide) / 3.6)
}
