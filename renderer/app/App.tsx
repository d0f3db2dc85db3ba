import { useEffect, useState } from 'react'
import { CitationCard, MessageFoldModal, SummaryModal } from '../conversation'
import { classNames } from '../kit/class-names'
import { TooltipLayer } from '../kit/TooltipLayer'
import { SidePanel } from '../panel'
import { ProjectEditorModal } from '../projects'
import { RewindDialog } from '../rewind'
import { SettingsModal } from '../settings'
import { Sidebar } from '../sidebar'
import { isMac, isWindows, toggleSidebar, useStore, veiledStart } from '../state'
import { CommandPalette } from './CommandPalette'
import { ConfirmDialog } from './ConfirmDialog'
import { DropZone } from './DropZone'
import { useQuietSidebar } from './quiet-sidebar'
import { Stage } from './Stage'
import { useShortcuts } from './shortcuts'
import { ToastList } from './ToastList'
import { TopBar } from './TopBar'
import { UpdatePrompt } from './UpdatePrompt'
import './App.css'

/** So long the window's first entrance takes. */
const entranceMs = 1200

/** The main window: the sidebar, the sheet with the chat on it, and everything that can open over them. */
export function App() {
  const sidebarOpen = useStore(state => state.sidebarOpen)
  const narrow = useStore(state => state.narrowPanel)
  const artifactOpen = useStore(state => state.artifactId !== null)
  const entering = useEntrance()
  useShortcuts()
  useQuietSidebar()
  return (
    <div
      className={classNames(
        'app',
        isMac() ? 'mac' : 'wco',
        isWindows() && 'win',
        artifactOpen && 'panel-open',
        !sidebarOpen && 'sb-closed',
        narrow && 'sb-float',
        entering && 'app-enter',
      )}
    >
      <Sidebar />
      <div className={classNames('sb-scrim', narrow && sidebarOpen && 'on')} onClick={hideSidebar} />
      <main className="main">
        <TopBar />
        <Stage />
      </main>
      <SidePanel />
      <SettingsModal />
      <ProjectEditorModal />
      <SummaryModal />
      <MessageFoldModal />
      <RewindDialog />
      <CommandPalette />
      <ConfirmDialog />
      <ToastList />
      <UpdatePrompt />
      <DropZone />
      <CitationCard />
      <TooltipLayer />
    </div>
  )
}

const hideSidebar = () => toggleSidebar(false, false)

function useEntrance(): boolean {
  const [entering, setEntering] = useState(!veiledStart)
  useEffect(() => {
    const timer = setTimeout(() => setEntering(false), entranceMs)
    return () => clearTimeout(timer)
  }, [])
  return entering
}
