/*
 * Draws a project as a row with a collapsible list of its conversations. Whether it is open
 * belongs to the parent: the row only asks for a state through `onToggle`. The icon button folds
 * and unfolds, while the name and the plus button both start a new chat in the project. Closed,
 * the row speaks for the chats hidden in it, by a mark or by their number.
 */
import { type KeyboardEvent, useState } from 'react'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import type { Project } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { AddIcon, DeleteIcon, RightIcon, SettingsIcon } from '../kit/icons'
import { MenuPopover } from '../kit/layers/Menu'
import { Collapse } from '../kit/motion/Collapse'
import { useLinger } from '../kit/motion/use-linger'
import { ProjectIcon } from '../projects'
import { deleteProject, openProjectEditor, startChat, useStore } from '../state'
import { ChatMark, useChatMark } from './ChatMark'
import { ConversationList } from './ConversationList'
import { byRightClick, MoreButton } from './MoreButton'
import './ProjectGroup.css'

/** So many conversations of a project are shown unless all are asked for. */
const shownAtFirst = 5

interface ProjectGroupProps {
  project: Project
  /** Newest first. */
  chats: ConversationIndexEntry[]
  /**
   * Owned by the parent, which gets the wanted state in `onToggle`, not a request to flip it.
   */
  open: boolean
  onToggle(open: boolean): void
  onScrolled(): void
}

/** A project with its conversations under it. */
export function ProjectGroup({ project, chats, open, onToggle, onScrolled }: ProjectGroupProps) {
  const { id, name, color, folders } = project
  // The row is active only for a new chat of this project that has no conversation yet. Once one
  // is open, `currentId` is set and the conversation's own row is highlighted instead.
  const active = useStore(({ currentId, draftProject }) => currentId === null && draftProject === id)
  // An open project passes no chats and so gets no mark, because each conversation below shows its
  // own. Closed, it shows the most urgent one among them.
  const mark = useChatMark(open ? [] : chats)
  const [menuOpen, setMenuOpen] = useState(false)
  const [more, setMore] = useState<HTMLButtonElement | null>(null)
  // Clicking the name of an open project leaves it open; it does not fold it. The new chat is
  // started first, then the project is opened.
  const start = () => {
    startChat(id)
    onToggle(true)
  }
  // The arrows ask for a fixed state, so pressing the right one twice does not fold the project
  // again.
  const toggleByKey = ({ key }: KeyboardEvent) => {
    if (key === 'ArrowRight') onToggle(true)
    if (key === 'ArrowLeft') onToggle(false)
  }
  // `useLinger` is a hook although it stands among the class names. It runs on every drawing there
  // and must not be moved behind a condition. The number further down appears only when the
  // project is closed, has no mark and holds at least one chat.
  return (
    <>
      <div className={classNames('proj', active && 'active', useLinger(menuOpen) && 'menu-open')} data-flip={`p:${id}`}>
        <button
          type="button"
          className="proj-twist"
          tabIndex={-1}
          aria-label={translate(open ? '收起' : '展开')}
          onClick={() => onToggle(!open)}
        >
          <ProjectIcon color={color} open={open} />
          <RightIcon className={classNames('proj-caret', open && 'open')} weight="bold" />
        </button>
        <button
          type="button"
          className="proj-open"
          data-row
          data-tip={folders[0]}
          tabIndex={-1}
          aria-expanded={open}
          onClick={start}
          onKeyDown={toggleByKey}
          onContextMenu={byRightClick(setMenuOpen)}
        >
          <span className="ell title">{name}</span>
        </button>
        <ChatMark mark={mark} />
        {!open && !mark && chats.length > 0 && <span className="proj-count num">{chats.length}</span>}
        <button
          type="button"
          className="row-act"
          aria-label={translate('在项目里新建对话')}
          data-tip={translate('在项目里新建对话')}
          onClick={start}
        >
          <AddIcon />
        </button>
        <MoreButton ref={setMore} open={menuOpen} onToggle={setMenuOpen} />
        <MenuPopover
          anchor={more}
          open={menuOpen}
          onClose={() => setMenuOpen(false)}
          items={[
            { label: translate('项目设置'), icon: <SettingsIcon />, onClick: () => openProjectEditor(id) },
            { divider: true },
            {
              label: translate('删除项目'),
              icon: <DeleteIcon />,
              danger: true,
              onClick: () => void deleteProject(id),
            },
          ]}
        />
      </div>
      <Collapse open={open} className="proj-body">
        <ProjectChats chats={chats} onScrolled={onScrolled} />
      </Collapse>
    </>
  )
}

/**
 * Shows the first five chats until all are asked for. With 7 chats, five rows and a button naming
 * 7 appear, and the button then folds them back to five. With exactly 5 there is no button.
 */
function ProjectChats({ chats, onScrolled }: Pick<ProjectGroupProps, 'chats' | 'onScrolled'>) {
  const [all, setAll] = useState(false)
  // Must stay below `useState`: the number of chats can go from none to some, and the hooks have
  // to run alike each time.
  if (chats.length === 0) return <p className="proj-empty">{translate('还没有对话')}</p>
  return (
    <>
      <ConversationList rows={all ? chats : chats.slice(0, shownAtFirst)} onScrolled={onScrolled} />
      {chats.length > shownAtFirst && (
        <button type="button" className="proj-all" data-row tabIndex={-1} onClick={() => setAll(!all)}>
          {all ? translate('收起') : translate('显示全部 {0} 个', chats.length)}
        </button>
      )}
    </>
  )
}
