import { cleanIpcError, loadSchedules, showToast } from '../state'

/** Waits for a change of the tasks, tells why it was refused, and reads the list again. True when it was made. */
export async function changeTask(request: Promise<unknown>): Promise<boolean> {
  const answer = await request.catch(failure => ({ error: cleanIpcError(failure) }))
  const error = (answer as { error?: string } | undefined)?.error
  if (error) showToast(error.replace(/^Error: /, ''), 'error')
  await loadSchedules()
  return !error
}
