import type { Net } from '../../../../desktop'
import type { KilnorInstallJob } from '../../../../shared/models/kilnor'

/** What every step of an install works with. */
export interface InstallRun {
  /** The user has stopped it, or the program ends. */
  signal: AbortSignal
  fetch: Net['fetch']
  /** Changes what the user sees of the job. */
  show(fields: Partial<KilnorInstallJob>): void
  /** Ending it is part of stopping, and is waited for. */
  onStop(end: () => Promise<void>): void
}

/** For `show`: what is told of a download, taken away. */
export const noDownload = { received: undefined, total: undefined, via: undefined }

/** A step has failed in a way that the user can do something about. */
export class KilnorInstallError extends Error {
  constructor(
    message: string,
    readonly hint?: string,
  ) {
    super(message)
  }
}
