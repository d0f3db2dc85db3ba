import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { ipcClient } from '../ipc'
import { setStoreState } from '../renderer-store'

/** After a failed answer: what was done for it is kept, and its card offers to go on from there. */
export async function offerToGoOn(requestId: string, { variantId }: ReplyTarget): Promise<void> {
  const tasks = await ipcClient.tasksResumable()
  const task = tasks.find(one => one.target.variantId === variantId && (one.left === 'failure' || one.step > 0))
  if (task) setStoreState(({ resumable }) => ({ resumable: { ...resumable, [variantId]: task } }))
  else await ipcClient.tasksForget(requestId)
}
