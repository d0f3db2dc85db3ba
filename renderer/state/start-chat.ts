import { composerTextBus } from './buses'
import { newChat } from './conversations/open-conversation'
import { toggleSidebar } from './panels'
import { getStoreState } from './renderer-store'

/** A new chat, in a project or outside, with the message box ready. A sidebar that floats over it goes away. */
export function startChat(projectId?: string): void {
  newChat(projectId)
  if (getStoreState().narrowPanel) toggleSidebar(false)
  composerTextBus.emit()
}
