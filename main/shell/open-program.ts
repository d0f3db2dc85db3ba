/*
 * Brings the program from a starting browser to an open window, and tells the user when the start
 * or the settings fail. The stores open while the platform is still starting; whatever needs the
 * platform, such as keys and trash, is connected once it is ready. Then the frame is built, the
 * areas are set up in it and the window opens. Certificates, warnings and tidying come after that,
 * so they don't hold up the window.
 */
import { join } from 'node:path'
import { dialogs, facts, type StartOptions, startPlatform, trust } from '../../desktop'
import type { StartedBrowser } from '../../desktop/early'
import { lowerCaseId } from '../../shared/basics/random-id'
import { setNoteCode } from '../../shared/model-texts/own-notes'
import { resolveLanguage, setLanguage, translate } from '../../shared/texts/translate'
import { openStores, type Stores } from './data/stores'
import { writeFileAtomic } from './data/writing/files'
import { textOfFile } from './disk/look'
import { openFrame } from './frame'
import { log } from './log'
import { applyLanguage } from './pages/settings-effects'
import { tellUser } from './pages/tell-user'
import type { Program } from './program'
import type { ProgramOptions } from './run-program'

interface Opening extends Pick<ProgramOptions, 'appDir' | 'loadAreas'> {
  setting: StartOptions
  browser: StartedBrowser
  dataDir: string
  args: string[]
}

/** From a browser that is starting to the open window. */
export async function openProgram({ setting, browser, dataDir, appDir, args, loadAreas }: Opening): Promise<void> {
  const starting = startPlatform(setting, browser)
  // If opening the stores throws, the await is never reached, and a failing platform would then be
  // an unhandled rejection. The await itself still sees the failure.
  starting.catch(() => {}) // it is awaited below
  const stores = openStores(dataDir)
  stores.checkpoints.prune()
  setNoteCode(keptNoteCode(dataDir))
  const [platform, areas] = await Promise.all([starting, loadAreas(), applyLanguage(stores.settings.current)])
  stores.settings.openKeys(platform.secrets)
  stores.attachments.openTrash(path => platform.shell.trash(path))
  const { program, window } = openFrame({ ...stores, platform, version: setting.version, appDir })
  areas.setUpAreas(program)
  log('start: program ready')
  await window.open(args)
  trust().catch(error => log('start: certificates not read', error)) // else the first secure request would wait for them
  tellOfSettingsTrouble(program)
  setTimeout(() => void tidyAttachments(stores), 20_000)
}

/** What runs that ended without warning have left. */
async function tidyAttachments({ attachments, unsentFiles }: Stores): Promise<void> {
  await attachments.removeUnfinished()
  await unsentFiles.removeEarlier().catch(error => log('start: unsent files are still there', error))
}

/** The same at each start: notes in saved work carry it. */
function keptNoteCode(dataDir: string): string {
  const file = join(dataDir, 'note-code')
  const kept = textOfFile(file)?.trim()
  // Anything but exactly six lowercase letters or digits is replaced: `ab12c` is one short and
  // gives way to a new code.
  if (kept && /^[a-z0-9]{6}$/.test(kept)) return kept
  const code = lowerCaseId(6)
  try {
    writeFileAtomic(file, code)
  } catch (error) {
    // The start goes on with the new code, but the next one will find no valid code in the file
    // and make another.
    log('start: the code of notes is not kept', error)
  }
  return code
}

/**
 * Works without stores, program or window: the dialogs come straight from the platform module, and
 * the language from the system's locale.
 */
export async function tellOfFailedStart(reason: string): Promise<void> {
  await setLanguage(resolveLanguage('auto', facts.locale)) // the settings may be what failed
  await tellUser({ platform: { dialogs }, mainWindow: () => null }, translate('Tavrin 没能启动'), reason)
}

/** The user must not wonder where the settings went, nor enter them again in vain. */
function tellOfSettingsTrouble(program: Program): void {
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
  // Checked apart from the state of the file, since the settings can be read while the keys can't;
  // both messages may then appear.
  if (program.settings.keysUnread) {
    void tellUser(
      program,
      translate('这次读不了保存的 API Key'),
      translate('系统的钥匙串没有打开。API Key 都还在：请先解锁钥匙串，再重新打开 Tavrin。'),
    )
  }
}
