import type { VideoFacts } from '../../../shared/media/media-item'
import { videoFactsParts } from '../../../shared/media/video-facts-parts'
import { type ContentPart, textPart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { hostModelKey } from '../../models'
import { untilStopped } from '../state/patience'
import { perTurn, type RunningTurn } from '../state/running-turn'
import { addressOf, bytesToPicturePart, expandAttachmentParts, readAttachment } from './attachments'

/** What services have refused, by model and stored file. */
const refusedFiles = new Set<string>()

/** A scan is read from these. Its other pages the model can ask for. */
const mostPages = 5

/** Parts that many models can't take. */
const unreadable: Partial<Record<ContentPart['type'], () => string>> = {
  video_url: () => translate('视频'),
  input_audio: () => translate('音频'),
  file: () => translate('文件'),
}

/** Left out of the turn since its service refused the request. */
const leftOut = perTurn(() => ({ keys: [] as string[] }))

/** How many files the model now knows by name only. Null when there was none that the service could have refused. */
export async function leaveOutFiles(turn: RunningTurn): Promise<number | null> {
  const files = unreadableParts(turn)
  leftOut(turn).keys.push(...files.map(part => keyOf(turn, part)))
  return files.length > 0 ? replace(turn, files) : null
}

/** The service has answered without the files, so it was they that it refused. */
export function rememberRefusedFiles(turn: RunningTurn): void {
  for (const key of leftOut(turn).keys) refusedFiles.add(key)
}

/** What the service is known to refuse isn't sent to it again. Ollama takes only words and pictures. */
export async function leaveOutRefusedFiles(turn: RunningTurn): Promise<void> {
  const isRefused = (part: ContentPart) => turn.isOllama || refusedFiles.has(keyOf(turn, part))
  await replace(turn, unreadableParts(turn).filter(isRefused))
}

function unreadableParts({ messages }: RunningTurn): ContentPart[] {
  return messages.flatMap(({ content }) =>
    Array.isArray(content) ? content.filter(part => unreadable[part.type] && !part._ref) : [],
  )
}

const storedAt = (part: ContentPart) => part._file ?? addressOf(part)

function keyOf({ request }: RunningTurn, part: ContentPart): string {
  return `${hostModelKey(request.baseURL, request.model)} ${storedAt(part)}`
}

/**
 * Gives the pages of PDFs as pictures to a model that sees, and of videos what is seen and heard in them. Answers of how
 * many files it gets only the name.
 */
async function replace(turn: RunningTurn, parts: readonly ContentPart[]): Promise<number> {
  if (parts.length === 0) return 0
  const instead = new Map<ContentPart, ContentPart[]>()
  for (const part of parts)
    instead.set(part, (await pagesOf(turn, part)) ?? (await stillsOf(turn, part)) ?? [nameOf(part)])
  turn.dialogue.rewrite(messages =>
    messages.map(message =>
      Array.isArray(message.content)
        ? { ...message, content: message.content.flatMap(part => instead.get(part) ?? part) }
        : message,
    ),
  )
  return [...instead.values()].filter(({ length }) => length === 1).length
}

function nameOf(part: ContentPart): ContentPart {
  const kind = unreadable[part.type]?.() ?? ''
  const name = part._name || (part.type === 'file' && part.file.filename) || kind
  return textPart(translate('[用户附带了一个{0}「{1}」，但当前模型无法直接读取它]', kind, name))
}

async function pagesOf({ request, engine, signal }: RunningTurn, part: ContentPart): Promise<ContentPart[] | null> {
  const { program, drawPdfPage } = engine
  const key = storedAt(part) ?? ''
  const file = request.vision && part.type === 'file' ? await readAttachment(key, program.attachments) : null
  if (file?.ext !== 'pdf') return null
  const pictures: ContentPart[] = []
  let pages = 1
  for (let page = 1; page <= Math.min(pages, mostPages); page++) {
    const drawn = await drawPdfPage({ key, bytes: file.bytes }, page, signal).catch(() => null)
    const picture = drawn && (await bytesToPicturePart(drawn.png, program.platform.pictures))
    if (!picture) break
    pictures.push(picture)
    pages = drawn.pages
  }
  const shown = translate('[用户附带的「{0}」，第 1-{1} 页，共 {2} 页]', part._name ?? '', pictures.length, pages)
  return pictures.length > 0 ? [textPart(shown), ...pictures] : null
}

/** By address. To look at a large one takes a minute. */
const seenVideos = new Map<string, VideoFacts>()

async function stillsOf(turn: RunningTurn, part: ContentPart): Promise<ContentPart[] | null> {
  const address = part.type === 'video_url' && storedAt(part)
  if (!address) return null
  const known = seenVideos.get(address)
  if (!known) turn.emit({ type: 'progress', label: translate('正在看视频'), since: Date.now() })
  const facts = known ?? (await untilStopped(turn.signal, turn.videoFacts(address), null))
  if (!facts) return null
  seenVideos.set(address, facts)
  const content = videoFactsParts(facts, translate('视频「{0}」', part._name ?? ''), turn.request.vision ? 512 : 0)
  const [seen] = await expandAttachmentParts([{ role: 'user', content }], turn.engine.program)
  return Array.isArray(seen?.content) ? seen.content : null
}
