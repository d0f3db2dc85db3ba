import type { Conversation } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { fadeOutLeft } from '../../kit/motion/motion'
import { cleanIpcError, ipcClient } from '../ipc'
import { askConfirm, fillComposer } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { showFailure, showToast } from '../toasts'
import { abortChat } from '../turns/abort-chat'
import { wakeForAgentNews } from '../turns/start/unasked-turns'
import { flushConversationSaves, forgetConversations, updateConversation, updateMessage } from './conversation-cache'
import { freshDraft, loadConversation, newChat, openConversation, takeInConversation } from './open-conversation'
import { deleteUnusedAttachments } from './rewind'

export async function renameConversation(id: string, title: string): Promise<void> {
  const trimmed = title.trim()
  if (trimmed) await changeStored(id, conversation => ({ ...conversation, title: trimmed, titleLocked: true }))
}

export async function togglePin(id: string): Promise<void> {
  await changeStored(id, conversation => ({ ...conversation, pinned: !conversation.pinned }))
}

/** Changes a conversation that may not have been read yet. One whose file is damaged can't be changed. */
async function changeStored(id: string, change: (conversation: Conversation) => Conversation): Promise<void> {
  await loadConversation(id).catch(error => console.error('reading a conversation failed', error))
  if (getStoreState().cache[id]) updateConversation(id, change, { meta: true, save: 'now' })
  else showToast(translate('无法打开这个对话'), 'error')
}

/** Shows another variant of an answer. */
export function switchVariant(msgId: string, index: number): void {
  const { currentId } = getStoreState()
  if (currentId === null) return
  updateMessage(currentId, msgId, message => (message.role === 'assistant' ? { ...message, active: index } : message), {
    save: 'later',
  })
  void wakeForAgentNews(currentId) // it has waited for this variant
}

export async function deleteConversation(id: string): Promise<void> {
  const { crons } = await ipcClient.cronList(id)
  const yes = await askConfirm({
    title: translate('删除这个对话？'),
    message:
      crons.length > 0
        ? translate('里面的 {0} 个定时也会一起取消。删除后将无法恢复。', crons.length)
        : translate('删除后将无法恢复。'),
    okText: translate('删除'),
    danger: true,
  })
  if (!yes) return
  abortChat(id)
  if (!(await isDone(ipcClient.deleteConv(id)))) return
  await fadeOutLeft(document.querySelector<HTMLElement>(`.sidebar [data-flip="${id}"]`))
  forgetDeleted([id])
}

export async function deleteAllConversations(): Promise<void> {
  const yes = await askConfirm({
    title: translate('删除全部对话？'),
    message: translate('所有对话记录、附件和对话里的定时都会被永久删除，无法恢复。'),
    okText: translate('全部删除'),
    danger: true,
  })
  if (!yes) return
  const { cache, convs, streaming } = getStoreState()
  for (const id of Object.keys(streaming)) abortChat(id)
  if (!(await isDone(ipcClient.deleteAll()))) return
  forgetDeleted([...Object.keys(cache), ...convs.map(({ id }) => id)])
  showToast(translate('已删除全部对话'), 'success')
}

/**
 * Takes deleted conversations out of the state. In place of the open one a new chat is shown, which must not go on with
 * what was picked for the one before.
 */
function forgetDeleted(ids: string[]): void {
  const { currentId } = getStoreState()
  for (const id of ids) deleteUnusedAttachments(id)
  forgetConversations(ids)
  if (currentId !== null && ids.includes(currentId)) setStoreState(state => freshDraft(state, state.draftProject))
}

async function isDone(deletion: Promise<unknown>): Promise<boolean> {
  try {
    await deletion
    return true
  } catch (error) {
    showToast(translate('没能删除：{0}', cleanIpcError(error)), 'error')
    return false
  }
}

/** Starts a new conversation that goes on from before a message, whose text goes into the composer. */
export async function branchConversation(convId: string, msgId: string): Promise<boolean> {
  try {
    await flushConversationSaves() // the copy is made from the file
    const branch = await ipcClient.branchConv({ convId, before: msgId })
    if (!branch) return false
    const { conv, text, atts } = branch
    takeInConversation(conv, { meta: true })
    await openConversation(conv.id)
    fillComposer({ convId: conv.id, text, atts, replace: true })
    showToast(translate('已分出新对话，原来的对话没动'), 'success')
    return true
  } catch (error) {
    showToast(translate('没能分出新对话：{0}', cleanIpcError(error)), 'error')
    return false
  }
}

/**
 * Null takes them out of their project. A project's folders are opened in all that join it. False when it failed, which
 * the user is told.
 */
export async function moveToProject(ids: string[], projectId: string | null): Promise<boolean> {
  try {
    await ipcClient.setConvProject(ids, projectId)
  } catch (error) {
    showFailure(error)
    return false
  }
  const project = getStoreState().settings?.projects.find(({ id }) => id === projectId)
  // Those that nobody has opened yet get the folders too.
  if (project?.folders.length) await Promise.allSettled(ids.map(loadConversation))
  setStoreState(({ convs }) => ({
    convs: convs.map(entry => (ids.includes(entry.id) ? withProject(entry, projectId) : entry)),
  }))
  for (const id of ids) {
    const change = (conversation: Conversation) => ({
      ...withProject(conversation, projectId),
      folders: [...new Set([...conversation.folders, ...(project?.folders ?? [])])],
    })
    // A save that was on its way meanwhile had the old project.
    updateConversation(id, change, { save: 'now' })
  }
  return true
}

function withProject<Entry extends { projectId?: string }>(entry: Entry, projectId: string | null): Entry {
  const { projectId: _, ...rest } = entry
  return { ...rest, ...(projectId !== null && { projectId }) } as Entry
}

/** Writes all conversations into a file that the user names. Answers how many; null when none was named. */
export async function exportConversations(): Promise<number | null> {
  await flushConversationSaves()
  return ipcClient.exportData()
}

/** Brings in conversations from a file that the user picks. Answers how many came in; null when none was picked. */
export async function importConversations(): Promise<number | null> {
  await flushConversationSaves()
  const count = await ipcClient.importData(Object.keys(getStoreState().streaming)).catch(async error => {
    await reloadConversations() // some may have come in before it failed
    throw error
  })
  if (count) await reloadConversations()
  return count
}

/** Conversations that are being answered stay as this page knows them. */
async function reloadConversations(): Promise<void> {
  const convs = await ipcClient.listConvs()
  setStoreState(({ cache, streaming }) => ({
    convs,
    cache: Object.fromEntries(Object.entries(cache).filter(([id]) => streaming[id])),
  }))
  const { currentId, lastRewind } = getStoreState()
  if (lastRewind) await loadConversation(lastRewind.convId) // an undo goes on from what is left of it
  if (currentId === null) return
  await loadConversation(currentId)
  if (!getStoreState().cache[currentId]) newChat()
}
