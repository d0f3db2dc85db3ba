import { anyOf } from '../../../shared/basics/any-of'
import { HttpError } from '../errors/http-error'
import { refusalKind } from '../errors/refusal-kind'

/** Refusals by what they speak of, where nobody has to remember it. Those that are remembered stand in register.ts. */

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
export const isNoteAfterResultRefused = refusal([400, 422], /role \W?user\W{0,3} after role \W?tool/i)
export const isMediaPartsRejected = refusal([400, 413, 415, 422, 500], /^/)

/** The service has nothing at this address, or not for this model. */
export function isEndpointMissing(error: unknown): boolean {
  return error instanceof HttpError && ['missing', 'gone', 'unserved'].includes(refusalKind(error) ?? '')
}

/** Tells whether a refusal has these words. No statuses: any of them. */
export function refusal(statuses: number[] | null, text: RegExp): (error: unknown) => boolean {
  return error =>
    error instanceof HttpError && (statuses === null || statuses.includes(error.status)) && text.test(error.body)
}
