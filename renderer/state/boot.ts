/*
 * Fetches settings, conversations and app info side by side, stores them in one update, and only
 * then subscribes to the main process, as a request to open a conversation is checked against the
 * stored list.
 */
import { allowedOf, storedDraftFolders } from './conversations/choices'
import { flushConversationSaves } from './conversations/conversation-cache'
import { openConversation } from './conversations/open-conversation'
import { ipcClient } from './ipc'
import { getStoreState, setStoreState } from './renderer-store'
import { flushPendingSettings } from './settings'
import { handleChatEvent } from './turns/handle-chat-event'

/** Loads what the window shows first, and listens to the main process from then on. */
export async function bootRenderer(): Promise<void> {
  // A failed `info` becomes null and the start goes on; if either other call fails, `ready` is not
  // set and no listener is added.
  const [settings, convs, info] = await Promise.all([
    ipcClient.getSettings(),
    ipcClient.listConvs(),
    ipcClient.info().catch(() => null),
  ])
  setStoreState(() => ({
    settings,
    convs,
    info,
    ready: true,
    draftModel: settings.defaultModel,
    draftUltracode: settings.agents?.ultracode === true,
    draftFolders: allowedOf(storedDraftFolders(), { settings }),
  }))
  ipcClient.onChatEvent(handleChatEvent)
  ipcClient.onAgentsState(({ convId, list }) =>
    setStoreState(({ agentsLive }) => ({ agentsLive: { ...agentsLive, [convId]: list } })),
  )
  ipcClient.onOpenConv(id => {
    if (getStoreState().convs.some(entry => entry.id === id)) void openConversation(id)
  })
  window.addEventListener('pagehide', () => {
    // The page won't wait for a promise here, so the settings are flushed without awaiting the
    // conversations.
    void flushConversationSaves()
    flushPendingSettings()
  })
}
