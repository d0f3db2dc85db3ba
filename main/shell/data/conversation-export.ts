import { open, rename, rm } from 'node:fs/promises'
import type { ConversationStore } from './conversation-store'

/**
 * Writes all conversations into one file, without their attachments. One after the other: together they may be longer
 * than any text that fits into memory. Answers their number.
 */
export async function exportConversations(store: ConversationStore, path: string): Promise<number> {
  const temporary = `${path}.part`
  const file = await open(temporary, 'w', 0o600)
  let count = 0
  try {
    await file.write('{\n  "app": "orva",\n  "version": 1,\n  "conversations": [')
    for (const { id } of store.listConversations()) {
      const conversation = store.getConversation(id)
      if (!conversation) continue
      const text = JSON.stringify(conversation, null, 2).replaceAll('\n', '\n    ')
      await file.write(`${count++ > 0 ? ',' : ''}\n    ${text}`)
    }
    await file.write(count > 0 ? '\n  ]\n}\n' : ']\n}\n')
    await file.close()
    await rename(temporary, path)
  } catch (error) {
    await file.close().catch(() => {})
    await rm(temporary, { force: true })
    throw error
  }
  return count
}
