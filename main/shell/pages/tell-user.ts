import type { AppWindow, Platform } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { log } from '../log'

export interface Teller {
  platform: Pick<Platform, 'dialogs'>
  mainWindow(): AppWindow | null
  /** While the program starts: the window would cover what is shown before it. */
  opened?: Promise<void>
}

/** For what the user must know and no page shows. Resolves when it was read, or cannot be shown. */
export async function tellUser(teller: Teller, message: string, detail: string): Promise<void> {
  const { platform, mainWindow, opened } = teller
  await opened
  const buttons = [translate('知道了')]
  const note = { title: 'Tavrin', message, detail, buttons, default: 0, cancel: 0 }
  await platform.dialogs.ask(mainWindow(), note).catch(error => log('not shown:', message, detail, error))
}
