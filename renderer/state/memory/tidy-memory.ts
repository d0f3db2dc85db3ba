/*
 * Has a model tidy the memory files, either on a timer or when the user asks. Each scheduled run
 * replaces the one that was waiting, and a run that finds a model busy schedules itself again. The
 * tidying flag in the store lets only one run work at a time.
 */
import { fewestFactsToTidy, type TidyResult } from '../../../shared/memory'
import { currentConversation } from '../conversations/choices'
import { refreshMemoryView } from '../conversations/tool-marks'
import { ipcClient } from '../ipc'
import { modelCall } from '../models/light-model'
import { getStoreState, setStoreState } from '../renderer-store'
import { memoryModelFor } from './memory-model'

let tidyTimer: ReturnType<typeof setTimeout> | undefined

const tidyDelay = () => getStoreState().info?.tidyDelayMs ?? 30_000

export function scheduleMemoryTidy(delay = tidyDelay()): void {
  clearTimeout(tidyTimer)
  tidyTimer = setTimeout(() => tidyMemory().catch(error => console.error('tidying memory failed', error)), delay)
}

/** The model has changed memory. Tidying waits longer: after it the change can't be undone any more. */
export function afterMemoryEdit(): void {
  refreshMemoryView()
  scheduleMemoryTidy(2 * tidyDelay())
}

/** The user tidies all files; by itself it takes those that are due, while no model is busy. Null when it didn't run. */
export async function tidyMemory(byHand = false): Promise<TidyResult | null> {
  const state = getStoreState()
  const { settings, streaming, learning } = state
  if (!settings?.memory.enabled || state.tidying || !(byHand || settings.memory.auto)) return null
  if (!byHand && Object.keys({ ...streaming, ...learning }).length > 0) {
    scheduleMemoryTidy()
    return null
  }
  const model = memoryModelFor(settings, currentConversation(state))
  if (!model) return null
  const paths = byHand ? await filesToMerge() : await ipcClient.memoryNeedsTidy()
  // Nothing to do still counts as a run, so this is an empty result and not null.
  if (paths.length === 0) return { changes: [], checked: 0, rejected: 0 }
  // Another run may have begun while the paths were fetched. Nothing is awaited between this check
  // and setting the flag, so two runs can't both pass.
  if (getStoreState().tidying) return null
  setStoreState(() => ({ tidying: true }))
  try {
    const result = await ipcClient.memoryTidy({ ...(byHand && { paths }), model: modelCall(model) })
    if (result.changes.length > 0) refreshMemoryView()
    return result
  } finally {
    // Also reached when the call fails. A flag left standing would turn away every later run.
    setStoreState(() => ({ tidying: false }))
  }
}

async function filesToMerge(): Promise<string[]> {
  const { files } = await ipcClient.memoryList()
  return files.filter(({ lines }) => lines >= fewestFactsToTidy).map(({ path }) => path)
}
