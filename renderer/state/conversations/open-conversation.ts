import type { OpenQuestion } from '../../../shared/channels/chat'
import type { Conversation } from '../../../shared/chat/conversation'
import { conversationShape } from '../../../shared/chat/conversation-shape'
import { translate } from '../../../shared/texts/translate'
import { composerTextBus } from '../buses'
import { ipcClient } from '../ipc'
import { refreshBackgroundJobs } from '../media/background-jobs'
import { rearmLearning } from '../memory/learn-timers'
import { toggleSidebar } from '../panels'
import type { RendererState } from '../renderer-state'
import { getStoreState, setStoreState } from '../renderer-store'
import { dismissToastsOf, showToast } from '../toasts'
import { syncAgentsState } from '../turns/background/sync-agents'
import { settleInterruptedConversation, settleQuestions } from '../turns/events/settle-parts'
import { loadCrons } from '../turns/schedules/schedules'
import { allowedOf, defaultUltracode, storedDraftFolders } from './choices'
import { noteLength, putConversation, updateConversation } from './conversation-cache'
import { nextTask, readLongJson } from './read-long-json'

const conversationLoads = new Map<string, Promise<void>>()

/** Resolves once the conversation is loaded, or turned out not to exist. */
export function loadConversation(id: string): Promise<void> {
  if (getStoreState().cache[id]) return Promise.resolve()
  const load = conversationLoads.get(id) ?? readConversation(id).finally(() => conversationLoads.delete(id))
  conversationLoads.set(id, load)
  return load
}

async function readConversation(id: string): Promise<void> {
  const [conversation, open] = await Promise.all([fetchConversation(id), ipcClient.openQuestions(id).catch(() => [])])
  if (conversation && !getStoreState().cache[id]) takeInConversation(conversation, { open })
}

async function fetchConversation(id: string): Promise<Conversation | null> {
  const answer = await ipcClient.getConv(id)
  if (!(answer instanceof Uint8Array)) return answer
  noteLength(id, answer.length)
  const read = await readLongJson(answer).catch(() => null)
  await nextTask()
  const conversation = conversationShape(read)
  await nextTask()
  if (conversation?.id === id) return conversation
  return (await ipcClient.getConv(id, true)) as Conversation | null // which tells the user what is wrong with it
}

/** Takes in a conversation from the disk: its cards may show work that no longer goes on. */
export function takeInConversation(
  conversation: Conversation,
  { open = [], ...options }: { meta?: boolean; open?: OpenQuestion[] } = {},
): void {
  putConversation(settleQuestions(settleLoadedConversation(conversation), open), options)
  void syncAgentsState(conversation.id)
}

/** What was being written when the program stopped is shown as cut short. An answer that this page follows goes on. */
function settleLoadedConversation(conversation: Conversation): Conversation {
  return getStoreState().streaming[conversation.id]
    ? conversation
    : refreshBackgroundJobs(settleInterruptedConversation(conversation))
}

/** What would hide the chat that the user has gone to, and speak of another one. Forms stay: they may be half filled in. */
const closedOverChats = {
  settingsTab: null,
  profileOpen: false,
  summaryOpen: null,
  foldOpen: null,
  rewind: null,
  workflowsOpen: null,
  viewer: null,
}

/** Where the user went last. Reading a conversation may take a moment, in which another one is chosen. */
let destination: string | null = null

export async function openConversation(id: string): Promise<void> {
  destination = id
  await loadConversation(id).catch(error => console.error('reading a conversation failed', error))
  if (destination !== id) return
  if (!getStoreState().cache[id]) {
    showToast(translate('无法打开这个对话'), 'error')
    return
  }
  leaveCurrentFor(id)
  setStoreState(({ currentId, fromWeb }) => ({
    currentId: id,
    fromWeb: currentId === id ? fromWeb : new Set(),
    artifactId: null,
    preview: null,
    browserOpen: false,
    draftProject: null,
    ...closedOverChats,
  }))
  dismissToastsOf(id)
  if (getStoreState().cache[id]?.unseen)
    updateConversation(id, ({ unseen, ...seen }) => seen, { meta: true, save: 'later' })
  void loadCrons(id)
}

/** Holds until another chat is opened, or it is taken back. */
export function allowFromWeb(what: string, allowed = true): void {
  setStoreState(({ fromWeb }) => {
    const others = [...fromWeb].filter(one => one !== what)
    return { fromWeb: new Set(allowed ? [...others, what] : others) }
  })
}

/** Starts a draft. Nothing is stored before its first message is sent. */
export function newChat(projectId?: string): void {
  destination = null
  leaveCurrentFor(null)
  setStoreState(state => ({
    currentId: null,
    fromWeb: new Set(),
    artifactId: null,
    preview: null,
    browserOpen: false,
    ...freshDraft(state, projectId),
  }))
}

/** What a new chat begins with, whatever was picked for the last one. */
export function freshDraft(state: RendererState, projectId?: string | null): Partial<RendererState> {
  const { settings } = state
  const project = settings?.projects.find(({ id }) => id === projectId)
  return {
    draftNoMemory: state.draftWritten && state.draftNoMemory, // what was written unseen must not be remembered later
    draftPower: null,
    draftResearch: false,
    draftUltracode: defaultUltracode({ settings }),
    draftProject: project?.id ?? null,
    draftModel: project?.modelRef ?? settings?.defaultModel ?? null,
    draftFolders: allowedOf(project?.folders ?? storedDraftFolders(), state),
  }
}

function leaveCurrentFor(next: string | null): void {
  const { currentId } = getStoreState()
  if (currentId !== null && currentId !== next) rearmLearning(currentId)
}

/** A new chat, in a project or outside, with the message box ready. A sidebar that floats over it goes away. */
export function startChat(projectId?: string): void {
  newChat(projectId)
  setStoreState(() => closedOverChats)
  if (getStoreState().narrowPanel) toggleSidebar(false)
  composerTextBus.emit()
}
