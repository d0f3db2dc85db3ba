/*
 * Brings the window from nothing to a page that can be drawn. Settings, conversations and app info
 * are fetched side by side and put into the store in one step; then the main process's events are
 * subscribed to, since their handlers read and change that store. After that the page catches up
 * on what went on without it: live requests, agent news, interrupted tasks and background jobs.
 * What was open before is opened last.
 */
import type { ExtractRequest } from '../../../shared/channels/chat'
import type { McpServerState } from '../../../shared/mcp/mcp'
import { setNoteCode } from '../../../shared/model-texts/own-notes'
import { within } from '../../../shared/pacing/within'
import type { Settings } from '../../../shared/settings/settings'
import { askReader } from '../../documents'
import { allowedOf, defaultUltracode, storedDraftFolders } from '../conversations/choices'
import { flushConversationSaves } from '../conversations/conversation-cache'
import { openConversation } from '../conversations/open-conversation'
import { deleteUnusedAttachments } from '../conversations/rewind'
import { cleanIpcError, ipcClient } from '../ipc'
import { backgroundJobs } from '../media/background-jobs'
import { handleBackgroundGenEvent } from '../media/follow-background-jobs'
import { probeVideoFacts } from '../media/video-facts'
import { startLearning } from '../memory/when-to-learn'
import { followAccount } from '../models/account'
import { followKilnor } from '../models/kilnor'
import { refreshLocalStatus } from '../models/local-models'
import { takeModelNews } from '../models/model-news'
import { openBrowserPanel, openSettings } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { flushPendingSettings } from '../settings'
import { takeWorkflowState } from '../turns/background/agents'
import { tellOfCutOffWork } from '../turns/background/cut-off-work'
import { afterTurn } from '../turns/events/after-turn'
import { turnEndedBus } from '../turns/events/end-turn'
import { handleChatEvent, takeInGathered } from '../turns/events/handle-chat-event'
import { reattachLiveRequests } from '../turns/events/reattach'
import { resumeInterruptedTasks } from '../turns/resume'
import { loadSchedules } from '../turns/schedules/schedules'
import { cronFired, runDueCron, runScheduledTask, wakeForAgentNews } from '../turns/start/unasked-turns'
import { type OpenBefore, startInLanguage, takeOpenBefore } from './language'
import { offerLocalSpeech } from './offer-local-speech'
import { followUpdates } from './updates'

/** Loads what the window shows first and joins in what goes on. Resolves when the page can be drawn. */
export async function bootRenderer(): Promise<void> {
  startInLanguage('auto').catch(() => {}) // most likely these are the texts, and they needn't wait for the settings
  // If the settings, the conversations or the info can't be had, the whole start fails and the
  // caller shows the error. The background jobs catch their own failure, so they can't stop it.
  const [settings, convs, info] = await Promise.all([
    ipcClient.getSettings().then(inItsLanguage),
    ipcClient.listConvs(),
    ipcClient.info(),
    loadBackgroundJobs(),
  ])
  setNoteCode(info?.noteCode ?? '')
  // Asking empties the stored entry, so the answer is kept here: its draft is needed at once, its
  // conversation and settings tab only at the end.
  const before = takeOpenBefore()
  // The order of the spreads counts: a draft brought over from before the reload wins over the
  // defaults from the settings. Without one, spreading undefined adds nothing and the defaults
  // stay.
  setStoreState(() => ({ settings, convs, info, ready: true, ...draftOf(settings), ...before.draft }))
  followMainProcess()
  saveOnLeaving()
  startLearning()
  void offerLocalSpeech()
  await reattachLiveRequests()
  for (const convId of Object.keys(getStoreState().cache)) void wakeForAgentNews(convId) // told while no page listened
  // What was cut off goes first. Nothing on a timer reaches this page before it is ready.
  void within(10_000, resumeInterruptedTasks(), () => {})
    .finally(() => ipcClient.scheduleReady().catch(() => {}))
    .then(tellOfCutOffWork)
  // Subscribed before the list is asked for, so that a job ending between the two isn't missed.
  // The handler can therefore hear of the same job twice.
  ipcClient.onGenBg(handleBackgroundGenEvent)
  for (const job of await ipcClient.genBgList().catch(() => [])) handleBackgroundGenEvent(job) // ended meanwhile
  // Comes after the store is filled, because only a conversation found in its list is opened.
  await openAgain(before)
}

/** The texts are read while the rest is still on its way. */
async function inItsLanguage(settings: Settings): Promise<Settings> {
  // Waiting here holds back the whole start until the texts are loaded, so nothing is drawn in the
  // wrong language.
  await startInLanguage(settings.language)
  return settings
}

/** Known before the first conversation is read, so that jobs which go on aren't taken for lost. */
async function loadBackgroundJobs(): Promise<void> {
  // Jobs that have already ended are left out here; bootRenderer hands them to the event handler
  // later. A failed request counts as no jobs.
  for (const job of await ipcClient.genBgList().catch(() => [])) if (!job.ended) backgroundJobs.set(job.key, job)
}

/**
 * What a new chat starts with. The settings are passed along by hand, because they enter the store
 * only in the same step as this result.
 */
function draftOf(settings: Settings) {
  return {
    draftModel: settings.defaultModel,
    draftUltracode: defaultUltracode({ settings }),
    draftFolders: allowedOf(storedDraftFolders(), { settings }),
  }
}

/** The subscriptions hold as long as the page. */
function followMainProcess(): void {
  followUpdates()
  followAccount()
  followKilnor()
  ipcClient.onChatEvent(handleChatEvent)
  turnEndedBus.on(afterTurn)
  // Each report carries the whole list of one conversation and replaces the old one; the other
  // conversations keep theirs.
  ipcClient.onAgentsState(({ convId, list }) =>
    setStoreState(({ agentsLive }) => ({ agentsLive: { ...agentsLive, [convId]: list } })),
  )
  ipcClient.onAgentsWake(convId => void wakeForAgentNews(convId))
  ipcClient.onTeamTasks(({ convId, tasks }) =>
    setStoreState(({ teamTasks }) => ({ teamTasks: { ...teamTasks, [convId]: tasks } })),
  )
  ipcClient.onWorkflowState(takeWorkflowState)
  // An id that the store's list doesn't hold is passed over without a word.
  ipcClient.onOpenConv(id => {
    if (getStoreState().convs.some(entry => entry.id === id)) void openConversation(id)
  })
  ipcClient.onExtractRequest(request => void answerExtraction(request))
  ipcClient.onFactsRequest(({ id, src }) => {
    probeVideoFacts(src)
      .then(facts => ipcClient.factsResult(id, facts))
      .catch(() => {}) // nobody waits any more
  })
  ipcClient.onCronFire(cronFired)
  ipcClient.onScheduleRun(run => void runScheduledTask(run))
  // A change that names no conversation is checked against the open one; with none open, nothing
  // is run. The list of schedules is read again only while it is on show.
  ipcClient.onScheduleChanged(({ convId }) => {
    const { currentId, schedulesOpen } = getStoreState()
    const changed = convId ?? currentId
    if (changed !== null) void runDueCron(changed)
    if (schedulesOpen) void loadSchedules()
  })
  // Serves both the news and the first fetch. The map is built anew each time, so a server missing
  // from the report disappears from the store.
  const takeServers = (states: McpServerState[]) =>
    setStoreState(() => ({ mcp: Object.fromEntries(states.map(state => [state.id, state])) }))
  ipcClient.onMcpState(takeServers)
  ipcClient.mcpStates().then(takeServers, () => {}) // the next news brings them
  ipcClient.onModelNews(takeModelNews)
  ipcClient.onLocalChanged(({ model }) => refreshLocalStatus(model))
  ipcClient.onBrowserState(tab =>
    setStoreState(({ browserTabs }) => ({ browserTabs: { ...browserTabs, [tab.convId]: tab } })),
  )
  // The panel opens only for the conversation in view, and not while the settings are open.
  ipcClient.onBrowserReveal(convId => {
    const { currentId, settingsTab } = getStoreState()
    if (currentId === convId && settingsTab === null) openBrowserPanel()
  })
}

/**
 * Answers under the request's id with either the text or null and an error message. If sending the
 * text fails, that also ends in the catch, and the error is sent instead.
 */
async function answerExtraction({ id, name, bytes }: ExtractRequest): Promise<void> {
  try {
    const { text } = await askReader('words', [name, bytes])
    await ipcClient.extractResult(id, text)
  } catch (error) {
    await ipcClient.extractResult(id, null, cleanIpcError(error)).catch(() => {}) // nobody waits any more
  }
}

/** The page is closed, reloaded or left: what still waits is written, and the last rewind can't be undone any more. */
function saveOnLeaving(): void {
  // The page doesn't wait for promises while it goes away, so everything is merely set off here.
  // Gathered chat events are taken in first, so that the saving after them can include them.
  window.addEventListener('pagehide', () => {
    takeInGathered()
    void flushConversationSaves()
    deleteUnusedAttachments()
    flushPendingSettings()
  })
}

/**
 * The address is consulted only when currentId is undefined. After a language switch with no chat
 * open it is null, which stays null, so no chat is opened.
 */
async function openAgain({
  currentId = new URLSearchParams(location.search).get('chat'),
  settingsTab,
}: OpenBefore): Promise<void> {
  // A match proves that currentId is a string; the empty fallback only satisfies the type. A
  // conversation deleted meanwhile is skipped.
  if (getStoreState().convs.some(({ id }) => id === currentId)) await openConversation(currentId ?? '')
  if (settingsTab) openSettings(settingsTab)
}
