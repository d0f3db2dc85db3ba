/*
 * Checks the way from a model's id and service to the thinking fields of a request.
 * effortProfileFor builds a profile of stops, a default and the fields for each stop;
 * effortRequestFields reads one stop from it, and pickEffort fits a wish to the stops it has. The
 * providers declared at the top decide which rules apply, so one id can give different results in
 * different rows. The last table stands apart: it sorts error replies by whether they refuse the
 * thinking fields.
 */
import { expect, test } from 'vitest'
import { type EffortLevel, effortRequestFields, isEffortRejection, pickEffort } from './effort'
import { type EffortProvider, effortProfileFor } from './effort-profiles'
import type { ThinkingCaps } from './providers'

const at = (preset: string, baseURL = 'https://api.test/v1') => ({ preset, baseURL })
/**
 * Neither preset nor address matches a known host here, so the id alone decides.
 */
const relay = at('custom')
const ollama = at('custom', 'http://10.0.0.2:11434/v1')
/**
 * The preset says nothing of this service, so its address has to be recognised. The next constant
 * is the reverse: a known preset with a neutral address.
 */
const ark = at('custom', 'https://ark.cn-beijing.volces.com/api/v3')
const siliconflow = at('siliconflow')

const all = 'none low medium high xhigh max'
// Columns are id, service, kind, stops and default. The deepest level a service has moves to the
// stop "max": gpt-5-mini has minimal, low, medium and high, so minimal serves as "none", high
// becomes "max", and no stop "high" is left. The default moves along, which is why a model at
// kilnor with the default high expects "max". Row order counts too: claude-sonnet-5-6 meets the
// general row for 5.6 before the sonnet row for 5.5, and so loses "none".
test.each<[string, EffortProvider, string, string, string]>([
  ['deepseek/deepseek-r1-0528', relay, 'always', 'max', 'max'],
  ['deepseek-chat', relay, 'none', '', 'none'],
  ['deepseek-flash', relay, 'levels', 'none low high max', 'high'],
  ['kimi-k3.1-pro', relay, 'levels', 'low high max', 'max'],
  ['glm-5.3-flash', relay, 'levels', 'low high max', 'max'],
  ['glm-4.7-flash', relay, 'toggle', 'none max', 'max'],
  ['claude-3-7-sonnet-20250219', relay, 'levels', all, 'none'],
  ['claude-3-5-sonnet', relay, 'none', '', 'none'],
  ['claude-haiku-4-5', relay, 'levels', all, 'none'],
  ['claude-haiku-5-5', relay, 'levels', all, 'medium'],
  ['anthropic/claude-opus-4-6', relay, 'levels', 'none low medium high max', 'none'],
  ['claude-opus-4-7', relay, 'levels', all, 'none'],
  ['claude-sonnet-5', relay, 'levels', all, 'high'],
  ['claude-sonnet-5-5', relay, 'levels', all, 'high'],
  ['claude-sonnet-5-6', relay, 'levels', 'low medium high xhigh max', 'medium'],
  ['claude-fable-5-2', relay, 'levels', 'low medium high xhigh max', 'high'],
  ['gpt-5-mini', relay, 'levels', 'none low medium max', 'medium'],
  ['gpt-5-codex', relay, 'levels', 'low medium max', 'medium'],
  ['gpt-5.1', relay, 'levels', 'none low medium max', 'none'],
  ['gpt-5.2', relay, 'levels', 'none low medium high max', 'none'],
  ['gpt-5.6-sol', relay, 'levels', all, 'medium'],
  ['gpt-6.1-terra', relay, 'levels', all, 'medium'],
  ['gpt-6.2-sol', relay, 'levels', 'low medium high xhigh max', 'medium'],
  ['gpt-5-chat-latest', relay, 'none', '', 'none'],
  ['o1-mini', relay, 'always', 'max', 'max'],
  ['o3', relay, 'levels', 'low medium max', 'medium'],
  ['gemini-2.5-flash', relay, 'levels', 'none low medium max', 'medium'],
  ['gemini-2.5-pro', relay, 'levels', 'low medium max', 'medium'],
  ['gemini-2.0-flash', relay, 'none', '', 'none'],
  ['qwen3-235b-a22b-instruct-2507', relay, 'none', '', 'none'],
  ['qwen3-235b-a22b-thinking-2507', relay, 'always', 'max', 'max'],
  ['qwen3-32b', relay, 'levels', all, 'max'],
  ['qwen4-max', relay, 'levels', 'none low high max', 'high'],
  ['qwen-plus', relay, 'levels', all, 'none'],
  ['gpt-oss:20b', ollama, 'levels', 'low medium max', 'medium'],
  ['qwen3:8b', ollama, 'toggle', 'none max', 'max'],
  ['llama3.1:8b', ollama, 'none', '', 'none'],
  ['doubao-seed-1-8-251228', ark, 'levels', 'none low medium max', 'medium'],
  ['deepseek-v3-2-251201', ark, 'toggle', 'none max', 'none'],
  ['Pro/deepseek-ai/DeepSeek-V4', siliconflow, 'levels', 'none high max', 'high'],
  ['zai-org/GLM-4.6', siliconflow, 'levels', all, 'max'],
  ['Qwen/Qwen3-Coder-30B-A3B', siliconflow, 'none', '', 'none'],
  ['anything', at('kilnor'), 'levels', 'none low medium max', 'max'],
])('%s takes efforts as its service wants them', (id, service, kind, stops, standard) => {
  const profile = effortProfileFor(id, service)
  expect([profile.kind, profile.stops.join(' '), profile.default]).toEqual([kind, stops, standard])
})

// What the service tells replaces the levels of the name, with two exceptions. Depths without an
// off word get the one the name knows, unless the service says that the model always thinks: low
// and high for deepseek-flash become none, low and max. A Claude model told to have the type
// "enabled" but not "adaptive" is steered by token budgets, so it gets the whole scale even though
// only "none" was listed.
test.each<[string, string, EffortProvider, ThinkingCaps, string, string]>([
  ['alone', 'next-year', relay, { levels: ['low', 'max'], default: 'max' }, 'low max', 'max'],
  ['that it does not think', 'gpt-6-sol', relay, { levels: [] }, '', 'none'],
  ['depths, and the name knows of “off”', 'deepseek-flash', relay, { levels: ['low', 'high'] }, 'none low max', 'max'],
  ['that it always thinks', 'deepseek-flash', relay, { levels: ['low', 'high'], always: true }, 'low max', 'max'],
  ['only a budget', 'claude-next', relay, { levels: ['none'], types: ['enabled', 'disabled'] }, all, 'medium'],
  ['on or off', 'any', ollama, { levels: ['false', 'true'], default: 'true' }, 'none max', 'max'],
])('a service tells %s: that holds', (_, id, service, told, stops, standard) => {
  const profile = effortProfileFor(id, service, told)
  expect([profile.stops.join(' '), profile.default]).toEqual([stops, standard])
})

// The body carries the service's own word, not our stop: "none" for gpt-5-mini is sent as minimal,
// and "max" for o3 as high. o3 has no stop "xhigh", so there are no fields at all. The wording of
// openrouter and ollama overrides that of the model's row, so a Claude model at openrouter gets
// neither a thinking field nor output_config. For qwen-plus "max" means thinking without a budget.
test.each<[string, EffortProvider, EffortLevel, object | undefined]>([
  ['gpt-5-mini', relay, 'none', { reasoning_effort: 'minimal' }],
  ['o3', relay, 'max', { reasoning_effort: 'high' }],
  ['o3', relay, 'xhigh', undefined],
  [
    'claude-sonnet-4-5',
    relay,
    'high',
    { thinking: { type: 'enabled', budget_tokens: 12_288 }, reasoning_effort: 'high' },
  ],
  ['claude-sonnet-5-5', relay, 'none', { thinking: { type: 'between_tools' } }],
  ['claude-haiku-5-5', relay, 'none', { thinking: { type: 'disabled' } }],
  [
    'claude-opus-5-5',
    relay,
    'low',
    {
      thinking: { type: 'adaptive', display: 'summarized' },
      output_config: { effort: 'low' },
      reasoning_effort: 'low',
    },
  ],
  ['claude-opus-5-5', at('openrouter'), 'low', { reasoning: { effort: 'low' } }],
  ['glm-4.7', at('openrouter'), 'none', { reasoning: { effort: 'none' } }],
  ['glm-4.7-flash', relay, 'none', { thinking: { type: 'disabled' } }],
  ['deepseek-flash', relay, 'low', { reasoning_effort: 'low' }],
  ['doubao-seed-1-8', ark, 'none', { thinking: { type: 'disabled' } }],
  ['qwen-plus', relay, 'low', { enable_thinking: true, thinking_budget: 2048 }],
  ['qwen-plus', relay, 'max', { enable_thinking: true }],
  ['DeepSeek-V4', siliconflow, 'max', { enable_thinking: true, reasoning_effort: 'max' }],
  ['gpt-oss', ollama, 'low', { think: 'low' }],
  ['qwen3', ollama, 'none', { think: false }],
])('%s at %o is asked for the effort "%s"', (id, service, effort, body) => {
  expect(effortRequestFields(effortProfileFor(id, service), effort)?.body).toEqual(body)
})

// The budget for "high" is 12288 tokens, and 8192 more are kept for the answer: 12288 + 8192 =
// 20480.
test('thinking tokens leave room for the answer', () => {
  const fields = effortRequestFields(effortProfileFor('claude-sonnet-4-5', relay), 'high')
  expect(fields).toMatchObject({ minMaxTokens: 20_480, dropTemperature: true })
})

test('a wish from another model becomes the nearest stop, the lower of two', () => {
  // The stops are none, low, medium, high and max. "xhigh" is one step from both high and max, and
  // the tie goes to the lower.
  expect(pickEffort(effortProfileFor('gpt-5.2', relay), 'xhigh')).toBe('high')
  // Only none and max exist here; "medium" is two steps above none and three below max.
  expect(pickEffort(effortProfileFor('qwen3', ollama), 'medium')).toBe('none')
  // Without a wish the profile's default holds.
  expect(pickEffort(effortProfileFor('gpt-5.2', relay))).toBe('none')
})

// Status and text must both fit: a 500 that names the field is no refusal, nor is a 400 that
// merely contains the word "thinking". The row with 'none' names no field at all and is recognised
// by the effort words it lists.
test.each([
  [400, 'Unrecognized request argument supplied: reasoning_effort', true],
  [422, 'This model does not support Thinking', true],
  [400, 'temperature may only be 1 when thinking is enabled', true],
  [400, 'This model always engages in thinking and cannot be disabled; please use low, high, or max', true],
  [400, "Unsupported value: 'none'. Supported values are: 'low' and 'high'.", true],
  [400, 'thinking about it. The model is unknown', false],
  [500, 'reasoning_effort', false],
])('%i "%s" refuses the thinking fields: %s', (status, body, refused) => {
  expect(isEffortRejection(status, body)).toBe(refused)
})
