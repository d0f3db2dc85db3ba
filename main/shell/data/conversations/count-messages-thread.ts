/** What the thread runs that counts the messages of many conversations. */
import { parentPort, workerData } from 'node:worker_threads'
import { dayKey } from '../../../../shared/basics/format'
import { jsonIn } from '../../../../shared/basics/values'
import { allMessages } from '../../../../shared/chat/conversation'
import { conversationShape } from '../../../../shared/chat/conversation-shape'
import { textOfFile } from '../../disk/look'
import type { MessageCounts } from './conversation-stats'

function countMessages(file: string): MessageCounts {
  const counts: MessageCounts = { replies: 0, days: {} }
  const conversation = conversationShape(jsonIn(textOfFile(file) ?? '')) // a damaged file has nothing to count
  for (const message of allMessages(conversation?.messages ?? [])) {
    if (message.role === 'assistant') {
      counts.replies += message.variants.length
      continue
    }
    const day = dayKey(message.createdAt ?? conversation?.createdAt ?? 0)
    counts.days[day] = (counts.days[day] ?? 0) + 1
  }
  return counts
}

const files: string[] = workerData
parentPort?.postMessage(files.map(countMessages))
