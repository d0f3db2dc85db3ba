import { isRecord } from '../../../shared/basics/values'
import { fileKind } from '../../../shared/formats/file-kinds'
import type { MediaItem } from '../../../shared/media/media-item'
import { isSubtitleFile } from '../../../shared/media/srt'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { ToolResult } from '../../../shared/tools/tool'
import type { RunningTurn } from '../state/running-turn'

/** Where a call names media. Elsewhere "cat.jpg" may be a word on a slide. */
const mediaFields = /^(?:src|refs|image|video|photo|logo|background|backdrop|music|subtitles|template)$/
const mediaInHtml = /((?:src|poster) ?= ?["'] ?|url\(["']?)([^"'<>\s][^"'<>\r\n]{0,299}?)(?=["')])/gi

/**
 * The arguments of a call with ids in place of the media that it names by their names or paths.
 * Those of the open folders come into the conversation, as if the user had sent them, and again when they have changed.
 */
export async function withFolderMedia<Args>(
  turn: RunningTurn,
  args: Args,
): Promise<{ args: Args; brought: MediaItem[] }> {
  const brought = new Map<string, MediaItem>()
  const named = new Set<string>()
  replaceMedia(args, path => {
    named.add(path)
    return path
  })
  const lenders = [...turn.offers.values()].flatMap(({ lendMedia }) => lendMedia ?? [])
  for (const path of named) {
    const known = turn.media.find(path)
    const isOther =
      /^[a-z][\w+.-]+:\/\/|^data:/i.test(path) || (known && !(known.from === 'folder' && known.name === path))
    const kind = isOther ? null : kindOf(path)
    for (const lend of kind ? lenders : []) {
      const ref = await lend(path, turn.signal, known?.ref)
      if (ref && kind && ref !== known?.ref)
        brought.set(path, turn.media.add({ kind, ref, name: path, from: 'folder' }))
    }
  }
  const idOf = (path: string) => (brought.get(path) ?? turn.media.find(path))?.id ?? path
  return { args: replaceMedia(args, idOf), brought: [...brought.values()] }
}

function kindOf(path: string): MediaItem['kind'] | null {
  if (isSubtitleFile(path)) return 'subs'
  if (fileKind(path) === 'pptx') return 'template'
  return ['photo', 'drawing'].includes(fileKind(path) ?? '') ? 'image' : mediaKindOf(path)
}

/** The card keeps them, so that their ids hold in later turns. */
export function withBrought(result: ToolResult, brought: readonly MediaItem[]): ToolResult {
  if (brought.length === 0) return result
  const list = brought.map(({ id, name }) => `${name} is ${id}`).join(', ')
  const text = `${result.text}\n\n(From the folder, now in this conversation: ${list}.)`
  return { ...result, text, meta: { ...result.meta, brought } }
}

function replaceMedia<Value>(value: Value, idOf: (path: string) => string, isNamed = false): Value {
  if (typeof value === 'string') {
    if (isNamed) return idOf(value) as Value
    return value.replace(mediaInHtml, (_, start: string, path: string) => start + idOf(path)) as Value
  }
  if (Array.isArray(value)) return value.map(one => replaceMedia(one, idOf, isNamed)) as Value
  if (!isRecord(value)) return value
  const entries = Object.entries(value).map(([name, one]) => [name, replaceMedia(one, idOf, mediaFields.test(name))])
  return Object.fromEntries(entries) as Value
}
