import { composerTextBus } from './buses'
import { closedOverChats, newChat } from './conversations/open-conversation'
import { toggleSidebar } from './panels'
import { getStoreState, setStoreState } from './renderer-store'

/** A new chat, in a project or outside, with the message box ready. A sidebar that floats over it goes away. */
export function startChat(projectId?: string): void {
  newChat(projectId)
  setStoreState(() => closedOverChats)
  if (getStoreState().narrowPanel) toggleSidebar(false)
  composerTextBus.emit()
}
