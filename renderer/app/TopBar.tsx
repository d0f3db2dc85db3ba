/*
 * Renders the strip above the chat entirely from store state: the sidebar and new-chat buttons,
 * the project, the title and the incognito switch. Each part selects its own slice of the store
 * and draws nothing while that slice does not apply. Clicks only call store actions, and the
 * changed state comes back through the selectors.
 */
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { IncognitoIcon, MemoryIcon, NewChatIcon, RightIcon, SidebarIcon } from '../kit/icons'
import { ProjectIcon } from '../projects'
import {
  currentConversation,
  isIncognito,
  modKeyLabel,
  setNoMemory,
  startChat,
  toggleSidebar,
  useStore,
} from '../state'
import { ConversationTitle } from './ConversationTitle'
import './TopBar.css'

/** The head of the sheet: where the chat belongs and what it is called. The window moves with it. */
export function TopBar() {
  const closed = useStore(({ sidebarOpen, narrowPanel }) => !sidebarOpen || narrowPanel)
  // Yields the id and not a boolean, because it also serves as the `key` of the title: going from
  // one chat to another mounts a fresh title without the local state of the old one. A chat with
  // no messages gives null.
  const titled = useStore(state => (currentConversation(state)?.messages.length ? state.currentId : null))
  return (
    <header className="topbar drag">
      {closed && (
        <>
          <IconButton tip={translate('展开侧栏  {0}+B', modKeyLabel())} onClick={() => toggleSidebar(true)}>
            <SidebarIcon />
          </IconButton>
          <IconButton tip={translate('新对话  {0}+N', modKeyLabel())} onClick={() => startChat()}>
            <NewChatIcon />
          </IconButton>
        </>
      )}
      <ProjectCrumb />
      {titled && <ConversationTitle key={titled} id={titled} />}
      <IncognitoToggle />
    </header>
  )
}

/** The project of the chat, and the way back to it. */
function ProjectCrumb() {
  // With no chat open yet, the project is the one chosen for the draft. An id that matches no
  // project finds nothing below, and the crumb disappears.
  const id = useStore(state => (state.currentId === null ? state.draftProject : currentConversation(state)?.projectId))
  const project = useStore(({ settings }) => settings?.projects.find(entry => entry.id === id))
  const inChat = useStore(state => Boolean(currentConversation(state)?.messages.length))
  if (!project) return null
  return (
    <>
      <button
        type="button"
        className="crumb"
        data-tip={translate('回到项目主页')}
        onClick={() => startChat(project.id)}
      >
        <ProjectIcon color={project.color} size={14} />
        <span className="ell title">{project.name}</span>
      </button>
      {inChat && <RightIcon className="crumb-end" weight="bold" />}
    </>
  )
}

/** Keeps memory out of the chat. */
function IncognitoToggle() {
  // Only an explicit false hides the toggle; while the settings are not there yet, memory counts
  // as enabled.
  const withMemory = useStore(({ settings }) => settings?.memory.enabled !== false)
  const on = useStore(isIncognito)
  const learning = useStore(({ currentId, learning }) => currentId !== null && currentId in learning)
  if (!withMemory) return null
  return (
    <span className="incognito">
      {learning && !on && <MemoryIcon className="learning" data-tip={translate('正在根据这段对话整理记忆')} />}
      <button
        type="button"
        className={classNames('incognito-btn', on && 'on')}
        aria-pressed={on}
        data-tip={translate(on ? '无痕对话：不读取、也不更新记忆。点击恢复' : '无痕对话：这个对话不读取、也不更新记忆')}
        onClick={() => setNoMemory(!on)}
      >
        <IncognitoIcon />
        {translate('无痕')}
      </button>
    </span>
  )
}
