/*
 * Tests a model by sending it small real requests and judging what comes back. `probeProvider`
 * walks through the trials in order, and `tryOut` turns each answer or error into a state with an
 * optional note. Requests go through `asking`, which waits and repeats while the service is busy
 * and books each answer; `first-answer.ts` uses it as well. Below it, `askModel` sends the
 * question in the wanted format and returns the step result that the readers have filled.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { apiFormatOf } from '../../../shared/models/api-format'
import { isClaude } from '../../../shared/models/effort-profiles'
import type { ModelFacts } from '../../../shared/models/model-facts'
import type { ApiFormat, ProbeResult, ProbeState, ProbeStep, ProviderEntry } from '../../../shared/models/providers'
import type { StepResult } from '../../../shared/tools/tool'
import { log, type Program } from '../../shell'
import { readChatCompletion } from '../chat-completions/chat-completions'
import { addCacheMarks, publicMessages } from '../chat-completions/chat-completions-body'
import { postCompletion } from '../chat-completions/post-completion'
import { HttpError } from '../errors/http-error'
import { describeRequestError, retryWaits, technicalReason } from '../errors/provider-errors'
import { refusalKind } from '../errors/refusal-kind'
import { postMessage, readMessage } from '../messages-api/messages'
import { buildMessagesRequest } from '../messages-api/messages-request'
import { type ModelCall, unseenCall } from '../model-call'
import { inItsInterface } from '../openai-interfaces'
import { postResponses, readResponses } from '../responses-api/responses'
import { responsesBody } from '../responses-api/responses-request'
import { bookAnswer } from '../service/book-answer'
import { factsOf } from '../service/provider-lookup'
import { plainQuestion, type Question, type Trial, trialsFor } from './probe-trials'

type Target = Pick<ProviderEntry, 'baseURL' | 'apiKey'> & { model: string; facts: ModelFacts }
type Ask = (format: ApiFormat, question: Question) => Promise<StepResult>

/** Finds out by a few small requests what a model can do. It never fails: what went wrong is part of the result. */
export async function probeProvider(
  provider: ProviderEntry,
  model: string,
  { platform, usage }: Pick<Program, 'platform' | 'usage'>,
  progress: (step: ProbeStep, state: ProbeState | 'skip') => void = () => {},
): Promise<ProbeResult> {
  const at = Date.now()
  const format = apiFormatOf(provider)
  const ask = asking(provider, model, { platform, usage })
  const facts = factsOf([provider], { ...provider, model })
  // Steps other than `chat` and `other` are missing until their trial has run, so a skipped one
  // leaves no entry.
  const result: ProbeResult = { at, model, format, chat: 'unknown', other: 'unknown', ms: 0, notes: {} }

  /** Of the last trial. After one for which the service was too busy there is none: the user wants to ask, too. */
  let outcome: Outcome = { state: 'unknown' }
  // The order of the keys matters: `chat` has to come first for the early end below to spare the
  // other requests.
  for (const [name, trial] of Object.entries(trialsFor(model, facts, format))) {
    const step = name as ProbeStep
    if (!trial) {
      progress(step, 'skip')
      continue
    }
    // Once the service was too busy, the remaining trials send nothing and take over the same
    // outcome, `unknown` with its note.
    if (!outcome.isBusy) outcome = await tryOut(trial, question => ask(format, question))
    const { state, note, failed } = outcome
    result[step] = state
    if (note) result.notes[step] = note.slice(0, 300)
    progress(step, state)
    // `failed` is set only when the request threw. An empty answer also gives `no`, but the other
    // trials still run after it.
    if (step === 'chat' && failed) break // then nothing else works either; some services answer only in a stream
  }
  result.other = await answersInOtherFormat(format, model, ask)
  result.ms = Date.now() - at
  const { notes: _, ...findings } = result
  log('probe', provider.name, model, findings)
  return result
}

/** Asks a model of this service small questions, which are booked like all others. */
export function asking(
  provider: ProviderEntry,
  model: string,
  { platform, usage }: Pick<Program, 'platform' | 'usage'>,
): Ask {
  const { id: providerId, name: providerName, baseURL, apiKey } = provider
  const facts = factsOf([provider], { ...provider, model })
  // A failed request throws before the booking, so only answers are booked, once for each
  // question. The measured time starts before the retries and includes their pauses.
  return async (style, question) => {
    const since = Date.now()
    const answer = await patiently(() =>
      askModel(style, { baseURL, apiKey, model, facts }, question, platform.net.fetch),
    )
    const asked = { baseURL, providerId, providerName, model, messages: question.messages }
    const said = { text: answer.content + answer.reasoning, usage: answer.usage }
    bookAnswer({ ...asked, kind: 'chat', feature: 'other' }, said, usage, Date.now() - since)
    return answer
  }
}

/** So many requests in a row are too many for some services. That says nothing of what their models can do. */
async function patiently<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  // With two waits there are up to three requests: one before each pause, and a last one whose
  // error goes to the caller even if the service is still busy.
  for (const pause of retryWaits) {
    try {
      // The `await` is needed: a promise returned as it is would reject outside this `try`, and
      // nothing would be repeated.
      return await ask()
    } catch (error) {
      if (!isBusy(error)) throw error
      await wait(pause)
    }
  }
  return ask()
}

/**
 * A status of 500 or more is not waited out, whatever kind of refusal it looks like.
 */
const isBusy = (error: unknown) => error instanceof HttpError && error.status < 500 && refusalKind(error) === 'busy'

interface Outcome {
  state: ProbeState
  note?: string
  failed?: true
  isBusy?: true
}

async function tryOut(trial: Trial, ask: (question: Question) => Promise<StepResult>): Promise<Outcome> {
  try {
    // The first answer is thrown away, as it only gives the service something to cache. If it
    // fails, the trial ends there.
    if (trial.again) await ask(trial.question)
    const verdict = trial.judge(await ask(trial.question))
    return typeof verdict === 'string' ? { state: verdict } : { state: verdict[0], note: verdict[1] }
  } catch (error) {
    // `as const` keeps `failed` at the type `true`, which `Outcome` demands; it would widen to
    // boolean otherwise.
    const failure = { note: probeErrorText(error), failed: true } as const
    return isBusy(error)
      ? { ...failure, state: 'unknown', isBusy: true }
      : { ...failure, state: stateAfter(trial, error) }
  }
}

function stateAfter({ failed }: Trial, error: unknown): ProbeState {
  const { status, body } = error instanceof HttpError ? error : { status: 0, body: '' }
  // Neither a login page nor an empty account says anything of the model.
  const isVerdict = status >= 400 && status < 500 && refusalKind({ status, body }) !== 'money'
  // The trial's own reading comes first. Without one, a 400 means `no` unless it is about money,
  // while a 502 or a lost connection, with status 0, means `unknown`.
  return failed?.(status, body) ?? (isVerdict ? 'no' : 'unknown')
}

function probeErrorText(error: unknown): string {
  return error instanceof HttpError ? technicalReason(error) : describeRequestError(error)
}

/** Many services speak both styles; the user may want the other one. */
async function answersInOtherFormat(format: ApiFormat, model: string, ask: Ask): Promise<ProbeState> {
  // For other models of a service in the format of OpenAI no request is made, so the state stays
  // open.
  if (format === 'openai' && !isClaude(model)) return 'unknown'
  // Catching here keeps the promise of `probeProvider` never to fail; a refusal of the other
  // format is a finding, not an error.
  const answer = await ask(format === 'openai' ? 'anthropic' : 'openai', plainQuestion).catch(() => null)
  return answer?.content.trim() ? 'ok' : 'no'
}

const timeoutMs = 45_000

/** Only the answer counts, so nothing of it is shown or stored. */
async function askModel(
  format: ApiFormat,
  target: Target,
  question: Question,
  fetch: ModelCall['fetch'],
): Promise<StepResult> {
  const { model, facts } = target
  const { messages, stream = false, tools = [], think, maxTokens = 2048, cache = false } = question
  // Collects the answer: all readers below get this same object, and its `result` is what the
  // caller receives.
  const call = unseenCall(target, messages, tools)
  const request = { ...target, maxTokens, temperature: null }
  const sending = { fetch, timeoutMs, isCheck: true } as const
  if (format === 'anthropic') {
    const body = buildMessagesRequest({ request, messages, tools, think, cache }, stream)
    await readMessage(await postMessage(target, body, sending), call, body)
    return call.result
  }
  // Both ways are functions, so nothing is sent until `inItsInterface` picks one. If a refusal
  // points to the other interface, that one is called too, and a single question costs two
  // requests.
  const chat = async () => {
    const body = {
      model,
      messages: publicMessages(cache ? addCacheMarks(messages) : messages),
      stream,
      max_tokens: maxTokens,
      ...(tools.length > 0 && { tools }),
      ...think?.body,
    }
    await readChatCompletion(await postCompletion(target, body, sending), call)
  }
  const responses = async () => {
    const body = responsesBody({ request, messages, tools, facts, think }, stream)
    await readResponses(await postResponses(target, body, sending), call)
  }
  await inItsInterface(target, { chat, responses })
  return call.result
}
