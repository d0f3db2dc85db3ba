/*
 * Checks how a sub-agent's model is picked, against one fixed set of providers and a caller that
 * runs on `gpt-5.2` of provider `b`. The table tries name matching alone through
 * `findConfiguredModel`; the later tests go through `chooseSubAgentModel` and look at the
 * overrides and the note it returns. No test changes the shared settings or the caller: each
 * spreads its own variation over them.
 */
import { expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ProviderEntry } from '../../../shared/models/providers'
import { type Settings, settingsDefaults } from '../../../shared/settings/settings'
import { callWith } from '../../models/model-call.fixture'
import { agentModelChoices, chooseSubAgentModel, findConfiguredModel, type ModelWish } from './sub-agent-model'

/**
 * Model names steer the entries: `off` is disabled, a name with `4o` takes pictures, and `ep-film`
 * gets another API. Renaming a model can thus change what a test proves.
 */
const provider = (id: string, baseURL: string, ...models: string[]): ProviderEntry => ({
  id,
  name: id,
  preset: 'custom',
  baseURL,
  apiKey: `${id} key`,
  enabled: true,
  models: models.map(name => ({
    id: name,
    enabled: name !== 'off',
    vision: name.includes('4o'),
    ...(name === 'ep-film' && { api: 'ark' }),
  })),
})
/**
 * Order counts here: of two equal scores the earlier one stays, and the list of choices follows
 * the providers. Provider `c` is local and `e` lacks a key, so each stands for a case that must be
 * held back.
 */
const settings: Settings = {
  ...settingsDefaults,
  providers: [
    provider(
      'a',
      'https://a.test/v1',
      'gpt-4o-mini',
      'openrouter/gpt-4o',
      'claude-sonnet-4',
      'dall-e-3',
      'ep-film',
      'off',
    ),
    provider('b', 'https://b.test/v1', 'claude-sonnet-4-5-20250929', 'gpt-5.2', 'qwq-32b', 'gpt-4o-mini'),
    provider('d', 'https://d.test/v1', 'kimi-k2-0905-preview', 'kimi-k2.5', 'mistral-large-2411', 'mistral-large'),
    provider('c', 'http://localhost:11434/v1', 'qwen3-coder'),
    { ...provider('e', 'https://api.anthropic.com/v1', 'claude-haiku-4-5'), preset: 'anthropic', apiKey: '' },
  ],
}

// An exact id, or one that ends in `/` and the name, scores 1000; a part of it scores 100 plus the
// version. For `sonnet`, `a` gets 104 for version 4, while `b` gets 100 + 4.05 + 10 = 114.05. For
// `kimi`, `0905` is dropped as a date, so 102 loses to 102.05. `4o` is under the three characters
// that a guess needs.
test.each([
  ['GPT-4o', 'a openrouter/gpt-4o'],
  ['sonnet', 'b claude-sonnet-4-5-20250929'],
  ['gpt-4o-mini', 'b gpt-4o-mini'], // the caller's own service goes first
  ['kimi', 'd kimi-k2.5'], // and not the one with a date
  ['mistral-large', 'd mistral-large'],
  ['4o', undefined],
  ['coder', undefined], // models on this computer only by their whole name
  ['qwen3-coder', 'c qwen3-coder'],
  ['dall-e', undefined],
  ['ep-film', undefined],
  ['off', undefined],
  ['haiku', undefined], // its service has no key yet
])('the name "%s" means %s', (name, expected) => {
  const found = findConfiguredModel(name, settings, { providerId: 'b' })
  expect(found && `${found.provider.id} ${found.model.id}`).toBe(expected)
})

const think = { effort: 'high', body: { reasoning_effort: 'high' } } as const
const caller: ChatRequest = {
  ...callWith('', { model: 'gpt-5.2', providerId: 'b', baseURL: 'https://b.test/v1', think }).request,
}
/**
 * Without `agents` this also clears the default model, so what can't be found falls back to the
 * caller's.
 */
const choose = (wish: ModelWish, agents?: Settings['agents']) =>
  chooseSubAgentModel(wish, { ...settings, agents }, caller)

test('without a wish it runs as its caller does', () => {
  // The last name finds the caller's very own model, which counts as no change; the others count
  // as no name.
  for (const called of [undefined, ' ', 'Inherit', 'gpt-5.2'])
    expect(choose({ called })).toEqual({ request: { think } })
})

test('another model brings its service, and thinks as deep as it can', () => {
  const { request, note } = choose({ called: 'claude-sonnet-4-5' })
  expect(note).toBeUndefined()
  expect(request).toMatchObject({ model: 'claude-sonnet-4-5-20250929', apiKey: 'b key', providerId: 'b' })
  expect(request.think?.body.thinking).toEqual({ type: 'enabled', budget_tokens: 12_288 })
  // The undefined fields matter: they take away what the caller's request would otherwise hand on.
  expect(choose({ called: 'qwq-32b', effort: 'low' }).request).toMatchObject({ think: undefined, vision: undefined })
  // An effort without a model keeps the caller's model, but its request fields are worked out
  // anew.
  expect(choose({ effort: 'low' }).request).toEqual({ think: { effort: 'low', body: { reasoning_effort: 'low' } } })
})

test('it looks at what it has made only on a model that takes pictures', () => {
  const power = { mode: 'full', window: 1, foldAt: 1, steps: 1, workSteps: 1, budget: 0, see: true } as const
  const sees = (called: string) => chooseSubAgentModel({ called }, settings, { ...caller, power }).request.power?.see
  expect(['gpt-4o-mini', 'qwq-32b'].map(sees)).toEqual([true, undefined])
})

test('a model that is not there is replaced, and the caller learns of it', () => {
  const agents = { model: { providerId: 'a', model: 'gpt-4o-mini' } }
  const note = 'the model "haiku" isn\'t set up in Tavrin, so it runs on gpt-4o-mini'
  expect(choose({ called: 'haiku' }, agents)).toMatchObject({ request: { model: 'gpt-4o-mini', vision: true }, note })
  expect(choose({ kind: 'haiku', soft: true }, agents)).not.toHaveProperty('note')
  // With no default set, the note names the caller's model. Without `soft`, a kind's unmet wish is
  // reported like a called one.
  expect(choose({ kind: 'haiku' }).note).toContain('runs on gpt-5.2')
})

test('what the local engine is asked goes online for no mere preference', () => {
  // The local address makes this caller one that stays on the computer; just the `soft` flag
  // differs between the two wishes below.
  const here = { ...caller, providerId: 'engine', preset: 'kilnor', baseURL: 'http://localhost:1/v1' }
  const modelFor = (wish: ModelWish) => chooseSubAgentModel(wish, settings, here).request.model
  expect(modelFor({ kind: 'sonnet', soft: true })).toBeUndefined()
  expect(modelFor({ kind: 'sonnet' })).toContain('sonnet')
})

// `gpt-4o-mini` is set up at `a` and `b` but listed at its first place. The ten ids stay below the
// cap of twelve, so nothing is cut off here.
test('only online chat models are offered, each once', () => {
  expect(agentModelChoices(settings)).toEqual([
    'gpt-4o-mini',
    'openrouter/gpt-4o',
    'claude-sonnet-4',
    'claude-sonnet-4-5-20250929',
    'gpt-5.2',
    'qwq-32b',
    'kimi-k2-0905-preview',
    'kimi-k2.5',
    'mistral-large-2411',
    'mistral-large',
  ])
})
