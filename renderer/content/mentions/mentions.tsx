import { type Attachment, attachmentUrl } from '../../../shared/chat/conversation'
import type { MediaKind } from '../../../shared/models/model-kinds'
import { AudioIcon, VideoIcon } from '../../kit/icons'
import { ipcClient } from '../../state'
import { mediaMentionLabel, mentionOf, splitMentions } from './mention-words'
import './mentions.css'

/** The name by which a message can speak of its attachment; null for those that it can't name. */
export function attachmentMentionLabel(attachments: Attachment[], attachment: Attachment): string | null {
  const { kind, file } = attachment
  if (kind === 'file' || !file) return null
  return mediaMentionLabel({ kind, number: ofKind(attachments, kind).indexOf(attachment) + 1 })
}

const ofKind = (attachments: Attachment[], kind: MediaKind) =>
  attachments.filter(attachment => attachment.kind === kind && attachment.file)

/** A sent text, in which the media it names stand as small pictures. */
export function MentionText({ text, atts }: { text: string; atts: Attachment[] }) {
  return splitMentions(text).map((piece, i) => {
    if (typeof piece === 'string') return piece
    const { kind, number } = piece
    const media = ofKind(atts, kind)[number - 1]
    if (!media?.file) return mentionOf(piece)
    return (
      <span key={i} className={`mention-ref ${kind}`} data-tip={media.name}>
        {kind === 'image' && <img src={ipcClient.loadable(attachmentUrl(media.file))} alt="" draggable={false} />}
        {kind === 'video' && <VideoIcon />}
        {kind === 'audio' && <AudioIcon />}
        {mediaMentionLabel(piece)}
      </span>
    )
  })
}
