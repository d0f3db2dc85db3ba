// One conversation from a question to a deck and a video, and something gets in the way of each stage.
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { framesOf } from './media/ffmpeg'
import { accessibilityFindings } from './program/accessibility'
import { processesOf } from './program/processes'
import { type RunningProgram, startProgram, storedText } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEnded, attach, say } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { researchScripts } from './services/researcher'
import { call } from './services/script'
import { type PracticeWeb, startWeb } from './services/web'

vi.setConfig({ testTimeout: 180_000 })
const patience = { timeout: 90_000 }

const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
const data = join(root, 'orva-data')
let service: ModelService
let web: PracticeWeb
let program: RunningProgram
/** What the model does, by words of what it is asked. */
let scripts: Record<string, string>

const start = (more: object = {}) => startProgram({ root, env: { TAVRIN_SEARCH_PAGES: web.address }, ...more })

beforeAll(async () => {
  web = await startWeb()
  scripts = researchScripts(`${web.address}/article`)
  const answer = (asked: string) => Object.entries(scripts).find(([words]) => asked.includes(words))?.[1] ?? '#say Yes.'
  service = await startModelService({ answer, withMedia: true })
  const { power, webSearch, media } = settingsDefaults
  program = await start({
    settings: {
      ...{ ...service.settings, onboarded: true, introSeen: true, language: 'en', autoTitle: false },
      power: { ...power, mode: 'full' },
      webSearch: { ...webSearch, enabled: true },
      media: { ...media, ask: false },
    },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  web.stop()
  await removeFolder(root)
})

async function ask(words: string, ...steps: string[]): Promise<void> {
  if (steps.length > 0) scripts[words] = steps.join(' #then ')
  await say(program.page, words)
}

async function answered(words: string): Promise<void> {
  await program.page.locator('.thread').getByText(words, { exact: true }).waitFor(patience)
  await answerEnded(program.page)
}

const conversation = () => program.page.locator('.sidebar .conv-open')
const halfWay = () =>
  program.page
    .locator('.tool.studio')
    .last()
    .getByText(/^\d+\s*\/\s*\d+$/)
    .waitFor(patience)
const sent = () => service.requests.map(({ body }) => JSON.stringify(body.messages)).join()
const lastResult = () => service.toolResults().at(-1)

async function endAndStart(how: 'SIGTERM' | 'SIGKILL'): Promise<void> {
  expect(processesOf(root).length).toBeGreaterThan(2)
  await program.stop(how)
  await expect.poll(() => processesOf(root), patience).toEqual([])
  program = await start()
  await conversation().click()
}

function filesIn(...folders: string[]): string[] {
  const entries = readdirSync(data, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  const paths = entries.map(({ parentPath, name }) => join(parentPath, name))
  return paths.filter(path => folders.some(folder => path.startsWith(join(data, folder))))
}

const stored = (ending: string) => filesIn('attachments').filter(path => path.endsWith(ending))

test('research that ended with the program says so, and the model can take it up', async () => {
  scripts['Write a report'] = '#hang'
  await ask(`/deep-research How far is the lamp seen? See ${web.address}`)
  await program.page.locator('.approve-acts button').first().click()
  await answered('Done.')
  await expect.poll(sent, patience).toContain('Write a report')
  await endAndStart('SIGTERM')
  await program.page.locator('.workflow-step').getByText('Stopped').waitFor()

  service.requests.length = 0
  await ask('Where were we?')
  await answered('Yes.')
  scripts['Write a report'] = '#say It is seen for 28 miles [1].'
  await ask('Go on, please', call('workflow', { resume: /resume: \\"(\w+)/.exec(sent())?.[1] }), '#say On it.')
  await program.page.locator('.approve-acts button').first().click()
  await expect.poll(sent, patience).toMatch(/status=\\"completed\\">\\nIt is seen for 28 miles/)
  await answerEnded(program.page)
})

test('a kill between the figures and the deck: the answer goes on with all that it had made', async () => {
  await attach(program.page, join(import.meta.dirname, 'documents/paper-two-columns.pdf'))
  const slides = ['i1', 'i5'].map(image => ({ layout: 'figure', title: 'Seen for 28 miles', image }))
  await ask(
    'Slides of it, please',
    call('pdf_figures', { file: 'f1' }),
    call('generate_image', { prompt: 'A lamp !held' }),
    call('generate_image', { prompt: 'A lamp' }),
    call('make_slides', { slides }),
    '#say The deck.',
  )
  await expect.poll(() => storedText(root, 'conversations'), patience).toContain('"type":"gen"')
  await endAndStart('SIGKILL')
  await answered('The deck.')
  expect(await program.page.locator('.thread').innerText()).toContain('Tavrin reopened')
  expect(lastResult()).toMatch(/^Done: d1 — 2 slides/)
  const pictures = Object.entries(unzipSync(readFileSync(stored('.pptx')[0] ?? ''))).filter(([name]) =>
    name.startsWith('ppt/media/'),
  )
  const made = stored('.png').map(path => readFileSync(path))
  expect(pictures.filter(([, bytes]) => made.some(file => file.equals(bytes)))).toHaveLength(2)
})

const animation = { html: '<body style="background:blue"></body>', width: 160, height: 90 }

test('a stop ends an animation; the next one outlives a reload and gets its subtitles', async () => {
  await ask('A long animation', call('render_animation', { ...animation, duration: 60, fps: 60 }))
  await halfWay()
  await program.page.locator('.composer .stop').click()
  await answerEnded(program.page)

  await ask(
    'A short video',
    call('render_animation', { ...animation, duration: 1.5 }),
    call('edit_video', { src: 'v1', subtitles: [{ start: 0.7, end: 1.5, text: '██████' }] }),
    '#say The video.',
  )
  await program.page.locator('.tool.studio').nth(1).waitFor()
  await program.page.reload()
  await conversation().click()
  await answered('The video.')
  expect(await accessibilityFindings(program.page)).toEqual([])
  expect(stored('.mp4')).toHaveLength(2)
  const address = await program.page.locator('.studio-card video').last().getAttribute('src')
  const frames = await framesOf(readFileSync(stored(address?.split('/').at(-1) ?? '')[0] ?? ''))
  const hasWords = (frame: number) =>
    Array.from({ length: 30 }, (_, i) => frames.at(frame, 0.5, 0.7 + i / 100)[0] ?? 0).some(red => red > 200)
  expect([5, 35].map(hasWords)).toEqual([false, true])
})

test('deleted in the middle of a video, nothing of the conversation stays but what it has cost', async () => {
  const { page } = program
  const painter = `export const meta = { name: 'painter', description: 'Paints' }\nreturn agent('Paint unseen')`
  scripts['Paint unseen'] = call('generate_image', { prompt: 'Shown in no card' })
  const pictures = stored('.png').length
  await ask(
    'A long video',
    call('workflow', { script: painter }),
    call('edit_video', { src: 'i5', duration: 600, zoom: true }),
  )
  await page.locator('.approve-acts button').first().click()
  await halfWay()
  await expect.poll(() => stored('.png'), patience).toHaveLength(pictures + 1)

  await conversation().hover()
  await page.locator('.sidebar').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await conversation().waitFor({ state: 'detached' })
  await expect.poll(() => filesIn('conversations', 'attachments', 'made-files', 'tasks', 'workflows/runs')).toEqual([])
  expect(readFileSync(join(data, 'usage.json'), 'utf8')).toContain('practice-image')

  // The studio does one thing at a time, so it has given the long video up.
  await ask('One more animation', call('render_animation', { ...animation, duration: 0.5 }), '#say Free.')
  await answered('Free.')
  expect(filesIn('attachments')).toHaveLength(1)
})
