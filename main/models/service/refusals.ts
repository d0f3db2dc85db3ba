import { anyOf } from '../../../shared/basics/any-of'
import type { ThinkingFields } from '../../../shared/models/effort'
import { HttpError } from '../errors/http-error'
import { refusalKind } from '../errors/refusal-kind'

/**
 * What services were seen to refuse. Every turn looks here before it asks, so a refusal costs one failed request until
 * the program ends. Nothing is stored: services learn, too.
 */

// Keys by `normalizeBaseUrl`
/** Marks that let the service cache the start of a request. */
export const noCacheMarkHosts = new Set<string>()
/** `stream_options`, which asks for token counts. */
export const noStreamOptionsHosts = new Set<string>()
/** Search and reading done by the service itself. */
export const noServerToolsHosts = new Set<string>()
/** The service's own computer tools. */
export const noComputerToolsetHosts = new Set<string>()

/** The wish that thoughts are left out to which something before them no longer fits. */
export const noBlockBindingHosts = new Set<string>()

// Keys by `hostModelKey`
/** The wish to see the thinking. */
export const hiddenThinkingModels = new Set<string>()
/** `reasoning_effort` beside other thinking fields. */
export const effortRefusedHosts = new Set<string>()
/** `max_tokens`: the limit is called `max_completion_tokens` here. */
export const noMaxTokensModels = new Set<string>()
/** Answers longer than so many tokens. */
export const longestAnswers = new Map<string, number>()
/** Any temperature but the usual one. */
export const noTemperatureModels = new Set<string>()
/** Temperatures above 1, where others go up to 2. */
export const lowTemperatureModels = new Set<string>()
/** `enable_thinking`: these models have no choice, so it isn't needed to keep them from thinking. */
export const noThinkingSwitchModels = new Set<string>()
/** Answers that don't come in a stream. */
export const streamOnlyModels = new Set<string>()
/** Answers without thinking beside them. */
export const thoughtDemandingModels = new Set<string>()
/** Any word on how deep to think, in a question of the program's own. Turns also tell the page. */
export const unledModels = new Set<string>()
/** No refusal: they think before they answer, though neither their service nor their name tells. */
export const unannouncedThinkers = new Set<string>()
/** No refusal: the user has been told that no thinking comes back from here. */
export const thinkingSilentModels = new Set<string>()
/** The Messages format, refused by the account's relay. */
export const nativeRefusedModels = new Set<string>()

/** Tools beside thinking, where there are only chat completions. */
export const toolsOrThinkingModels = new Set<string>()

export function normalizeBaseUrl(baseURL: string): string {
  return baseURL.trim().replace(/\/+$/, '').toLowerCase()
}

export function hostModelKey(baseURL: string, model: string): string {
  return `${normalizeBaseUrl(baseURL)}|${model}`
}

export const isCacheMarkRefused = refusal([400, 422], /cache_control/i)
export const isStreamOptionsRefused = refusal([400, 422], /stream_options|include_usage/i)
export const isMaxTokensRefused = refusal([400, 422], /max_tokens.*\buse\b.{0,10}max_completion_tokens/i)
export const isTemperatureRefused = refusal([400, 422], /temperature\W{0,3}.{0,30}(not support|deprecated|\bonly\b)/i)
export const isTemperatureFaulted = refusal([400, 422], /temperature/i)
/** Some let a model think only in a stream, and it thinks unless it is told not to. */
export const isStreamDemanded = refusal(
  [400, 422],
  /only supports? stream|stream must be (set to )?true|enable_thinking must be .{0,20} non-streaming/i,
)
export const isThinkingSwitchRefused = refusal([400, 422], /not support (the )?parameter \W?enable_thinking/i)
export const isServerToolRefused = refusal(
  [400, 403, 404, 422],
  /web_(search|fetch)_20\d{6}|server[_ ]tool|web.?(search|fetch)\b.{0,40}not enabled|organization_url_fetch_disabled/i,
)
export const isComputerToolsetRefused = refusal(
  [400, 404, 422],
  /computer_toolset|toolset_name|computer_20\d{6}|tools\.\d+.*type/i,
)
export const isToolsUnsupported = refusal([400, 404, 405, 422, 500, 501], /tool|function/i)
/** The messages hold calls, and the request doesn't say of which tools. */
export const isToolsDemanded = refusal(
  [400, 422],
  /`tools=?` param|must define .{0,2}tools|toolConfig field must be defined/i,
)
/** The model can call tools, but the service finds fault with the schema of one, or with one call. */
export const isOneToolFaulted = refusal(
  null,
  anyOf(
    /schema|function_?declarations?\W{0,2}\d|tools\W{1,2}\d|function\.(name|parameters|arguments)/,
    /(tool|function) names?\b|duplicate (tool|function)|tool_(call|use)_id|tool_calls\W{1,2}\d|thought_signature/,
    /tool_use_failed|failed to call a function|(malformed|invalid|pars(e|ing)( the)?) (tool|function).?call/,
    /(tool|function).?call.{0,30}(validation|arguments)|role\W{1,4}tool\b.{0,30}response/,
  ),
)
export const isResponsesNamed = refusal([400, 404], /(use|supported in) \/?v1\/responses/i)
export const isChatNamed = refusal([400, 404], /only supported in \/?v1\/chat\/completions/i)
/** Thinking in the messages no longer fits to what stands before it, or bears the signature of another service. */
export const isOldThinkingRefused = refusal(
  [400, 404, 422],
  anyOf(
    /the block is bound to a different conversation|invalid .{0,3}signature.{0,20}thinking/,
    /blocks in the latest .{0,3}assistant.{0,3} message cannot be modified/,
    /without its required .{0,3}(reasoning|following)|items are not persisted|invalid_encrypted_content/,
  ),
)
/** A model that is told to think has to have thought before each call. */
export const isOldThinkingDemanded = refusal([400, 422], /expected .{0,3}thinking/i)
export const isBlockBindingRefused = refusal([400, 422], /block_binding|thinking-binding-controls/i)
export const isShownThinkingRefused = refusal([400, 422], /\bdisplay\b/i)
/** A call in the messages has no thinking beside it. */
export const isThoughtDemanded = refusal(
  [400, 422],
  /reasoning_content\W.{0,60}(missing|passed back)|missing \W?reasoning_content/i,
)
export const isNoteAfterResultRefused = refusal([400, 422], /role \W?user\W{0,3} after role \W?tool/i)
export const isMediaPartsRejected = refusal([400, 413, 415, 422, 500], /^/)
export const isNativeShapeRefused = refusal(null, /"type"\s*:\s*"tavrin_native_unavailable"/)

const statedLongest =
  /max_(?:completion_|output_)?tokens.{0,80}?(?: > |at most |<= |less than or equal to \W?|\[\d+, ?)(\d+)/i

/** The longest answer that a refusal allows, in tokens. Infinity when it speaks of something else. */
export function longestAnswerIn({ status, body }: HttpError): number {
  const stated = status === 400 || status === 422 ? Number(statedLongest.exec(body)?.[1]) : 0
  return stated || Infinity
}

const windowAndPrompt = [
  /maximum context length is (?<window>\d+) tokens.*?(?<prompt>\d+) (?:in the messages|in your prompt|input tokens)/is,
  /exceed context limit: (?<prompt>\d+) \+ \d+ > (?<window>\d+)/i,
]
/** With less room for the answer, the conversation itself has to become shorter. */
const leastAnswer = 1024
/** Stands for an answer without a limit. */
const unstatedAnswer = 65_536

/**
 * The window has room for the question, but not for as long an answer as was asked for: how long this one may be.
 * Infinity when a refusal speaks of something else.
 */
export function roomForAnswerIn({ status, body }: HttpError, asked: number): number {
  if (status === 402) return affordableIn(body, asked)
  const stated = status === 400 || status === 422 ? windowAndPrompt.map(one => one.exec(body)).find(Boolean) : null
  if (!stated?.groups) return Infinity
  // Some stop counting the question once it is too long.
  const isCounted = !/at least \d+ input tokens/i.test(body)
  const room = isCounted ? Number(stated.groups.window) - Number(stated.groups.prompt) : Math.floor(asked / 2)
  return room >= leastAnswer ? room : Infinity
}

/** What an answer may cost is set aside beforehand: the money may be enough for a shorter one. */
function affordableIn(body: string, asked: number): number {
  const stated = Number(/can only afford (\d+)/i.exec(body)?.[1])
  const half = /weight_exceeds_budget/.test(body) ? Math.min(asked, unstatedAnswer) / 2 : Infinity
  const room = Math.floor(stated || half)
  return room >= leastAnswer ? room : Infinity
}

/** The service has nothing at this address, or not for this model. */
export function isEndpointMissing(error: unknown): boolean {
  return error instanceof HttpError && ['missing', 'gone', 'unserved'].includes(refusalKind(error) ?? '')
}

/** The same thinking without the field that some services refuse beside the others. Null when nothing would be left. */
export function withoutReasoningEffort(think: ThinkingFields): ThinkingFields | null {
  const { reasoning_effort, ...body } = think.body
  return reasoning_effort !== undefined && (body.thinking || body.output_config) ? { ...think, body } : null
}

/** No statuses: any of them. */
function refusal(statuses: number[] | null, text: RegExp): (error: unknown) => boolean {
  return error =>
    error instanceof HttpError && (statuses === null || statuses.includes(error.status)) && text.test(error.body)
}
