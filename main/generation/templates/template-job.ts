/*
 * Runs a generation at a service that a template describes. Preparing chooses the body and the
 * variables, submitting brings a task id or an address at once, and finishing polls where there is
 * only an id, then stores the result. `generateOnce` chains these steps. Nothing is kept between
 * them but the job and what the submission answered, so a caller can finish a task later with its
 * id alone.
 */
import { asText, numberBetween } from '../../../shared/basics/values'
import type { BuiltinTemplate } from '../../../shared/media/builtin-templates'
import type { MediaRoute } from '../../../shared/media/media-route'
import type { VideoApiTemplate } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { jsonBody, refusalOf } from '../../models'
import { log } from '../../shell'
import { findMediaUrl, parseGenAnswer, pickPath, pickPercentage, pickText } from '../service/answers'
import type { Asking } from '../service/call-service'
import { attachTaskId, failureIn, JobFailed, MediaApiError } from '../service/errors'
import { fetchResult } from '../service/fetch-result'
import {
  assertUnderWay,
  doneStates,
  downloading,
  failedStates,
  PollMisses,
  pollTimeoutMs,
  submitted,
  underWay,
} from '../service/polling'
import type { GenInput, MediaTask } from '../services'
import { fillAddress, fillPlaceholders, renderTemplateBody, type Variables } from './render'
import { genTemplateVars } from './variables'

/** A generation at a service whose requests a template describes. */
export interface TemplateJob {
  route: MediaRoute
  template: VideoApiTemplate
  vars: Variables
}

/** The id of the service's task, or the result's address at once. The other is empty. */
export interface Submitted {
  id: string
  url: string
}

export function prepareGeneration(route: MediaRoute, input: GenInput): TemplateJob {
  if (!route.template) {
    throw new MediaApiError(0, '', translate('这个模型的接口模板还没填写（设置 → 模型服务 → 模型旁的「接口」）'))
  }
  return { route, template: templateFor(route.template, input), vars: genTemplateVars(route, input) }
}

/**
 * `referring` falls back to `framed`, and that to `body`. One picture alone takes `framed`; two
 * pictures, or one with a sound, take `referring`; without any the plain body is used.
 */
function templateFor(template: BuiltinTemplate, { images, videos, audios }: GenInput): VideoApiTemplate {
  const { framed = template.body, referring = framed, ...plain } = template
  const clips = videos.length + audios.length
  if (images.length + clips === 0) return plain
  return { ...plain, body: images.length === 1 && clips === 0 ? framed : referring }
}

export async function submitGeneration(making: MediaTask, job: TemplateJob): Promise<Submitted> {
  const { template, vars, route } = job
  const request = requestOf(template.url, template.method || 'POST', template.body, vars)
  // Logged before the request goes out, so that one without an answer leaves a line too.
  log('gen submit', forLog(request, [route.provider.apiKey, vars.prompt]))
  const answer = await requestGenJson(making, job, request)
  // The id goes first: with one, no address in this answer is taken for the result.
  const id = pickText(answer, template.id)
  const url = id ? '' : resultIn(answer, job)
  if (id || url) return { id, url }
  throw failureIn(answer, pickText(answer, template.error) || translate('接口没有返回任务 ID，也没有返回结果'))
}

/** Follows a submitted job to its end. Answers the address of the stored result. */
export async function finishGeneration(making: MediaTask, job: TemplateJob, { id, url }: Submitted): Promise<string> {
  const { kind } = job.route
  try {
    const address = url || (await pollGeneration(making, withId(job, id)))
    making.progress(downloading(kind))
    // The submission's address stands for the maker, so `fetchResult` sends the headers only to a
    // result of the same origin.
    const maker = { baseURL: fillAddress(job.template.url, job.vars), headers: headersOf(job) }
    return await fetchResult(making, maker, kind, address)
  } catch (error) {
    throw attachTaskId(error, id)
  }
}

/** All steps in one, for what nobody takes over half-way. With the id of an earlier task, its result goes first. */
export async function generateOnce(
  making: MediaTask,
  route: MediaRoute,
  input: GenInput,
  earlier = '',
): Promise<string> {
  const job = prepareGeneration(route, input)
  try {
    if (earlier) {
      await assertGenerationKept(making, job, earlier)
      return await finishGeneration(making, job, { id: earlier, url: '' })
    }
  } catch (error) {
    // Only a job that the service itself calls failed leads on to a new submission. After any
    // other error the earlier one may still bring its result, and a second would be paid for as
    // well.
    if (!(error instanceof JobFailed)) throw attachTaskId(error, earlier)
  }
  const task = await submitGeneration(making, job)
  // The id is reported before the wait begins, so that it is known even if the wait is cut short.
  if (task.id) making.progress({ ...submitted(), taskId: task.id })
  return finishGeneration(making, job, task)
}

/** Throws unless the service has the result of an earlier job, or is at work on it. */
export async function assertGenerationKept(asking: Asking, job: TemplateJob, id: string): Promise<void> {
  const task = withId(job, id)
  const answer = await requestGenJson(asking, task, pollOf(task), pollTimeoutMs)
  const { status } = job.template
  // Without a `status` path any JSON answer counts as kept. With one, `outcomeIn` throws for a
  // failed job, and a state that is neither done nor under way throws here.
  if (status && !outcomeIn(answer, task)) assertUnderWay(answer, pickText(answer, status))
}

/**
 * Works on a copy: the caller's job stays without an id.
 */
function withId(job: TemplateJob, id: string): TemplateJob {
  return { ...job, vars: { ...job.vars, id } }
}

function pollOf({ template, vars }: TemplateJob): TemplateRequest {
  return requestOf(asText(template.pollUrl), template.pollMethod || 'GET', template.pollBody, vars)
}

async function pollGeneration(making: MediaTask, job: TemplateJob): Promise<string> {
  const { template } = job
  const request = pollOf(job)
  const misses = new PollMisses()
  // Has no limit of its own: it ends with an address, an abort, a failed job or too many misses.
  for (;;) {
    await making.workshop.pause(1000 * numberBetween(template.interval, 4, 1, 30), making.signal)
    // A miss that is put up with leaves `answer` undefined. Ten refusals in 40 seconds don't end
    // the wait: `PollMisses` also wants 30 minutes since the first of them. Broken lines and 5xx
    // answers don't count.
    const answer = await requestGenJson(making, job, request, pollTimeoutMs).catch(error => {
      making.signal.throwIfAborted()
      misses.failed(error)
    })
    if (answer === undefined) continue
    misses.answered()
    // Stands outside the `catch` above, so a failure that the service reports ends the loop at
    // once and is no miss.
    const url = outcomeIn(answer, job)
    if (url) return url
    // Matters for the label only: a state that isn't recognised is shown as being made.
    const isQueued = /queue|pending|submitted|waiting|created/i.test(pickText(answer, template.status))
    const pct = pickPercentage(answer, 'progress|data.progress|output.progress|task.progress')
    making.progress(underWay(job.route.kind, isQueued, pct))
  }
}

/** The result's address; empty while the job goes on. */
function outcomeIn(answer: unknown, job: TemplateJob): string {
  const { template } = job
  const state = pickText(answer, template.status).trim()
  // The template's words are a list with commas, compared without regard to case: "OK, Ready"
  // covers the state "ready".
  const isAmong = (states: unknown) =>
    state !== '' &&
    String(states ?? '')
      .split(',')
      .some(one => one.trim().toLowerCase() === state.toLowerCase())
  const named = namedIn(answer, job)
  // The template's own words win: if it lists "aborted" as done, the built-in failure words no
  // longer apply to it.
  if (isAmong(template.failed) || (failedStates.test(state) && !isAmong(template.done))) {
    // "unknown" gets here only if the template lists it as failed. It is no `JobFailed`, so
    // `generateOnce` doesn't submit again for it.
    const Failure = /^unknown$/i.test(state) ? MediaApiError : JobFailed
    const reason = pickText(answer, template.error) || state
    throw new Failure(400, JSON.stringify(answer), translate('生成失败：{0}', reason))
  }
  // A done word from the template is enough. A built-in one counts only once the result's place is
  // filled: "success" without an address there means more waiting. Without a `status` path, the
  // filled place alone decides.
  const isDone = template.status ? isAmong(template.done) || (doneStates.test(state) && named) : named !== undefined
  if (!isDone) return ''
  const url = resultIn(answer, job)
  if (!url) throw failureIn(answer, translate('任务完成了，但没找到结果的地址（检查模板里的 result 路径）'))
  return url
}

/** A template says where the answer has the result, or names an address that follows from the task's id. */
function namedIn(answer: unknown, { template: { result }, vars }: TemplateJob): unknown {
  if (!asText(result).includes('{{')) return pickPath(answer, result)
  // Before there is an id this gives nothing, so a submission's answer is searched instead.
  return vars.id && fillAddress(asText(result), vars)
}

function resultIn(answer: unknown, job: TemplateJob): string {
  const { route } = job
  // The path may end at a list of addresses, or at the record around one.
  const [named] = [namedIn(answer, job)].flat()
  // A text at the named place is taken as it is, web address or not. Otherwise the record there is
  // searched, and then the whole answer.
  return asText(named) || (findMediaUrl(named, route.kind) ?? findMediaUrl(answer, route.kind) ?? '')
}

interface TemplateRequest {
  url: string
  method: string
  /** Undefined: none. */
  body: unknown
}

function requestOf(address: string, method: string, body: string | undefined, vars: Variables): TemplateRequest {
  const verb = asText(method).toUpperCase()
  // A body may arrive as an object in spite of its type; a missing one becomes {}. With GET
  // neither is sent.
  const text = typeof body === 'object' ? JSON.stringify(body) : body || '{}'
  return {
    url: fillAddress(address, vars),
    method: verb,
    body: verb === 'GET' ? undefined : renderTemplateBody(text, vars),
  }
}

async function requestGenJson(
  { workshop, signal }: Asking,
  job: TemplateJob,
  { url, method, body }: TemplateRequest,
  timeoutMs?: number,
): Promise<unknown> {
  const json = body === undefined ? {} : await jsonBody(body)
  // Later entries win, so the template's headers come last. `headersOf` writes their names in
  // lower case, without which "Accept" would stand beside "accept".
  const headers = {
    accept: 'application/json',
    ...(body !== undefined && { 'content-type': 'application/json' }),
    ...json.headers,
    ...headersOf(job),
  }
  const response = await workshop.platform.net.fetch(url, {
    method,
    headers,
    body: json.body,
    signal,
    timeoutMs,
  })
  if (!response.ok) throw await refusalOf(response, job.route.provider.baseURL)
  return parseGenAnswer(response.status, await response.text())
}

function headersOf({ template, vars }: TemplateJob): Record<string, string> {
  const own = Object.entries(template.headers ?? {}).map(
    ([name, value]) => [name.toLowerCase(), fillPlaceholders(asText(value), vars)] as const,
  )
  // A template that sends the key in its own way, say as "X-Api-Key", gets no Bearer header in
  // addition.
  const hasKey = own.some(([name]) => /^authorization$|api[-_]?key/.test(name))
  return { ...(vars.apiKey && !hasKey && { authorization: `Bearer ${vars.apiKey}` }), ...Object.fromEntries(own) }
}

/** A template may put the key and the user's words anywhere. */
function forLog({ url, body }: TemplateRequest, hidden: (string | undefined)[]): string {
  // In a query the same value stands encoded, so both forms are masked.
  const masked = hidden.flatMap(one => (one ? [one, encodeURIComponent(one.toWellFormed())] : []))
  const mask = (text: string) => masked.reduce((shown, one) => shown.replaceAll(one, '…'), text)
  // Masks each value before JSON escapes it: a prompt with a line break would not be found
  // afterwards. Of "data:image/png;base64,AAAA" only the part before the comma is logged.
  const shown = (_: string, value: unknown) => {
    if (typeof value !== 'string') return value
    return value.startsWith('data:') ? `${value.slice(0, value.indexOf(','))}…` : mask(value)
  }
  return `${mask(url)} ${JSON.stringify(body, shown)?.slice(0, 600) ?? ''}`
}
