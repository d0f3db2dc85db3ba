import type { AppWindow, Platform } from '../../desktop'
import type { DesktopNote } from '../../shared/channels/application'
import type { Stores } from './data/stores'
import type { CapturePictures } from './pages/capture-pictures'
import type { Previews } from './pages/previews'
import type { Work } from './work'

/** Why the program ends. Answers that it cuts off keep the reason. */
export type QuitReason = 'quit' | 'update' | 'shutdown'

/** The running program, handed to the `setup` of every area. */
export interface Program extends Stores {
  platform: Platform
  version: string
  /** The program's own folder: pages, bridges, icons, and the skills and workflows it ships. */
  appDir: string
  captures: CapturePictures
  /** Areas add pages that a model wrote. */
  previews: Previews
  /** Areas add what they count. */
  work: Work
  /** Changes with a crash, and is null while the window is closed: to be asked each time. */
  mainWindow(): AppWindow | null
  /** Resolves when the main window has been opened for the first time. */
  opened: Promise<void>
  /** The main window is gone for good, and with it all that only serves its page. */
  onMainWindowClosed(listener: () => void): () => void
  /** The window has been in the tray for some minutes and nothing runs. Comes again as long as it stays so. */
  onIdle(listener: () => void): () => void
  /** A desktop notification, unless the user looks at the window. Answers whether it was shown. */
  notify(note: DesktopNote): boolean
  /** Ends the program without asking. Areas that must finish something listen to `platform.app` "quitting". */
  quit(reason: QuitReason): void
}
