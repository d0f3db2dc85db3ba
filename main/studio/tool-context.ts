import { basename, extname } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { PageSource } from '../../desktop'
import { lookUp } from '../../shared/basics/look-up'
import type { MediaIndex, MediaItem } from '../../shared/media/media-item'
import { formatMinutesSeconds } from '../../shared/media/media-time'
import type { ContentPart } from '../../shared/models/provider-messages'
import type { StudioFile } from '../../shared/studio/jobs'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tools/tool'
import type { VideoToolMeta } from '../../shared/tools/tool-cards'
import { picturePart } from '../chat'
import { contentTypeOf, isDiskFull, storeFile } from '../shell'
import type { Studio } from './setup'

/** What the tools of this area have of a turn. */
export interface VideoContext extends Studio {
  index: MediaIndex
  signal: AbortSignal
  /** New card data while the call runs. */
  meta(meta: VideoToolMeta): void
  /** The model looks at what it has made. */
  look: boolean
  /** Fails when the user doesn't want the model to read what these answered. */
  assertOpen(sources: PageSource[]): Promise<void>
}

/** `error` tells the user, `text` the model. */
export function videoToolError(op: VideoToolMeta['op'], error: string, text = `Error: ${error}`): ToolResult {
  return { ok: false, text, meta: { kind: 'video', op, error } }
}

const stageLabels: Record<string, () => string> = {
  wait: () => translate('排队中'),
  load: () => translate('读取素材'),
  audio: () => translate('处理声音'),
  render: () => translate('合成画面'),
  finish: () => translate('写入文件'),
  listen: () => translate('找出说话的地方'),
  hear: () => translate('识别说的话'),
  encode: () => translate('编码视频'),
}

export function studioStageLabel(stage: string): string {
  return lookUp(stageLabels, stage)?.() ?? stage
}

/** What the studio is told of an item whose file lies at `path`. */
export function studioFileOf({ name }: MediaItem, path: string, size: number): StudioFile {
  const type = contentTypeOf(extname(path).slice(1))
  return { name: name || basename(path), type: /^(video|audio|image)\//.test(type) ? type : '', size }
}

/** A name that a model gave, fit for every file system and with our extension in place of its own. */
export function safeFileName(name: unknown, fallback: string, ext: string): string {
  const plain = String(name ?? '').replace(/[\\/:*?"<>|\x00-\x1f]+/g, ' ')
  return `${[...withoutExtension(plain).trim()].slice(0, 60).join('') || fallback}.${ext}`
}

export function withoutExtension(name: string): string {
  return name.replace(/\.[a-z0-9]{2,4}$/i, '')
}

/** "1:15 (75.4 s)" */
export function durationText(seconds: number): string {
  return `${formatMinutesSeconds(seconds)} (${seconds.toFixed(1)} s)`
}

const lookForRoomEveryMs = 2000

/** Keeps what was made. That may have taken minutes, so on a full disk it waits for room. Answers its address. */
export async function storeMade(
  context: VideoContext,
  card: VideoToolMeta,
  name: string,
  bytes: Uint8Array | Uint8Array[],
): Promise<string> {
  for (;;) {
    try {
      return await storeFile(context, name, bytes)
    } catch (error) {
      if (!isDiskFull(error)) throw error
      context.meta({ ...card, progress: { stage: translate('磁盘满了，腾出空间就会存下来'), done: 0, total: 1 } })
      await setTimeout(lookForRoomEveryMs, undefined, { signal: context.signal })
    }
  }
}

export function looksWanted({ look }: VideoContext): number {
  return look ? 4 : 0
}

export function lookContent(looks: Uint8Array[], note: string): ContentPart[] | undefined {
  return looks.length > 0
    ? [{ type: 'text', text: note }, ...looks.map(jpeg => picturePart('image/jpeg', jpeg))]
    : undefined
}
