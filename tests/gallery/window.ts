import { conversationSummaryOf } from '../../shared/conversation'
import { settingsDefaults } from '../../shared/settings'
import { pageBridge } from '../page-bridge'
import { recordedChats } from './recorded-chats'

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
})
Object.assign(window, { zivel: bridge, tell })

await import('../../renderer/app/main')
const { openConversation, setStoreState } = await import('../../renderer/state')
const chat = asked.get('chat')
if (asked.get('narrow')) setStoreState(() => ({ sidebarOpen: false }))
if (chat) await openConversation(chat)
