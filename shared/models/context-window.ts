import { claudeVersionOf } from './claude-version'
import type { ModelEntry } from './providers'

/** How much a model reads at once, and how we know. */
export interface ContextWindow {
  tokens: number
  /** Set by the user, learned from an error, told by the service, known from the model's name, or guessed. */
  from: 'set' | 'learned' | 'service' | 'known' | 'guess'
}

/** The first match counts, so special cases stand before their family. */
const knownWindows: [RegExp, number][] = [
  [/gpt-4\.1/, 1_047_576],
  [/gpt-5\.4-(mini|nano)|gpt-5(?!\.[4-9])/, 272_000],
  [/gpt-([5-9]|\d\d)/, 922_000],
  [/gpt-4o|gpt-4-turbo|gpt-4-1106|gpt-4-0125/, 128_000],
  [/gpt-oss/, 131_072],
  [/gpt-4\b/, 8192],
  [/gpt-3\.5/, 16_385],
  [/^o[1345]\b/, 200_000],
  [/gemini-1\.5-pro/, 2_097_152],
  [/gemini/, 1_048_576],
  [/gemma-?3/, 131_072],
  [/gemma/, 8192],
  [/deepseek-(flash|v[4-9])/, 1_048_576],
  [/deepseek/, 131_072],
  [/qwen-long/, 10_000_000],
  [/qwen-turbo|qwen-?flash|qwen3-coder-(plus|flash)/, 1_000_000],
  [/qwen(3\.8|[4-9])/, 1_000_000],
  [/qwen3-max/, 262_144],
  [/qwen-max/, 32_768],
  [/qwen|qwq/, 131_072],
  [/kimi-k2.*0711/, 131_072],
  [/kimi-k2/, 262_144],
  [/kimi-k[3-9]/, 1_048_576],
  [/kimi|moonshot/, 131_072],
  [/glm-4-long/, 1_000_000],
  [/glm-(5\.[3-9]|[6-9])/, 1_000_000],
  [/glm-4\.[6-9]|glm-5/, 200_000],
  [/glm/, 131_072],
  [/doubao-seed|seed-1\.[6-9]/, 262_144],
  [/doubao/, 131_072],
  [/grok-4(\.1)?-fast/, 2_000_000],
  [/grok-4/, 256_000],
  [/grok/, 131_072],
  [/llama-?4/, 1_000_000],
  [/llama-?3\.[1-9]/, 131_072],
  [/llama/, 8192],
  [/minimax-m1|abab/, 1_000_000],
  [/minimax/, 204_800],
  [/codestral/, 256_000],
  [/mistral|mixtral|magistral|devstral/, 131_072],
]

/** What the user set goes first. A limit learned from an error only ever lowers what service or name promise. */
export function resolveContextWindow(model: ModelEntry | undefined, local: boolean): ContextWindow {
  const guess: ContextWindow = { tokens: local ? 8192 : 128_000, from: 'guess' }
  if (!model) return guess
  const { context, learnedContext, caps } = model
  if (isWindow(context)) return { tokens: context, from: 'set' }
  const service = isWindow(caps?.context) ? caps.context : undefined
  const promised = service ?? knownContextWindow(model.id)
  if (isWindow(learnedContext) && learnedContext < (promised ?? Infinity)) {
    return { tokens: learnedContext, from: 'learned' }
  }
  return promised ? { tokens: promised, from: service ? 'service' : 'known' } : guess
}

/** The window that a model's id gives away. */
export function knownContextWindow(modelId: string): number | undefined {
  const id = modelId.toLowerCase().replace(/^.*\//, '')
  return writtenWindow(id) ?? claudeWindow(id) ?? knownWindows.find(([pattern]) => pattern.test(id))?.[1]
}

/** "…-128k" and "…[1m]". Powers of two count in units of 1024. */
function writtenWindow(id: string): number | undefined {
  if (/(^|[-_.[\s])1m($|[-_.\]\s])/.test(id)) return 1_000_000
  const thousands = Number(/(?:^|[-_.])(\d{1,4})k(?=$|[-_.])/.exec(id)?.[1])
  if (!(thousands >= 2 && thousands <= 4096)) return undefined
  return thousands * ([2, 4, 8, 16, 32, 64, 128, 256, 512].includes(thousands) ? 1024 : 1000)
}

function claudeWindow(id: string): number | undefined {
  if (/fable|mythos/.test(id)) return 1_000_000
  if (!id.includes('claude')) return undefined
  return (claudeVersionOf(id) ?? 0) >= (id.includes('haiku') ? 5.5 : 4.6) ? 1_000_000 : 200_000
}

function isWindow(tokens: number | undefined): tokens is number {
  return tokens !== undefined && Number.isFinite(tokens) && tokens >= 1000
}

/** How services word the limit in a refusal. The first that names a sensible number counts. */
const statedLimits = [
  /available context size \((\d{4,9})/i,
  /context limit: \d+ \+ \d+ > (\d{4,9})/i,
  /model token limit: (\d{4,9})/i,
  /maximum context length (?:is|of) (\d{4,9})/i,
  /context (?:length|window)(?: limit)?(?: is| of|:)? (\d{4,9})/i,
  /tokens? > (\d{4,9}) maximum/i,
  /(?:exceed(?:s|ing)?|over) (?:the )?(?:maximum|max|limit)\D{0,40}(\d{4,9})/i,
  /maximum (?:number of )?(?:input )?tokens(?: allowed)?\D{0,20}(\d{4,9})/i,
  /input length should be \[\d+, ?(\d{4,9})\]/i,
  /(?:max|maximum|limit)[ _](?:(?:input|prompt)[ _])?(?:tokens|length)\D{0,12}(\d{4,9})/i,
  /tokens per min\w* \(TPM\): Limit (\d{4,9})/i,
  /最大(?:上下文|长度|token数?)?\D{0,10}(\d{4,9})/,
]

/** The window that an error message gives away. */
export function contextLimitFromError(text: string): number | undefined {
  const plain = text.replace(/,(?=\d{3}\b)/g, '')
  return statedLimits.map(pattern => Number(pattern.exec(plain)?.[1])).find(tokens => tokens >= 1000 && tokens <= 1e8)
}

/** Short, as makers write it: 131072 and 128000 are both "128K". */
export function formatTokenCount(tokens: number): string {
  const unit = tokens % 1024 === 0 && tokens % 1000 !== 0 ? 1024 : 1000
  const thousands = tokens / unit
  if (Math.round(thousands) < 1000) return `${Math.round(thousands)}K`
  const millions = thousands / (unit === 1024 && thousands % 1024 === 0 ? 1024 : 1000)
  return `${Number(millions.toFixed(millions < 10 ? 1 : 0))}M`
}
