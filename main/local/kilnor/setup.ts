/*
 * Creates the Kilnor engine and ties it to the rest of the program. The engine gets its
 * surroundings as plain functions, its state changes go out to the pages, and requests from the
 * pages come back through the handlers built below. Those handlers hold no state of their own:
 * they pass work on to the engine's installation, installs, server and model. Looking for a
 * running server and for releases goes on in the background, so setup returns at once.
 */
import { kilnorRequests, localNews } from '../../../shared/channels/local'
import { kilnorSourceOf } from '../../../shared/models/kilnor'
import type { HardwareInfo } from '../../../shared/models/local-models'
import { translate } from '../../../shared/texts/translate'
import { answerRequests, type Handlers, type Program, tellPages } from '../../shell'
import { KilnorEngine, type Surroundings } from './engine'
import { defaultKilnorRoot } from './folders'
import { installedHasVision } from './installation'

interface Neighbours extends Pick<Surroundings, 'makeRoom'> {
  hardware(): Promise<HardwareInfo>
}

const lookEvery = 12 * 60 * 60_000

export function setUpKilnor(program: Program, { hardware, makeRoom }: Neighbours): KilnorEngine {
  const { platform, dataDir, appDir } = program
  const engine = new KilnorEngine({
    dataDir,
    appDir,
    makeRoom,
    fetch: platform.net.fetch,
    proxyForPrograms: platform.proxyForPrograms,
    // Read anew at each call, so the engine sees settings that were changed after setup.
    settings: () => program.settings.current,
    tell: state => tellPages(platform.channels, localNews.onKilnorChanged, state),
  })
  answerRequests(platform.channels, kilnorRequests, handlersFor(engine, program, hardware))
  program.work.add({ background: () => (engine.installs.job?.running ? 1 : 0) })
  // Quitting is held up until the engine has stopped what it runs.
  platform.app.on('quitting', ({ wait }) => wait(engine.stopAll()))

  void engine.server.findRunning()
  // An unset, unreadable or zero value falls back to a minute. Neither timer keeps the process
  // alive by itself.
  setTimeout(() => void engine.checkRelease(), Number(process.env.TAVRIN_KILNOR_LOOK_MS) || 60_000).unref()
  setInterval(() => void engine.checkRelease(), lookEvery).unref()
  return engine
}

function handlersFor(
  engine: KilnorEngine,
  { platform, settings }: Program,
  hardware: Neighbours['hardware'],
): Handlers<typeof kilnorRequests> {
  const { installation, installs, server, model } = engine
  const usualRoot = async () => installation.record?.root ?? (await defaultKilnorRoot())
  const done = () => true
  return {
    async kilnorState() {
      await engine.codePage.known
      if (installation.installed && !server.health) await server.checkHealth()
      // Not while an install runs, as the folder is then still changing.
      if (!installs.job?.running) await installation.lookAgain()
      return engine.state
    },
    async kilnorCheck(_, asked) {
      const { checkKilnorRequirements } = await import('./check/requirements')
      // An empty string counts as no choice here, so the order is: the folder asked for, the one
      // in the settings, the recorded one, the default.
      const root = asked || settings.current.kilnor?.root || (await usualRoot())
      return checkKilnorRequirements(root, await hardware(), engine)
    },
    kilnorInstall(_, options) {
      installs.start(options, false)
      return true
    },
    kilnorUpdate() {
      const { installed } = installation
      if (!installed) return false
      const { root, model, family } = installed
      const source = kilnorSourceOf(settings.current.kilnor?.source)
      // Folder, model, family and vision stay as installed; only the source follows the present
      // settings.
      installs.start({ root, model, family, source, images: installedHasVision(installed) }, true)
      return true
    },
    kilnorCancel: () => installs.cancel().then(done),
    kilnorStart: () => server.start(),
    kilnorStop: () => server.stop(),
    // A failed load answers false instead of rejecting.
    kilnorLoad: () => installation.installed !== undefined && model.load().then(done, () => false),
    kilnorUnload: () => model.unload().then(done),
    kilnorForget: () => engine.forget().then(done),
    // The pages are told even when dropping fails, as part of it may have been done.
    kilnorDrop: (_, model, family) => installation.drop({ model, family }).finally(() => engine.tell()),
    async kilnorReveal(_, what) {
      if (what !== 'log' && what !== 'setup-log') return platform.shell.openPath(await usualRoot())
      return platform.shell.openPath(engine.logPath(what === 'log' ? 'server' : 'setup'))
    },
    async kilnorPick(from, start) {
      const title = translate('Kilnor 放在哪个文件夹（要留出约 90 GB）')
      const [folder] = await platform.dialogs.openFolders(from.window, { title, start: start || (await usualRoot()) })
      return folder ?? null
    },
  }
}
