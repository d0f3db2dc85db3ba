/** The second process: it waits until the program has quit, swaps its archive, and takes back one that does not start. */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { constants, createReadStream, existsSync } from 'node:fs'
import { open, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startOrTell } from '../../../desktop'
import { shape } from '../../../shared/basics/shape'
import { messageOf } from '../../../shared/basics/values'
import { deleteFile, digestOfFile, log, readJsonFile, writeFileAtomic } from '../../shell'
import type { UpdateApplyReport } from '../update-folder'

export interface UpdateApplyOrder {
  /** The program that is quitting. */
  pid: number
  /** The new archive. */
  file: string
  sha256: string
  /** The archive that it replaces. */
  asar: string
  exe: string
  exeArgs: string[]
  /** The file by which the new version says that it loads. */
  marker: string
  report: string
  version: string
  relaunch: boolean
  hidden?: true
}

type Outcome = Pick<UpdateApplyReport, 'result' | 'error'>

const { text, number, flag, list, record } = shape
const orderShape = record<UpdateApplyOrder>({
  ...{ pid: number, file: text, sha256: text, asar: text, exe: text, exeArgs: list(text) },
  ...{ marker: text, report: text, version: text, relaunch: flag },
})

/** In ms: for the old program to end, between two tries at a locked file, for the new version to load. */
const usualPatience = { quit: 60_000, retry: 500, selftest: 90_000 }
type Patience = typeof usualPatience

/** Answers the process's exit code. Whatever comes of the swap, the program is started again if that was asked for. */
export async function applyOrder(orderFile: string, patience = usualPatience): Promise<number> {
  const order = orderShape(readJsonFile(orderFile))
  if (!order) {
    log('apply: no job to do', orderFile)
    return 1
  }
  const { version, pid, relaunch, hidden, exe, exeArgs } = order
  const afterwards = relaunch ? `, then reopening${hidden ? ' in the tray' : ''}` : ''
  log(`apply: putting ${version} in (Tavrin ${pid} quitting${afterwards})`)
  const outcome = await applyUpdateJob(order, patience).catch(error => failed(messageOf(error)))
  log(`apply: ${outcome.result}`, version, outcome.error ?? '')
  try {
    writeFileAtomic(order.report, JSON.stringify({ ...outcome, version, at: Date.now() } satisfies UpdateApplyReport))
  } catch (error) {
    log('apply: could not say what was done', error)
  }
  if (relaunch) {
    const again = [...exeArgs, ...(hidden ? ['--tavrin-hidden'] : [])]
    const child = startOrTell(exe, again, { detached: true, stdio: 'ignore' })
    await once(child, 'spawn').catch(error => log('apply: could not open Tavrin again', error))
  }
  return 0
}

const failed = (error: string): Outcome => ({ result: 'failed', error })

async function applyUpdateJob(order: UpdateApplyOrder, patience: Patience): Promise<Outcome> {
  const { file, sha256, asar } = order
  await waitForEnd(order.pid, patience.quit)
  if ((await digestOfFile(file, 'sha256')) !== sha256) return failed('the new app is not as it was downloaded')
  const previous = join(dirname(asar), `app-prev${extname(asar)}`)
  const copy = (step: string, from: string, to: string) =>
    retryFileStep(step, () => copyFileDurably(from, to), patience.retry)
  // A rename needs no room: the new version may have filled the disk as it crashed.
  const takeBack = () =>
    rename(previous, asar).then(
      () => true,
      () => copy('putting the one before back', previous, asar),
    )
  if (!(await copy('keeping the app there now', asar, previous))) return failed('the app there now could not be kept')
  if (!(await copy('writing the new app', file, asar)) || (await digestOfFile(asar, 'sha256')) !== sha256) {
    await takeBack()
    return failed('the new app could not be written')
  }
  const fault = selfTest(order, patience.selftest)
  if (fault) {
    const error = `the new version did not start: ${fault}`
    return (await takeBack())
      ? { result: 'rolledback', error }
      : failed(`${error}; the one before could not be put back`)
  }
  deleteFile(file)
  return { result: 'applied' }
}

async function waitForEnd(pid: number, limitMs: number): Promise<void> {
  const begun = Date.now()
  while (processAlive(pid) && Date.now() - begun < limitMs) await sleep(200)
  const how = processAlive(pid) ? 'is still there after a minute; going on' : `has quit (${Date.now() - begun} ms)`
  log(`apply: Tavrin ${how}`)
  await sleep(400) // its browser lets go a moment later
}

function processAlive(pid: number): boolean {
  try {
    return pid > 0 && pid !== process.pid && process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** Starts the new version once. Answers why it did not load, or null. */
function selfTest({ exe, exeArgs, marker }: UpdateApplyOrder, timeout: number): string | null {
  log('apply: the new app is in; starting it once to see it loads')
  deleteFile(marker)
  const begun = Date.now()
  const { error, signal, status } = spawnSync(exe, [...exeArgs, `--tavrin-selftest=${marker}`], {
    timeout,
    killSignal: 'SIGKILL',
    stdio: 'ignore',
    windowsHide: true,
  })
  if (!existsSync(marker)) return error ? codeOf(error) : signal ? `stopped (${signal})` : `exit ${status}`
  log(`apply: it loads (${Date.now() - begun} ms)`)
  deleteFile(marker)
  return null
}

/** The program that quits, or a virus scanner, may hold a file for a while. */
async function retryFileStep(step: string, work: () => Promise<void>, pauseMs: number): Promise<boolean> {
  for (let tries = 1; ; tries++) {
    try {
      await work()
      if (tries > 1) log(`apply: ${step}: done on try ${tries}`)
      return true
    } catch (error) {
      if (tries === 40) {
        log(`apply: ${step}: failed —`, codeOf(error))
        return false
      }
      await sleep(pauseMs)
    }
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? messageOf(error)

/** A new file takes the old one's place in one step, so a kill leaves one of the two whole. */
async function copyFileDurably(from: string, to: string): Promise<void> {
  const beside = `${to}.new`
  try {
    await overwrite(from, beside)
    // Windows lets nobody replace the archive that this very process runs from, only write into it.
    await rename(beside, to).catch(() => overwrite(from, to))
  } finally {
    await rm(beside, { force: true })
  }
}

/** Writes without emptying the target first, and through to the disk. */
async function overwrite(from: string, to: string): Promise<void> {
  const { size, mode } = await stat(from)
  const target = await open(to, constants.O_WRONLY | constants.O_CREAT, mode)
  try {
    await writeFile(target, createReadStream(from, { highWaterMark: 1 << 20 }))
    await target.truncate(size)
    await target.sync()
  } finally {
    await target.close()
  }
}
