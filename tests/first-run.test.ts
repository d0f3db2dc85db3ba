/*
 * Starts the program with little or nothing set up and checks what a newcomer meets. The first
 * test walks through the guide with keys alone, waiting for a heading or a focused field before it
 * types, since keys go to whatever has the focus. The second starts it under a Chinese locale and
 * hands a file with a Chinese name to a page's file input.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startProgram } from './program/program'
import { startModelService } from './services/model'

test('a new user comes from an empty program to a first answer by keyboard alone', async () => {
  const service = await startModelService()
  // Without settings the guide appears, and the English locale fixes the headings that are waited
  // for.
  const program = await startProgram({ env: { LANG: 'en_US.UTF-8' } })
  const { page } = program
  const { keyboard } = page
  const heading = (text: string) => page.getByRole('heading', { name: text }).waitFor()
  try {
    await page.locator('.intro').waitFor()
    await keyboard.press('Escape') // what moves comes to its end sooner
    await page.locator('.guide-name:focus').waitFor()
    await keyboard.type('Ding')
    await keyboard.press('Enter')

    await heading('Connect a model service')
    await keyboard.press('ArrowUp') // from the first service round to the last: another address
    await keyboard.press('Enter')
    await heading('Enter the address and key')
    // Cuts a closing '/v1' from the address, so the program has to find the service without it.
    await keyboard.type(service.baseURL.replace(/\/v1$/, '')) // as people type it
    await keyboard.press('Tab')
    await keyboard.type('practice-key')
    await keyboard.press('Enter')

    await page.locator('.guide-next:focus').waitFor()
    await keyboard.press('Enter')
    await heading('Choose a default model')
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await heading('All set, Ding')
    await keyboard.press('Enter')

    await page.locator('textarea:focus').waitFor()
    await keyboard.type('hi')
    await keyboard.press('Enter')
    await page.locator('.thread').getByText('Hello! 你好！').waitFor()
    // Shows that the model chosen with the arrow key is the one really asked.
    expect(service.lastAsked()?.model).toBe('practice-small')
  } finally {
    await program.stop()
    service.stop()
  }
})

test('a Chinese system is greeted in Chinese and its files arrive, though its language may not be installed', async () => {
  const program = await startProgram({ settings: { introSeen: true }, env: { LC_ALL: 'zh_CN.UTF-8' } })
  const { page, root } = program
  try {
    await page.getByRole('button', { name: '搜索对话' }).waitFor()

    const trip = join(root, '行程.md')
    writeFileSync(trip, '')
    const field = await page.evaluateHandle(() => Object.assign(document.createElement('input'), { type: 'file' }))
    // Appended last in the body, which is how the expression below finds it again through the
    // other session.
    await field.evaluate(input => document.body.append(input))
    const session = await page.context().newCDPSession(page)
    const { result } = await session.send('Runtime.evaluate', { expression: 'document.body.lastElementChild' })
    // Takes a path on disk, so the name passes through the browser's own file handling instead of
    // being made up in the page.
    await session.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [trip] }) // as the system's dialog does
    expect(await field.evaluate(({ files }) => files?.[0]?.name)).toBe('行程.md')
  } finally {
    await program.stop()
  }
})
