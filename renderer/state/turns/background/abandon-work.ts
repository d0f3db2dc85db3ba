import type { MessageVariant } from '../../../../shared/chat/conversation'
import { ipcClient } from '../../ipc'

/**
 * These answers are replaced, or cut off: what they have begun in the background ends. `all`: so does the conversation's
 * other work. Resolves when nothing of it writes any more.
 */
export async function abandonWorkOf(convId: string, gone: MessageVariant[], all?: boolean): Promise<void> {
  abandonOrdersOf(convId, gone)
  const answers = gone.map(({ id }) => id)
  await ipcClient.agentsAbandon(convId, answers, all).catch(error => console.error('stopping failed', error))
}

/** Their pictures and videos that still wait for a place at a service would be paid for, and not be wanted. */
export function abandonOrdersOf(convId: string, gone: MessageVariant[]): void {
  const answers = gone.map(({ id }) => id)
  ipcClient.genBgAbandon(convId, answers).catch(error => console.error('taking back orders failed', error))
}
