/*
 * Holds the update state that the pages see and leads it from a check through the choice of a file
 * to a finished download. What the last run left is restored first, and each check waits for that.
 * Every change goes through one setter that can also tell the pages, and errors of a check or
 * download become state instead of reaching the caller.
 */
import { translate } from '../../shared/texts/translate'
import type { UpdateState } from '../../shared/updates'
import { errorMessage } from '../models'
import { log } from '../shell'
import { type Choice, chooseFile } from './release/choose-file'
import { fetchRelease } from './release/fetch-release'
import { type FoundManifest, newestUpdateManifest, type ReleaseSite, type UpdateManifest } from './release/manifest'
import { restoreUpdateState, rolledBack } from './restore'
import type { UpdateFolder } from './update-folder'
import { isNewer } from './versions'

/**
 * The least time between two progress messages to the pages.
 */
const progressEveryMs = 300

/** Finds a newer version and has it ready. Whatever fails ends in the state, with words for the user. */
export class Updater {
  state: UpdateState
  /** Checks and downloads that have failed in a row. */
  failures = 0
  /** Nothing else touches the folder before what the last run left has been read. */
  readonly restored: Promise<void>
  private checking: Promise<void> | null = null
  /**
   * Set only while a download runs, so cancelling at other times does nothing.
   */
  private download: AbortController | null = null

  constructor(
    private readonly site: ReleaseSite,
    private readonly folder: UpdateFolder,
    private readonly tell: (state: UpdateState) => void,
  ) {
    this.state = { phase: 'idle', current: site.current, ...(!site.config.armed && { fromSource: true }) }
    this.restored = restoreUpdateState(folder, site.current).then(
      found => this.set(found),
      error => log('update: restore failed', error),
    )
  }

  set(fields: Partial<UpdateState>, quiet = false): void {
    // A field given as undefined overwrites the old value, which is how errors and versions are
    // cleared. A quiet change is kept too, and anyone who asks for the state sees it.
    this.state = { ...this.state, ...fields }
    if (!quiet) this.tell(this.state)
  }

  /** One at a time. Ends when the download has ended too. */
  runUpdateCheck(byHand: boolean): Promise<void> {
    if (byHand && this.checking) this.tell(this.state) // one that began by itself has not shown that it runs
    // A call during a running check gets that check's promise, and its own byHand has no effect on
    // it.
    this.checking ??= this.check(byHand).finally(() => (this.checking = null))
    return this.checking
  }

  cancelDownload(): void {
    this.download?.abort()
  }

  private async check(byHand: boolean): Promise<void> {
    await this.restored
    // Checking again could lead to a download, which would clear away the update that is ready.
    if (this.state.phase === 'ready') return
    this.set({ phase: 'checking', error: undefined }, !byHand)
    try {
      await this.follow(await newestUpdateManifest(this.site, byHand), byHand)
    } catch (error) {
      log('update: check failed', errorMessage(error))
      this.failures++
      // A background failure returns to "idle" and keeps the error text; only a check by hand
      // shows the error phase.
      this.set({ phase: byHand ? 'error' : 'idle', error: errorMessage(error), checkedAt: Date.now() })
    }
  }

  private async follow(found: FoundManifest, byHand: boolean): Promise<void> {
    const { current, config } = this.site
    const { version, notes, date } = found.manifest
    if (!isNewer(version, current)) {
      if (byHand) log('update: checked by hand:', version, `is the newest (${found.source})`)
      return this.settle({ phase: 'latest', version: undefined, notes: undefined })
    }
    // Looked at before a file is chosen, so a version that was taken back is not downloaded again.
    if (this.folder.blocked.rolledback.includes(version)) return this.settle(rolledBack(version, current))
    const choice = chooseFile(this.site, this.folder, found, byHand)
    if ('urls' in choice) return this.fetch(found.manifest, choice)
    if (choice.way === 'stuck') {
      return this.settle({
        phase: 'error',
        error: translate('新版本 {0} 没能自动换上，点「检查更新」再试一次', version),
      })
    }
    this.settle({ phase: 'available', version, notes, date, manual: true, page: config.page })
  }

  private async fetch(manifest: UpdateManifest, choice: Extract<Choice, { urls: string[] }>): Promise<void> {
    const { version, notes, date } = manifest
    const total = choice.file.size
    // Uses set, not settle: the count of failures must outlast the start of a download, or
    // repeated download failures would never lengthen the wait.
    this.set({ phase: 'downloading', version, notes, date, manual: false, received: 0, total, checkedAt: Date.now() })
    this.download = new AbortController()
    const { signal } = this.download
    let toldAt = 0
    const onProgress = (received: number) => {
      // After a message at 0 ms, one at 100 ms stays quiet and one at 350 ms is told. The last
      // one, with everything received, is always told.
      const quiet = received < total && Date.now() - toldAt < progressEveryMs
      if (!quiet) toldAt = Date.now()
      this.set({ received }, quiet)
    }
    try {
      await fetchRelease(this.folder, manifest, choice, { fetch: this.site.fetch, signal, onProgress })
      // By now the pending record is written, so an install that follows "ready" finds it.
      this.settle({ phase: 'ready', received: total })
    } catch (failure) {
      const error = signal.aborted ? translate('已取消') : errorMessage(failure)
      log('update: download failed', error)
      // Cancelling is no failure and does not put off the next check.
      if (!signal.aborted) this.failures++
      this.set({ phase: 'error', error })
    }
    this.download = null
  }

  private settle(outcome: Partial<UpdateState>): void {
    // Any outcome that is settled, even "stuck" or a version taken back, ends the row of failures,
    // since the check itself worked.
    this.failures = 0
    this.set({ ...outcome, checkedAt: Date.now() })
  }
}
