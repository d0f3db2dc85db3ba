/*
 * Starts the program on a temporary folder filled with conversations, puts the same long text into
 * its message box and into a plain textarea, and types into one after the other. `prepare` must
 * run first, as it adds the plain field and the listener whose times `typeInto` reads from
 * `window.noted`. The two medians are then set side by side.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startProgram } from '../tests/program/program'
import { removeFolder } from '../tests/program/remove-folder'
import { median, ms, row, times } from './measure'
import { fillWithConversations } from './start.bench'

const keys = 80

/** A key press in a message box that holds 100 kB, beside the same text in a bare field of the browser. */
export async function main(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'bench-typing-'))
  fillWithConversations(join(root, 'orva-data'), 10_000)
  const program = await startProgram({ root, settings: { onboarded: true, introSeen: true } })
  try {
    const { page } = program
    // 44 characters a line, 2300 times, make 101,200.
    await page.evaluate(prepare, '    const value = compute(one, two) // 一行代码\n'.repeat(2300))
    const ours = await typeInto(page, '.composer textarea')
    const theirs = await typeInto(page, '#bare')
    const worst = Math.max(...ours)
    row(
      'A key press in 100 kB of text, until it shows',
      `${ms(median(ours))}, worst ${ms(worst)}`,
      `${times(median(ours), median(theirs))} a bare field`,
      '16 ms, worst 50 ms',
    )
  } finally {
    await program.stop()
    await removeFolder(root)
  }
}

/** Runs in the page: fills both fields, and notes how long each key takes until the next frame is drawn. */
function prepare(text: string): void {
  const bare = Object.assign(document.createElement('textarea'), { id: 'bare', spellcheck: false })
  bare.style.cssText =
    'position:fixed;inset:auto 0 0 auto;z-index:999;width:740px;height:300px;font:15px/26px sans-serif'
  document.body.append(bare)
  for (const field of document.querySelectorAll('textarea')) {
    field.value = text
    // Assigning `value` fires no event, so the page's own code learns of the text by this one.
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const noted: number[] = []
  Object.assign(window, { noted })
  const note = () => {
    const pressed = performance.now()
    // The callback runs before the frame is painted. The message is handled in a later task, so
    // the time includes the painting.
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => noted.push(performance.now() - pressed)
      port2.postMessage(null)
    })
  }
  // Capturing on the window starts the clock before the field's own key handlers run, so their
  // work counts.
  window.addEventListener('keydown', note, { capture: true })
}

async function typeInto(page: Page, field: string): Promise<number[]> {
  await page.focus(field)
  // Empties the array in place, because `note` keeps pushing to this same one.
  await page.evaluate(() => Reflect.get(window, 'noted').splice(0))
  for (let i = 0; i < keys; i++) {
    await page.keyboard.press('a')
    await page.waitForTimeout(20 + ((i * 7) % 17)) // at every moment between two frames
  }
  // Drops the first five times, so 75 of 80 keys count.
  return await page.evaluate(() => Reflect.get(window, 'noted').slice(5))
}
