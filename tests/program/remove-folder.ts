import { rm } from 'node:fs/promises'

/** Deletes a data folder. The browser still writes into it for a moment after its program has gone. */
export function removeFolder(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
}
