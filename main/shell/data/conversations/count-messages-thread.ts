/** What the thread runs that counts the messages of many conversations. */
import { dayKey } from '../../../../shared/basics/format'
import { jsonIn } from '../../../../shared/basics/values'
import { allMessages } from '../../../../shared/chat/conversation'
import { conversationShape } from '../../../../shared/chat/conversation-shape'
import { textOfFile } from '../../disk/look'
import { goesOn, workOn } from '../../work-on'
import type { MessageCounts } from './conversation-stats'

function countMessages(file: string): MessageCounts {
  // The counts start from nothing for each file, so a file that yields no conversation still gives
  // zero replies and no days.
  goesOn()
  const counts: MessageCounts = { replies: 0, days: {} }
  const conversation = conversationShape(jsonIn(textOfFile(file) ?? '')) // a damaged file has nothing to count
  for (const message of allMessages(conversation?.messages ?? [])) {
    if (message.role === 'assistant') {
      // An answer with three variants adds 3 to the replies and nothing to the days, which count
      // what the user sent.
      counts.replies += message.variants.length
      continue
    }
    // A message without a time of its own counts on the day its conversation began, and with
    // neither on the day of time 0.
    const day = dayKey(message.createdAt ?? conversation?.createdAt ?? 0)
    counts.days[day] = (counts.days[day] ?? 0) + 1
  }
  return counts
}

const works = { countMessages: (files: string[]) => files.map(countMessages) }

export type CountWorks = typeof works

workOn(works)
