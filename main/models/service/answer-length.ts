import type { HttpError } from '../errors/http-error'
import type { RequestBody } from './request-body'

/** How many tokens an answer may have, thinking included. Infinity: no limit is set. */
export function limitOf({ max_tokens, max_completion_tokens, max_output_tokens }: RequestBody): number {
  return max_tokens ?? max_completion_tokens ?? max_output_tokens ?? Infinity
}

/** The same request for a shorter answer. Thinking has to leave room for it. */
export function shortened(body: RequestBody, longest: number): RequestBody {
  const { input, max_completion_tokens, thinking } = body
  const usual = max_completion_tokens === undefined ? 'max_tokens' : 'max_completion_tokens'
  const budget = thinking?.budget_tokens
  return {
    ...body,
    // Only the Responses interface has an `input`.
    [input === undefined ? usual : 'max_output_tokens']: Math.min(limitOf(body), longest),
    ...(budget && { thinking: { ...thinking, budget_tokens: Math.min(budget, Math.floor(longest * 0.75)) } }),
  }
}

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

/** Some services set money aside for the longest answer: it may be enough for a shorter one. */
function affordableIn(body: string, asked: number): number {
  const stated = Number(/can only afford (\d+)/i.exec(body)?.[1])
  const half = /weight_exceeds_budget/.test(body) ? Math.min(asked, unstatedAnswer) / 2 : Infinity
  const room = Math.floor(stated || half)
  return room >= leastAnswer ? room : Infinity
}
