/** What runs before the browser is launched. It imports as little as it can: all else is read while that starts. */
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { StartOptions } from '../../desktop'
import { claimSingleCopy, facts, occupy, refusedFile, startBrowser } from '../../desktop/early'
import { dataFolderIn, dataRootFromEnvironment, migrateDataFolder } from './data/data-folder'
import { realPathOf } from './disk/folders'
import { log, openMainLog } from './log'
import type { Program } from './program'

/** For tests: windows without a display. */
const isHeadless = process.env.TAVRIN_HEADLESS === '1'
const chosenRoot = dataRootFromEnvironment(process.env)
const usualRoot = join(facts.appData, 'Tavrin')

export interface ProgramOptions {
  version: string
  /** The program's own folder. */
  appDir: string
  /** Reads the code of all areas. It happens while the browser starts. */
  loadAreas(): Promise<{ setUpAreas(program: Program): void; runApplyMode(orderFile: string): Promise<number> }>
}

/** From the first line of the process to the open window. */
export async function runProgram(options: ProgramOptions): Promise<void> {
  const args = process.argv.slice(2)
  const selftest = fileOf(args, '--tavrin-selftest=')
  const order = fileOf(args, '--tavrin-apply=')
  if (selftest || order) {
    // These run beside the copy that has the data folder, and leave only lines in its log.
    const logs = join(dataFolderIn(chosenRoot ?? usualRoot), 'logs')
    if (existsSync(logs)) openMainLog(logs)
    if (selftest) await testSelf(selftest, options)
    process.exit(order ? await (await options.loadAreas()).runApplyMode(order) : 0)
  }
  try {
    await start(options, args)
  } catch (error) {
    await tellOfFailure(error)
    process.exit(1) // staying behind without a window would keep the next start from trying
  }
}

async function start({ version, appDir, loadAreas }: ProgramOptions, args: string[]): Promise<void> {
  const root = chosenRoot ?? usualRoot
  const dataDir = dataFolderIn(root)
  if (!(await claimSingleCopy(realPathOf(root)))) {
    if (existsSync(dataDir)) openMainLog(join(dataDir, 'logs'))
    log('another instance is running; handing over')
    process.exit(0)
  }
  await occupy(join(appDir, '..'))
  const migration = await migrateDataFolder(root, chosenRoot ? null : facts.appData)
  openMainLog(join(dataDir, 'logs'))
  process.on('uncaughtException', error => log('uncaughtException', error))
  process.on('unhandledRejection', error => log('unhandledRejection', error))
  if (migration) log(migration)
  log(`start v${version} ${facts.runtime.name} ${facts.runtime.version} ${facts.platform} ${facts.osRelease}`)

  const setting: StartOptions = {
    name: 'Tavrin',
    appId: 'app.orva.desktop',
    version,
    icon: join(appDir, 'icons/logo.png'),
    root,
    headless: isHeadless,
    log,
  }
  const browser = await startBrowser(setting)
  log('start: browser launched')
  const { openProgram } = await import('./open-program')
  await openProgram({ setting, browser, dataDir, appDir, args, loadAreas })
}

/** In the terminal, and in a dialog for all who have none. */
async function tellOfFailure(error: unknown): Promise<void> {
  log('start failed:', error)
  const refused = refusedFile(error)
  const reason = refused ?? (error instanceof Error ? error.message : String(error))
  console.error(reason)
  // Windows' dialogs need such files themselves.
  if (!isHeadless && !refused) await (await import('./open-program')).tellOfFailedStart(reason)
}

function fileOf(args: string[], name: string): string | undefined {
  const arg = args.find(one => one.startsWith(name))
  return arg?.slice(name.length).replace(/^"|"$/g, '')
}

/** Tells an update that this version can be started: all its code loads, also what comes only on first use. */
async function testSelf(mark: string, { appDir, version, loadAreas }: ProgramOptions): Promise<void> {
  await loadAreas()
  const pieces = join(appDir, 'main/assets')
  for (const name of readdirSync(pieces).filter(one => one.endsWith('.js'))) {
    await import(/* @vite-ignore */ pathToFileURL(join(pieces, name)).href)
  }
  try {
    writeFileSync(mark, JSON.stringify({ ok: true, version, at: Date.now() }))
    log(`selftest: v${version} loads`)
  } catch (error) {
    log('selftest: could not leave the mark', error) // the update then takes this version back
  }
}
