import { claudeVersionOf } from './claude-version'
import { type EffortLevel, type EffortProfile, effortLevels } from './effort'
import { isOllamaEndpoint } from './endpoints'

/** The service that a model runs at. */
export interface EffortProvider {
  baseURL: string
  preset?: string
  /** What Ollama says of the model, where it was asked. Null: it isn't there. */
  ollama?: { thinking: boolean } | null
}

const noEffort: EffortProfile = { kind: 'none', stops: [], default: 'none' }
const alwaysThinks: EffortProfile = { kind: 'always', stops: ['max'], default: 'max' }
const onOrOff: EffortProfile = { kind: 'toggle', stops: ['none', 'max'], default: 'max' }
const threeLevels = { low: 'low', medium: 'medium', max: 'high' }

/** What a model takes of the effort scale, by its id and its service. */
export function effortProfileFor(modelId: string, provider: EffortProvider): EffortProfile {
  const id = bare(modelId)
  if (provider.preset === 'kilnor') return levels({ none: 'none', ...threeLevels }, 'max')
  if (isOllamaEndpoint(provider.baseURL, provider.preset)) return ollamaProfile(id, provider.ollama)
  if (/[-_]thinking$|^deepseek-(reasoner|r1)|^qwq|[-_]r1([-_:]|$)/.test(id)) return alwaysThinks
  if (isClaude(id)) return /claude-(instant|2|3-(opus|sonnet|haiku|5))/.test(id) ? noEffort : claudeEffortProfile(id)
  if (/^o[1-9](-|$)/.test(id)) return /^o1-(mini|preview)/.test(id) ? alwaysThinks : levels(threeLevels, 'medium')
  const gpt = /^gpt-(\d+)(?:\.(\d+))?/.exec(id)
  if (Number(gpt?.[1]) >= 5) return gptProfile(id, gpt?.[1] === '5' ? Number(gpt[2] ?? 0) : 99)
  if (/gemini-(2\.5|[3-9])/.test(id)) {
    return levels(id.includes('flash') ? { none: 'none', ...threeLevels } : threeLevels, 'medium')
  }
  if (/^qwen3(?!.*(instruct|thinking)-2507)/.test(id)) return { kind: 'qwen', stops: effortLevels, default: 'max' }
  if (/^qwen-(plus|turbo|flash)/.test(id)) return { kind: 'qwen', stops: effortLevels, default: 'none' }
  return noEffort
}

function ollamaProfile(id: string, facts: EffortProvider['ollama']): EffortProfile {
  if (!facts) return noEffort
  if (facts.thinking) return id.includes('gpt-oss') ? levels(threeLevels, 'medium') : onOrOff
  // An old Ollama can't tell whether a model thinks.
  if (/qwen3|qwq/.test(id)) return onOrOff
  return /deepseek-r1|-r1([-:]|$)/.test(id) ? alwaysThinks : noEffort
}

/** `minor` is that of a GPT-5; 99 for all that came later. */
function gptProfile(id: string, minor: number): EffortProfile {
  if (id.includes('chat')) return noEffort
  if (id.includes('codex-max')) return levels({ low: 'low', medium: 'medium', high: 'high', max: 'xhigh' }, 'medium')
  const codex = id.includes('codex') // always thinks
  const off = codex ? {} : { none: minor === 0 ? 'minimal' : 'none' }
  const scale = minor < 2 ? threeLevels : { low: 'low', medium: 'medium', high: 'high', max: 'xhigh' }
  return levels({ ...off, ...scale }, codex || minor === 0 ? 'medium' : 'none')
}

function claudeEffortProfile(id: string): EffortProfile {
  const version = /fable|mythos/.test(id) ? 5.1 : claudeVersionOf(id)
  if (id.includes('haiku') || !version || version < 4.6) return { kind: 'budget', stops: effortLevels, default: 'none' }
  const without = (...levels: EffortLevel[]) => effortLevels.filter(level => !levels.includes(level))
  if (version >= 5.5 && id.includes('opus')) return { kind: 'adaptive', stops: without('none'), default: 'medium' }
  if (version >= 5.5 && id.includes('sonnet')) {
    return { kind: 'adaptive', stops: effortLevels, default: 'high', off: 'between_tools' }
  }
  if (version >= 5) return { kind: 'adaptive', stops: effortLevels, default: 'high', off: 'disabled' }
  const stops = version < 4.7 ? without('xhigh') : effortLevels
  return { kind: 'adaptive', stops, default: 'none', off: 'disabled' }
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

function levels(values: Partial<Record<EffortLevel, string>>, wanted: EffortLevel): EffortProfile {
  const stops = effortLevels.filter(level => values[level] !== undefined)
  const standard = stops.includes(wanted) ? wanted : stops[stops.length >> 1]
  return { kind: 'levels', values, stops, default: standard ?? 'none' }
}

/** Without the maker's name that some services put in front. */
function bare(modelId: string): string {
  return modelId.toLowerCase().replace(/^.*\//, '')
}
