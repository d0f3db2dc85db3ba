import type { HttpError } from '../errors/http-error'

const scale = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max']
/** "Supported values are: 'low', 'high', and 'max'.", "please use low, high, or max" */
const listed =
  /\b(?:supported|use)\b[^.\n]{0,30}?((?:\b(?:none|minimal|low|medium|x?high|max)\b\W*(?:(?:and|or)\b\W*)?){2,})/i

/** All depths of thinking that a refusal names, lowest first. */
export function effortsIn({ status, body }: HttpError): string[] {
  const words = status === 400 ? listed.exec(body)?.[1]?.toLowerCase().split(/\W+/) : []
  return scale.filter(effort => words?.includes(effort))
}

/** The lower of two. */
export function nearestEffort(wanted: string, known: string[]): string {
  const distance = (effort: string) => Math.abs(scale.indexOf(effort) - scale.indexOf(wanted))
  return known.reduce((best, effort) => (distance(effort) < distance(best) ? effort : best))
}
