import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { NewChatIcon, SidebarIcon } from '../kit/icons'
import { currentConversation, modKeyLabel, newChat, toggleSidebar, useStore } from '../state'
import './TopBar.css'

/** The head of the sheet: the chat's name, and the way back to the sidebar. The window moves with it. */
export function TopBar() {
  const title = useStore(state => currentConversation(state)?.title)
  const closed = useStore(({ sidebarOpen, narrowPanel }) => !sidebarOpen || narrowPanel)
  return (
    <header className="topbar drag">
      {closed && (
        <>
          <IconButton tip={translate('展开侧栏  {0}+B', modKeyLabel())} onClick={() => toggleSidebar()}>
            <SidebarIcon />
          </IconButton>
          <IconButton tip={translate('新对话')} onClick={() => newChat()}>
            <NewChatIcon />
          </IconButton>
        </>
      )}
      <span className="topbar-title ell">{title}</span>
    </header>
  )
}
