import { expect, test } from 'vitest'
import { type EffortLevel, effortRequestFields, effortValue, isEffortRejection, pickEffort } from './effort'
import { type EffortProvider, effortProfileFor } from './effort-profiles'

const online: EffortProvider = { baseURL: 'https://api.test/v1', preset: 'custom' }
const ollama: EffortProvider = { baseURL: 'http://10.0.0.2:11434/v1', preset: 'custom' }
const thinking: EffortProvider = { ...ollama, ollama: { thinking: true } }
const silent: EffortProvider = { ...ollama, ollama: { thinking: false } }

const all = 'none low medium high xhigh max'
test.each<[string, EffortProvider, string, string, string]>([
  ['deepseek/deepseek-r1-0528', online, 'always', 'max', 'max'],
  ['deepseek-chat', online, 'none', '', 'none'],
  ['claude-3-7-sonnet-20250219', online, 'budget', all, 'none'],
  ['claude-3-5-sonnet', online, 'none', '', 'none'],
  ['claude-haiku-4-5', online, 'budget', all, 'none'],
  ['anthropic/claude-opus-4-6', online, 'adaptive', 'none low medium high max', 'none'],
  ['claude-opus-4-7', online, 'adaptive', all, 'none'],
  ['claude-sonnet-5', online, 'adaptive', all, 'high'],
  ['claude-opus-5-5', online, 'adaptive', 'low medium high xhigh max', 'medium'],
  ['gpt-5-mini', online, 'levels', 'none low medium max', 'medium'],
  ['gpt-5-codex', online, 'levels', 'low medium max', 'medium'],
  ['gpt-5.1', online, 'levels', 'none low medium max', 'none'],
  ['gpt-5.2', online, 'levels', 'none low medium high max', 'none'],
  ['gpt-5-chat-latest', online, 'none', '', 'none'],
  ['o1-mini', online, 'always', 'max', 'max'],
  ['o3', online, 'levels', 'low medium max', 'medium'],
  ['gemini-2.5-flash', online, 'levels', 'none low medium max', 'medium'],
  ['gemini-2.5-pro', online, 'levels', 'low medium max', 'medium'],
  ['gemini-2.0-flash', online, 'none', '', 'none'],
  ['qwen3-235b-a22b-instruct-2507', online, 'none', '', 'none'],
  ['qwen3-32b', online, 'qwen', all, 'max'],
  ['qwen-plus', online, 'qwen', all, 'none'],
  ['qwen3:8b', ollama, 'none', '', 'none'],
  ['gpt-oss:20b', thinking, 'levels', 'low medium max', 'medium'],
  ['magistral', thinking, 'toggle', 'none max', 'max'],
  ['qwen3:8b', silent, 'toggle', 'none max', 'max'],
  ['anything', { ...online, preset: 'kilnor' }, 'levels', 'none low medium max', 'max'],
])('%s takes efforts as its service wants them', (id, provider, kind, stops, standard) => {
  const profile = effortProfileFor(id, provider)
  expect([profile.kind, profile.stops.join(' '), profile.default]).toEqual([kind, stops, standard])
})

test.each<[string, EffortLevel, object | undefined]>([
  ['gpt-5-mini', 'none', { reasoning_effort: 'minimal' }],
  ['o3', 'max', { reasoning_effort: 'high' }],
  ['o3', 'xhigh', undefined],
  ['claude-sonnet-4-5', 'high', { thinking: { type: 'enabled', budget_tokens: 12_288 }, reasoning_effort: 'high' }],
  ['claude-sonnet-5-5', 'none', { thinking: { type: 'between_tools' } }],
  [
    'claude-opus-5-5',
    'low',
    {
      thinking: { type: 'adaptive', display: 'summarized' },
      output_config: { effort: 'low' },
      reasoning_effort: 'low',
    },
  ],
  ['qwen-plus', 'low', { enable_thinking: true, thinking_budget: 2048 }],
  ['qwen-plus', 'max', { enable_thinking: true }],
])('%s is asked for the effort "%s"', (id, effort, body) => {
  expect(effortRequestFields(effortProfileFor(id, online), effort)?.body).toEqual(body)
})

test('thinking tokens leave room for the answer', () => {
  const fields = effortRequestFields(effortProfileFor('claude-sonnet-4-5', online), 'high')
  expect(fields).toMatchObject({ minMaxTokens: 20_480, dropTemperature: true })
})

test('a wish from another model becomes the nearest stop, the lower of two', () => {
  expect(pickEffort(effortProfileFor('gpt-5.2', online), 'xhigh')).toBe('high')
  expect(pickEffort(effortProfileFor('qwen3', thinking), 'medium')).toBe('none')
  expect(pickEffort(effortProfileFor('gpt-5.2', online))).toBe('none')
  expect(effortValue(effortProfileFor('claude-sonnet-5-5', online), 'none')).toBe('between_tools')
})

test.each([
  [400, 'Unrecognized request argument supplied: reasoning_effort', true],
  [422, 'This model does not support Thinking', true],
  [400, 'temperature may only be 1 when thinking is enabled', true],
  [400, 'thinking about it. The model is unknown', false],
  [500, 'reasoning_effort', false],
])('%i "%s" refuses the thinking fields: %s', (status, body, refused) => {
  expect(isEffortRejection(status, body)).toBe(refused)
})
