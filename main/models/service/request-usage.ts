import { finiteNumber, valueAt } from '../../../shared/basics/values'
import type { RequestUsage } from '../../../shared/chat/usage'

/** The token counts of an answer, in whichever of the usual shapes a service sends them. Null: it sent none. */
export function normalizeUsage(sent: unknown): RequestUsage | null {
  if (typeof sent !== 'object' || sent === null) return null
  const count = (path: string) => countAt(sent, path)

  const candidates = count('candidatesTokenCount')
  if (candidates !== undefined || count('promptTokenCount') !== undefined) {
    const reasoning = count('thoughtsTokenCount') ?? 0
    return {
      input: count('promptTokenCount') ?? 0,
      output: (candidates ?? 0) + reasoning,
      cached: count('cachedContentTokenCount') ?? 0,
      reasoning,
    }
  }

  const prompt = count('prompt_tokens')
  const input = prompt ?? count('input_tokens')
  const output = count('completion_tokens') ?? count('output_tokens')
  if (input === undefined && output === undefined) return null
  const total = count('total_tokens') ?? 0
  const read = count('cache_read_input_tokens')
  const written = count('cache_creation_input_tokens')
  // Messages services leave what went through the cache out of the input.
  const besideInput = prompt === undefined && (read !== undefined || written !== undefined)
  const besidePrompt =
    count('prompt_tokens_details.cache_write_tokens') ?? count('input_tokens_details.cache_write_tokens')
  const cacheWrite = written ?? (besideInput ? 0 : (besidePrompt ?? 0))
  const searches = count('server_tool_use.web_search_requests')
  const usage = {
    input: (input ?? Math.max(0, total - (output ?? 0))) + (besideInput ? (read ?? 0) + (written ?? 0) : 0),
    output: output ?? Math.max(0, total - (input ?? 0)),
    cached: besideInput
      ? (read ?? 0)
      : (count('prompt_tokens_details.cached_tokens') ??
        count('input_tokens_details.cached_tokens') ??
        count('prompt_cache_hit_tokens') ??
        count('cached_tokens') ??
        count('num_cached_tokens') ??
        read ??
        0),
    reasoning:
      count('completion_tokens_details.reasoning_tokens') ??
      count('output_tokens_details.reasoning_tokens') ??
      count('output_tokens_details.thinking_tokens') ??
      0,
    ...(cacheWrite && { cacheWrite }),
    ...(searches && { searches }),
  }
  const cache = usage.cached + cacheWrite
  const sound = count('prompt_tokens_details.audio_tokens') ?? 0
  const counted = withRestOf(total, usage, besideInput ? [sound] : [cache + sound, sound, cache])
  return counted.input + counted.output > 0 ? counted : null // no answer costs nothing: it was not counted
}

/**
 * Some services leave the thinking out of the completion, and only their total tells of it. Others leave sound or the
 * cache out of the prompt. Mostly those are inside it, so a count that is `named` as input stands for the rest only
 * where it can't be inside, or where the numbers come out even.
 */
function withRestOf(total: number, usage: RequestUsage & { reasoning: number }, named: number[]): RequestUsage {
  const { input, output, reasoning } = usage
  const rest = total - input - output
  if (rest <= 0) return usage
  const isOutside = (count: number) => count <= rest && (count > input || count === rest || count + reasoning === rest)
  const moreInput = rest === reasoning ? 0 : (named.find(count => count > 0 && isOutside(count)) ?? 0)
  const thinking = rest - moreInput
  return { ...usage, input: input + moreInput, output: output + thinking, reasoning: Math.max(reasoning, thinking) }
}

/** A number, which some services send as text. Others say -1 for what they don't know. */
function countAt(sent: object, path: string): number | undefined {
  const count = finiteNumber(valueAt(sent, path))
  return count !== undefined && count >= 0 ? count : undefined
}
