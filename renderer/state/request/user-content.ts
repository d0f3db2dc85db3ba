import { type Attachment, attachmentUrl, type SentMessage, sentFolder } from '../../../shared/chat/conversation'
import { videoFactsParts } from '../../../shared/media/video-facts-parts'
import { textBlock } from '../../../shared/model-texts/text-block'
import { largestWholeVideo } from '../../../shared/models/model-kinds'
import { type ContentPart, type ProviderMessage, textPart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { TurnFlags } from './turn-flags'

type StoredFile = Attachment & { file: string }

/** A sent message as services take it: text alone where that is all there is. */
export function userMessageContent(
  { text, attachments = [] }: SentMessage,
  flags: Pick<TurnFlags, 'vision' | 'wholeVideo'>,
): string | ContentPart[] {
  const stored = attachments.filter((one): one is StoredFile => Boolean(one.file) && !hasText(one))
  const of = (kind: Attachment['kind']) => stored.filter(one => one.kind === kind)
  const pictures = of('image').sort((one, other) => Number(one.edit === 'marked') - Number(other.edit === 'marked'))
  const written = [...attachments.filter(hasText).map(fileBlock), markedEdit(text, attachments, pictures)].join('\n\n')
  if (stored.length === 0) return written
  return [
    { type: 'text', text: written || translate(requests.find(([kind]) => of(kind).length)?.[1] ?? '请看附件。') },
    ...pictures.map(picturePart),
    ...of('video').flatMap(video => videoParts(video, flags)),
    ...of('audio').map(audioPart),
    ...of('file').map(filePart),
  ]
}

/** What to say for a user who sent only files. */
const requests: [Attachment['kind'], string][] = [
  ['image', '请看图片。'],
  ['video', '请看这个视频。'],
  ['audio', '请听这段音频。'],
]

function hasText({ kind, text }: Attachment): boolean {
  return kind === 'file' && text !== undefined
}

function fileBlock({ name, text = '', truncated }: Attachment): string {
  return textBlock('file', truncated ? `${text}\n${wayOn(text, name)}` : text, { name })
}

/** How to read on: `read_file` counts the lines alike, or more where empty ones were left out, and never fewer. */
const wayOn = (text: string, name: string) =>
  translate(
    '[太长，这里只到第 {0} 行。用 read_file 接着读：path="{1}"，offset={0}]',
    text.split('\n').length,
    `${sentFolder}${name}`,
  )

/** A picture with marks goes along with its original, maybe among others, so the model has to be told which is which. */
function markedEdit(text: string, attachments: Attachment[], pictures: Attachment[]): string {
  if (!attachments.some(({ edit }) => edit === 'marked')) return text
  const placeOf = (picture: Attachment) => pictures.indexOf(picture) + 1
  return [
    translate('这是一个图片编辑请求：'),
    ...markedPairs(attachments).map(([original, copy]) =>
      translate(
        '第 {0} 张图是原图，第 {1} 张图在原图上用红色半透明色块标出了需要修改的位置。',
        placeOf(original),
        placeOf(copy),
      ),
    ),
    translate('请只修改标记的区域，其余部分保持原样，输出修改后的完整图片（成品中不要出现红色标记）。修改要求：'),
    text || translate('按标记修改'),
  ].join('')
}

/** Originals with their copies that show the marks. They are attached together, and the user may have taken out one of the two. */
export function markedPairs(attachments: Attachment[]): [original: Attachment, copy: Attachment][] {
  return attachments.flatMap((copy, i) => {
    const original = attachments[i - 1]
    return copy.edit === 'marked' && original?.edit === 'source' ? [[original, copy]] : []
  })
}

function picturePart({ file, pages }: StoredFile): ContentPart {
  return { type: 'image_url', image_url: { url: attachmentUrl(file) }, ...(pages && { _pieces: pages }) }
}

function videoParts(
  { file, name, size, facts }: StoredFile,
  { vision, wholeVideo }: Pick<TurnFlags, 'vision' | 'wholeVideo'>,
): ContentPart[] {
  const video: ContentPart = { type: 'video_url', video_url: { url: attachmentUrl(file) } }
  if (size <= wholeVideo || (!facts && size <= largestWholeVideo)) return [{ ...video, _name: name }]
  if (!facts)
    return [textPart(translate('[用户附带了一个{0}「{1}」，但当前模型无法直接读取它]', translate('视频'), name))]
  return [...videoFactsParts(facts, translate('视频「{0}」', name), vision ? 512 : 0), { ...video, _ref: true }]
}

function audioPart({ file, name }: StoredFile): ContentPart {
  const format = /\.(\w+)$/.exec(file)?.[1] ?? 'mp3'
  return { type: 'input_audio', input_audio: { data: attachmentUrl(file), format }, _name: name }
}

function filePart({ file, name }: StoredFile): ContentPart {
  return { type: 'file', file: { filename: name, file_data: attachmentUrl(file) }, _name: name }
}

/** The messages for a model that can't see: it is told how many pictures there were. */
export function stripImages(messages: ProviderMessage[]): ProviderMessage[] {
  return messages.map(message => {
    if (message.role !== 'user' || typeof message.content === 'string') return message
    const others = message.content.filter(({ type }) => type !== 'image_url')
    const left = message.content.length - others.length
    if (left === 0) return message
    const note: ContentPart = { type: 'text', text: translate('[用户附了 {0} 张图片，但当前模型无法查看图片]', left) }
    return { ...message, content: [...others, note] }
  })
}
