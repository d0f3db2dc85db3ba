/*
 * Runs the built program on a temporary data folder and checks what is left on disk after it is
 * killed, ended or started twice. `start` keeps the newest program in `running`, so a test that
 * starts again must have stopped the earlier one; `afterEach` reaches just the last. Because the
 * root is handed in, stopping a program leaves its data in place, which lets a test restart on it
 * or read its files.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newSentMessage } from '../../shared/chat/conversation'
import { type ProgramOptions, type RunningProgram, startProgram } from './program'
import { removeFolder } from './remove-folder'

let root: string
let running: RunningProgram | null = null
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'tavrin-data-'))
})
afterEach(async () => {
  // Comes before the deletion, as a living program would go on writing into the folder. Stopping a
  // second time does no harm: its exit is already known.
  await running?.stop('SIGKILL')
  await removeFolder(root)
})

async function start(options: ProgramOptions = {}): Promise<Page> {
  running = await startProgram({ root, ...options })
  return running.page
}

const ask = (page: Page, channel: string, ...args: unknown[]) =>
  page.evaluate(([name, given]) => window.zivel.invoke(name, ...given), [channel, args] as const)

test('a program killed while it writes has lost nothing of what was there', async () => {
  const page = await start()
  const save = (titles: string[]) =>
    page.evaluate(async list => {
      // Five million characters make each save slow, so the kill is likely to fall into the middle
      // of one.
      const chat = { id: 'long-chat', createdAt: 1, updatedAt: 1, messages: [], text: 'x'.repeat(5_000_000) }
      for (const title of list) await window.zivel.invoke('conv:save', { ...chat, title })
    }, titles)
  // Awaited, so that one whole copy exists before the risky saves begin.
  await save(['first'])
  // The kill takes the page away and rejects this call; without the catch that would fail the test
  // as an unhandled rejection.
  const saving = save(Array.from({ length: 1000 }, (_, i) => `${i}`)).catch(() => {})
  await new Promise(resolve => setTimeout(resolve, 300))
  await running?.stop('SIGKILL')
  await saving

  const again = await start()
  const saved = (await ask(again, 'conv:get', 'long-chat', true)) as { title: string; text: string }
  expect(saved.text).toHaveLength(5_000_000)
  // Nobody can tell which of the saves was the last to finish, so the list is compared with the
  // record itself and not with a fixed title.
  expect(await ask(again, 'conv:list')).toMatchObject([{ id: 'long-chat', title: saved.title }])
})

test('what a page saves in its last moment arrives, however large it is', async () => {
  const page = await start()
  await page.evaluate(() => {
    const chat = {
      id: 'last-words',
      title: 'Last',
      createdAt: 1,
      updatedAt: 1,
      messages: [],
      text: 'x'.repeat(3_000_000),
    }
    // A page that is going away cannot wait for an answer, so the call is sent and left.
    addEventListener('pagehide', () => void window.zivel.invoke('conv:save', chat))
  })
  await running?.stop('SIGTERM')
  const again = await start()
  expect(await ask(again, 'conv:list')).toMatchObject([{ title: 'Last' }])
})

test('a conversation of many megabytes is saved whole, also when the program ends right after the change', async () => {
  // Mixes characters of one, three and four bytes with a quote that JSON has to escape. One round
  // is 8 UTF-16 units but 19 bytes in the file, so 600,000 rounds make about 11.4 MB, with many
  // places where a careless cut would split a character.
  const systemPrompt = '湖面很静 🦆"'.repeat(600_000)
  const messages = [newSentMessage({ text: 'Hello' })]
  const chat = { id: 'long-chat', title: 'Long', createdAt: 1, updatedAt: 1, messages, folders: [], systemPrompt }
  const file = join(root, 'orva-data/conversations/long-chat.json')
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify({ ...chat, modelRef: { providerId: 'service', model: 'model' } }))
  const page = await start({ settings: { onboarded: true, introSeen: true, language: 'en' } })
  await page.locator('.conv-open').click()
  await page.locator('.topbar').getByText('Long').waitFor()
  await page.getByRole('button', { name: 'Incognito' }).click()
  // Follows the click at once, without waiting for any sign that the change was saved.
  await running?.stop('SIGTERM')
  const saved = JSON.parse(readFileSync(file, 'utf8'))
  // Compares to a boolean first, so that a failure does not print millions of characters.
  expect([saved.noMemory, saved.systemPrompt === systemPrompt]).toEqual([true, true])
})

test('data that was copied from another computer while the program ran there opens here', async () => {
  mkdirSync(join(root, 'web'))
  // The browser's lock is a link whose target reads host, dash, process number. This one names
  // process 4242 on another host, and the target need not exist.
  symlinkSync('other-computer-4242', join(root, 'web/SingletonLock'))
  expect(await ask(await start(), 'conv:list')).toEqual([])
})

test('a second copy hands over to the first, and one that cannot start says so and ends', async () => {
  // Blocks until the copy has ended, so one that kept running would hang here. `env` is spread
  // last and can replace the root.
  const copy = (env: Record<string, string>) =>
    spawnSync(process.execPath, [join(import.meta.dirname, '../../dist/main/start.js')], {
      env: { ...process.env, TAVRIN_USER_DATA: root, TAVRIN_HEADLESS: '1', ...env },
      encoding: 'utf8',
    })
  // Has to run before the first program is up, or this copy would hand over instead of looking for
  // its browser.
  const failed = copy({ TAVRIN_BROWSER: '/no/such/browser' })
  expect([failed.status, failed.stderr]).toEqual([1, expect.stringContaining('/no/such/browser')])

  await start()
  const link = join(root, 'link')
  symlinkSync(root, link)
  // The second copy comes by another path to the same folder, and must still find the first.
  expect([copy({}).status, copy({ TAVRIN_USER_DATA: link }).status]).toEqual([0, 0])
  expect(readFileSync(join(root, 'orva-data/logs/main.log'), 'utf8')).toContain('handing over')
})
