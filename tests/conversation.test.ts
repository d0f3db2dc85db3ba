import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningProgram, startProgram } from './program/program'
import { type ModelService, startModelService } from './services/model'

let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, autoTitle: false, language: 'zh' },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
})

async function send(text: string): Promise<void> {
  await program.page.locator('.composer textarea').fill(text)
  await program.page.keyboard.press('Enter')
}

const restBelow = () =>
  program.page.locator('.thread').evaluate(box => box.scrollHeight - box.clientHeight - box.scrollTop)

const finished = () => expect.poll(() => program.page.locator('.msg-foot.live').count(), { timeout: 20_000 }).toBe(0)

const lines = (count: number) => Array.from({ length: count }, (_, i) => `line ${i}`).join('\n\n')

test('the thread follows an answer, and lets go when the user scrolls up', async () => {
  const { page } = program
  await send(`#slow 20 #say ${lines(80)}`)
  await page.getByText('line 30', { exact: true }).last().waitFor()
  await expect.poll(restBelow).toBeLessThan(200)
  await page.locator('.thread').hover()
  await page.mouse.wheel(0, -400)
  await page.waitForTimeout(300)
  const top = await page.locator('.thread').evaluate(box => box.scrollTop)
  await finished()
  expect(await page.locator('.thread').evaluate(box => box.scrollTop)).toBeCloseTo(top, -1)
  expect(await restBelow()).toBeGreaterThan(400)
  await page.locator('.scroll-down').click()
  await expect.poll(restBelow).toBeLessThan(3)
})

test('an edited question gets a new answer, a repeated answer is one more variant', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  await send('#say first')
  await finished()
  await page.locator('.msg-user').hover()
  await page.locator('.user-foot .icon-btn').nth(1).click()
  await page.locator('.msg-editor textarea').fill('#say second')
  await page.keyboard.press('Enter')
  await page.locator('.md', { hasText: 'second' }).waitFor()
  await finished()
  await page.locator('.foot-actions .icon-btn').nth(1).click()
  await expect.poll(() => page.locator('.variant-switch').innerText()).toContain('2/2')
  expect(await page.locator('.msg').count()).toBe(2)
})

test('letters typed anywhere go into the message box, unless a dialog is open', async () => {
  const { page } = program
  const written = () => page.locator('.composer textarea').inputValue()
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  await page.keyboard.type('hi')
  expect(await written()).toBe('hi')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('there')
  expect(await written()).toBe('hi')
  await page.keyboard.press('Escape')
})
