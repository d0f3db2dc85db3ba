import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { claimSingleCopy, dialogs, facts, startPlatform } from '../../desktop'
import { resolveLanguage, setLanguage, translate } from '../../shared/texts/translate'
import { dataFolderIn, dataRootFromEnvironment, migrateDataFolder } from './data/data-folder'
import { openStores } from './data/stores'
import { openFrame } from './frame'
import { log, openMainLog } from './log'
import { answerUnbuilt } from './pages/requests'
import { applyLanguage } from './pages/settings-effects'
import { tellOfSettingsTrouble } from './pages/settings-trouble'
import { tellUser } from './pages/tell-user'
import type { Program } from './program'

/** For tests: windows without a display. */
const isHeadless = process.env.TAVRIN_HEADLESS === '1'

export interface ProgramOptions {
  version: string
  /** The program's own folder. */
  appDir: string
  /** Reads the code of all areas. It happens while the browser starts. */
  loadAreas(): Promise<{ setUpAreas(program: Program): void }>
}

/** From the first line of the process to the open window. */
export async function runProgram(options: ProgramOptions): Promise<void> {
  const args = process.argv.slice(2)
  const selftest = fileOf(args, '--tavrin-selftest=')
  if (selftest) leaveMark(selftest, options.version)
  try {
    await start(options, args)
  } catch (error) {
    await tellOfFailure(error)
    process.exit(1) // staying behind without a window would keep the next start from trying
  }
}

async function start({ version, appDir, loadAreas }: ProgramOptions, args: string[]): Promise<void> {
  const chosen = dataRootFromEnvironment(process.env)
  const root = chosen ?? join(facts.appData, 'Tavrin')
  const dataDir = dataFolderIn(root)
  if (!(await claimSingleCopy(root))) {
    if (existsSync(dataDir)) openMainLog(join(dataDir, 'logs'))
    log('another instance is running; handing over')
    process.exit(0)
  }
  const migration = migrateDataFolder(root, chosen ? null : facts.appData)
  openMainLog(join(dataDir, 'logs'))
  process.on('uncaughtException', error => log('uncaughtException', error))
  process.on('unhandledRejection', error => log('unhandledRejection', error))
  if (migration) log(migration)
  log(`start v${version} ${facts.runtime.name} ${facts.runtime.version} ${facts.platform} ${facts.osRelease}`)

  const starting = startPlatform({
    name: 'Tavrin',
    appId: 'app.orva.desktop',
    version,
    icon: join(appDir, 'icons/logo.png'),
    root,
    headless: isHeadless,
    log,
  })
  starting.catch(() => {}) // it is awaited below
  await nextTurn() // the browser starts before anything here takes time
  const stores = openStores(dataDir)
  stores.checkpoints.prune()
  const [platform, areas] = await Promise.all([starting, loadAreas(), applyLanguage(stores.settings.current)])
  stores.settings.openKeys(platform.secrets)
  const { program, window } = openFrame({ ...stores, platform, version, appDir })
  areas.setUpAreas(program)
  answerUnbuilt(platform.channels)
  await window.open(args)
  tellOfSettingsTrouble(program)
  setTimeout(() => void stores.attachments.removeUnfinished(), 20_000)
}

/** In the terminal, and in a dialog for all who have none. */
async function tellOfFailure(error: unknown): Promise<void> {
  log('start failed:', error)
  const reason = error instanceof Error ? error.message : String(error)
  console.error(reason)
  if (isHeadless) return
  await setLanguage(resolveLanguage('auto', facts.locale)) // the settings may be what failed
  await tellUser({ platform: { dialogs }, mainWindow: () => null }, translate('Tavrin 没能启动'), reason)
}

function fileOf(args: string[], name: string): string | undefined {
  const arg = args.find(one => one.startsWith(name))
  return arg?.slice(name.length).replace(/^"|"$/g, '')
}

/** Tells an update that this version can be started. Without the mark, the update knows that it cannot. */
function leaveMark(file: string, version: string): never {
  try {
    writeFileSync(file, JSON.stringify({ ok: true, version, at: Date.now() }))
  } catch (error) {
    console.error('selftest: could not leave the mark', error)
  }
  process.exit(0)
}
