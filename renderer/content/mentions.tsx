import { type Attachment, attachmentUrl } from '../../shared/conversation'
import { translate } from '../../shared/texts/translate'
import { AudioIcon, VideoIcon } from '../kit/icons'
import { ipcClient } from '../state'
import './mentions.css'

/** Words by which a message names its media: "@图片2", whatever the language of the window. */
const mentionPattern = /@(图片|视频|音频)(\d+)/

const kinds = { 图片: 'image', 视频: 'video', 音频: 'audio' } as const
type MediaKind = (typeof kinds)[keyof typeof kinds]

export function hasMentions(text: string): boolean {
  return mentionPattern.test(text)
}

/** What a medium is called, counted from 1 for each kind. */
export function mediaMentionLabel(kind: MediaKind, number: number): string {
  return translate({ image: '图片{0}', video: '视频{0}', audio: '音频{0}' }[kind], number)
}

/** The name by which a message can speak of its attachment; null for those that it can't name. */
export function attachmentMentionLabel(attachments: Attachment[], attachment: Attachment): string | null {
  if (attachment.kind === 'file' || !attachment.file) return null
  return mediaMentionLabel(attachment.kind, ofKind(attachments, attachment.kind).indexOf(attachment) + 1)
}

const ofKind = (attachments: Attachment[], kind: MediaKind) =>
  attachments.filter(attachment => attachment.kind === kind && attachment.file)

/** A sent text, in which the media it names stand as small pictures. */
export function MentionText({ text, atts }: { text: string; atts: Attachment[] }) {
  // Every third piece is a word, and the next one its number.
  const pieces = text.split(new RegExp(mentionPattern, 'g'))
  return pieces.map((piece, i) => {
    if (i % 3 === 0) return piece
    if (i % 3 === 2) return null
    const kind = kinds[piece as keyof typeof kinds]
    const number = Number(pieces[i + 1])
    const media = ofKind(atts, kind)[number - 1]
    if (!media?.file) return `@${piece}${pieces[i + 1]}`
    return (
      <span key={i} className={`mention-ref ${kind}`} data-tip={media.name}>
        {kind === 'image' && <img src={ipcClient.loadable(attachmentUrl(media.file))} alt="" draggable={false} />}
        {kind === 'video' && <VideoIcon />}
        {kind === 'audio' && <AudioIcon />}
        {mediaMentionLabel(kind, number)}
      </span>
    )
  })
}
