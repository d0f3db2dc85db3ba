/*
 * Checks that an answer being written survives a reload of the page, a killed program and a lost
 * browser, and that no part of it is repeated. The practice model follows the script in each
 * message, with commands to say, wait or go slowly, which leaves time to interrupt it. The tests
 * go on in the same data folder, and a new program or page takes the place of the one that was
 * lost.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Settings } from '../shared/settings/settings'
import { type RunningProgram, startProgram, storedText } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openNewestChat, say } from './program/user'
import { type ModelService, startModelService } from './services/model'

let service: ModelService
let program: RunningProgram
let root: string

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'tavrin-'))
  service = await startModelService()
  const settings: Partial<Settings> = { ...service.settings, onboarded: true, introSeen: true, autoTitle: false }
  program = await startProgram({ root, settings })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  await removeFolder(root)
})

/**
 * The words n0 to n29, each different, so that a repeated or missing piece can be counted.
 */
const count = Array.from({ length: 30 }, (_, i) => `n${i}`).join(' ')

const answer = (page: Page) => page.locator('.thread').innerText()

test('an answer goes on while the page reloads, and nothing of it comes twice', async () => {
  const { page } = program
  await say(page, `#slow 50 #say ${count}`)
  await expect.poll(() => answer(page)).toContain('n5')
  await page.reload()
  await openNewestChat(page)
  await expect.poll(() => answer(page)).toMatch(/n29\s/)
  expect((await answer(page)).match(/n3 /g)).toHaveLength(2) // in the question, and in its answer
})

test('after a crash of the program, the answer is there as far as it had come, and is taken up again', async () => {
  const { page } = program
  await say(page, '#slow 50 #say first half, then #wait 3000 #say the other half')
  await expect.poll(() => answer(page)).toContain('then')
  // The words have to be stored twice, in the question and in the answer. Killed sooner, the
  // program might have no beginning of the answer on disk.
  await expect.poll(() => storedText(root, 'conversations')).toMatch(/first half, then[\s\S]+first half, then/)
  await program.stop('SIGKILL')
  program = await startProgram({ root })
  await openNewestChat(program.page)
  // The dot doesn't cross a line break, so the second half must follow on the same line as the
  // second "first half, then", which the question alone can't satisfy.
  await expect.poll(() => answer(program.page)).toMatch(/first half, then[\s\S]+first half, then.*the other half/)
})

test('an answer goes on while the browser crashes; one that somebody else ends in order comes back too', async () => {
  // Uses m0 to m29, because the n words of the first test could otherwise be counted too.
  await say(program.page, `#say before #wait 2000 #slow 50 #say ${count.replaceAll('n', 'm')}`)
  await expect.poll(() => answer(program.page)).toMatch(/before[\s\S]+before/)
  // The old page died with its browser; from here on the returned one is used.
  const page = await program.crashBrowser()
  await openNewestChat(page)
  await expect.poll(async () => (await answer(page)).match(/m29/g)).toHaveLength(2)
  expect((await answer(page)).match(/m3 /g)).toHaveLength(2)
  await openNewestChat(await program.crashBrowser('SIGTERM'))
  // SIGTERM lets the browser close in order, so the log shows exit code 0 and not a crash.
  expect(program.log()).toContain('browser: ended by itself 0')
})
