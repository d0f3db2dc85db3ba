import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { dirname, join, resolve } from 'node:path'
import { isSameSize, type KilnorInstallOptions, kilnorSourceOf } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { log, samePath, writeFileAtomic } from '../../../shell'
import { sumFileSizes } from '../disk'
import type { KilnorEngine } from '../engine'
import { engineFolder, launchConfigName } from '../folders'
import { carriesVector, type KilnorInstallRecord, kilnorPort, readLaunchConfig } from '../installation'
import { type InstallRun, KilnorInstallError } from './install-run'
import { ensurePythonEnv } from './python'
import { downloadKilnorRelease, fetchLatestKilnorRelease } from './release'
import { runSetup } from './setup-run'

/** An install from end to end. Every step skips what an earlier try has done, so going on is starting again. */
export async function installKilnor(
  engine: KilnorEngine,
  asked: KilnorInstallOptions,
  update: boolean,
  run: InstallRun,
): Promise<void> {
  const { installation, server, around } = engine
  const before = installation.record
  const options = { ...asked, root: resolve(asked.root), source: kilnorSourceOf(asked.source) }
  const { root, model, family } = options
  await mkdir(root, { recursive: true })
  if (update) await server.stop()

  const version = await fetchLatestKilnorRelease(run.fetch, run.signal)
  engine.latest = version
  const dir = engineFolder(root, version)
  if (!existsSync(join(dir, 'setup.py'))) await downloadKilnorRelease(version, dir, run)
  const python = await ensurePythonEnv(dir, options.source, run)
  const port = update && before ? before.port : await findFreePort(kilnorPort())
  const { appDir, settings, proxyForPrograms } = around
  await runSetup(
    { ...options, dir, python, port, appDir, proxy: settings().proxy, proxyForPrograms, log: engine.logPath('setup') },
    run,
  )

  const record = { root, dir, model, family, version, port }
  if (!existsSync(join(dir, launchConfigName(record)))) {
    const message = translate('安装好像完成了，但没有找到它写的启动设置（{0}）', launchConfigName(record))
    throw new KilnorInstallError(message, translate('详情在安装日志里'))
  }
  setProjectionOffByDefault(record)
  // A server of the same size on the old port would run on, unseen, with the graphics card.
  if (before && (before.dir !== dir || before.port !== port || !isSameSize(before, record))) await server.stop()
  run.signal.throwIfAborted()
  installation.keep(record)
  engine.model.error = undefined
  log('kilnor: installed', record)
  await installation.lookAgain()
  if (before) await removeVersionBefore(before.dir, record)
}

/** The first of twenty that nobody listens on. When all are taken, the server will say so. */
async function findFreePort(start: number): Promise<number> {
  for (let port = start; port < start + 20; port++) {
    const free = await new Promise(answer => {
      const listener = createServer().on('error', () => answer(false))
      listener.listen(port, '127.0.0.1', () => listener.close(() => answer(true)))
    })
    if (free) return port
  }
  return start
}

/** The engine would apply the vector to every request, also to those of other programs. Ours ask for it when it is wanted. */
function setProjectionOffByDefault(record: KilnorInstallRecord): void {
  const config = readLaunchConfig(record)
  if (!carriesVector(config) || config?.sampling?.experimental_speed_projection === false) return
  const name = launchConfigName(record)
  const changed = { ...config, sampling: { ...config?.sampling, experimental_speed_projection: false } }
  try {
    writeFileAtomic(join(record.dir, name), JSON.stringify(changed, null, 1))
    log('kilnor: its vector off unless a request asks', name)
  } catch (error) {
    log('kilnor: could not set the vector off by default', error)
  }
}

/** Only what is surely an engine's folder. One that was installed by hand may hold models, which take hours to download. */
async function removeVersionBefore(old: string, { root, dir }: KilnorInstallRecord): Promise<void> {
  if (samePath(old, dir) || !samePath(dirname(old), root) || !existsSync(join(old, 'setup.py'))) return
  if ((await sumFileSizes(old, /\.gguf$/i, Number.POSITIVE_INFINITY)) > 1e9) return
  await rm(old, { recursive: true, force: true }).then(
    () => log('kilnor: removed the version before', old),
    error => log('kilnor: could not remove the version before', error),
  )
}
