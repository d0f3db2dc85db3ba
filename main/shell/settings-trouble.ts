/*
 * Turns a failed read of settings.json into one dialog, worded by whether the file was damaged or
 * unreadable; with another outcome it shows nothing.
 */
import { join } from 'node:path'
import { translate } from '../../shared/texts/translate'
import type { Program } from './program'

/** The user must not wonder where the settings went, nor enter them again in vain. */
export function tellOfSettingsTrouble({ platform, settings, dataDir, mainWindow }: Program): void {
  const file = join(dataDir, 'settings.json')
  const troubles = {
    damaged: [
      translate('设置文件已损坏，Tavrin 改用默认设置启动'),
      translate('下次保存设置时，原来的文件会留一份副本在旁边：{0}', file),
    ],
    unreadable: [
      translate('读不了设置文件，Tavrin 改用默认设置启动'),
      translate('这次改动的设置退出后不会保留。请检查这个文件的权限，然后重新打开 Tavrin：{0}', file),
    ],
  }
  if (settings.found !== 'damaged' && settings.found !== 'unreadable') return
  const [message = '', detail] = troubles[settings.found]
  const buttons = [translate('知道了')]
  // Not awaited, so the caller goes on while the dialog is open. The only button, index 0, serves
  // as default and cancel alike.
  void platform.dialogs.ask(mainWindow(), { title: 'Tavrin', message, detail, buttons, default: 0, cancel: 0 })
}
