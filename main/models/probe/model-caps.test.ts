/*
 * Feeds `parseModelCaps` entries in the shapes that different services use for their model lists,
 * and compares the whole result. Each row holds the name of a service, the entry and the expected
 * abilities, where undefined means that the entry told nothing usable. Several rows guard a choice
 * between sources: a context length of 512 is passed over for a later name with 32768, and
 * resolutions count only for a model that makes pictures or videos. Rows that share a service name
 * cover variants of its format.
 */
import { expect, test } from 'vitest'
import { parseModelCaps } from './model-caps'

/**
 * Anthropic wraps each ability in such an object instead of giving a bare boolean. The parser
 * reads it in two ways: for `image_input` it takes the answer itself, while for efforts and
 * thinking types it collects the names whose object says true. An effort given as null instead of
 * an object is left out as well.
 */
const yes = { supported: true }
const no = { supported: false }
/**
 * Spread into the expectations for entries that tell of both abilities, as Ark does by its task
 * types and function calling, or an older Ollama by the words `completion` and `tools`.
 */
const chats = { tools: true, chat: true }

// As the services list their models.
test.each<[string, Record<string, unknown>, object | undefined]>([
  ['OpenAI', { id: 'gpt-4o', object: 'model', created: 1, shutdown_date: '2027-01-14' }, { ends: '2027-01-14' }],
  ['OpenAI', { id: 'gpt-6.2-sol', object: 'model', created: 1, shutdown_date: null }, undefined],
  [
    'Anthropic',
    {
      type: 'model',
      lifecycle: 'active',
      retires_at: null,
      max_input_tokens: 1_000_000,
      max_tokens: 128_000,
      capabilities: {
        image_input: yes,
        effort: { supported: true, low: yes, medium: yes, high: yes, xhigh: yes, max: yes },
        thinking: { supported: true, types: { adaptive: yes, between_tools: no, disabled: no, enabled: no } },
      },
    },
    {
      context: 1_000_000,
      answer: 128_000,
      vision: true,
      thinking: { levels: ['low', 'medium', 'high', 'xhigh', 'max'], always: true, types: ['adaptive'] },
    },
  ],
  [
    'Anthropic, without efforts and overdue',
    {
      lifecycle: 'deprecated',
      retires_at: '2026-12-01T00:00:00Z',
      capabilities: {
        image_input: yes,
        effort: { supported: false, low: no, medium: no, high: no, xhigh: null, max: no },
        thinking: { supported: true, types: { adaptive: no, between_tools: no, disabled: yes, enabled: yes } },
      },
    },
    { vision: true, thinking: { levels: [], types: ['disabled', 'enabled'] }, leaving: true },
  ],
  [
    'DeepSeek',
    {
      context_window: 1_048_576,
      max_output_tokens: 393_216,
      input_modalities: ['text'],
      effort: { supported_levels: ['low', 'high', 'max'], default_level: 'high' },
    },
    {
      ...{ context: 1_048_576, answer: 393_216, vision: false, watches: false, chat: true },
      thinking: { levels: ['low', 'high', 'max'], default: 'high' },
    },
  ],
  [
    'Kimi',
    { context_length: 1_048_576, supports_image_in: true, supports_video_in: true, supports_reasoning: true },
    { context: 1_048_576, vision: true, watches: true },
  ],
  [
    'Ark',
    {
      task_type: ['VisualQuestionAnswering', 'TextGeneration'],
      modalities: { input_modalities: ['text', 'image'], output_modalities: ['text'] },
      features: { tools: { function_calling: true } },
      token_limits: { context_window: 262_144, max_output_token_length: 65_536 },
      status: 'Retiring',
    },
    { context: 262_144, answer: 65_536, vision: true, watches: false, ...chats, leaving: true },
  ],
  ['Ark', { status: 'Shutdown', task_type: ['TextEmbedding'] }, { chat: false, ends: '2027-01-02' }],
  [
    'OpenRouter',
    {
      context_length: 400_000,
      architecture: { input_modalities: ['text', 'image'], output_modalities: ['text'] },
      supported_parameters: ['reasoning', 'tools'],
      top_provider: { context_length: 400_000, max_completion_tokens: 128_000 },
      reasoning: { supported_efforts: ['high', 'medium', 'low'], default_effort: 'medium', mandatory: false },
      expiration_date: '2027-03-01',
    },
    {
      ...{ context: 400_000, answer: 128_000, vision: true, watches: false, ...chats, ends: '2027-03-01' },
      thinking: { levels: ['none', 'low', 'medium', 'high'], default: 'medium' },
    },
  ],
  [
    'OpenRouter, all efforts',
    { reasoning: { supported_efforts: null, default_enabled: true, mandatory: true } },
    { thinking: { levels: ['minimal', 'low', 'medium', 'high', 'xhigh', 'max'], always: true } },
  ],
  ['OpenRouter', { supported_parameters: ['tools'] }, { tools: true, thinking: { levels: [] } }],
  [
    'Ollama',
    { capabilities: ['completion', 'thinking'], thinking: { values: ['low', 'medium', 'high'], default: 'medium' } },
    {
      ...{ vision: false, tools: false, chat: true },
      thinking: { levels: ['low', 'medium', 'high'], default: 'medium', always: true },
    },
  ],
  [
    'an older Ollama',
    { capabilities: ['completion', 'tools', 'vision', 'thinking'] },
    { vision: true, ...chats, thinking: { levels: ['false', 'true'] } },
  ],
  ['Ollama', { capabilities: ['embedding'] }, { vision: false, tools: false, chat: false, thinking: { levels: [] } }],
  ['others', { capabilities: ['streaming'], type: 'embedding' }, { chat: false }],
  ['others', { context_length: 512, max_model_len: '32768' }, { context: 32_768 }],
  ['others', { output_modalities: ['image', 'text'] }, { chat: true }],
  [
    'others',
    { architecture: { output_modalities: ['image'] }, resolutions: ['2K'] },
    { chat: false, image: true, resolutions: ['2k'] },
  ],
  [
    'others',
    { seconds: 8, ratios: ['16:9', 'wide', 'adaptive', '16:9'] },
    { video: true, durations: [8], ratios: ['16:9', 'adaptive'] },
  ],
  ['others', { type: 'chat', resolutions: ['2K'], durations: 'long' }, undefined],
])('%s: %j tells what a model can do', (_, entry, caps) => {
  // The fixed date keeps the rows about endings stable, since the parser otherwise takes the
  // current time. A model with the status `Shutdown` gets this very day as its end. The deprecated
  // one was due on 2026-12-01, which is past by now, so only `leaving` is expected of it and no
  // `ends`. `toEqual` would overlook a key that holds undefined, but a row that expects undefined
  // fails on an empty object.
  expect(parseModelCaps(entry, new Date('2027-01-02'))).toEqual(caps)
})
