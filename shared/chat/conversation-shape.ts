/*
 * Checks what was read from stored chats and from their index and gives it a type, or undefined
 * where it doesn't fit. Shapes are functions that build on each other: parts make up variants, and
 * variants and sent messages make up a conversation. Sub-agents, versions and older summaries lead
 * back into the same shapes. Around all this, messages with unknown roles are put back in their
 * places before the check and set apart again after it.
 */
import type { AgentNoteView } from '../agents'
import { type Shape, shape } from '../basics/shape'
import { isRecord, oneOf } from '../basics/values'
import type { VideoFacts } from '../media/media-item'
import { modelRefShape } from '../settings/merge-settings'
import type { ApprovalMode } from '../settings/settings'
import type {
  AnswerMessage,
  Attachment,
  Conversation,
  ConversationIndexEntry,
  LaterMessage,
  Message,
  MessageFold,
  MessagePart,
  MessageTimer,
  MessageVariant,
  NotePart,
  RunningSummary,
  ScheduledOrigin,
  SentMessage,
  TextPart,
  ToolPart,
} from './conversation'
import type { GenPart } from './generation'

const { text, number, flag, list, table, record, kinds, or } = shape
const words = or(text, '')
const time = or(number, 0)
const many = <Item>(item: Shape<Item>) => or(list(item), [])

const facts = record<VideoFacts>({ frames: many(text) })
const notes = many(record<AgentNoteView>())
const said = record<TextPart>({ text })

/** Kinds of parts that only newer versions know are kept. */
const part: Shape<MessagePart> = kinds<MessagePart>(
  'type',
  {
    text: said,
    reasoning: said,
    steer: said,
    tool: record<ToolPart>(
      { id: text, name: text, args: words },
      { meta: record(), output: text, approval: record(), sub: stored => variant(stored) },
    ),
    gen: record<GenPart>(
      {
        model: words,
        prompt: words,
        params: or(table(text), {}),
        jobs: many(record<GenPart['jobs'][number]>({}, { src: text, facts })),
      },
      { ids: list(text) },
    ),
    note: record<NotePart>({ items: notes }),
  },
  record({ type: text }),
)

/**
 * The shape of tool parts above reaches this one through an arrow function, because a const can't
 * be read before its own line has run.
 */
const variant = record<MessageVariant>(
  { id: text, model: words, parts: many(part) },
  { notices: list(text), usage: record(), context: record(), error: text, memory: flag },
)

const variants: Shape<MessageVariant[]> = stored => {
  // An empty list counts as none: an answer needs at least one variant, since `activeVariant`
  // falls back to the first.
  const kept = list(variant)(stored)
  return kept?.length ? kept : undefined
}

const attachment = record<Attachment>({ kind: text, name: words }, { mime: text, file: text, mask: text, text, facts })

/** A mode that isn't known limits as much as any. */
const limit: Shape<ApprovalMode> = stored =>
  stored === undefined ? undefined : (oneOf(['auto', 'full'], stored) ?? 'ask')
/**
 * A stored mode of "full" stays, an unknown one becomes "ask", and a missing one stays missing.
 */
const timer = record<MessageTimer>(
  { kind: or<string>(text, 'cron'), id: words, label: words },
  { title: text, wsMode: limit },
)

/**
 * Must name the same roles as `message` below. A role missing here would leave its messages both
 * in the list and among the later ones, and the next reading would double them.
 */
const roles = ['user', 'assistant'] satisfies Message['role'][] as string[]

/** Useless without the message that it is a version of. */
const version: Shape<Message[]> = stored => {
  const kept = list(message)(stored)
  return kept?.[0]?.role === 'user' ? kept : undefined
}

/**
 * Unlike parts, messages have no fallback for unknown kinds, so `conversationShape` has to save
 * those itself.
 */
const message: Shape<Message> = kinds<Message>('role', {
  user: record<SentMessage>(
    { id: text, text: words },
    {
      attachments: list(attachment),
      scheduled: timer,
      versions: stored => list(version)(stored),
      version: number,
      doneBefore: list(text),
      notice: record({ items: notes }),
    },
  ),
  assistant: record<AnswerMessage>({ id: text, variants }, { active: number }),
})

const summary: Shape<RunningSummary> = record<RunningSummary>(
  { upTo: text, text },
  { before: stored => summary(stored) },
)

const inLists = {
  pinned: flag,
  unseen: flag,
  projectId: text,
  scheduled: record<ScheduledOrigin>({ taskId: text, name: text }),
}

const knownShape = record<Conversation>(
  { id: text, messages: list(message), title: words, createdAt: time, updatedAt: time, folders: many(text) },
  {
    ...inLists,
    modelRef: modelRefShape,
    summary,
    folds: list(record<MessageFold>({ from: text, to: text, text })),
    systemPrompt: text,
  },
)

/** Messages that only a later version knows wait beside the others, and are back in their places for each reader. */
export const conversationShape: Shape<Conversation> = stored => {
  if (!isRecord(stored) || !Array.isArray(stored.messages)) return undefined
  const { laterMessages, ...rest } = stored
  const messages: unknown[] = [...stored.messages]
  for (const { after, message } of laterShape(laterMessages) ?? []) {
    const before = messages.findIndex(one => idOf(one) === after)
    // With a and b in the list, x noted after a and y after x, x goes to place 1 and y, which now
    // finds x, to place 2: a, x, y, b. So the later ones must stay in their order. One whose
    // predecessor is gone goes to the end.
    const place = after === undefined ? 0 : before < 0 ? messages.length : before + 1
    messages.splice(place, 0, message)
  }
  const known = knownShape({ ...rest, messages })
  const later = messages.flatMap((one, i) =>
    isRecord(one) && typeof one.role === 'string' && !roles.includes(one.role)
      ? [{ after: idOf(messages[i - 1]), message: one }]
      : [],
  )
  return known && later.length > 0 ? { ...known, laterMessages: later } : known
}

const laterShape = list(record<LaterMessage>({ message: record() }, { after: text }))
const idOf = (message: unknown) => (isRecord(message) ? text(message.id) : undefined)

/** An entry that is skipped is made again from its conversation. */
export const indexShape = list(
  record<ConversationIndexEntry>({ id: text, title: text, createdAt: number, updatedAt: number }, inLists),
)
