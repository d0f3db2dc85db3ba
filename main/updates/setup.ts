/*
 * Wires updating into the running program: it builds the folder, the updater and the installer,
 * answers the pages' requests, and decides when checks and installs happen by themselves. A timer
 * chain drives the checks, while idling and quitting are the moments for installing. All of them
 * go by the updater's state and the automatic setting, read afresh each time.
 */
import { join } from 'node:path'
import { updateNews, updateRequests } from '../../shared/channels/updates'
import { translate } from '../../shared/texts/translate'
import { answerRequests, httpsOnly, log, type Program, tellPages } from '../shell'
import { updateConfig } from './config'
import { type Afterwards, Installer } from './install/installer'
import { ownFiles, UpdateFolder } from './update-folder'
import { Updater } from './updater'

type Host = Pick<Program, 'platform' | 'dataDir' | 'version' | 'settings' | 'onIdle' | 'quit'>

/** Newer versions are found and fetched in the background, and go in when nobody is working. */
export function setup(program: Host, config = updateConfig(process.env)): void {
  const { platform, settings } = program
  const folder = new UpdateFolder(join(program.dataDir, 'updates'))
  const anywhere: typeof platform.net.fetch = (url, options) => platform.net.fetch(url, options)
  // Version, address and hash come from one unsigned file, so the way it takes is all that vouches for them.
  const safely = httpsOnly(anywhere, { refusal: origin => translate('更新只从 https 地址下载：{0}', origin) })
  const site = { config, current: program.version, fetch: config.testMode ? anywhere : safely }
  const updater = new Updater(site, folder, state => tellPages(platform.channels, updateNews.onUpdateChanged, state))
  const installer = new Installer(config, folder, platform.app)
  // A setting that is missing counts as on; only false turns it off.
  const isAutomatic = () => config.armed && settings.current.update.auto !== false
  const isReady = () => updater.state.phase === 'ready'

  async function restart(afterwards: Afterwards): Promise<boolean> {
    const started = await installer.installUpdate(afterwards)
    // Quits only after a successful start, as the started process waits for this one to end.
    if (started) setTimeout(() => program.quit('update'), 120) // the page gets its answer first
    return started
  }

  answerRequests(platform.channels, updateRequests, {
    updateState: () => updater.state,
    // The state is read after the check, and any download it led to, has ended.
    updateCheck: () => updater.runUpdateCheck(true).then(() => updater.state),
    async updateInstall() {
      if (!isReady()) return { ok: false, error: translate('新版本还没准备好') }
      // A second request during the short wait before quitting is answered with success, without
      // another start.
      if (installer.started || (await restart('then reopening'))) return { ok: true }
      // The state must leave "ready" as well, because a check returns at once while it says so.
      folder.remove(ownFiles.pending)
      updater.set({ phase: 'error', error: translate('找不到下载好的新版本，稍后会重新下载') })
      return { ok: false }
    },
    updatePage: async () => void (await platform.shell.openAddress(config.page)),
    updateSeen: () => updater.set({ updated: undefined }),
  })

  const checkByItself = async () => isAutomatic() && updater.runUpdateCheck(false)
  const checkAfter = (ms: number) =>
    setTimeout(async () => {
      await checkByItself()
      const { failures } = updater
      // The wait doubles with each failure: one gives retryMs, three give four times that, nine or
      // more 256 times, and never more than everyMs. Without failures it is everyMs. It counts
      // from the end of the check, so checks don't pile up.
      checkAfter(Math.min(config.everyMs, failures > 0 ? config.retryMs * 2 ** Math.min(8, failures - 1) : Infinity))
    }, ms).unref()
  if (config.armed) checkAfter(config.firstCheckMs)
  settings.onChange(({ update: { auto } }, previous) => {
    // Changes to other settings arrive here too.
    if (auto === previous.update.auto) return
    if (auto) setTimeout(checkByItself, 1500).unref()
    else updater.cancelDownload()
  })

  program.onIdle(async () => {
    if (!isReady() || !isAutomatic() || folder.pending?.kind !== 'app') return // an installer would show its window
    if (await restart('then reopening in the tray')) log('update: put in while Tavrin is in the tray')
  })
  let systemEnds = false
  platform.app.on('systemEnding', () => (systemEnds = true))
  platform.app.on('quitting', ({ wait }) => {
    // After a restart the state is still "ready", but installer.started makes this call return
    // false.
    if (isReady() && isAutomatic() && !systemEnds) wait(installer.installUpdate('on quit'))
  })
}
