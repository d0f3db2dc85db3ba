/*
 * Drives the program through its window while practice copies of Kilnor and Ollama stand behind
 * it, then compares what the page shows with what has reached the disk and the services. The
 * install test keeps one root folder through several program processes, so each new start has to
 * go on from what the killed one left in the files. The Ollama test gives its provider in the
 * settings from the start and follows one model from being loaded to being released and asked
 * again.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Settings } from '../shared/settings/settings'
import { accessibilityFindings } from './program/accessibility'
import { startProgram } from './program/program'
import { openSettingsTab, say } from './program/user'
import { startKilnor } from './services/kilnor'
import { startOllama } from './services/ollama'

/**
 * The install test hands these to its first start only; later starts in the same root pass no
 * settings and live on what is stored there.
 */
const known: Partial<Settings> = {
  language: 'en',
  onboarded: true,
  introSeen: true,
  autoTitle: false,
  motion: 'reduced',
}
/**
 * Linux only. The check follows the process's link to its working folder rather than looking for
 * its folder in /proc, because a process that has ended but was not yet collected by its parent
 * still has the latter.
 */
const isRunning = (pid: unknown) => existsSync(`/proc/${pid}/cwd`)

test('the engine installs although the program is killed again and again, answers, and ends with it', async () => {
  const mib = 1024 ** 2
  // Random content makes a part that is missing or written to the wrong place show up when the
  // file is compared with the model at the end.
  const practice = await startKilnor({ model: randomBytes(6 * mib) })
  const root = join(practice.folder, 'program')
  mkdirSync(root)
  const env = { ...practice.env, TAVRIN_KILNOR_BIG_MB: '1', TAVRIN_KILNOR_SEG_MB: '4' }
  let program = await startProgram({ root, env, settings: known })
  // Reads the variable when the test finishes, so it stops whichever program was started last.
  onTestFinished(async () => {
    await program.stop()
    practice.stop()
  })
  const press = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true }).last().click()
  const openProviders = () => openSettingsTab(program.page, 'Providers')
  const reach = (step: string) => program.page.locator('[aria-current=step].running', { hasText: step }).waitFor()
  // Kills without giving the program a chance to tidy up, and returns with a new one whose install
  // has been told to continue. As `program` is replaced, the helpers above look up its page at
  // each call.
  const killAndGoOn = async (wishes: () => void) => {
    await program.stop('SIGKILL')
    // The setup process must be gone before the wishes change and the next start begins, or two
    // setups could work in the same folder.
    await expect.poll(() => practice.told('setup').some(({ pid }) => isRunning(pid))).toBe(false)
    wishes()
    program = await startProgram({ root, env })
    await openProviders()
    await press('Continue')
  }

  await openProviders()
  await press(/^Kilnor/)
  await program.page.getByText('NVIDIA GeForce RTX 4080 · 16 GB VRAM · 64 GB RAM · driver 581.29').waitFor()
  expect(await accessibilityFindings(program.page)).toEqual([])
  await press('Install')
  await program.page.getByText('About 75 GB will be downloaded').waitFor()
  await expect.poll(() => readFileSync(join(root, 'orva-data/settings.json'), 'utf8')).toContain('"kilnor"')
  await press('Install')
  // Looks every 10 ms so that the kill comes soon after Python appears, when the environment may
  // still be half made. That pip exists later shows that it was completed.
  await expect.poll(() => existsSync(join(practice.root, 'Kilnor-1.0/.venv/bin/python')), { interval: 10 }).toBe(true)

  // The request for 1 MiB from 4 MiB on, which is part 4 counted from 0, never finishes, while the
  // others are sent.
  await killAndGoOn(
    () =>
      (practice.hub.habits = { range: (start, length) => (start === 4 * mib && length === mib ? 'stalls' : 'sends') }),
  )
  await reach('Download the model')
  expect(existsSync(join(practice.root, 'Kilnor-1.0/.venv/bin/pip'))).toBe(true)
  const file = join(practice.root, 'Kilnor-data/models/IQ2_XS/part1.gguf')
  // Waits until the record on disk names every part but the stalled one; a kill before that would
  // make the next start fetch more than part 4.
  await expect.poll(() => readFileSync(`${file}.tavrin.json`, 'utf8')).toContain('[0, 1, 2, 3, 5]')
  await program.page.getByText(`From ${practice.hub.host}, 8 connections`).waitFor()

  // Emptying the list of requests here means that what is counted below was asked by the last
  // start.
  await killAndGoOn(() => Object.assign(practice.hub, { habits: {}, asked: [] }))
  await program.page.getByText('Not running: it starts by itself').waitFor()
  const parts = practice.hub.asked.filter(([start]) => start % mib === 0 && start < 5 * mib) // the rest is the speed trial
  expect(parts).toEqual([[4 * mib, mib]])
  expect(readFileSync(file).equals(practice.model)).toBe(true)
  expect(await accessibilityFindings(program.page)).toEqual([])

  // Held before the message is sent, so that the loading status stays long enough to be seen;
  // clearing it lets the answer come.
  practice.wishes.holdAt = 'load'
  await program.page.keyboard.press('Escape')
  await say(program.page, 'Hi')
  await program.page.getByRole('status').filter({ hasText: "Loading Kilnor's model" }).waitFor()
  practice.wishes.holdAt = undefined
  await program.page.locator('.thread').getByText('Hello from the engine').waitFor()
  await program.page.getByRole('img', { name: "Kilnor's model is loaded, ready to answer" }).waitFor()
  // Stopping is awaited and the engine is looked for once, without polling, so it must be gone by
  // then. The clean-up stops the program a second time, which has to be harmless.
  await program.stop()
  expect(isRunning(practice.told('server')[0]?.pid)).toBe(false)
})

test('Ollama’s settings show what is on the graphics card, and free it', async () => {
  const ollama = await startOllama([{ name: 'small:8b' }])
  const models = [{ id: 'small:8b', enabled: true, vision: false }]
  const provider = {
    id: 'o',
    name: 'Ollama',
    preset: 'ollama',
    baseURL: `${ollama.origin}/v1`,
    apiKey: '',
    enabled: true,
    models,
  }
  const program = await startProgram({ settings: { ...known, providers: [provider] } })
  onTestFinished(async () => {
    await program.stop()
    ollama.stop()
  })
  const { page } = program
  await openSettingsTab(page, 'Providers')
  await page.getByText('4.7 GB VRAM').waitFor() // it was loaded when the program opened
  await page.getByRole('button', { name: 'Release' }).click()
  await page.getByText(/^No model/).waitFor()
  // The page saying that no model is loaded is not enough: the service itself must have let go of
  // it.
  expect(ollama.loaded.size).toBe(0)

  await page.getByRole('button', { name: /^Context length/ }).click()
  await page.getByRole('menuitemradio', { name: '32K' }).click()
  // 32K is stored as 32 × 1024 = 32768. Waiting for the file makes sure the choice is saved before
  // the next message.
  await expect.poll(() => readFileSync(join(program.root, 'orva-data/settings.json'), 'utf8')).toContain('"ctx": 32768')
  await page.keyboard.press('Escape')
  await say(page, 'Hi')
  await page.locator('.thread').getByText('Hello! 你好！').waitFor()
  // The length travels in the options of Ollama's own chat path, although the provider's base URL
  // ends in /v1.
  expect(ollama.requests.find(({ path }) => path === '/api/chat')?.body).toMatchObject({ options: { num_ctx: 32_768 } })
})
