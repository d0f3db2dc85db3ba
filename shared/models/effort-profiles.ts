import { claudeVersionOf } from './claude-version'
import { type EffortLevel, type EffortProfile, effortLevels, type ThinkingFields, thinkingBudgets } from './effort'
import { isOllamaEndpoint } from './endpoints'
import type { ThinkingCaps } from './providers'

/** The service that a model runs at. */
export interface EffortProvider {
  baseURL: string
  preset?: string | undefined
}

/**
 * What a model takes of the effort scale. What its service has told of it counts first; its name says the rest, and how
 * the service wants to hear it.
 */
export function effortProfileFor(modelId: string, service: EffortProvider, told?: ThinkingCaps): EffortProfile {
  const named = namedThinking(bare(modelId), service)
  const types = told?.types ?? named.types
  const wording = named.wording === 'claude' && !types?.includes('adaptive') ? 'claude-budget' : named.wording
  const levels = wording === 'claude-budget' && types?.includes('enabled') ? effortLevels : levelsOf(told, named)
  const always = told?.always ?? (levels.length === 0 && named.always)
  const stops = stopsFor(levels)
  const usual = [told?.default, named.default].flatMap(word => [...stops].find(([, one]) => one === word)?.[0] ?? [])[0]
  const efforts = [...stops.keys()]
  if (efforts.length < 2) {
    const thinks = always || (efforts[0] ?? 'none') !== 'none'
    return thinks ? alwaysThinks : noEffort
  }
  const say = wordings[wording]
  return {
    kind: efforts.join() === 'none,max' ? 'toggle' : 'levels',
    stops: efforts,
    default: usual ?? (stops.has('medium') ? 'medium' : (efforts[efforts.length >> 1] ?? 'none')),
    fields: Object.fromEntries([...stops].map(([effort, word]) => [effort, say(effort, word, types)])),
  }
}

const noEffort: EffortProfile = { kind: 'none', stops: [], default: 'none', fields: {} }
const alwaysThinks: EffortProfile = { kind: 'always', stops: ['max'], default: 'max', fields: {} }

/** Some services list depths alone. Whether the model can do without thinking is then known from its name. */
function levelsOf(told: ThinkingCaps | undefined, named: ThinkingCaps): readonly string[] {
  if (!told) return named.levels
  const { levels, always } = told
  const isWhole = always || levels.length === 0 || levels.some(isOff)
  return isWhole ? levels : [...named.levels.filter(isOff), ...levels]
}

const isOff = (word: string) => word === 'none' || word === 'false'

/** The service's word for each stop of our scale. The deepest stands at its end, whatever it is called. */
function stopsFor(levels: readonly string[]): Map<EffortLevel, string> {
  const off = levels.find(isOff) ?? levels.find(word => word === 'minimal')
  const depths = levels.filter(word => word !== off && word !== 'minimal')
  const deepest = depths.at(-1)
  const words = effortLevels.map((effort): [EffortLevel, string | undefined] => {
    if (effort === 'none') return [effort, off]
    if (effort === 'max') return [effort, deepest]
    return [effort, depths.find(word => word === effort && word !== deepest)]
  })
  return new Map(words.filter((entry): entry is [EffortLevel, string] => entry[1] !== undefined))
}

type Wording = (effort: EffortLevel, word: string, types?: readonly string[]) => Omit<ThinkingFields, 'effort'>

/** How services want to hear it. */
const wordings = {
  /** Most. */
  effort: (_, word) => ({ body: { reasoning_effort: depthOf(word) } }),
  /** Thinking itself is switched by another field, which goes with no effort. */
  type: (effort, word) => {
    if (effort !== 'none' && word !== 'true') return { body: { reasoning_effort: word } }
    return { body: { thinking: { type: effort === 'none' ? 'disabled' : 'enabled' } } }
  },
  /** On or off, and for how many tokens. */
  tokens: effort => {
    if (effort === 'none') return { body: { enable_thinking: false } }
    return { body: { enable_thinking: true, ...(effort !== 'max' && { thinking_budget: thinkingBudgets[effort] }) } }
  },
  /** On or off, and how deep. */
  switch: (effort, word) => ({
    body: effort === 'none' ? { enable_thinking: false } : { enable_thinking: true, reasoning_effort: word },
  }),
  openrouter: (_, word) => ({ body: { reasoning: { effort: depthOf(word) } } }),
  ollama: (_, word) => ({ body: { think: word === 'true' || (word !== 'false' && word) } }),
  /** The model decides itself how long, guided by the effort. */
  claude: (effort, word, types = []) => {
    if (effort === 'none') {
      return { body: { thinking: { type: types.includes('disabled') ? 'disabled' : 'between_tools' } } }
    }
    return {
      body: {
        thinking: { type: 'adaptive', display: 'summarized' },
        output_config: { effort: word },
        reasoning_effort: simpleEffort(effort),
      },
      minMaxTokens: effort === 'xhigh' || effort === 'max' ? 64_000 : 32_000,
      dropTemperature: true,
    }
  },
  'claude-budget': effort => {
    if (effort === 'none') return { body: {} }
    return {
      body: {
        thinking: { type: 'enabled', budget_tokens: thinkingBudgets[effort] },
        reasoning_effort: simpleEffort(effort),
      },
      minMaxTokens: thinkingBudgets[effort] + 8192,
      dropTemperature: true,
    }
  },
} satisfies Record<string, Wording>

/** Where only words are understood. */
function depthOf(word: string): string {
  return word === 'true' ? 'high' : word === 'false' ? 'none' : word
}

/** Relays that translate requests for such models understand no more than these. */
function simpleEffort(effort: EffortLevel): string {
  return effort === 'low' || effort === 'medium' ? effort : 'high'
}

interface NamedThinking extends ThinkingCaps {
  wording: keyof typeof wordings
}

/** What a name suggests: its levels, with a star at the default. "always": it thinks, and can't be told how deep. */
type Row = [names: RegExp, levels: string, wording?: NamedThinking['wording'], types?: string]

const everyDepth = 'none low medium high xhigh *max'

const thinkers: Row = [
  /[-_]thinking($|[-_:])|^deepseek-(reasoner|r1)|^q[wv]q|[-_]r1($|[-_:])|^o1-(mini|preview)/,
  'always',
]

/** The first match counts, so special cases stand before their family. */
const makers: Row[] = [
  thinkers,
  [/^o[1-9](-|$)/, 'low *medium high'],
  [/^gpt-[5-9].*chat/, ''],
  [/^gpt-5(\.1)?-codex(?!-max)/, 'low *medium high'],
  [/^gpt-5.*codex/, 'low *medium high xhigh'],
  [/^gpt-5(?![.\d])/, 'minimal low *medium high'],
  [/^gpt-5\.1/, '*none low medium high'],
  [/^gpt-5\.[2-4]/, '*none low medium high xhigh'],
  [/^gpt-5\.5/, 'none low *medium high xhigh'],
  [/^gpt-(5\.|6-(sol|luna)|6\.1-terra)/, 'none low *medium high xhigh max'],
  [/^gpt-([6-9]|\d\d)/, 'low *medium high xhigh max'],
  [/gemini-(2\.5|[3-9]).*flash/, 'none low *medium high'],
  [/gemini-(2\.5|[3-9])/, 'low *medium high'],
  [/^deepseek-(flash|v[4-9])/, 'none low *high max', 'type'],
  [/^kimi-k[3-9]/, 'low high *max'],
  [/^glm-(5\.[3-9]|[6-9])/, 'low high *max'],
  [/^glm-(4\.[5-9]|5)/, 'false *true', 'type'],
  [/^qwen3.*(instruct|coder)/, ''],
  [/^qwen3\.8/, 'none low medium *xhigh'],
  [/^qwen3/, everyDepth, 'tokens'],
  [/^qwen[4-9]/, 'none low *high xhigh'],
  [/^qwen-(plus|turbo|flash)/, '*none low medium high xhigh max', 'tokens'],
]

/** By version; those without one are the newest. */
const claudes: [from: number, ...Row][] = [
  [0, /claude-(instant|2|3-(opus|sonnet|haiku|5))/, ''],
  [0, /fable|mythos/, 'low medium *high xhigh max', 'claude', 'adaptive'],
  [5.5, /haiku/, 'none low *medium high xhigh max', 'claude', 'adaptive disabled'],
  [5.6, /./, 'low *medium high xhigh max', 'claude', 'adaptive'],
  [5.5, /sonnet/, 'none low medium *high xhigh max', 'claude', 'adaptive between_tools'],
  [5.5, /./, 'low *medium high xhigh max', 'claude', 'adaptive'],
  [5, /./, 'none low medium *high xhigh max', 'claude', 'adaptive disabled'],
  [4.7, /./, '*none low medium high xhigh max', 'claude', 'adaptive disabled'],
  [4.6, /./, '*none low medium high max', 'claude', 'adaptive disabled'],
  [0, /./, '*none low medium high xhigh max', 'claude', 'enabled disabled'],
]

/** Services where many makers' models are asked in one way. */
const hosts: { preset: string; address: RegExp; models: Row[] }[] = [
  { preset: 'kilnor', address: /^$/, models: [[/./, 'none low medium *high']] },
  {
    preset: 'volcengine',
    address: /\/\/ark\.[^/]*\.(volces|bytepluses)\.com/,
    models: [
      thinkers,
      [/^deepseek-v3-2/, '*false true', 'type'],
      [/^deepseek-v[4-9]/, 'none low *medium high max', 'type'],
      [/seed/, 'none low *medium high', 'type'],
      [/^glm/, 'false *true', 'type'],
      [/./, ''],
    ],
  },
  {
    preset: 'siliconflow',
    address: /\/\/api\.siliconflow\.(cn|com)/,
    models: [
      thinkers,
      [/^deepseek-v[4-9]|^glm-5\.[2-9]/, 'none *high max', 'switch'],
      [/^qwen3.*(instruct|coder)/, ''],
      [/^deepseek-v3\.[1-9]|^glm-(4\.5v|4\.[6-9]|5)|^hunyuan-a13b|^qwen3/, everyDepth, 'tokens'],
      [/./, ''],
    ],
  },
]

function namedThinking(id: string, { baseURL, preset }: EffortProvider): NamedThinking {
  const host = hosts.find(one => one.preset === preset || one.address.test(baseURL.trim()))
  if (isOllamaEndpoint(baseURL, preset)) return rowFor(id, ollamaModels, 'ollama')
  if (host) return rowFor(id, host.models)
  const version = claudeVersionOf(id) ?? 99
  const models = isClaude(id) ? claudes.flatMap(([from, ...row]) => (version >= from ? [row] : [])) : makers
  return rowFor(id, models, preset === 'openrouter' || /\/\/openrouter\.ai/.test(baseURL) ? 'openrouter' : undefined)
}

/** Of an old server, which doesn't tell. */
const ollamaModels: Row[] = [
  [/gpt-oss/, 'low *medium high'],
  [/qwen3(?!.*(instruct|coder))|qwq|deepseek-r1|magistral|reason|think/, 'false *true'],
]

function rowFor(id: string, rows: Row[], hosted?: NamedThinking['wording']): NamedThinking {
  const [, row = '', wording = 'effort', types] = rows.find(([names]) => names.test(id)) ?? []
  const levels = row.split(' ').filter(Boolean)
  const usual = levels.find(level => level.startsWith('*'))?.slice(1)
  return {
    levels: row === 'always' ? [] : levels.map(level => level.replace('*', '')),
    wording: hosted ?? wording,
    ...(usual && { default: usual }),
    ...(row === 'always' && { always: true }),
    ...(types && { types: types.split(' ') }),
  }
}

/** These models take neither a temperature nor the order to call a certain tool. */
export function isClaude5Plus(modelId: string): boolean {
  const id = modelId.toLowerCase()
  return /fable|mythos/.test(id) || (id.includes('claude') && (claudeVersionOf(id) ?? 0) >= 5)
}

/** A Claude model, at whatever service. */
export function isClaude(modelId: string): boolean {
  return /claude|fable|mythos/i.test(modelId)
}

/** Without the maker's name that some services put in front. */
function bare(modelId: string): string {
  return modelId.toLowerCase().replace(/^.*\//, '')
}
