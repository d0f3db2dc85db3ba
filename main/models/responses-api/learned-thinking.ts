import { HttpError } from '../errors/http-error'
import { hostModelKey } from '../service/refusals'
import type { ResponsesBody } from './responses-request'

// What was seen to be refused, by `hostModelKey`. Like all such lessons it is forgotten when the program ends.
/** Thinking, and all that asks for it. */
const thoughtlessModels = new Set<string>()
/** Summaries of the thinking, which some accounts don't get. */
const unsummedModels = new Set<string>()
const knownEfforts = new Map<string, string[]>()

/** The body without what this model was seen to refuse of its wishes for thinking. */
export function acceptable(baseURL: string, body: ResponsesBody): ResponsesBody {
  const { reasoning, include, ...others } = body
  const key = hostModelKey(baseURL, body.model)
  if (!reasoning || thoughtlessModels.has(key)) return others
  const { effort, summary } = reasoning
  return {
    ...others,
    include,
    reasoning: {
      ...(effort && { effort: nearestEffort(effort, knownEfforts.get(key)) }),
      ...(summary && !unsummedModels.has(key) && { summary }),
    },
  }
}

/** False when the refusal has other reasons. */
export function learnFrom(error: unknown, baseURL: string, { model, reasoning }: ResponsesBody): boolean {
  if (!(error instanceof HttpError) || error.status !== 400 || !reasoning) return false
  const { body } = error
  const key = hostModelKey(baseURL, model)
  const efforts = effortsIn(body)
  if (reasoning.effort && efforts.length > 0 && !efforts.includes(reasoning.effort)) knownEfforts.set(key, efforts)
  else if (reasoning.summary && /reasoning(\.| )summar/i.test(body)) unsummedModels.add(key)
  else if (/(reasoning\.effort\W{0,2}|encrypted content) is not supported/i.test(body)) thoughtlessModels.add(key)
  else return false
  return true
}

const scale = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max']

function effortsIn(refusal: string): string[] {
  const [, list = ''] = /supported values are: (.*)/i.exec(refusal) ?? []
  return scale.filter(effort => list.includes(`'${effort}'`))
}

/** The lower of two. */
function nearestEffort(wanted: string, known = [wanted]): string {
  const distance = (effort: string) => Math.abs(scale.indexOf(effort) - scale.indexOf(wanted))
  return known.reduce((best, effort) => (distance(effort) < distance(best) ? effort : best))
}
