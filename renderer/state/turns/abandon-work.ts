import type { Message } from '../../../shared/conversation'
import { allAnswers } from '../conversations/message-parts'
import { ipcClient } from '../ipc'

/**
 * These messages are replaced, or cut off: what their answers have begun in the background ends. `all`: so does the
 * conversation's other work. Resolves when nothing of it writes any more.
 */
export async function abandonWorkOf(convId: string, gone: Message[], all?: boolean): Promise<void> {
  const answers = allAnswers(gone).map(({ id }) => id)
  await ipcClient.agentsAbandon(convId, answers, all).catch(error => console.error('stopping failed', error))
}
