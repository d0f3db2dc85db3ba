/*
 * Turns a query and a piece of the store's state into the flat list of the command palette, and a
 * chosen row into something that can be run. `paletteRows` mixes headings, conversations and
 * actions; a plain string is a heading, and the other rows go through `paletteItem` to get their
 * icon, label and `run`. The actions are built anew on each call, so their labels follow the
 * current language, theme and conversation.
 */
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { searchableName } from '../../shared/edits/plain-signs'
import { translate } from '../../shared/texts/translate'
import { dateGroupLabel } from '../content/texts/time-labels'
import { ChatIcon, DarkIcon, type Icon, LightIcon, NewChatIcon, PlanIcon, SettingsIcon, UndoIcon } from '../kit/icons'
import { runViewTransition } from '../kit/motion/view-transition'
import {
  hasWorkflows,
  openConversation,
  openRewind,
  openSettings,
  openWorkflows,
  type RendererState,
  type SlashCommand,
  startChat,
  updateSettings,
} from '../state'

export interface PaletteItem {
  id: string
  icon: Icon
  label: string
  /** Asked only when the item is drawn. */
  hint?(): string
  run(): void
}

interface Known extends Pick<RendererState, 'convs' | 'settings' | 'dark'> {
  /** The open conversation has some. */
  hasMessages: boolean
}

/** A heading, or what can be chosen under it. Conversations become items only when they are drawn: there may be many. */
export type PaletteRow = string | ConversationIndexEntry | PaletteItem

/** The newest conversations and every action; with a query, all conversations and the actions that hold it. */
export function paletteRows(query: string, known: Known): PaletteRow[] {
  const wanted = searchableName(query.trim())
  // The slice takes the first eight as they come, so these are the newest only if `convs` is
  // already sorted that way.
  const conversations = wanted
    ? known.convs.filter(({ title }) => searchableName(title).includes(wanted))
    : known.convs.slice(0, 8)
  // Needs no case for an empty query, because every label includes the empty string.
  const actions = actionItems(known).filter(({ label }) => searchableName(label).includes(wanted))
  // A heading appears only above rows of its own, so a query without matches gives an empty list.
  return [
    ...(conversations.length > 0 ? [translate(wanted ? '对话' : '最近对话')] : []),
    ...conversations,
    ...(actions.length > 0 ? [translate('操作')] : []),
    ...actions,
  ]
}

export function paletteItem(row: ConversationIndexEntry | PaletteItem): PaletteItem {
  // An index entry has no `run`, which is what tells the two kinds apart.
  if ('run' in row) return row
  const { id, title, updatedAt } = row
  return {
    id,
    icon: ChatIcon,
    label: title,
    hint: () => dateGroupLabel(updatedAt),
    run: () => void openConversation(id),
  }
}

function actionItems({ hasMessages, settings, dark }: Known): PaletteItem[] {
  // Actions that do not apply become false and are filtered out at the end; the order here is the
  // order in the palette.
  const actions: (PaletteItem | false)[] = [
    { id: 'new', icon: NewChatIcon, label: translate('新对话'), run: () => startChat() },
    hasMessages && {
      id: 'rewind',
      icon: UndoIcon,
      label: translate('回到之前的消息…'),
      hint: () => 'Esc Esc',
      run: () => openRewind(),
    },
    hasWorkflows({ settings }) && {
      id: 'workflows',
      icon: PlanIcon,
      label: translate('工作流的进度'),
      // `satisfies` ties the hint to an existing command name, so renaming the command fails the
      // type check here.
      hint: () => '/workflows' satisfies `/${SlashCommand['name']}`,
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
