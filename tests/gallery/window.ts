import type { ChatRequest } from '../../shared/chat/chat'
import { activeVariant, conversationSummaryOf, type Message } from '../../shared/chat/conversation'
import type { TurnEvent } from '../../shared/chat/turn-events'
import { settingsDefaults } from '../../shared/settings/settings'
import { pageBridge } from '../page-bridge'
import { recordedChats } from './recorded-chats'
import { recordedPassage } from './recorded-web'

/**
 * The main window with recorded chats and no program behind it: `?chat=steps&theme=dark&lang=en`. What a card looks like
 * can be seen here before its tool exists.
 */
const asked = new URLSearchParams(location.search)
const language = asked.get('lang') === 'en' ? 'en' : 'zh'
const theme = asked.get('theme') === 'dark' ? 'dark' : 'light'
const chats = recordedChats(language)

const provider = {
  id: 'practice',
  name: language === 'en' ? 'Practice' : '练习',
  preset: 'custom',
  baseURL: 'http://localhost/v1',
  apiKey: '',
  enabled: true,
  models: [{ id: 'ginkgo-3', enabled: true, vision: true, label: language === 'en' ? 'Ginkgo 3' : '银杏 3' }],
}
const settings = {
  ...settingsDefaults,
  providers: [provider],
  defaultModel: { providerId: provider.id, model: 'ginkgo-3' },
  language,
  theme,
  onboarded: true,
  introSeen: true,
  userName: language === 'en' ? 'Alex' : '小丁',
}

const { bridge, tell } = pageBridge({
  getSettings: () => settings,
  listConvs: () => chats.map(conversationSummaryOf),
  getConv: (id: string) => chats.find(chat => chat.id === id) ?? null,
  passage: (url: string, _context: string, quote: string) => recordedPassage(url, quote),
  chatStart: (request: ChatRequest) => void answerSlowly(request.requestId),
})
Object.assign(window, { zivel: bridge, tell })

await import('../../renderer/app/main')
const { openConversation, setStoreState } = await import('../../renderer/state')
const chat = asked.get('chat')
if (asked.get('narrow')) setStoreState(() => ({ sidebarOpen: false }))
if (chat) await openConversation(chat)
const shown = chats.find(({ id }) => id === chat)
// Read from the disk, what was never finished counts as interrupted. Here answers are still written, and questions asked.
if (shown)
  setStoreState(({ cache }) => ({
    cache: { ...cache, [shown.id]: shown },
    ...(shown.messages.some(isWritten) && { streaming: { [shown.id]: 'recorded' }, browserTabs: heldTab(shown.id) }),
  }))

function isWritten(message: Message): boolean {
  return message.role === 'assistant' && activeVariant(message)?.status === 'streaming'
}

/** Whatever is asked, the long recorded answer comes in, as fast as a quick model writes. */
async function answerSlowly(requestId: string): Promise<void> {
  const recorded =
    chats
      .find(({ id }) => id === 'answer')
      ?.messages.map(answerOf)
      .join('\n\n') ?? ''
  const text = recorded.repeat(Number(asked.get('repeat') ?? 1))
  const speed = Number(asked.get('speed') ?? 2000) // characters a second
  const start = performance.now()
  let seq = 0
  const say = (event: TurnEvent) => tell('onChatEvent', { requestId, seq: ++seq, ...event })
  const begin = Number(asked.get('begin') ?? 0) // so much is there at once
  for (let sent = 0; sent < text.length; ) {
    await new Promise(resolve => setTimeout(resolve, 24))
    const due = Math.min(text.length, begin + Math.ceil(((performance.now() - start) / 1000) * speed))
    say({ type: 'text', delta: text.slice(sent, due) })
    sent = due
  }
  say({ type: 'done' })
}

function answerOf(message: Message): string {
  const parts = message.role === 'user' ? [] : (activeVariant(message)?.parts ?? [])
  return parts.map(part => (part.type === 'text' ? part.text : '')).join('')
}

/** The browser of the recorded chat is in the user's hands. */
function heldTab(convId: string) {
  const tab = { convId, pageId: '', url: '', title: '', loading: false, canBack: false, canForward: false, held: true }
  return { [convId]: tab }
}
