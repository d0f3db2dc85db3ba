/*
 * Sends texts of about 3 MB through the running program, as answers and as pastes, and reports the
 * longest hold of the window and of the main process for each. measure opens a chat, resets the
 * main process watch and runs one case inside longestHold. Each case sends its message, waits
 * until the answer is saved, then leaves the chat and opens it again, so both the streaming and
 * the drawing of the finished text count.
 */
import type { Page } from 'playwright-core'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { answerEnded, openNewestChat, startChat } from '../tests/program/user'
import { floodText } from '../tests/services/answer'
import { startModelService } from '../tests/services/model'
import { ms, row } from './measure'
import { watchMain } from './watch'

const size = 3_000_000
/**
 * Rounds up, so a text has at least size characters and goes over by less than one repeat.
 */
const many = (text: string) => text.repeat(Math.ceil(size / text.length))

/** What a model that is stuck writes. */
const answers: Record<string, string> = {
  paragraphs: many('The lake lay **still**, and [nothing](https://a.test) moved. 湖面很静。\n\n'),
  'one list': floodText(size),
  'one table': `| a | b |\n|---|---|\n${many('| The lake lay still | 12 |\n')}`,
  'one word': many('a'),
  'one Chinese line': many('湖面很静，什么都没有动。'),
  code: `\`\`\`js\n${many('const value = compute(one, "two") // three\n')}\`\`\``,
  'one line of code': `\`\`\`js\n${many('a')}\n\`\`\``,
}

/**
 * The Chinese text is cut to a million characters, as each takes three bytes in UTF-8 and the
 * clipboard text should be 3 MB too.
 */
const pastes: Record<string, string> = {
  'one word': many('a'),
  'a log': many('2026-01-01 12:00:00 INFO the lake lay still\n'),
  Chinese: many('湖面很静，什么都没有动。').slice(0, size / 3),
}

/** Texts of millions of characters, answered and pasted: the longest time in which the window takes no key. */
export async function main([only = '']: string[]): Promise<void> {
  // ask sends the name of an answer as the message, and that name finds the text here. A paste
  // matches no name and gets the short answer.
  const service = await startModelService({ answer: asked => inPieces(answers[asked] ?? 'Read.') })
  const watch = watchMain()
  const program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, autoTitle: false, language: 'en' },
    env: watch.env,
  })
  const { page } = program
  const measure = async (what: string, act: () => Promise<unknown>) => {
    // Compared with the whole label, so the argument "pasted" runs just the pastes.
    if (!what.includes(only)) return
    await startChat(page)
    watch.reset()
    const held = await longestHold(page, act)
    const mainHeld = watch.longestPause()
    row(what, `window held ${ms(held)}`, `main process ${ms(mainHeld)}`, '1000 ms; 100 ms')
  }
  try {
    page.setDefaultTimeout(60_000)
    for (const name of Object.keys(answers))
      await measure(`An answer of 3 MB, opened again: ${name}`, () => ask(program, name))
    for (const [name, text] of Object.entries(pastes))
      await measure(`3 MB pasted and sent: ${name}`, () => paste(program, text))
  } finally {
    await program.stop()
    service.stop()
    watch.stop()
  }
}

/** In large pieces: five letters at a time it would take minutes. */
function inPieces(text: string): string {
  // JSON turns line breaks into \n, so each event stays on one line.
  const event = (content: string) => `#line data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`
  // The s flag lets the dot match line breaks too, which would otherwise be lost. 3,000,000
  // characters make 750 pieces.
  return `#open ${(text.match(/.{1,4000}/gs) ?? []).map(piece => `#wait 3 ${event(piece)}`).join(' ')}`
}

async function ask({ page }: RunningProgram, name: string): Promise<void> {
  await page.locator('.composer textarea').fill(name)
  await sendAndOpenAgain(page)
}

async function paste({ page }: RunningProgram, text: string): Promise<void> {
  // The page may not write to the clipboard until this is granted.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(copied => navigator.clipboard.writeText(copied), text)
  await page.locator('.composer textarea').press('Control+v')
  await page.keyboard.type(' What is this?')
  await sendAndOpenAgain(page)
  // After the chat is open again, the message is unfolded, opened in its editor and given one key,
  // so these count as well.
  await page.locator('.user-more').click()
  // dispatchEvent does not wait for the button to be visible, as click would.
  await page.locator('.user-foot .icon-btn').nth(1).dispatchEvent('click')
  await page.locator('.msg-editor textarea').press('a')
}

async function sendAndOpenAgain(page: Page): Promise<void> {
  await page.keyboard.press('Enter')
  await page.locator('.msg-assistant .foot-actions').waitFor({ state: 'attached' })
  await answerEnded(page)
  await page.waitForTimeout(1000) // it is saved
  await startChat(page)
  await openNewestChat(page)
  await page.locator('.msg-assistant').waitFor()
}

async function longestHold(page: Page, act: () => Promise<unknown>): Promise<number> {
  // A timer in the page notes the gap between its ticks. While the page is busy no tick comes, so
  // a block of 400 ms shows as a gap of about that length. The object lives in the page and is
  // lost if act reloads it.
  const watch = await page.evaluateHandle(() => {
    const seen = { last: performance.now(), longest: 0, timer: 0 }
    seen.timer = window.setInterval(() => {
      seen.longest = Math.max(seen.longest, performance.now() - seen.last)
      seen.last = performance.now()
    }, 10)
    return seen
  })
  await act()
  // Leaves time for late work, and for the tick that ends the last gap.
  await page.waitForTimeout(1000)
  return await watch.evaluate(({ longest, timer }) => {
    clearInterval(timer)
    return longest
  })
}
