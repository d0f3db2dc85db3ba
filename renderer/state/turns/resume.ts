import type { ReplyTarget } from '../../../shared/chat'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { without } from '../without'

/** Goes on with an answer that was cut off. False when that is no longer possible. */
export async function resumeTask(_target: ReplyTarget): Promise<boolean> {
  return false
}

export function forgetResumable(variantId: string): void {
  const task = getStoreState().resumable[variantId]
  if (!task) return
  setStoreState(({ resumable }) => ({ resumable: without(resumable, variantId) }))
  ipcClient.tasksForget(task.requestId).catch(() => {}) // it would only be offered once more
}

export function forgetResumableOf(convId: string): void {
  for (const [variantId, task] of Object.entries(getStoreState().resumable)) {
    if (task.target.convId === convId) forgetResumable(variantId)
  }
}
