/*
 * Probes videos that have no facts yet before a turn's request is built, and writes what it learns
 * into the cached conversation. Two collectors pick sources from the history before the answer,
 * the probes run side by side, and each result goes to every place where its source occurs.
 * Nothing is returned: startTurn reads the conversation from the cache again afterwards.
 */
import {
  type Attachment,
  activeVariant,
  attachmentUrl,
  type Conversation,
  type Message,
  type MessagePart,
} from '../../../../shared/chat/conversation'
import type { GenJob } from '../../../../shared/chat/generation'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { VideoFacts } from '../../../../shared/media/media-item'
import { within } from '../../../../shared/pacing/within'
import { translate } from '../../../../shared/texts/translate'
import { updateConversation, updateVariant } from '../../conversations/conversation-cache'
import { withParts } from '../../conversations/message-parts'
import { probeVideoFacts } from '../../media/video-facts'
import { mapChanged, without } from '../../records'
import { getStoreState } from '../../renderer-store'
import { historyBefore } from '../../request/chat-request'
import type { TurnFlags } from '../../request/turn-flags'

/** A model waits no longer for what its videos hold. What comes later serves the next turn. */
const patienceMs = 90_000
/**
 * With six videos found, the first four are probed and two stay without facts. Sent videos come
 * first in the list, so they take these places before made ones.
 */
const atOnce = 4

/** Looks at the videos that the turn is about and that nobody has looked at yet. */
export async function prepareVideoFacts(target: ReplyTarget, flags: TurnFlags): Promise<void> {
  const conversation = getStoreState().cache[target.convId]
  if (!conversation) return
  const history = historyBefore(conversation, target)
  const videos = [...sentVideos(history, flags.wholeVideo), ...(flags.see ? madeVideos(history) : [])]
  if (videos.length === 0) return
  const progress = { label: translate('正在看视频'), since: Date.now() }
  updateVariant(target, variant => ({ ...variant, progress }))
  // Each look stores its own facts as soon as it has them, so a slow video doesn't hold back the
  // others, and one that outlasts the wait can still be stored.
  const looks = videos.slice(0, atOnce).map(async src => {
    const facts = await probeVideoFacts(src)
    if (facts) storeFacts(target.convId, src, facts)
  })
  await within(patienceMs, Promise.all(looks), () => {})
  updateVariant(target, variant => without(variant, 'progress'))
}

/** The videos of the last few messages that the model doesn't get whole. */
function sentVideos(history: Message[], wholeVideo: number): string[] {
  // The cut to three counts user messages, before videos are filtered: a video four user messages
  // back is not considered, even if the last three have none.
  return history
    .filter(message => message.role === 'user')
    .slice(-3)
    .flatMap(({ attachments = [] }) => attachments)
    .filter(({ kind, size, facts }) => kind === 'video' && size > wholeVideo && !facts)
    .flatMap(({ file }) => (file ? [attachmentUrl(file)] : []))
}

/** The last two that were made, if they are still unseen. */
function madeVideos(history: Message[]): string[] {
  const jobs = history.toReversed().flatMap(message => {
    const parts = message.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []
    return parts
      .toReversed()
      .flatMap(part => (part.type === 'gen' && part.kind !== 'image' ? part.jobs.toReversed() : []))
  })
  // The cut comes before the check for facts. If the newest finished video has facts and the
  // second has none, only the second is returned; a third is not tried in its place.
  return jobs
    .filter((job): job is GenJob & { src: string } => job.status === 'done' && Boolean(job.src))
    .slice(0, 2)
    .flatMap(({ src, facts }) => (facts ? [] : [src]))
}

/** Wherever the conversation holds that video. */
function storeFacts(convId: string, src: string, facts: VideoFacts): void {
  const withFacts = (attachment: Attachment) =>
    attachment.file && attachmentUrl(attachment.file) === src ? { ...attachment, facts } : attachment
  // Works on the conversation as it is when the probe ends, since it may have changed during the
  // wait.
  const change = (conversation: Conversation): Conversation => {
    const sent = mapChanged(conversation.messages, message => {
      const attachments = message.role === 'user' ? (message.attachments ?? []) : []
      // An unchanged array comes back as the same object, so messages without this video keep
      // their identity.
      const seen = mapChanged(attachments, withFacts)
      return seen === attachments ? message : { ...message, attachments: seen }
    })
    return {
      ...conversation,
      messages: withParts(sent, parts => mapChanged(parts, part => seenPart(part, src, facts))),
    }
  }
  updateConversation(convId, change, { save: 'later' })
}

function seenPart(part: MessagePart, src: string, facts: VideoFacts): MessagePart {
  if (part.type !== 'gen') return part
  const jobs = mapChanged(part.jobs, job => (job.src === src ? { ...job, facts } : job))
  return jobs === part.jobs ? part : { ...part, jobs }
}
