import { dialogs, facts, type StartOptions, startPlatform } from '../../desktop'
import type { StartedBrowser } from '../../desktop/early'
import { resolveLanguage, setLanguage, translate } from '../../shared/texts/translate'
import { openStores } from './data/stores'
import { openFrame } from './frame'
import { log } from './log'
import { applyLanguage } from './pages/settings-effects'
import { tellOfSettingsTrouble } from './pages/settings-trouble'
import { tellUser } from './pages/tell-user'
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
  starting.catch(() => {}) // it is awaited below
  const stores = openStores(dataDir)
  stores.checkpoints.prune()
  const [platform, areas] = await Promise.all([starting, loadAreas(), applyLanguage(stores.settings.current)])
  stores.settings.openKeys(platform.secrets)
  const { program, window } = openFrame({ ...stores, platform, version: setting.version, appDir })
  areas.setUpAreas(program)
  log('start: program ready')
  await window.open(args)
  tellOfSettingsTrouble(program)
  setTimeout(() => void stores.attachments.removeUnfinished(), 20_000)
}

export async function tellOfFailedStart(reason: string): Promise<void> {
  await setLanguage(resolveLanguage('auto', facts.locale)) // the settings may be what failed
  await tellUser({ platform: { dialogs }, mainWindow: () => null }, translate('Tavrin 没能启动'), reason)
}
