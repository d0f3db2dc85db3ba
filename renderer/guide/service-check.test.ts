/*
 * Runs real ServiceCheck objects against a fake bridge and compares what they show with what they
 * leave in the settings. The helper check enters the service under the id "guide", lets one run go
 * to its end and returns the last state shown. Listing, first answer and probe are asked for in
 * that order, and the service is stored before the probe begins. The store is reset before each
 * test but not between the checks within one, and several tests build on what an earlier check has
 * left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { FirstAnswer, ListedModel } from '../../shared/channels/chat'
import type { ApiFormat, ProbeResult, ProviderEntry } from '../../shared/models/providers'
import { type Settings, settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { enteredService } from './entered-service'
import { type CheckState, noCheck, ServiceCheck } from './service-check'
import { chooseDefaultModel } from './store-service'

/** A service as it answers the page: its models by format, the one that answers first, and what its check finds. */
interface Service {
  /**
   * A format without an entry makes the listing fail, which is not the same as an empty list.
   */
  models?: Partial<Record<ApiFormat, (string | ListedModel)[]>>
  /**
   * Left out, the first of the offered models answers.
   */
  answer?: FirstAnswer
  probe?: Partial<ProbeResult>
}

/**
 * The name of a custom service is its host without "api.", hence relay.test in the expectations.
 */
const entered = { key: 'key', address: 'https://api.relay.test/v1', format: 'auto', model: null } as const

beforeEach(() => setStoreState(() => ({ settings: settingsDefaults })))

const settings = () => getStoreState().settings as Settings
const stored = () =>
  settings().providers.map(({ name, format, models }) => [
    name,
    format,
    models.map(({ id, enabled }) => (enabled ? id : `${id} off`)),
  ])

async function check(preset: string, { models = {}, answer, probe }: Service): Promise<CheckState> {
  fakeBridge({
    listModels({ format }: Required<Pick<ProviderEntry, 'format'>>) {
      const list = models[format]
      // The leading "Error: " is cut off before the text reaches a row, as wrongKey below shows.
      if (!list) throw new Error(`Error: No list in the ${format} format（401）`)
      return list.map(model => (typeof model === 'string' ? { id: model } : model))
    },
    firstAnswer: (_: ProviderEntry, [first = '']: string[]) => answer ?? { model: first },
    probeProvider: (_: ProviderEntry, model: string) => ({ model, chat: 'ok', notes: {}, ...probe }),
    setSettings: () => true,
  })
  // Each change is shown as a new object, so this ends up as the last one.
  let state = noCheck
  const service = enteredService({ ...entered, service: preset, ollama: 'http://localhost:11434/' }, 'guide')
  await new ServiceCheck(service, null, next => (state = next)).run()
  return state
}

const bad = ({ rows }: CheckState) => rows.filter(row => row.state === 'bad').map(({ key, note }) => [key, note])

test('a service that answers is stored with its models, its format and what it can do', async () => {
  const models = { anthropic: ['text-embedding-3', 'dall-e-3', 'chat-vl', 'chat-mini'] }
  // The probe says nothing of tools and cache; as chat is ok, those rows end as "skip" and not as
  // "unknown".
  const state = await check('custom', { models, probe: { vision: 'no', thinking: 'no', stream: 'ok' } })
  // The embedding and the image model are listed but not offered, so chat-vl is the first to be
  // tried.
  expect(state).toMatchObject({ status: 'done', usable: true, models: ['chat-vl', 'chat-mini'] })
  // A row that has a text appears as that text, so "Anthropic" stands for the format row.
  expect(state.rows.map(({ key, state: outcome, text }) => text ?? `${key} ${outcome}`)).toEqual([
    'conn ok',
    'Anthropic',
    'chat ok',
    'stream ok',
    'tools skip',
    'thinking no',
    'vision no',
    'cache skip',
  ])
  // What is offered and what is switched on are decided apart: dall-e-3 is on here, though it is
  // not among the models to choose from.
  expect(stored()).toEqual([['relay.test', 'anthropic', ['chat-mini', 'chat-vl', 'dall-e-3', 'text-embedding-3 off']]])
  // Index 1 is chat-vl, the model that was probed; its vision comes from the probe's "no".
  expect(settings().providers[0]?.models[1]?.vision).toBe(false)
  // The key joins the ids of service and model; the probe's "no" for thinking puts it there.
  expect(settings().thinking.rejected['guide|chat-vl']).toBeTypeOf('number')

  // Another service takes the place of the first.
  await check('deepseek', { models: { openai: ['deepseek-flash'] } })
  chooseDefaultModel({ providerId: 'guide', model: 'deepseek-flash' })
  // Both services were entered as "guide", and storeService drops the entry with that id before it
  // adds the new one.
  expect(stored()).toEqual([['DeepSeek', undefined, ['deepseek-flash']]])
  expect(settings().defaultModel).toEqual({ providerId: 'guide', model: 'deepseek-flash' })
})

test('who begins the guide anew goes on with the service that is there, and what was theirs stays when they choose another', async () => {
  const deepseek = { models: { openai: ['deepseek-flash'] } }
  await check('deepseek', deepseek)
  // Under another id the entry can be found again only by its preset, address and key, and it must
  // come back switched on.
  const own = (service: ProviderEntry) => ({ ...service, id: 'own', name: 'Mine', enabled: false })
  setStoreState(() => ({ settings: { ...settings(), providers: settings().providers.map(own) } }))
  expect((await check('deepseek', deepseek)).serviceId).toBe('own')
  expect(settings().providers).toMatchObject([{ id: 'own', name: 'Mine', enabled: true }])
  // OpenAI is added as "guide" beside "own", and the custom service then replaces it, so two
  // entries remain and not three.
  await check('openai', { models: { openai: ['gpt-6'] } })
  await check('custom', { models: { openai: ['chat'] } })
  expect(stored().map(([name]) => name)).toEqual(['Mine', 'relay.test'])
})

test('of many models the first that answered is on; those that were tried before it are not offered', async () => {
  const many = Array.from({ length: 12 }, (_, i) => `gpt-${i}`)
  const state = await check('openai', { models: { openai: many }, answer: { model: 'gpt-6-luna' } })
  // The model that answered is not in the service's list: known models stand before the listed
  // ones, and those ahead of the answer are cut off.
  expect(state.models).toEqual(['gpt-6-luna', ...many])
  const on = settings().providers[0]?.models.filter(({ enabled }) => enabled)
  // Here the listed models stay off, unlike the chat models of the first test; store switches on
  // the one that answered.
  expect(on?.map(({ id }) => id)).toEqual(['gpt-6-luna'])
})

test('the first model at Ollama is one that answers and calls tools, though others stand before it', async () => {
  const told = (id: string, chat: boolean, tools: boolean) => ({ id, caps: { chat, tools } })
  const openai = [told('bge-m3', false, false), told('old', true, false), told('new', true, true)]
  // bge-m3 cannot chat and drops out, and new moves ahead of old because it calls tools. No model
  // is asked for an answer on this path.
  expect(await check('ollama', { models: { openai } })).toMatchObject({ usable: true, models: ['new', 'old'] })
})

test('what went wrong is said where it went wrong, and nothing is stored', async () => {
  const wrongKey = 'No list in the openai format（401）'
  const refused: FirstAnswer = { error: 'Wrong key', unreached: true }
  const silent: FirstAnswer = { error: 'No answer', unreached: false }
  // A missing answer is put down to chat only if the service has listed models and was reached;
  // otherwise it goes to conn, even where that row was already ok.
  const cases: [preset: string, service: Service, failed: [string, string][]][] = [
    ['custom', {}, [['conn', wrongKey]]],
    ['deepseek', {}, [['conn', wrongKey]]],
    ['deepseek', { models: { openai: ['whisper-1'] } }, [['conn', '这个服务没有列出可以对话的模型']]],
    // Known models are tried without a list. Some services show their list without a key.
    ['openai', { answer: silent }, [['conn', 'No answer']]],
    ['openrouter', { models: { openai: ['chat'] }, answer: refused }, [['conn', 'Wrong key']]],
    ['custom', { models: { openai: ['chat'] }, answer: silent }, [['chat', 'No answer']]],
    ['ollama', {}, [['conn', wrongKey]]],
    ['ollama', { models: { openai: ['nomic-embed-text'] } }, [['models', '还没有下载模型：在 Ollama 里下载一个再试']]],
  ]
  for (const [preset, service, failed] of cases) {
    const state = await check(preset, service)
    expect([preset, bad(state), state.status, state.usable]).toEqual([preset, failed, 'failed', false])
    // fail sets running rows back to "wait", so no spinner is left turning.
    expect(state.rows.filter(row => row.state === 'run')).toEqual([])
  }
  // The store is not reset between the cases, so this covers all of them at once.
  expect(stored()).toEqual([])
})

test('an address without /v1 is completed, also from an input method; one without its scheme is named as the fault', async () => {
  fakeBridge({
    // Like most servers on this computer: both formats ask at /v1/models, and it answers whoever asks there.
    listModels({ baseURL, format }: ProviderEntry) {
      // The bare address would do for the anthropic format, yet the expected result is openai with
      // /v1 added.
      if (format !== 'anthropic' && !baseURL.endsWith('/v1')) throw new Error('404')
      return [{ id: 'chat' }]
    },
    firstAnswer: () => ({ model: 'chat' }),
    probeProvider: () => ({ model: 'chat', chat: 'ok', notes: {} }),
    setSettings: () => true,
  })
  let state = noCheck
  const checkAt = (address: string) => {
    const service = enteredService({ ...entered, address, service: 'custom', ollama: '' }, 'guide')
    return new ServiceCheck(service, null, next => (state = next)).run()
  }
  // This parses as a URL whose scheme is "localhost" and whose host is empty, so parsing alone
  // would not show the fault.
  await checkAt('localhost:8000')
  expect(bad(state)).toEqual([['conn', '地址要以 http:// 或 https:// 开头']])
  // The wide colons have to become plain ones before the address can be used.
  await checkAt('http：//127.0.0.1：8000')
  expect(settings().providers).toMatchObject([{ baseURL: 'http://127.0.0.1:8000/v1', format: 'openai' }])
})

test('what the user does with the service while the rest is checked, stays', async () => {
  const change = vi.fn()
  fakeBridge({
    listModels: () => [{ id: 'chat' }],
    firstAnswer: () => ({ model: 'chat' }),
    probeProvider(_: ProviderEntry, model: string) {
      // This changes the store after storeService and before storeFindings, the gap in which a
      // user can act.
      setStoreState(({ settings }) => ({
        settings: settings && { ...settings, providers: change(settings.providers) },
      }))
      return { model, chat: 'ok', vision: 'ok', notes: {} }
    },
    setSettings: () => true,
  })
  const run = () =>
    new ServiceCheck(enteredService({ ...entered, service: 'custom', ollama: '' }, 'guide'), 'openai', () => {}).run()
  // storeFindings compares id, preset and address but not the name, so the findings still reach
  // the renamed service.
  change.mockImplementation(([service]) => [{ ...service, name: 'Mine' }])
  await run()
  expect(settings().providers).toMatchObject([{ name: 'Mine', probe: { vision: 'ok' }, models: [{ vision: true }] }])
  // With the service removed, storeFindings meets no match and must not bring it back.
  change.mockReturnValue([])
  await run()
  expect(stored()).toEqual([])
})

test('a check that was stopped neither shows nor stores anything', async () => {
  const shown: CheckState[] = []
  fakeBridge({ listModels: () => [{ id: 'chat' }], firstAnswer: () => ({ model: 'chat' }) })
  const old = new ServiceCheck(
    enteredService({ ...entered, service: 'custom', ollama: '' }, 'guide'),
    'openai',
    state => shown.push(state),
  )
  const running = old.run()
  old.stop()
  // run has already shown the conn row as running by the time stop is called, so the count is
  // compared with itself and not with zero. The listing still completes, but its result is
  // dropped.
  const before = shown.length
  await running
  expect(shown).toHaveLength(before)
  expect(stored()).toEqual([])
})
