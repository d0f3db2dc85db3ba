/*
 * Takes the running program from its guide to the last answer, once for each row in a table of
 * model services, then looks at what the models were asked and which requests were refused. One
 * program, one practice service and one practice Ollama are shared by the tests, which is why the
 * recorded requests are emptied before each test and begin() writes complete settings. A host name
 * reaches the practice service through a route in its proxy, so routeTo() has to come before the
 * first request to that host. The second test starts from a model that is no longer offered.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Settings, settingsDefaults } from '../shared/settings/settings'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEnded, answerEndsWith, attach, say, workIn } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { type PracticeOllama, startOllama } from './services/ollama'
import { trustingProxy } from './services/proxy'
import { call } from './services/script'

const png =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAAgCAIAAAD8GO2jAAAAKElEQVR42u3NQQkAAAgAsesf1Bym8CEM9l9TpxIIBAKBQCAQCARfggVrMpguoai4CwAAAABJRU5ErkJggg=='
const picture = { name: 'red.png', mimeType: 'image/png', buffer: Buffer.from(png, 'base64') }

const folder = mkdtempSync(join(tmpdir(), 'notes-'))
writeFileSync(join(folder, 'plan.md'), 'Spring garden')

const answer = '#say {"ops": []}' // what the memory wants to hear; as a title it will do
let service: ModelService
let ollama: PracticeOllama
let program: RunningProgram

beforeAll(async () => {
  service = await startModelService({ answer: () => answer })
  const abilities = (...capabilities: string[]) => ({
    facts: { capabilities, thinking: { values: ['false', 'true'] } },
  })
  // Only qwen3.5:9b lists tools, vision and thinking, and the Ollama row expects the guide to
  // settle on it, although it comes last here.
  const models = [
    { name: 'bge-m3:latest', ...abilities('embedding') },
    { name: 'gemma:2b', ...abilities('completion') },
    { name: 'qwen3.5:9b', ...abilities('completion', 'tools', 'vision', 'thinking') },
  ]
  ollama = await startOllama(models, 0, answer)
  program = await startProgram({ env: trustingProxy, settings: { onboarded: true, introSeen: true, language: 'en' } })
})
afterAll(async () => {
  await program.stop()
  service.stop()
  ollama.stop()
  await removeFolder(folder)
})
// Setting the length to zero keeps the same arrays that the services write to. Without it, the
// refusals of one row would be counted in the next.
beforeEach(() => {
  service.requests.length = 0
  ollama.requests.length = 0
})

/** The program as it would be with these settings after a start. */
async function begin(settings: Partial<Settings>): Promise<void> {
  const { page } = program
  const known = { proxy: service.settings.proxy, introSeen: true, language: 'en' } as const
  const workspace = { ...settingsDefaults.workspace, folders: [folder] }
  // Later spreads win: defaults, then what each test here needs, then the workspace, then the
  // caller. begin({ onboarded: false }) changes that one field and keeps the proxy, but a caller
  // that passes a proxy replaces it whole.
  const next: Settings = { ...settingsDefaults, ...known, workspace, ...settings }
  await page.evaluate(all => window.zivel.invoke('settings:set', all), next)
  await workIn(page, folder)
}

/**
 * The port is cut out of baseURL: with port 4000 there, routes['api.openai.com'] becomes 4000.
 * Routes are not taken out again, so they stay for later tests.
 */
const routeTo = (host: string) => {
  service.proxy.routes[host] = Number(new URL(service.baseURL).port)
}

interface Row {
  service: RegExp
  /** None: it runs on this computer. */
  host?: string
  /** The one that the guide finds. */
  model: string
  /** The least that it can be told to think. */
  least: 'No thinking' | 'Low'
  blind?: true
  /** Models that had to be asked to learn what they refuse. */
  refused?: string[]
}

/**
 * Each pattern has to match exactly one radio button in the guide, since Playwright refuses to act
 * on two. The anchors keep a name from matching within a longer one.
 */
const rows: Row[] = [
  { service: /^OpenAI$/, host: 'api.openai.com', model: 'gpt-6.2-sol', least: 'Low' },
  { service: /^Anthropic$/, host: 'api.anthropic.com', model: 'claude-opus-5-6', least: 'Low' },
  { service: /DeepSeek/, host: 'api.deepseek.com', model: 'deepseek-flash', least: 'No thinking' },
  { service: /Qwen/, host: 'dashscope.aliyuncs.com', model: 'qwen4-max', least: 'No thinking' },
  { service: /Kimi/, host: 'api.moonshot.cn', model: 'kimi-k3', least: 'Low' },
  { service: /GLM/, host: 'open.bigmodel.cn', model: 'glm-5.3-flash', least: 'Low' },
  {
    service: /Ark/,
    host: 'ark.cn-beijing.volces.com',
    model: 'doubao-seed-2-1',
    least: 'No thinking',
    refused: ['doubao-unopened'],
  },
  {
    service: /SiliconFlow/,
    host: 'api.siliconflow.cn',
    model: 'deepseek-ai/DeepSeek-V4',
    least: 'No thinking',
    blind: true,
    refused: ['deepseek-ai/DeepSeek-V4'], // it is shown a picture
  },
  { service: /OpenRouter/, host: 'openrouter.ai', model: 'x-ai/grok-5', least: 'Low' },
  { service: /Ollama/, model: 'qwen3.5:9b', least: 'No thinking' },
]

test.each(rows)('$service: from the key to the last answer, nothing is refused', async row => {
  const { page } = program
  if (row.host) routeTo(row.host)
  await begin({ onboarded: false })
  // The :enabled in the selector makes the click wait while a step is not finished. Titles match
  // as parts of a heading, so 'Enter your' does for the key page of each service.
  const goOn = async (title: string) => {
    await page.locator('.guide-next:enabled').click()
    await page.getByRole('heading', { name: title }).waitFor()
  }
  await goOn('Connect a model service')
  await page.getByRole('radio', { name: row.service }).check({ force: true })
  await goOn(row.host ? 'Enter your' : 'Connect to Ollama')
  await page.locator('.guide-field input').fill(row.host ? 'practice-key' : ollama.origin)
  await goOn('Checking the service')
  await goOn('Choose a default model')
  expect(await page.locator('.guide-model.on').innerText()).toBe(row.model)
  await goOn('All set')
  await page.locator('.guide-next').click()

  if (!row.blind) await attach(page, picture)
  const calls = [call('list_directory', { path: folder }), call('read_file', { path: join(folder, 'plan.md') })]
  await say(page, `#think Two things to see. #say I look. ${calls.join(' ')}`, '#think So. #say A red garden.')
  await answerEndsWith(page, 'A red garden.')
  await page.getByText('Thought for').first().click()
  // The question holds these words too, within a longer text; only the exact match singles out the
  // thought.
  await page.getByText('Two things to see.', { exact: true }).waitFor()

  await say(page, `#think Long. ${call('write_file', { path: 'a.md', content: 'Half' })} #hang`)
  // The stop has to come after the tool call has begun to show, so that the next question follows
  // a turn with a half-made call in it.
  await page.locator('.msg-assistant').last().getByText('a.md').waitFor()
  await page.locator('.composer .stop').click()
  await answerEnded(page)

  await page.locator('.effort-chip').click()
  // Home takes the slider to its lowest value, which differs by service: 'No thinking' for
  // DeepSeek, 'Low' for OpenAI.
  await page.getByRole('slider').press('Home')
  await expect.poll(() => page.getByRole('slider').getAttribute('aria-valuetext')).toBe(row.least)
  await page.keyboard.press('Escape')
  await say(page, `Remember this. #think Again. ${calls[0]}`, '#say All right.')
  await answerEndsWith(page, 'All right.')

  const asked = () => JSON.stringify((row.host ? service : ollama).requests.map(({ body }) => body.messages))
  // This request comes on its own time, so it is polled for; asked() builds its text anew on each
  // try.
  await expect.poll(asked).toContain('JSON only.')
  expect(asked()).toMatch(/short title/)
  expect(asked()).toContain('Spring garden')
  // The blind row has to pass this as well. Nothing is attached there, so the picture must come
  // from the program's own check.
  expect(asked().includes(png)).toBe(true)
  const refused = service.requests.filter(request => request.refused)
  // The whole list is compared, so one refusal too many fails as well: the Ark row allows only
  // 'doubao-unopened', and a row without a list allows none.
  expect(refused.map(({ body }) => body.model)).toEqual(row.refused ?? [])
})

test('who has chosen a model that has gone is led to one of today by the first question', async () => {
  const { page } = program
  // Needed only for the settings it makes, which name deepseek-chat; it is stopped at once, and
  // the questions go to the shared service.
  const old = await startModelService({ address: 'https://api.deepseek.com/v1', models: ['deepseek-chat'] })
  old.stop()
  routeTo('api.deepseek.com')
  // The proxy has to follow the spread, or the one of the stopped service would win.
  await begin({ ...old.settings, proxy: service.settings.proxy, onboarded: true })
  await say(page, '#say I am new.')
  await page.getByRole('button', { name: 'Answer with deepseek-flash' }).click()
  await answerEndsWith(page, 'I am new.')
  await page.locator('.model-btn').click()
  await page.getByRole('menuitemradio', { name: 'deepseek-chat Gone' }).waitFor()
  const stored = (): Settings => JSON.parse(readFileSync(join(program.root, 'orva-data/settings.json'), 'utf8'))
  await expect.poll(() => stored().defaultModel?.model).toBe('deepseek-flash')
  expect(service.requests.filter(({ refused }) => refused)).toHaveLength(1)
})
