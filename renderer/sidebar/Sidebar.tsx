import type { ConversationIndexEntry } from '../../shared/conversation'
import { translate } from '../../shared/texts/translate'
import { dateGroupLabel } from '../content/time-labels'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { NewChatIcon, SettingsIcon, SidebarIcon } from '../kit/icons'
import { SparkLogo } from '../kit/SparkLogo'
import {
  composerTextBus,
  modKeyLabel,
  newChat,
  openConversation,
  openSettings,
  toggleSidebar,
  useStore,
} from '../state'
import './Sidebar.css'

/** The list of chats, and the way to a new one. */
export function Sidebar() {
  const convs = useStore(state => state.convs)
  const currentId = useStore(state => state.currentId)
  const open = useStore(state => state.sidebarOpen)
  return (
    <aside className="sidebar" inert={!open}>
      <div className="sb-head drag">
        <SparkLogo size={22} hover />
        <span className="brand-name">Tavrin</span>
        <IconButton tip={translate('收起侧栏  {0}+B', modKeyLabel())} onClick={() => toggleSidebar()}>
          <SidebarIcon />
        </IconButton>
      </div>
      <button type="button" className="sb-item" onClick={startChat}>
        <NewChatIcon />
        {translate('新对话')}
      </button>
      <nav className="sb-list">
        {byDate(convs).map(([label, entries]) => (
          <section key={label}>
            <h4>{label}</h4>
            {entries.map(({ id, title }) => (
              <SidebarItem key={id} id={id} title={title} active={id === currentId} />
            ))}
          </section>
        ))}
      </nav>
      <div className="sb-foot">
        <IconButton tip={translate('设置')} onClick={() => openSettings()}>
          <SettingsIcon />
        </IconButton>
      </div>
    </aside>
  )
}

function byDate(convs: ConversationIndexEntry[]): [label: string, entries: ConversationIndexEntry[]][] {
  const groups = new Map<string, ConversationIndexEntry[]>()
  for (const entry of convs) {
    const label = dateGroupLabel(entry.updatedAt)
    groups.set(label, [...(groups.get(label) ?? []), entry])
  }
  return [...groups]
}

function startChat(): void {
  newChat()
  composerTextBus.emit()
}

function SidebarItem({ id, title, active }: { id: string; title: string; active: boolean }) {
  const busy = useStore(({ streaming }) => id in streaming)
  return (
    <button
      type="button"
      className={classNames('conv', active && 'active')}
      data-flip={id}
      onClick={() => openConversation(id)}
    >
      <span className="ell">{title}</span>
      {busy && <span className="spin" />}
    </button>
  )
}
