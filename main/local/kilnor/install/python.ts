import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { signerOf } from '../../../../desktop'
import { type KilnorSource, kilnorAddresses } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { log } from '../../../shell'
import { venvPythonPath } from '../folders'
import { lastLine, runCommand } from '../programs'
import { type InstallRun, KilnorInstallError, noDownload } from './install-run'
import { downloadToRun } from './release'

type Command = [program: string, ...args: string[]]

const minutes = 60_000

/** Every version of the engine gets a Python environment of its own. Answers the path of its python. */
export async function ensurePythonEnv(dir: string, source: KilnorSource, run: InstallRun): Promise<string> {
  const python = venvPythonPath(dir)
  // The python is there long before its pip: without this mark, half an environment would pass for a whole one.
  const unfinished = join(dir, '.venv-unfinished')
  if (!existsSync(unfinished) && (await runCommand(python, ['-c', hasPackages], minutes)).code === 0) return python

  run.show({ stage: 'python', title: translate('准备 Python 环境'), line: '', ...noDownload })
  const found = (await findPython()) ?? (process.platform === 'win32' ? await installPython(source, run) : null)
  if (!found) {
    throw new KilnorInstallError(
      translate('这台电脑上没有 Python 3.10 以上（64 位），也没能自动装上'),
      translate('到 Python 官网装 64 位的 Python 3.12（勾选 Add python.exe to PATH），再点安装'),
    )
  }
  const [program, ...args] = found
  run.show({ line: [...found, '-m venv .venv'].join(' '), ...noDownload })
  const { code, out } = await writeFile(unfinished, '').then(
    () => runCommand(program, [...args, '-m', 'venv', '--clear', join(dir, '.venv')], 5 * minutes),
    (error: Error) => ({ code: 1, out: error.message }),
  )
  if (code !== 0 || !existsSync(python)) {
    // Debian and Ubuntu leave out a part of Python, and say in the middle of much else how to get it.
    const lacking = /\bapt install (\S+)/.exec(out)?.[1]
    throw new KilnorInstallError(
      translate('没能在 Kilnor 的文件夹里建 Python 环境：{0}', lastLine(out) || code),
      lacking
        ? translate('在终端运行「sudo apt install {0}」，再点安装', lacking)
        : translate('看看那个盘能不能写，或者换一个文件夹'),
    )
  }
  await rm(unfinished)
  return python
}

/** After an upgrade of the system, an environment has its newer Python, which doesn't find what was installed for the old. */
const hasPackages =
  'import sys; sys.exit(not any(p.startswith(sys.prefix) and p.endswith("site-packages") for p in sys.path))'

const isSuitable = 'import sys; sys.exit(0 if sys.version_info >= (3, 10) and sys.maxsize > 2**32 else 1)'

async function findPython(): Promise<Command | null> {
  for (const command of candidates()) {
    const [program, ...args] = command
    if (isAbsolute(program) && !existsSync(program)) continue
    if ((await runCommand(program, [...args, '-c', isSuitable], 15_000)).code === 0) return command
  }
  return null
}

function candidates(): Command[] {
  const { TAVRIN_KILNOR_PYTHON, LOCALAPPDATA } = process.env
  if (TAVRIN_KILNOR_PYTHON) return [[TAVRIN_KILNOR_PYTHON]]
  if (process.platform !== 'win32') return [['python3'], ['python']]
  // A Python that was installed a moment ago is not on the path that we were started with.
  const programs = join(LOCALAPPDATA || join(homedir(), 'AppData', 'Local'), 'Programs', 'Python')
  const installed = [313, 312, 311, 310].map((version): Command => [join(programs, `Python${version}`, 'python.exe')])
  return [['py', '-3'], ['python'], ...installed]
}

/** On Windows, for this user alone: by the system's package manager, else by Python's own installer. */
async function installPython(source: KilnorSource, run: InstallRun): Promise<Command | null> {
  run.show({ title: translate('安装 Python 3.12（只装给你这个账户）'), line: 'winget install Python.Python.3.12' })
  const args = [
    ...['install', '-e', '--id', 'Python.Python.3.12', '--scope', 'user', '--silent', '--source', 'winget'],
    ...['--accept-package-agreements', '--accept-source-agreements', '--disable-interactivity'],
  ]
  const { code } = await runCommand('winget', args, 10 * minutes)
  let found = await findPython()
  if (code === 0) return found
  for (const url of installerPlaces(source)) {
    if (found) break
    run.signal.throwIfAborted()
    await runInstaller(url, run).catch(error => log('kilnor: no Python installer from', url, error))
    found = await findPython()
  }
  return found
}

function installerPlaces(source: KilnorSource): string[] {
  const { python, pythonMirror } = kilnorAddresses
  const file = '3.12.10/python-3.12.10-amd64.exe'
  const places = [`${python}/ftp/python/${file}`, ...(pythonMirror ? [`${pythonMirror}/-/binary/python/${file}`] : [])]
  return source === 'modelscope' ? places.reverse() : places
}

async function runInstaller(url: string, run: InstallRun): Promise<void> {
  const installer = join(tmpdir(), 'tavrin-kilnor-python-setup.exe')
  run.show({ line: url })
  await downloadToRun(url, installer, run)
  if ((await signerOf(installer)) !== 'Python Software Foundation')
    throw new Error('it is not signed by the Python Software Foundation')
  const args = ['/quiet', 'InstallAllUsers=0', 'PrependPath=1', 'Include_launcher=1', 'Include_test=0']
  log('kilnor: the official Python installer ended', (await runCommand(installer, args, 10 * minutes)).code)
}
