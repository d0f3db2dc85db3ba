/*
 * Drives one running program the way a person would: `hands` moves the pointer and presses keys,
 * while Playwright finds elements and reads what they show. Both tests share the program started
 * in `beforeAll`, so what the first leaves in the composer is still there for the second. Each
 * capture begins with `freeze`, which returns the overlay's page only once it reacts to the
 * pointer and has the focus.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { handsOn } from './program/hands'
import { type RunningProgram, startProgram } from './program/program'

let program: RunningProgram
let hands: ReturnType<typeof handsOn>

beforeAll(async () => {
  program = await startProgram({ visible: true, settings: { onboarded: true, introSeen: true, language: 'en' } })
  hands = handsOn(program)
})
afterAll(() => program.stop())

/** Presses the button, and answers the overlay's page once that has the screen. */
async function freeze(): Promise<Page> {
  const { page } = program
  await page.getByRole('button', { name: 'Screenshot', exact: true }).click()
  const find = () =>
    page
      .context()
      .pages()
      .find(one => one.url().includes('capture.html'))
  await expect.poll(find).toBeDefined()
  const overlay = find() as Page
  // Makes the pointer alternate between 5 and 6, so that every poll is a real move; going to the
  // same spot again would give the overlay nothing to react to.
  let x = 0
  await expect
    .poll(() => hands(`mousemove ${5 + (x++ % 2)} 5`).then(() => overlay.locator('.capture-magnifier').count()))
    .toBe(1)
  // The keys that the tests press next must land in the overlay, not in the window behind it.
  await expect.poll(() => overlay.evaluate(() => document.hasFocus())).toBe(true)
  return overlay
}

test('a piece of the screen, to its last pixel, goes into the message or onto the clipboard', async () => {
  const { page } = program
  const overlay = await freeze()
  // Both end pixels count: 1599 - 1300 + 1 = 300 wide and 999 - 800 + 1 = 200 high.
  await hands('mousemove 1300 800 mousedown 1 mousemove 1500 900 mousemove 1599 999 mouseup 1')
  await overlay.getByText('300 × 200').waitFor()
  // Takes one column off, so the stored file must be 299 wide and can't pass with the size first
  // drawn.
  await hands('key alt+Left')
  await overlay.getByText('299 × 200').waitFor()
  await hands('key Return')
  await page.locator('.composer .chip-img:not(.loading, .landing)').waitFor()
  const attachments = join(program.root, 'orva-data/attachments')
  const stored = readdirSync(attachments).map(name => sharp(join(attachments, name)).metadata())
  expect(await Promise.all(stored)).toContainEqual(expect.objectContaining({ width: 299, height: 200 }))

  const again = await freeze()
  await again.mouse.move(500, 500)
  await again.mouse.down()
  // Even with the pointer outside the page, the magnifier has to stay within its edges, which the
  // next checks measure.
  await again.mouse.move(-90, 1200) // onto another display
  const lens = await again.locator('.capture-magnifier').boundingBox()
  expect(lens?.x).toBeGreaterThanOrEqual(0)
  expect((lens?.y ?? 0) + (lens?.height ?? 0)).toBeLessThanOrEqual(1000)
  await again.mouse.up()
  await again.mouse.click(700, 300, { button: 'right' })
  await again.getByText('Drag to select').waitFor()
  await hands('key Right') // also without a mouse
  await again.getByText('800 × 500').waitFor()
  await again.mouse.click(700, 300, { button: 'right' })
  await again.getByText('Drag to select').waitFor()
  await hands('click 1')
  await again.getByText('1600 × 1000').waitFor()
  await hands('key ctrl+c')
  await page.getByText('Screenshot copied').waitFor()
  await page.locator('textarea').first().click()
  await hands('key ctrl+v')
  // One image from the first capture, one pasted now.
  await expect.poll(() => page.locator('.composer .chip-img').count()).toBe(2)
})

test('Escape ends a capture whose page hangs, and the window takes typing again', async () => {
  const overlay = await freeze()
  // The timer lets `evaluate` return before the endless loop blocks the page. From then on the
  // overlay's own scripts can't handle Escape, so the capture has to be ended from outside that
  // page.
  await overlay.evaluate('setTimeout(() => { for (;;); })')
  await hands('key Escape')
  await expect.poll(() => overlay.isClosed()).toBe(true)
  const field = program.page.locator('textarea').first()
  // Types another x on each poll until one arrives, so the field may hold several.
  await expect.poll(() => hands('type x').then(() => field.inputValue())).toContain('x')
})
