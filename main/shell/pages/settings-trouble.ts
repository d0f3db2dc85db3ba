import { join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { Program } from '../program'
import { tellUser } from './tell-user'

/** The user must not wonder where the settings went, nor enter them again in vain. */
export function tellOfSettingsTrouble(program: Program): void {
  const file = join(program.dataDir, 'settings.json')
  if (program.settings.found === 'damaged') {
    void tellUser(
      program,
      translate('设置文件已损坏，Tavrin 改用默认设置启动'),
      translate('下次保存设置时，原来的文件会留一份副本在旁边：{0}', file),
    )
  }
  if (program.settings.found === 'unreadable') {
    void tellUser(
      program,
      translate('读不了设置文件，Tavrin 改用默认设置启动'),
      translate('这次改动的设置退出后不会保留。请检查这个文件的权限，然后重新打开 Tavrin：{0}', file),
    )
  }
}
