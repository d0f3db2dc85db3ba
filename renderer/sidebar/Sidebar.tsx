import { type RefObject, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { type Icon, NewChatIcon, ScheduleIcon, SearchIcon, SidebarIcon } from '../kit/icons'
import { useLayer } from '../kit/layers/layers'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { GlideHighlight } from '../kit/motion/GlideHighlight'
import { modKeyLabel, openSchedules, setPaletteOpen, startChat, toggleSidebar, useStore } from '../state'
import { SidebarFoot } from './SidebarFoot'
import { SidebarList } from './SidebarList'
import './Sidebar.css'

/** The desk beside the chat: the ways to a new one, to every earlier one, and to the settings. */
export function Sidebar() {
  const open = useStore(state => state.sidebarOpen)
  const floats = useStore(({ sidebarOpen, narrowPanel }) => sidebarOpen && narrowPanel)
  const box = useRef<HTMLElement>(null)
  return (
    <aside ref={box} className="sidebar" tabIndex={-1} data-layer={floats || undefined} inert={!open}>
      {floats && <FloatingLayer panel={box} />}
      <div className="sb-head drag">
        <span className="brand">
          <SparkLogo size={22} hover className="brand-logo" />
          <span className="brand-name">Tavrin</span>
        </span>
        <IconButton tip={translate('收起侧栏  {0}+B', modKeyLabel())} onClick={() => toggleSidebar(false)}>
          <SidebarIcon />
        </IconButton>
      </div>
      <div className="sb-nav">
        {entries.map(({ icon: EntryIcon, label, key, open: openEntry }) => (
          <button key={label} type="button" className="sb-item" onClick={openEntry}>
            <EntryIcon />
            <span className="ell">{translate(label)}</span>
            {key && <small aria-hidden>{`${modKeyLabel()} ${key}`}</small>}
          </button>
        ))}
        <GlideHighlight item=".sb-item" />
      </div>
      <SidebarList />
      <SidebarFoot />
    </aside>
  )
}

/** Lying over the chat, it has the keyboard to itself until Escape closes it. Opened behind a dialog, it has not. */
function FloatingLayer({ panel }: { panel: RefObject<HTMLElement | null> }) {
  const [behind] = useState(() => document.querySelector('.modal-root.in') !== null)
  useLayer({ open: !behind, kind: 'modal', panel, close: () => toggleSidebar(false) })
  return null
}

/** `key` is a shortcut that works everywhere in the window. */
const entries: { icon: Icon; label: string; key?: string; open(): void }[] = [
  { icon: NewChatIcon, label: '新对话', key: 'N', open: () => startChat() },
  { icon: SearchIcon, label: '搜索对话', key: 'K', open: () => setPaletteOpen(true) },
  { icon: ScheduleIcon, label: '定时任务', open: () => openSchedules() },
]
