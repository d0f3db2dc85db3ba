import type { AppWindow, Platform } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'

export interface Teller {
  platform: Pick<Platform, 'dialogs'>
  mainWindow(): AppWindow | null
}

/** For what the user must know and no page shows. Resolves when it was read. */
export async function tellUser({ platform, mainWindow }: Teller, message: string, detail: string): Promise<void> {
  const buttons = [translate('知道了')]
  await platform.dialogs.ask(mainWindow(), { title: 'Tavrin', message, detail, buttons, default: 0, cancel: 0 })
}
