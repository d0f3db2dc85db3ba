import { clamp } from '../../../shared/basics/values'
import {
  type Conversation,
  conversationSummaryOf,
  type Message,
  type MessageVariant,
  newestFirst,
} from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { retryFailedSaves, saveOrKeep } from '../failed-saves'
import { ipcClient } from '../ipc'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import { withAnswers } from './message-parts'

/** Written at once, or soon: with whatever else changes until then. */
export type SaveMode = 'now' | 'later'

interface ChangeOptions {
  /** The change shows in lists of conversations. */
  meta?: boolean
  /** Absent: the next save carries it. */
  save?: SaveMode
}

const saveDelayMs = 1200

/** A chat of thousands of messages takes a busy computer long to write: the window must have time for other things. */
const pauseAfterSave = 10
const longestSaveDelayMs = 15_000

/** How long the window was held up by each conversation's last save, or will be by the first, in ms. */
const saveTimes = new Map<string, number>()
const slowSaveMs = 300
const requestGoneMs = 500

/** Conversations with unwritten changes. */
const pendingSaves = new Map<string, ReturnType<typeof setTimeout>>()

export function putConversation(conversation: Conversation, { meta }: Pick<ChangeOptions, 'meta'> = {}): void {
  setStoreState(({ cache, convs }) => ({
    cache: { ...cache, [conversation.id]: conversation },
    ...(meta && {
      convs: newestFirst([conversationSummaryOf(conversation), ...convs.filter(entry => entry.id !== conversation.id)]),
    }),
  }))
}

/** Changes a loaded conversation. One that is not there, or was deleted meanwhile, stays away. */
export function updateConversation(
  id: string,
  change: (conversation: Conversation) => Conversation,
  { meta, save }: ChangeOptions = {},
): void {
  const conversation = getStoreState().cache[id]
  if (!conversation) return
  putConversation(change(conversation), { meta })
  if (save === 'now') flushConversation(id)
  if (save === 'later') scheduleConversationSave(id)
}

export function updateMessage(
  convId: string,
  msgId: string,
  change: (message: Message) => Message,
  options: ChangeOptions = {},
): void {
  updateConversation(
    convId,
    conversation => ({ ...conversation, messages: replaceById(conversation.messages, msgId, change) }),
    options,
  )
}

export function updateVariant(
  { convId, msgId, variantId }: ReplyTarget,
  change: (variant: MessageVariant) => MessageVariant,
  save?: SaveMode,
): void {
  const withVariant = (messages: Message[]) => {
    const changed = replaceById(messages, msgId, message =>
      message.role === 'assistant'
        ? { ...message, variants: replaceById(message.variants, variantId, change) }
        : message,
    )
    // Background work goes on where its answer isn't shown any more.
    return changed === messages
      ? withAnswers(messages, variant => (variant.id === variantId ? change(variant) : variant))
      : changed
  }
  updateConversation(convId, conversation => ({ ...conversation, messages: withVariant(conversation.messages) }), {
    save,
  })
}

export function variantAt({ convId, msgId, variantId }: ReplyTarget): MessageVariant | undefined {
  const message = getStoreState().cache[convId]?.messages.find(({ id }) => id === msgId)
  return message?.role === 'assistant' ? message.variants.find(({ id }) => id === variantId) : undefined
}

/** In bytes, of a long conversation that was just read. */
export function noteLength(id: string, length: number): void {
  saveTimes.set(id, length / 100_000)
}

/** Saves at once, but a long conversation only when the request that goes out now has gone: it would wait for seconds. */
export function saveBesideRequest(id: string): void {
  const isSlow = (saveTimes.get(id) ?? 0) > slowSaveMs
  if (!isSlow) flushConversation(id)
  else {
    dropPendingSave(id)
    const saving = setTimeout(() => flushConversation(id), requestGoneMs)
    pendingSaves.set(id, saving)
  }
}

/** Changes to come don't put a save off: an answer that streams for minutes is still written all the time. */
function scheduleConversationSave(id: string): void {
  if (pendingSaves.has(id)) return
  const delay = clamp((saveTimes.get(id) ?? 0) * pauseAfterSave, saveDelayMs, longestSaveDelayMs)
  pendingSaves.set(
    id,
    setTimeout(() => flushConversation(id), delay),
  )
}

/** Writes without waiting for the outcome. A failed save stays pending. */
function flushConversation(id: string): void {
  saveConversationNow(id).catch(error => console.error('save failed', error))
}

/** Saves at once, for callers whose next step needs the file. */
export async function saveConversationNow(id: string): Promise<void> {
  dropPendingSave(id)
  await saveOrKeep(`conversation ${id}`, async () => {
    const conversation = getStoreState().cache[id]
    if (!conversation) return
    const start = performance.now()
    const written = writeConversation(conversation)
    saveTimes.set(id, performance.now() - start)
    await written
  })
}

/** Resolves once everything unwritten is written, or has failed. */
export async function flushConversationSaves(): Promise<void> {
  await Promise.allSettled([retryFailedSaves(), ...[...pendingSaves.keys()].map(saveConversationNow)])
}

/** Deleted conversations. From now on events of their answers find nothing to change. */
export function forgetConversations(ids: string[]): void {
  for (const id of ids) dropPendingSave(id)
  const gone = new Set(ids)
  setStoreState(({ cache, convs, currentId }) => ({
    cache: without(cache, ...ids),
    convs: convs.filter(({ id }) => !gone.has(id)),
    ...(currentId !== null &&
      gone.has(currentId) && { currentId: null, artifactId: null, preview: null, browserOpen: false }),
  }))
}

function dropPendingSave(id: string): void {
  clearTimeout(pendingSaves.get(id))
  pendingSaves.delete(id)
}

function replaceById<Item extends { id: string }>(list: Item[], id: string, change: (item: Item) => Item): Item[] {
  const place = list.findLastIndex(item => item.id === id) // mostly the last one: it is being written
  const item = list[place]
  return item ? list.with(place, change(item)) : list
}

/** Receiving and writing much more in one go would hold up the main process, and every window with it. */
const pieceSize = 512 * 1024

/** Hands a conversation to the main process. All is sent before this returns, so saves keep their order. */
async function writeConversation(conversation: Conversation): Promise<void> {
  const json = JSON.stringify(conversation)
  await (json.length <= pieceSize ? ipcClient.saveConv(conversation) : writeInPieces(conversation, json))
}

function writeInPieces(conversation: Conversation, json: string): Promise<unknown> {
  const bytes = new TextEncoder().encode(json)
  const sent = Array.from({ length: Math.ceil(bytes.length / pieceSize) }, (_, index) =>
    ipcClient.sendConvPiece(index, bytes.subarray(index * pieceSize, (index + 1) * pieceSize)),
  )
  return Promise.all([...sent, ipcClient.saveConvPieces(conversationSummaryOf(conversation), sent.length)])
}
