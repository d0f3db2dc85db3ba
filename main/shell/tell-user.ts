import type { AppWindow, Platform } from '../../desktop'
import { translate } from '../../shared/texts/translate'

export interface Teller {
  platform: Pick<Platform, 'dialogs'>
  mainWindow(): AppWindow | null
}

/** For what the user must know and no page shows. */
export function tellUser({ platform, mainWindow }: Teller, message: string, detail: string): void {
  const buttons = [translate('知道了')]
  void platform.dialogs.ask(mainWindow(), { title: 'Tavrin', message, detail, buttons, default: 0, cancel: 0 })
}
