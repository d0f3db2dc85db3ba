/*
 * Times the saving of one conversation of 2,000 messages through the store, against
 * write-file-atomic with the same object. The conversation is built once, outside the timed part,
 * and both sides write into the same temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import writeFileAtomic from 'write-file-atomic'
import { openStores } from '../main/shell'
import { type Conversation, newAnswerMessage, newSentMessage } from '../shared/chat/conversation'
import { ms, race, row, times } from './measure'

const question = 'How does the index stay in step with the files? 请用中文回答。'
const answer = 'Every save renames a file into place. '.repeat(60)

/** Saving one long conversation, beside the library that most programs write their files with. */
export async function main(): Promise<void> {
  const dir = mkdtempSync(join(tmpdir(), 'bench-save-'))
  const { conversations } = openStores(dir)
  const conversation = longConversation(2000)
  const { ours, theirs } = await race(30, {
    ours: () => conversations.saveConversation(conversation),
    // The library takes text, so turning the conversation into JSON belongs to its time.
    theirs: () => writeFileAtomic.sync(join(dir, 'other.json'), JSON.stringify(conversation)),
  })
  const size = (JSON.stringify(conversation).length / 1e6).toFixed(1)
  row(`Saving 2,000 messages (${size} MB)`, ms(ours), `${times(ours, theirs)} write-file-atomic`)
  // The store's files lie in this folder, so the index is written before the folder goes.
  conversations.flushIndex()
  rmSync(dir, { recursive: true })
}

function longConversation(messages: number): Conversation {
  // Each round gives a question and its answer: 2,000 messages are 1,000 pairs, made into one list
  // by flat.
  const list = Array.from({ length: messages / 2 }, () => {
    const reply = newAnswerMessage('model', 'Service')
    reply.variants[0]?.parts.push({ type: 'text', text: answer })
    return [newSentMessage({ text: question }), reply]
  }).flat()
  const modelRef = { providerId: 'service', model: 'model' }
  return { id: 'long-one', title: 'Long', createdAt: 0, updatedAt: 0, messages: list, folders: [], modelRef }
}
