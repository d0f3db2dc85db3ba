/*
 * Measures what long conversations cost: applying chat events in this process, then, in a started
 * program, opening a chat, scrolling it, the memory that visited chats keep and the frames while
 * an answer streams in. The chats are written to disk before the program starts, so it finds them
 * as saved ones. The steps build on one another: scrolling needs the long chat that the timing
 * left open, and the streamed answer goes into the chat opened last.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { applyChatEvent } from '../renderer/state/turns/events/apply-chat-event'
import { type Conversation, newAnswerMessage, newSentMessage, newVariant } from '../shared/chat/conversation'
import { startProgram } from '../tests/program/program'
import { removeFolder } from '../tests/program/remove-folder'
import { say } from '../tests/program/user'
import { startModelService } from '../tests/services/model'
import { median, ms, row } from './measure'

const answer = '## A heading\n\nSome **words** with `code`, and a list:\n\n- one\n- two\n\n'.repeat(4)

/** What a long conversation costs the window. */
export async function main(): Promise<void> {
  const start = performance.now()
  let variant = newVariant('model', 'Service')
  // Each event is applied to the result of the one before, so the text grows to 500,000 characters
  // and a cost that rises with its length would show.
  for (let i = 0; i < 100_000; i++) variant = applyChatEvent(variant, { type: 'text', delta: 'word ' })
  row('Applying 100,000 chat events', ms(performance.now() - start))

  const root = mkdtempSync(join(tmpdir(), 'bench-chat-'))
  const folder = join(root, 'orva-data/conversations')
  mkdirSync(folder, { recursive: true })
  const others = Array.from({ length: 50 }, (_, i) => `other${i}`)
  for (const chat of [...others.map(id => longChat(id, 200)), longChat('long', 2000)]) {
    writeFileSync(join(folder, `${chat.id}.json`), JSON.stringify(chat))
  }
  const service = await startModelService({ answer: () => `#slow 2 #say ${answer.repeat(400)}` }) // 500 pieces a second
  const settings = { ...service.settings, onboarded: true, introSeen: true, autoTitle: false }
  const program = await startProgram({ root, settings })
  const { page } = program
  try {
    const times: number[] = []
    for (let round = 0; round < 5; round++) {
      await page.reload() // forgets what it has read
      await page.waitForSelector('.sidebar [data-flip="long"]')
      // The function is sent to the page as source text, so it can use nothing else from this
      // module. The same holds for frameTimes.
      times.push(await page.evaluate(timeToRead))
    }
    row('Opening 2,000 messages, until the last can be read', ms(median(times)), '', '200 ms')
    // 300 frames of 400 pixels move up by 120,000 at most.
    row('  scrolling up through them, a frame', ...framesOf(await page.evaluate(frameTimes, { frames: 300, by: -400 })))

    const tools = await page.context().newCDPSession(page)
    const heap = async () => {
      // Collected first, so that only what is still held counts.
      await tools.send('HeapProfiler.collectGarbage')
      return (await tools.send('Runtime.getHeapUsage')).usedSize / 1e6
    }
    await page.setViewportSize({ width: 1240, height: 2400 }) // so that the sidebar draws them all
    const open = async (id: string) => {
      await page.locator(`.sidebar [data-flip="${id}"] .conv-open`).click()
      // longChat uses the id as the title too, and the thread carries it as its label, so this
      // waits for the right chat.
      await page.locator(`.thread[aria-label="${id}"]`).waitFor()
    }
    await open('other0')
    const before = await heap()
    // Reversed, the list ends with other0, so the same chat is on the screen at both readings and
    // the difference is what the others leave behind.
    for (const id of others.reverse()) await open(id)
    row('  memory that 50 more chats of 200 messages keep', `${Math.round((await heap()) - before)} MB`)

    await page.setViewportSize({ width: 1240, height: 820 })
    await say(page, 'Go on')
    // Lets the answer get going, so that the frames fall into the stream.
    await page.waitForTimeout(2000)
    row(
      'An answer at 500 pieces a second, a frame',
      ...framesOf(await page.evaluate(frameTimes, { frames: 600, by: 0 })),
    )
  } finally {
    await program.stop()
    service.stop()
    await removeFolder(root)
  }
}

function framesOf(times: number[]): [string, string, string] {
  return [`${ms(median(times))}, worst ${ms(Math.max(...times))}`, '', 'worst 50 ms']
}

/** Runs in the page: how long after one another its frames come, while the thread moves by so many pixels in each. */
function frameTimes({ frames, by }: { frames: number; by: number }): Promise<number[]> {
  const thread = document.querySelector('.thread')
  const times: number[] = []
  return new Promise(resolve => {
    let last = performance.now()
    const next = () => {
      const now = performance.now()
      // The gap since the last frame: about 16.7 ms on a screen of 60 Hz, and longer when the page
      // was busy.
      times.push(now - last)
      last = now
      if (by) thread?.scrollBy({ top: by, behavior: 'instant' })
      if (times.length < frames) requestAnimationFrame(next)
      else resolve(times)
    }
    requestAnimationFrame(next)
  })
}

/** Runs in the page: from the click to the frame that shows the last answer. */
function timeToRead(): Promise<number> {
  const start = performance.now()
  // The click comes after the clock has started, so the work done inside its handler counts.
  document.querySelector<HTMLElement>('.sidebar [data-flip="long"] .conv-open')?.click()
  return new Promise(resolve => {
    const look = () => {
      // Looks once at once, then in each frame, until the text that only the last answer has is
      // there.
      if (document.querySelector('.thread')?.textContent?.includes('The end.')) resolve(performance.now() - start)
      else requestAnimationFrame(look)
    }
    look()
  })
}

function longChat(id: string, messages: number): Conversation {
  // Half as many rounds as messages, each giving a question and its answer. For 2,000 messages the
  // last i is 999, and that reply says "The end.", which timeToRead looks for.
  const list = Array.from({ length: messages / 2 }, (_, i) => {
    const reply = newAnswerMessage('model', 'Service')
    const text = i === messages / 2 - 1 ? 'The end.' : answer
    reply.variants[0].parts.push({ type: 'text', text })
    reply.variants[0].status = 'done'
    return [newSentMessage({ text: `Question ${i}` }), reply]
  }).flat()
  const modelRef = { providerId: 'service', model: 'model' }
  return { id, title: id, createdAt: 0, updatedAt: messages, messages: list, folders: [], modelRef }
}
