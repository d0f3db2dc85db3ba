/*
 * Starts the update that lies ready in the folder, either by swapping the program's archive or by
 * running a downloaded installer. The pending record decides which, and both ways end in one start
 * step that can write a description to a file instead of starting anything. A caller gets true
 * once that step has gone through and should then let the program end, since the started process
 * waits for that.
 */
import { existsSync, writeFileSync } from 'node:fs'
import type { App } from '../../../desktop'
import { log } from '../../shell'
import type { UpdateConfig } from '../config'
import { ownFiles, type PendingUpdate, type UpdateFolder } from '../update-folder'
import type { UpdateApplyOrder } from './apply'

/** What happens when the new version is in. */
export type Afterwards = 'on quit' | 'then reopening' | 'then reopening in the tray'

/** Starts the process that puts the pending update in. That waits for this one to end. */
export class Installer {
  /** No second install follows in the same run. */
  started = false

  constructor(
    private readonly config: UpdateConfig,
    private readonly folder: UpdateFolder,
    private readonly app: Pick<App, 'startProgram'>,
  ) {}

  /** False when nothing whole lies ready, or it can't be started. */
  async installUpdate(afterwards: Afterwards): Promise<boolean> {
    // The getter reads the record from disk at each use, so one copy is taken and used throughout.
    const { pending } = this.folder
    if (!pending || this.started) return false
    // Set before the first await: a second call that comes while the installer's digest is being
    // computed returns false instead of starting it twice.
    this.started = true
    try {
      this.started =
        pending.kind === 'app' ? this.startAppSwap(pending, afterwards) : await this.startInstaller(pending, afterwards)
    } catch (error) {
      // Cleared again, as with a false result, so that a later call may try anew.
      this.started = false
      log(`update: could not ${pending.kind === 'app' ? 'write what to put in' : 'start the installer'}`, error)
    }
    return this.started
  }

  private async startInstaller(pending: PendingUpdate, afterwards: Afterwards): Promise<boolean> {
    if (!(await this.folder.holds(pending))) return false // its check may be days old
    const { version } = pending
    const file = this.folder.pathOf(pending.file)
    // Both ways of reopening give the same arguments here; only the archive swap tells the tray
    // apart.
    const args = afterwards === 'on quit' ? ['/S'] : ['/S', '--relaunch']
    log('update: installing', version, `(${afterwards})`)
    return this.start(file, args, { kind: 'installer', file, args, version })
  }

  private startAppSwap(pending: PendingUpdate, afterwards: Afterwards): boolean {
    const { folder } = this
    const { archive, dryRun, exe, exeArgs } = this.config
    const { version, sha256, attempts = 0 } = pending
    const file = folder.pathOf(pending.file)
    // Only the file's presence is looked at here; its sha256 goes along in the order.
    if (!existsSync(file) || !(archive || dryRun)) return false
    const job: UpdateApplyOrder = {
      ...{ pid: process.pid, file, sha256, asar: archive ?? '', exe, exeArgs, version },
      marker: folder.pathOf(ownFiles.marker),
      report: folder.pathOf(ownFiles.report),
      relaunch: afterwards !== 'on quit',
      ...(afterwards === 'then reopening in the tray' && { hidden: true }),
    }
    // Written before the start, because the new process is given nothing but the path of this
    // order.
    folder.write(ownFiles.order, job)
    // Counted before the start, so a swap that dies without a report counts too. From 0 it goes to
    // 1, then 2, and at 2 restore.ts gives the archive up for the installer.
    folder.write(ownFiles.pending, { ...pending, attempts: attempts + 1 })
    const args = [...exeArgs, `--tavrin-apply=${folder.pathOf(ownFiles.order)}`]
    log('update: putting the app of', version, `in (${afterwards})`)
    return this.start(exe, args, { kind: 'app', exe, args, job, version })
  }

  private start(program: string, args: string[], what: Pick<PendingUpdate, 'kind'> & Record<string, unknown>): true {
    if (this.config.dryRun) writeFileSync(this.config.dryRun, JSON.stringify(what))
    else this.app.startProgram(program, args, { hidden: what.kind === 'app' })
    // Failure is told by throwing, which installUpdate turns into false.
    return true
  }
}
