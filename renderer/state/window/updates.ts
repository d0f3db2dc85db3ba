/*
 * Mirrors the main process's update state in the store and starts the installation. The news, the
 * first fetch and a check by hand all go through the same function.
 */
import { translate } from '../../../shared/texts/translate'
import type { UpdateState } from '../../../shared/updates'
import { cleanIpcError, ipcClient } from '../ipc'
import { askConfirm } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { showToast } from '../toasts'

export function followUpdates(): void {
  // Subscribed before asking, so that no change falls between the two.
  ipcClient.onUpdateChanged(take)
  ipcClient.updateState().then(take, () => {}) // the next change brings it
}

export function checkForUpdate(): void {
  ipcClient.updateCheck().then(take, () => {}) // its failures come in the state
}

/**
 * A state without an updated note keeps the last one, so the note outlives the states that follow
 * it.
 */
function take(update: UpdateState): void {
  setStoreState(({ lastUpdatedNote }) => ({ update, lastUpdatedNote: update.updated ?? lastUpdatedNote }))
}

/** Asks first when answers would be cut off. */
export async function installUpdateAndRestart(): Promise<void> {
  const running = Object.keys(getStoreState().streaming).length
  const yes =
    running === 0 ||
    (await askConfirm({
      title: translate('现在重启更新？'),
      message: translate('还有 {0} 个任务正在进行，重启会中断它们。', running),
      okText: translate('重启更新'),
    }))
  if (!yes) return
  // A rejected call is turned into the same shape as a reported failure, so both end in one toast.
  const { ok, error } = await ipcClient.updateInstall().catch(failure => ({ ok: false, error: cleanIpcError(failure) }))
  if (!ok) showToast(error || translate('没能开始更新，稍后再试'), 'error')
}
