import { translate } from '../../shared/texts/translate'
import { dateGroupLabel } from '../content/time-labels'
import { ChatIcon, DarkIcon, type Icon, LightIcon, NewChatIcon, PlanIcon, SettingsIcon, UndoIcon } from '../kit/icons'
import { runViewTransition } from '../kit/view-transition'
import {
  newChat,
  openConversation,
  openRewind,
  openSettings,
  openWorkflows,
  type RendererState,
  updateSettings,
} from '../state'

export interface PaletteItem {
  id: string
  icon: Icon
  label: string
  hint?: string
  run(): void
}

export interface PaletteGroup {
  title: string
  items: PaletteItem[]
}

type Known = Pick<RendererState, 'convs' | 'cache' | 'currentId' | 'settings' | 'dark'>

/** The newest conversations and every action; with a query, all conversations and the actions that hold it. */
export function paletteGroups(query: string, known: Known): PaletteGroup[] {
  const wanted = query.trim().toLowerCase()
  const matches = ({ label }: { label: string }) => label.toLowerCase().includes(wanted)
  const conversations = conversationItems(known).filter(matches)
  return [
    {
      title: wanted ? translate('对话') : translate('最近对话'),
      items: wanted ? conversations : conversations.slice(0, 8),
    },
    { title: translate('操作'), items: actionItems(known).filter(matches) },
  ].filter(group => group.items.length > 0)
}

function conversationItems({ convs }: Known): PaletteItem[] {
  return convs.map(({ id, title, updatedAt }) => ({
    id,
    icon: ChatIcon,
    label: title,
    hint: dateGroupLabel(updatedAt),
    run: () => void openConversation(id),
  }))
}

function actionItems({ cache, currentId, settings, dark }: Known): PaletteItem[] {
  const hasMessages = currentId !== null && (cache[currentId]?.messages.length ?? 0) > 0
  const actions: (PaletteItem | false)[] = [
    { id: 'new', icon: NewChatIcon, label: translate('新对话'), run: () => newChat() },
    hasMessages && {
      id: 'rewind',
      icon: UndoIcon,
      label: translate('回到之前的消息…'),
      hint: 'Esc Esc',
      run: () => openRewind(),
    },
    settings?.agents?.workflows !== false && {
      id: 'workflows',
      icon: PlanIcon,
      label: translate('工作流的进度'),
      hint: '/workflows',
      run: () => openWorkflows(),
    },
    { id: 'settings', icon: SettingsIcon, label: translate('打开设置'), run: () => openSettings() },
    {
      id: 'theme',
      icon: dark ? LightIcon : DarkIcon,
      label: dark ? translate('切换到浅色模式') : translate('切换到深色模式'),
      run: () => changeTheme(dark ? 'light' : 'dark'),
    },
  ]
  return actions.filter(action => action !== false)
}

function changeTheme(theme: 'light' | 'dark') {
  runViewTransition(() => updateSettings(settings => ({ ...settings, theme })), 'reveal')
}
