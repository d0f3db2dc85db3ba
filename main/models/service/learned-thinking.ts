import type { HttpError } from '../errors/http-error'

// What was seen to be refused of the wishes for thinking, by `hostModelKey`.
/** All depths that a model takes, lowest first, as its service has named them in a refusal. */
export const statedEfforts = new Map<string, string[]>()
/** Thinking in the Responses interface, and all that asks for it. */
const thoughtlessModels = new Set<string>()
/** Summaries of the thinking, which some accounts don't get there. */
const unsummedModels = new Set<string>()

export interface ThinkingWishes {
  /** In chat completions. */
  reasoning_effort?: string
  /** In the Responses interface, and at OpenRouter. */
  reasoning?: { effort?: string; summary?: 'auto' }
  include?: string[]
}

/** The wishes that this model takes. */
export function acceptableWishes(
  { reasoning_effort, reasoning, include }: ThinkingWishes,
  key: string,
): ThinkingWishes {
  const efforts = statedEfforts.get(key)
  const { effort, summary, ...others } = reasoning ?? {}
  return {
    ...(reasoning_effort && { reasoning_effort: nearestEffort(reasoning_effort, efforts) }),
    ...(reasoning &&
      !thoughtlessModels.has(key) && {
        reasoning: {
          ...others,
          ...(effort && { effort: nearestEffort(effort, efforts) }),
          ...(summary && !unsummedModels.has(key) && { summary }),
        },
        ...(include && { include }),
      }),
  }
}

/** False when the refusal has other reasons. */
export function learnWishes({ status, body }: HttpError, sent: ThinkingWishes, key: string): boolean {
  const { reasoning_effort, reasoning } = sent
  const effort = reasoning_effort ?? reasoning?.effort
  const efforts = effortsIn(body)
  if (status !== 400) return false
  if (effort && efforts.length > 0 && !efforts.includes(effort)) statedEfforts.set(key, efforts)
  else if (reasoning?.summary && /reasoning(\.| )summar/i.test(body)) unsummedModels.add(key)
  else if (sent.include && /(reasoning\.effort\W{0,2}|encrypted content) is not supported/i.test(body)) {
    thoughtlessModels.add(key)
  } else return false
  return true
}

const scale = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max']
/** "Supported values are: 'low', 'high', and 'max'.", "please use low, high, or max" */
const listed =
  /\b(?:supported|use)\b[^.\n]{0,30}?((?:\b(?:none|minimal|low|medium|x?high|max)\b\W*(?:(?:and|or)\b\W*)?){2,})/i

function effortsIn(refusal: string): string[] {
  const words = listed.exec(refusal)?.[1]?.toLowerCase().split(/\W+/)
  return scale.filter(effort => words?.includes(effort))
}

/** The lower of two. */
function nearestEffort(wanted: string, known = [wanted]): string {
  const distance = (effort: string) => Math.abs(scale.indexOf(effort) - scale.indexOf(wanted))
  return known.reduce((best, effort) => (distance(effort) < distance(best) ? effort : best))
}
