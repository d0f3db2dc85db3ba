import { useEffect, useRef, useState } from 'react'
import { Thread } from '../conversation'
import { classNames } from '../kit/class-names'
import { Guard } from '../kit/Guard'
import { TooltipLayer } from '../kit/layers/TooltipLayer'
import { wholeWindowPainted } from '../kit/on-first-use'
import { SidePanel } from '../panel'
import { Sidebar } from '../sidebar'
import {
  getStoreState,
  ipcClient,
  isMac,
  isWindows,
  toggleSidebar,
  updateSettings,
  useStore,
  veiledStart,
} from '../state'
import { ConfirmDialog } from './ConfirmDialog'
import { CommandPalette, Dialogs } from './Dialogs'
import { DropZone } from './DropZone'
import { Intro } from './Intro'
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
  const [intro, setIntro] = useState(wantsIntro)
  const entering = useEntrance(!veiledStart && !intro)
  useShortcuts()
  useQuietSidebar()
  useEffect(() => void fetchAhead(), [])
  useEffect(() => {
    if (intro) updateSettings(settings => ({ ...settings, introSeen: true })) // at once: a reload must not repeat it
  }, [intro])
  return (
    <div
      className={classNames(
        'app',
        isMac() ? 'mac' : 'wco',
        ipcClient.titleBar === 'system' && 'framed', // the window's buttons lie above the page, not over it
        isWindows() && 'win',
        artifactOpen && 'panel-open',
        !sidebarOpen && 'sb-closed',
        narrow && 'sb-float',
        entering && 'app-enter',
        intro && 'app-intro',
      )}
    >
      <Guard>
        <Sidebar />
      </Guard>
      <div className={classNames('sb-scrim', narrow && sidebarOpen && 'on')} onClick={hideSidebar} />
      <main className="main">
        <Guard>
          <TopBar />
          <Stage />
        </Guard>
      </main>
      <Guard>
        <SidePanel />
      </Guard>
      <Dialogs />
      <ConfirmDialog />
      <ToastList />
      {!intro && <UpdatePrompt />}
      <DropZone />
      <TooltipLayer />
      {intro && <Intro onDone={() => setIntro(false)} />}
    </div>
  )
}

/** A first message must find the thread there, and what is typed right after Ctrl+K the palette. */
async function fetchAhead(): Promise<void> {
  await wholeWindowPainted()
  await new Promise(idle => requestIdleCallback(idle, { timeout: 200 })) // the window is shown with that frame
  await Promise.all([Thread.preload(), CommandPalette.preload()])
}

const hideSidebar = () => toggleSidebar(false, false)

/** The very first start, before the guide. */
function wantsIntro(): boolean {
  const { settings } = getStoreState()
  return !veiledStart && !settings?.onboarded && !settings?.introSeen && settings?.motion !== 'reduced'
}

function useEntrance(wanted: boolean): boolean {
  const [entering, setEntering] = useState(wanted)
  useEffect(() => {
    const timer = setTimeout(() => setEntering(false), entranceMs)
    return () => clearTimeout(timer)
  }, [])
  return entering
}

/** A sidebar that floats over the chat goes away once a chat was chosen in it. */
function useQuietSidebar(): void {
  const currentId = useStore(state => state.currentId)
  const shownId = useRef(currentId)
  useEffect(() => {
    if (shownId.current === currentId) return
    shownId.current = currentId
    if (getStoreState().narrowPanel) toggleSidebar(false, false)
  }, [currentId])
}
