/*
 * Starts the program twice, on 10,000 conversations and on 100, and measures the same scrolling
 * and the same typed search in both. The two runs follow each other, each in a folder of its own,
 * and the rows set their medians side by side. The measuring functions run inside the page, so
 * their times hold no round trip to this process.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startProgram } from '../tests/program/program'
import { removeFolder } from '../tests/program/remove-folder'
import { median, ms, row, times } from './measure'
import { fillWithConversations } from './start.bench'

interface Costs {
  scroll: number[]
  find: number[]
}

/** Scrolling through 10,000 conversations and finding a word in them, beside the same with 100. */
export async function main(): Promise<void> {
  const many = await costsOf(10_000)
  const few = await costsOf(100)
  const say = (what: string, key: keyof Costs) =>
    row(
      what,
      `${ms(median(many[key]))}, worst ${ms(Math.max(...many[key]))}`,
      `${times(median(many[key]), median(few[key]))} as long as with 100`,
    )
  say('A frame of scrolling, 10,000 conversations', 'scroll')
  say('A letter of a search in them', 'find')
}

async function costsOf(count: number): Promise<Costs> {
  const root = mkdtempSync(join(tmpdir(), 'bench-sidebar-'))
  // The conversations must lie there before the program starts on this root.
  fillWithConversations(join(root, 'orva-data'), count)
  const program = await startProgram({ root, settings: { onboarded: true, introSeen: true } })
  try {
    const { page } = program
    await page.waitForSelector('.conv')
    // Playwright sends the function as source text, so scrollThrough and search can use nothing
    // from this module.
    const scroll = await page.evaluate(scrollThrough)
    await page.keyboard.press('Control+k')
    await page.waitForSelector('.palette input')
    return { scroll, find: await page.evaluate(search) }
  } finally {
    await program.stop()
    await removeFolder(root)
  }
}

/** Runs in the page: how long each frame took while the list went by, 300 px a frame. */
async function scrollThrough(): Promise<number[]> {
  const list = document.querySelector('.sb-list')
  const frames: number[] = []
  let last = await new Promise(requestAnimationFrame)
  for (let i = 0; i < 120; i++) {
    // Sixty steps down and sixty back up, 18,000 px each way.
    list?.scrollBy(0, i < 60 ? 300 : -300)
    const now = await new Promise(requestAnimationFrame)
    frames.push(now - last)
    last = now
  }
  return frames
}

/** Runs in the page: from each letter to the frame that shows what was found. */
async function search(): Promise<number[]> {
  const noted: number[] = []
  // Seven letters, the space included, give seven times. Each stays in the field, so the query
  // grows towards a title that only the large set has.
  for (const letter of '对话 1234') {
    const pressed = performance.now()
    document.execCommand('insertText', false, letter)
    await new Promise<void>(shown => {
      requestAnimationFrame(() => {
        // An animation frame callback runs before its frame is drawn. The message posted from it
        // arrives as a task of its own afterwards, so the drawing counts too.
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => shown()
        port2.postMessage(null)
      })
    })
    noted.push(performance.now() - pressed)
  }
  return noted
}
