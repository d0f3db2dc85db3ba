import { join } from 'node:path'
import { shape } from '../../../../shared/basics/shape'
import {
  isSameSize,
  type KilnorInstallJob,
  type KilnorInstallOptions,
  kilnorQuantizations,
} from '../../../../shared/models/kilnor'
import { Slots } from '../../../../shared/pacing/slots'
import { translate } from '../../../../shared/texts/translate'
import { errorMessage } from '../../../models'
import { deleteFile, log, readJsonFile, samePath, writeFileAtomic } from '../../../shell'
import type { KilnorEngine } from '../engine'
import { type InstallRun, KilnorInstallError } from './install-run'

type KilnorPendingInstall = Pick<KilnorInstallJob, 'options' | 'update' | 'startedAt'>

const { text, number, flag, or } = shape
const pendingShape = shape.record<KilnorPendingInstall>({
  options: shape.record({ root: text, model: text, images: or(flag, true) }, { context: number }),
  update: or(flag, false),
  startedAt: stored => number(stored) ?? Date.now(),
})

/** Installs, updates and changes of size, one at a time. One that doesn't finish can be taken up, also in a later run. */
export class InstallJobs {
  /** The one that runs, or the last one. */
  job: KilnorInstallJob | undefined
  private current: { stop: AbortController; endProcess?(): Promise<void> } | undefined
  private readonly queue = new Slots(1)
  /** Lies there from a job's start until it has succeeded. */
  private readonly pendingFile: string

  constructor(private readonly engine: KilnorEngine) {
    this.pendingFile = join(engine.around.dataDir, 'kilnor-job.json')
    this.restoreInterruptedInstall()
  }

  private restoreInterruptedInstall(): void {
    const pending = pendingShape(readJsonFile(this.pendingFile))
    const { installed } = this.engine.installation
    const finished = ({ options, update }: KilnorPendingInstall) =>
      !update && installed && isSameSize(options, installed) && samePath(options.root, installed.root)
    if (!pending || finished(pending)) {
      this.dropPending()
      return
    }
    const error = translate('上次的安装没有装完：已经下载的部分留着，继续时接着下')
    this.job = { ...pending, stage: 'setup', running: false, stopped: true, error }
    log('kilnor: an install that did not finish, to go on with:', pending.options)
  }

  /** Returns at once. How it goes is told by `job`. */
  start(options: KilnorInstallOptions, update: boolean): void {
    if (this.job?.running) return
    if (!kilnorQuantizations.some(size => isSameSize(size, options))) {
      throw new Error(translate('不认识的大小：{0}', options.model))
    }
    const pending = { options, update, startedAt: Date.now() }
    this.job = { ...pending, stage: 'fetch', running: true }
    this.engine.server.error = undefined
    try {
      writeFileAtomic(this.pendingFile, JSON.stringify(pending))
    } catch {
      // A later run then doesn't offer to go on. What was downloaded is used all the same.
    }
    this.engine.tell()
    log('kilnor: installing', { ...options, update })
    const run = this.newRun()
    // A job that was forgotten may still wait for a command in the same folder.
    void this.queue.use(() => this.carryOut(pending, run))
  }

  private newRun(): InstallRun {
    const current: NonNullable<InstallJobs['current']> = { stop: new AbortController() }
    this.current = current
    return {
      signal: current.stop.signal,
      fetch: this.engine.around.fetch,
      onStop: end => {
        current.endProcess = end
      },
      show: fields => {
        if (this.current !== current || !this.job) return
        this.job = { ...this.job, ...fields }
        this.engine.tellSoon()
      },
    }
  }

  private async carryOut({ options, update }: KilnorPendingInstall, run: InstallRun): Promise<void> {
    try {
      const { installKilnor } = await import('./pipeline')
      await installKilnor(this.engine, options, update, run)
      this.dropPending()
      run.show({ stage: 'done', running: false, error: undefined, hint: undefined, line: '' })
    } catch (failure) {
      const stopped = run.signal.aborted
      const error = stopped ? translate('已停止：已经下载的部分留着，继续时接着下') : errorMessage(failure)
      const hint = failure instanceof KilnorInstallError ? failure.hint : this.job?.hint
      run.show({ running: false, stopped, error, hint: stopped ? undefined : hint })
      log('kilnor: install stopped:', stopped ? 'by you' : error)
    }
    this.engine.tell()
  }

  /** Downloads and the engine's setup end at once. A command that prepares Python is let finish. */
  async cancel(): Promise<void> {
    if (!this.job?.running) return
    this.current?.stop.abort()
    await this.current?.endProcess?.()
  }

  forget(): void {
    this.job = undefined
    this.current = undefined
    this.dropPending()
  }

  private dropPending(): void {
    try {
      deleteFile(this.pendingFile)
    } catch {
      // The next run sees from the record whether it has finished.
    }
  }
}
