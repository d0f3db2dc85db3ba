/*
 * Runs the program against a practice model service and checks, through its page, that pictures
 * and videos survive refusals, broken downloads, stops and crashes. The tests share one service,
 * one data folder and one program and run in order. A restart replaces the program variable, so a
 * page taken before it is dead and has to be read from the variable again. Marks such as !held in
 * a prompt tell the service how to treat that job, and its list of jobs shows whether anything was
 * ordered twice.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openNewestChat, openSettingsTab, say, startChat } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

let service: ModelService
let program: RunningProgram
let root: string

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'tavrin-'))
  service = await startModelService({ withMedia: true })
  const media = { ...settingsDefaults.media, ask: false }
  // A second video model, added to each provider of the service. The tests further down choose
  // between it and practice-video by name.
  const film = { id: 'practice-film', enabled: true, vision: true, api: 'ark' as const }
  const settings = {
    ...service.settings,
    providers: service.settings.providers.map(one => ({ ...one, models: [...one.models, film] })),
    media,
    power: { ...settingsDefaults.power, mode: 'full' as const }, // which offers agents
    language: 'zh' as const,
    onboarded: true,
    introSeen: true,
    autoTitle: false,
  }
  program = await startProgram({ root, settings })
})

// The program goes first, as it still uses both the service and the folder.
afterAll(async () => {
  await program.stop()
  service.stop()
  await removeFolder(root)
})

/**
 * Gives a list rather than one job, so that its length tells how often a prompt was submitted.
 */
const jobOf = (words: string) => service.media.jobs.filter(({ body }) => body.prompt === words)
/** Those that the browser has really loaded. */
const shown = () =>
  program.page
    .locator('.gen-slot :is(img, video)')
    .evaluateAll(
      media =>
        media.filter(one => (one as HTMLImageElement).naturalWidth || (one as HTMLVideoElement).videoWidth).length,
    )

/**
 * All calls go into one message of a new chat, so several videos are under way within the same
 * answer.
 */
async function ask(tool: string, ...calls: object[]): Promise<void> {
  const { page } = program
  await startChat(page)
  await say(page, calls.map(args => call(tool, args)).join(' '))
}

/**
 * SIGKILL leaves the program no moment to save or tidy up. The new one gets the same folder and no
 * settings, so it has to live on what was already on disk.
 */
async function crash(): Promise<void> {
  await program.stop('SIGKILL')
  program = await startProgram({ root })
  await openNewestChat(program.page)
}

test('pictures appear on their card; one that failed is made again, and opens by the keyboard', async () => {
  const { page } = program
  // Of the two pictures asked for, one is refused, hence 1/2 on the card. Making it again brings
  // the loaded pictures to two.
  await ask('generate_image', { prompt: 'Hills !second', ratio: '16:9', count: 2 })
  await page.locator('.gen-foot', { hasText: '完成 1/2' }).waitFor()
  expect(await page.locator('.gen-slot.failed').innerText()).toContain('内容安全审核')
  await page.locator('.gen-slot.failed').getByRole('button', { name: '重新生成' }).click()
  await expect.poll(shown).toBe(2)
  // The check for accessibility waits until the veil over the picture is gone.
  await page.locator('.gen-veil').first().waitFor({ state: 'detached' })
  expect(await accessibilityFindings(page)).toEqual([])
  await page.locator('.gen-slot img').first().press('Enter')
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
})

test('a crash at any stage of a video: its card goes on or says why not, and nothing is submitted twice', async () => {
  // Each prompt stops at another stage, so that one crash meets all four: queued, being made,
  // being downloaded, and submitted without a reply.
  const prompts = ['Waiting !queued', 'Making !held', 'Fetching !stall', 'Handing in !mute']
  await ask('generate_video', ...prompts.map(prompt => ({ prompt })))
  // A download that has begun is the sign that the third job has come far enough for the crash.
  await vi.waitUntil(() => jobOf('Fetching !stall')[0]?.downloads.length)
  await crash()
  await expect.poll(shown).toBe(1)
  // After the crash the interrupted download completes and gives the one video shown, the first
  // two keep their badges, and the fourth is marked as stopped: 1 + 2 + 1 cards.
  expect(await program.page.locator('.gen-badge').allInnerTexts()).toEqual(['排队中', expect.stringMatching(/造梦中$/)])
  expect(await program.page.locator('.gen-slot.stopped').count()).toBe(1) // its number never came

  await program.stop()
  // The held jobs finish while no program is running, so the next one has to find out by asking
  // the service about jobs it remembers.
  service.media.finishHeld()
  program = await startProgram({ root })
  await openNewestChat(program.page)
  await expect.poll(shown).toBe(3)
  expect(prompts.map(prompt => jobOf(prompt).length)).toEqual([1, 1, 1, 1])
  // Once the three videos are in, nothing is left to follow. The fourth had been given up before
  // and leaves neither an entry nor a file.
  await expect.poll(() => readFileSync(join(root, 'orva-data/jobs.json'), 'utf8')).toBe('[]')
  expect(readdirSync(join(root, 'orva-data/attachments')).filter(name => name.endsWith('.mp4'))).toHaveLength(3)
})

test('a video that the answer or an agent waits for outlives both a stop and a crash', async () => {
  const { page } = program
  await openSettingsTab(page, '图片与视频')
  // This setting stays off for the tests that follow, since they share the program.
  await page.getByRole('switch', { name: '视频在后台生成' }).click()
  expect(await accessibilityFindings(page)).toEqual([])
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await ask('generate_video', { prompt: 'Stopped !held' })
  // A first poll proves that the job was accepted and is being waited for. Stopping earlier could
  // hit a job not yet submitted.
  await vi.waitUntil(() => jobOf('Stopped !held')[0]?.polls)
  await page.locator('.composer .stop').click()
  await page.getByText('正在后台生成视频').waitFor()

  // The inner call is the agent's own prompt, so it is the agent that orders this video and waits
  // for it.
  await ask('agent', { description: 'Films', prompt: call('generate_video', { prompt: 'Agent !held' }) })
  await vi.waitUntil(() => jobOf('Agent !held')[0]?.polls)
  await ask('generate_video', { prompt: 'Crashed !held' })
  await page.getByRole('button', { name: '详细信息' }).click()
  await page.locator('.gen-details .task-id').waitFor()
  await crash()
  service.media.finishHeld()
  await expect.poll(shown).toBe(1)
  // The sidebar has the newest chat first: Crashed at 0, Agent at 1, Stopped at 2. Hence the order
  // of this list and the place + 1.
  for (const [place, prompt] of ['Agent', 'Stopped'].entries()) {
    await program.page
      .locator('.sidebar .conv-open')
      .nth(place + 1)
      .click()
    await program.page.locator('.gen-card', { hasText: prompt }).locator('video').waitFor()
  }
  expect(['Stopped', 'Agent', 'Crashed'].map(prompt => jobOf(`${prompt} !held`).length)).toEqual([1, 1, 1])
})

/**
 * Sends the words straight to the chosen video model, with no tool call between. Waiting for the
 * old thread to vanish keeps them out of the previous chat.
 */
async function film(model: string, words: string): Promise<void> {
  const { page } = program
  await page.keyboard.press('Control+n')
  await page.locator('.thread').waitFor({ state: 'detached' })
  await page.locator('.model-btn').click()
  await page.getByRole('menuitemradio', { name: model }).click()
  await page.locator('.composer textarea').fill(words)
  await page.locator('.composer textarea').press('Enter')
}

test('a video whose download broke off is fetched by every button, also after a crash, and never ordered anew', async () => {
  // Jobs of earlier tests stay in the list, so this test counts from here.
  const before = service.media.jobs.length
  await film('practice-film', 'Clouds !breaks')
  // A function, because the crash below replaces the page and a stored locator would point at the
  // dead one.
  const tile = () => program.page.locator('.gen-slot.failed', { hasText: '下载断了' })
  await tile().waitFor()
  expect(await program.page.locator('.error-card').count()).toBe(0)
  expect(await accessibilityFindings(program.page)).toEqual([])
  // Two quick clicks on the button for a new answer must still lead to one job and more downloads
  // of it.
  await program.page.locator('.foot-actions').getByRole('button', { name: '重新生成' }).dblclick()
  const [job] = service.media.jobs.slice(before)
  await expect.poll(() => job?.downloads.length).toBeGreaterThan(5)
  await crash()
  await tile().waitFor()
  // Takes !breaks out of the job's prompt, after which its download is expected to come through.
  if (job) job.prompt = ''
  await tile().getByRole('button', { name: '取回' }).click()
  await program.page.getByRole('button', { name: '再取一次' }).click()
  await expect.poll(shown).toBe(1)
  expect(await program.page.locator('.error-card').count()).toBe(0)
  expect(service.media.jobs).toHaveLength(before + 1)
})

test('a video model that is asked directly and refuses is told of once, by the error card', async () => {
  const { page } = program
  await film('practice-video', 'Waves !filter')
  await page.locator('.error-card', { hasText: '内容安全审核' }).waitFor()
  // The refusal stands on the error card alone; a generation card beside it would tell it twice.
  expect(await page.locator('.gen-card').count()).toBe(0)
})
