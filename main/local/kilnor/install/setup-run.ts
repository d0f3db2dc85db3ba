/*
 * Runs the engine's setup script in Python as one step of an install, and turns its ending into
 * success or an error to show. The chosen options become the arguments; the download source and
 * the proxy become the environment. While the process runs, each chunk it prints goes both to the
 * log file and to the `SetupOutput`, which afterwards supplies the error text and the hint.
 * Stopping the run kills the process and is told apart from a setup that failed.
 */
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasSpeedProjection, type KilnorInstallOptions, kilnorAddresses } from '../../../../shared/models/kilnor'
import type { ProxySettings } from '../../../../shared/settings/settings'
import { translate } from '../../../../shared/texts/translate'
import { killProcessTree, log } from '../../../shell'
import { dataFolder } from '../folders'
import { RunLog, startPython } from '../programs'
import { type InstallRun, KilnorInstallError, noDownload } from './install-run'
import { SetupOutput } from './setup-output'

export interface Setup extends KilnorInstallOptions {
  dir: string
  python: string
  port: number
  appDir: string
  proxy: ProxySettings
  proxyForPrograms: string
  /** Path of the file that takes all it prints. */
  log: string
}

/** The engine's own setup does the rest: packages, the engine, the model, and the launch configuration. */
export async function runSetup(setup: Setup, run: InstallRun): Promise<void> {
  const { dir, python } = setup
  const args = [await placeSetupHelper(setup), ...setupArguments(setup)]
  // A stop may come while the helper is being copied; this check keeps the process from being
  // started after it.
  run.signal.throwIfAborted()
  run.show({ stage: 'setup', title: translate('运行 Kilnor 的安装'), line: '', ...noDownload })

  const file = new RunLog(setup.log)
  file.write(`$ ${python} -u ${args.join(' ')}\n`)
  const output = new SetupOutput(run.show)
  const { child, ended } = startPython(python, args, {
    cwd: dir,
    env: setupEnvironment(setup),
    onOutput(text, stream) {
      file.write(text)
      output.add(text, stream)
    },
  })
  // Killing the tree lets `ended` settle, so a stopped run still passes through the closing of the
  // output and the log below.
  run.onStop(() => killProcessTree(child))
  const { code, failure } = await ended
  output.end()
  file.close()

  // This comes before the exit code is judged, because a killed setup ends without code 0 too and
  // would be reported as a failed install.
  run.signal.throwIfAborted()
  if (code === 0) return
  // The reason that the process ending gives wins over what was read from the output. The bare
  // exit code is the last resort, and a missing code counts as 1.
  const message = failure ?? output.error ?? translate('Kilnor 的安装没有完成（退出码 {0}）', code ?? 1)
  throw new KilnorInstallError(message, output.hint ?? translate('详情在安装日志里'))
}

const helper = 'tavrin_setup'

/** Answers the script to run. Ours runs the engine's setup with faster downloads, and must lie beside it for that. */
async function placeSetupHelper({ appDir, dir }: Setup): Promise<string> {
  try {
    await copyFile(join(appDir, 'kilnor', helper), join(dir, helper))
    return helper
  } catch (error) {
    log(`kilnor: ${helper} not placed, setup.py runs as it is:`, error)
    return 'setup.py'
  }
}

function setupArguments({ family, model, images, root, port, context, source }: Setup): string[] {
  // Each option is its own array element, so paths with spaces need no quoting. A context of 8192
  // adds `--context 8192`, while 0 or none adds nothing and leaves the choice to the setup.
  return [
    ...['--family', family, '--model', model, '--vision', images ? 'yes' : 'no'],
    ...['--yes', '--no-browser', '--no-start', '--data-dir', dataFolder(root), '--port', String(port)],
    ...(context ? ['--context', String(context)] : []),
    ...(source === 'fastest' ? [] : ['--source', source]),
    ...(hasSpeedProjection(family) ? ['--experimental-speed-projection', 'on'] : []),
  ]
}

function setupEnvironment({ source, proxy, proxyForPrograms }: Setup): NodeJS.ProcessEnv {
  const { huggingFaceMirror, pypi, pypiMirror } = kilnorAddresses
  const { TAVRIN_HF_MIRROR, PIP_INDEX_URL } = process.env
  // `startPython` lays these over our own environment, so whatever is named here replaces the
  // user's value. That is why a mirror the user has set is passed on, and `PIP_INDEX_URL` is added
  // just when there is none.
  return {
    TAVRIN_KILNOR_SOURCE: source,
    TAVRIN_HF_MIRROR: TAVRIN_HF_MIRROR || huggingFaceMirror,
    TAVRIN_PYPI: pypi,
    TAVRIN_PYPI_MIRROR: pypiMirror,
    ...(source === 'modelscope' && pypiMirror && !PIP_INDEX_URL && { PIP_INDEX_URL: `${pypiMirror}/simple` }),
    ...proxyVariables(proxy, proxyForPrograms),
  }
}

/** Python finds the system's proxy by itself, but not the one that was set here, and it can't speak SOCKS. */
function proxyVariables({ mode, url }: ProxySettings, proxyForPrograms: string): NodeJS.ProcessEnv {
  // In every mode but custom nothing is added, and Python goes by the environment and system
  // settings it finds.
  const given = mode === 'custom' ? url.trim() : ''
  if (!given) return {}
  const address = /^socks/i.test(given) ? proxyForPrograms : given.includes('://') ? given : `http://${given}`
  const here = '127.0.0.1,localhost'
  const variables = Object.entries({ HTTPS_PROXY: address, HTTP_PROXY: address, NO_PROXY: here })
  // Some programs read the upper-case names and some the lower-case ones, so the three variables
  // are given in both spellings, six in all.
  return Object.fromEntries([...variables, ...variables.map(([name, value]) => [name.toLowerCase(), value])])
}
