import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { applyChatEvent } from '../renderer/state/turns/apply-chat-event'
import { type Conversation, newAnswerMessage, newSentMessage, newVariant } from '../shared/conversation'
import { startProgram } from '../tests/program/program'
import { removeFolder } from '../tests/program/remove-folder'
import { median, ms, row } from './measure'

const answer = '## A heading\n\nSome **words** with `code`, and a list:\n\n- one\n- two\n\n'.repeat(4)

/** What a long conversation costs the window. */
export async function main(): Promise<void> {
  const start = performance.now()
  let variant = newVariant('model', 'Service')
  for (let i = 0; i < 100_000; i++) variant = applyChatEvent(variant, { type: 'text', delta: 'word ' })
  row('Applying 100,000 chat events', ms(performance.now() - start))

  const root = mkdtempSync(join(tmpdir(), 'bench-chat-'))
  const folder = join(root, 'orva-data/conversations')
  mkdirSync(folder, { recursive: true })
  for (const chat of [longChat('long', 2000), longChat('other', 2)]) {
    writeFileSync(join(folder, `${chat.id}.json`), JSON.stringify(chat))
  }
  const program = await startProgram({ root, settings: { onboarded: true, introSeen: true } })
  try {
    const times: number[] = []
    for (let round = 0; round < 5; round++) {
      await program.page.reload() // forgets what it has read
      await program.page.waitForSelector('.sidebar [data-flip="long"]')
      times.push(await program.page.evaluate(timeToRead))
    }
    row('Opening 2,000 messages, until the last can be read', ms(median(times)), '', '200 ms')
  } finally {
    await program.stop()
    await removeFolder(root)
  }
}

/** Runs in the page: from the click to the frame that shows the last answer. */
function timeToRead(): Promise<number> {
  const start = performance.now()
  document.querySelector<HTMLElement>('.sidebar [data-flip="long"] .conv-open')?.click()
  return new Promise(resolve => {
    const look = () => {
      if (document.querySelector('.thread')?.textContent?.includes('The end.')) resolve(performance.now() - start)
      else requestAnimationFrame(look)
    }
    look()
  })
}

function longChat(id: string, messages: number): Conversation {
  const list = Array.from({ length: messages / 2 }, (_, i) => {
    const reply = newAnswerMessage('model', 'Service')
    const text = i === messages / 2 - 1 ? 'The end.' : answer
    reply.variants[0].parts.push({ type: 'text', text })
    reply.variants[0].status = 'done'
    return [newSentMessage({ text: `Question ${i}` }), reply]
  }).flat()
  const modelRef = { providerId: 'service', model: 'model' }
  return { id, title: id, createdAt: 0, updatedAt: Date.now(), messages: list, folders: [], modelRef }
}
