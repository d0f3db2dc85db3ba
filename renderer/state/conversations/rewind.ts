import { firstCharacters, oneLine } from '../../../shared/basics/values'
import type { Attachment, Conversation, Message, SentMessage } from '../../../shared/chat/conversation'
import { withFirst } from '../../../shared/chat/first-messages'
import { attachmentsNamedByUser, attachmentsOf, filesSentWith } from '../../../shared/chat/stored-files'
import { translate } from '../../../shared/texts/translate'
import type { PutBackResult } from '../../../shared/workspace'
import { cleanIpcError, ipcClient } from '../ipc'
import { refreshBackgroundJobs } from '../media/background-jobs'
import { fillComposer, prefillComposer } from '../panels'
import type { CutMessages, Rewind } from '../renderer-state'
import { getStoreState, setStoreState } from '../renderer-store'
import { doneForGood } from '../request/noted-messages'
import { dismissToast, showToast } from '../toasts'
import { abortChat } from '../turns/abort-chat'
import { abandonWorkOf } from '../turns/background/abandon-work'
import { syncAgentsState } from '../turns/background/sync-agents'
import { forgetResumableOf } from '../turns/resume'
import { deleteCronsOf, endLoop } from '../turns/schedules/schedules'
import { saveConversationNow, updateConversation } from './conversation-cache'
import { type FileJournal, fileChangesAfter } from './file-journal'
import { allAnswers, loopsIn } from './message-parts'
import { mayGo, putBack, tellSkipped } from './put-back'
import { markFileChanges } from './tool-marks'

/** Files and messages, messages alone, or files alone. */
export type RewindMode = 'both' | 'conversation' | 'code'

/** Goes back to before a message of the user. False when nothing was done. `agreed`: later changes of these files may go. */
export async function rewindTo(convId: string, msgId: string, mode: RewindMode, agreed?: string[]): Promise<boolean> {
  const found = placeOf(convId, msgId)
  if (!found) return false
  // What agents in the background still write must be taken back too.
  if (mode !== 'code') await abandonWorkOf(convId, allAnswers(found.conversation.messages.slice(found.index)), true)
  const place = placeOf(convId, msgId)
  if (!place) return false
  const { conversation, index, message } = place
  const journal = fileChangesAfter(conversation, index)
  let files: PutBackResult | null | undefined
  try {
    if (mode !== 'conversation' && journal.changes.length > 0) files = await putBack(journal.changes, { agreed })
  } catch (error) {
    showToast(translate('文件没能还原：{0}', cleanIpcError(error)), 'error')
    return false
  }
  if (files === null) return false
  const skipped = files?.skipped ?? []
  const noFile = files?.done.length === 0 && skipped.length > 0
  if (noFile && mode === 'code') {
    tellSkipped(skipped)
    return true
  }
  deleteUnusedAttachments() // not before: until something is done, the last one can be undone
  const marked = new Set(files && takenBack(journal, files))
  const cut = mode === 'code' ? undefined : cutBefore(convId, message)
  if (marked.size) markFileChanges(convId, marked, true)
  const note = noteOf(message, noFile ? 'conversation' : mode)
  showToast(note, 'success', { life: 9000, action: { label: translate('撤销'), run: undoRewind } })
  setStoreState(() => ({ lastRewind: { convId, note, opposite: files?.opposite ?? [], marked, cut } }))
  if (cut) prefillComposer(convId, message, true) // now that an undo can't lose what the composer drops for it
  tellSkipped(skipped)
  return true
}

/** A message of the user, unless something is being written in its conversation. */
function placeOf(convId: string, msgId: string) {
  const { cache, streaming } = getStoreState()
  const conversation = cache[convId]
  const index = conversation?.messages.findIndex(({ id }) => id === msgId) ?? -1
  const message = conversation?.messages[index]
  return conversation && message?.role === 'user' && !streaming[convId] ? { conversation, index, message } : undefined
}

/** The changes that are gone. What was skipped can still be undone on its card, or by the next rewind. */
function takenBack({ keys }: FileJournal, { skipped }: PutBackResult): string[] {
  const left = new Set(skipped.map(({ path }) => path))
  return keys.flatMap(({ key, path }) => (left.has(path) ? [] : key))
}

function cutBefore(convId: string, message: SentMessage): CutMessages | undefined {
  const conversation = getStoreState().cache[convId]
  const left = conversation?.messages.findIndex(({ id }) => id === message.id) ?? -1
  if (!conversation || left < 0) return undefined
  abortChat(convId) // one that began while the files were put back
  forgetResumableOf(convId)
  const { messages, summary, folds, learnedUpTo } = conversation
  ipcClient.noteUnsent(attachmentsOf(messages.slice(left))).catch(() => {}) // else a start deletes them, or a crash leaves them
  const cut = (current: Conversation) => withFirst(current, current.messages.slice(0, left))
  updateConversation(convId, current => ({ ...cut(current), updatedAt: Date.now() }), { meta: true, save: 'now' })
  return {
    ...{ messages: messages.slice(left), summary, folds, after: messages[left - 1]?.id },
    ...(learnedUpTo !== cut(conversation).learnedUpTo && { learnedUpTo }),
  }
}

const doneTexts: Record<RewindMode, string> = {
  code: '文件回到了「{0}」之前',
  conversation: '对话回到了「{0}」之前',
  both: '文件和对话都回到了「{0}」之前',
}

function noteOf({ text }: SentMessage, mode: RewindMode): string {
  const words = oneLine(text) || translate('（附件）')
  return translate(doneTexts[mode], words.length > 18 ? `${firstCharacters(words, 18)}…` : words)
}

export async function undoRewind(): Promise<void> {
  const { convId, marked, opposite } = undoableRewind() ?? {}
  if (!convId || !marked || !opposite) return
  try {
    const agreed = opposite.length > 0 ? (await ipcClient.putBack(opposite, { look: true })).changedSince : []
    if (agreed.length > 0 && !(await mayGo(agreed))) return
    const rewind = undoableRewind()
    if (rewind?.opposite !== opposite) return
    if (rewind.cut) bringBack(convId, rewind.cut)
    setStoreState(() => ({ lastRewind: { ...rewind, cut: undefined } })) // until all is done, it can be tried again
    if (marked.size > 0) {
      markFileChanges(convId, marked, false)
      await saveConversationNow(convId) // should the program end meanwhile, a rewind takes back what stands on the cards
    }
    const result = opposite.length > 0 ? await putBack(opposite, { agreed }) : undefined
    tellSkipped(result?.skipped ?? [])
    if (result === null || result?.skipped.length) return
    setStoreState(() => ({ lastRewind: null }))
    showToast(translate('已撤销'), 'success')
  } catch (error) {
    showToast(translate('文件没能恢复：{0}', cleanIpcError(error)), 'error')
  }
}

/** The last rewind, unless the conversation has gone on since, which the user is told. */
function undoableRewind(): Rewind | undefined {
  const { lastRewind, cache } = getStoreState()
  const messages = lastRewind && cache[lastRewind.convId]?.messages
  if (lastRewind && (!lastRewind.cut || (messages && messages.at(-1)?.id === lastRewind.cut.after))) return lastRewind
  showToast(translate('对话已经继续了，不能撤销'), 'error')
  return undefined
}

function bringBack(convId: string, { messages, summary, folds, learnedUpTo }: CutMessages): void {
  updateConversation(
    convId,
    conversation =>
      // Without their cards, the pictures and videos still being made were given up.
      refreshBackgroundJobs({
        ...conversation,
        messages: [...conversation.messages, ...messages],
        ...(summary && { summary }),
        ...(folds && { folds }),
        ...(learnedUpTo && { learnedUpTo }),
      }),
    { save: 'now' },
  )
  fillComposer({ convId, text: '', atts: [], replace: true, cut: true })
  void syncAgentsState(convId) // their cards were away when the agents ended
}

/** Ends the chance to undo the last rewind, of one conversation or of any, and with it the files and loops of what it cut. */
export function deleteUnusedAttachments(convId?: string, beingSent: Attachment[] = []): void {
  const { lastRewind, toasts } = getStoreState()
  if (!lastRewind || (convId && lastRewind.convId !== convId)) return
  const { cut, convId: where } = lastRewind
  setStoreState(() => ({ lastRewind: null }))
  for (const { id, action } of toasts) if (action?.run === undoRewind) dismissToast(id) // it would undo the next one
  if (!cut) return
  deleteFilesOf(where, cut.messages, filesSentWith({ attachments: beingSent }))
  for (const loop of loopsCutBy(lastRewind)) void endLoop(where, loop)
  void abandonWorkOf(where, allAnswers(cut.messages))
  deleteCronsOf(where, allAnswers(cut.messages.slice(1, 2))) // the first one is asked again, from the composer
}

/** The notes on what was done for good in what a rewind has cut. */
export function doneInCut({ cut }: Rewind): string[] {
  const messages = cut?.messages ?? []
  const earlier = messages.flatMap(message => (message.role === 'user' && message.doneBefore) || [])
  return [...earlier, ...doneForGood(allAnswers(messages))]
}

/** The loops that began in what a rewind has cut. */
export function loopsCutBy({ convId, cut }: Rewind): string[] {
  const left = loopsIn(getStoreState().cache[convId]?.messages ?? [])
  return [...new Set(loopsIn(cut?.messages ?? []))].filter(loop => !left.includes(loop))
}

/** Deletes the files of attachments that were never sent, unless they are a message's, or one's that an undo brings back. */
export function dropAttachments(attachments: Attachment[], convId: string): void {
  const { cache, convs, lastRewind } = getStoreState()
  const isUnread = !cache[convId] && convs.some(({ id }) => id === convId) // nobody knows what its messages show
  if (attachments.length === 0 || isUnread) return
  const messages = cache[convId]?.messages ?? []
  const cut = lastRewind?.convId === convId ? lastRewind.cut : undefined
  deleteUnless([...messages, ...(cut?.messages ?? [])], filesSentWith({ attachments }))
}

/** Deletes the files of messages that are gone, unless others still refer to them. */
function deleteFilesOf(convId: string, gone: Message[], beingSent: string[]): void {
  const notTheirs = attachmentsNamedByUser(gone)
  const files = attachmentsOf(gone).filter(name => !notTheirs.has(name))
  deleteUnless(getStoreState().cache[convId]?.messages ?? [], new Set(files), beingSent)
}

/** What stands in a message box is needed, too, whichever way it came there. */
function deleteUnless(kept: Message[], files: Iterable<string>, beingSent: string[] = []): void {
  const { draftFiles } = getStoreState()
  const needed = new Set([...attachmentsOf(kept), ...attachmentsNamedByUser(kept), ...draftFiles, ...beingSent])
  for (const file of files) {
    if (needed.has(file)) continue
    ipcClient.deleteAttachment(file).catch(error => console.error('deleting a file failed', error))
  }
}
