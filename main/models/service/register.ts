import { fieldsOf, isRecord, listOf } from '../../../shared/basics/values'
import { isEffortRejection } from '../../../shared/models/effort'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { isPictureRefused } from '../errors/classify-error'
import type { HttpError } from '../errors/http-error'
import { withThoughts } from '../messages'
import { limitOf, longestAnswerIn, shortened } from './answer-length'
import { Refusable } from './refusable'
import { isOldThinkingRefused, isResponsesNamed, refusal } from './refusals'
import type { RequestBody } from './request-body'
import { waysOf } from './service-ways'
import { effortsIn, nearestEffort } from './stated-efforts'
import type { Target } from './target'

/**
 * All that services were seen to refuse. A refusal costs one failed request until the program ends. Nothing is stored:
 * services learn, too. What a request can be asked without, `postRequest` learns and leaves out, whoever asks. A refusal
 * may fit several rows: the first counts.
 */
export const refused = {
  /** Answers longer than so many tokens. */
  longAnswers: new Refusable({
    by: 'model',
    heard: longestAnswerIn,
    isIn: (body, longest) => limitOf(body) < Infinity && longest < limitOf(body),
    without: shortened,
  }),
  /** `max_tokens`: the limit has another name here. */
  maxTokens: new Refusable({
    by: 'model',
    heard: says(/max_tokens.*\buse\b.{0,10}max_completion_tokens/i),
    isIn: body => body.max_tokens !== undefined,
    without: ({ max_tokens: max_completion_tokens, ...body }) => ({ ...body, max_completion_tokens }),
  }),
  /** Any temperature but the usual one. */
  temperature: new Refusable({
    by: 'model',
    heard: says(/temperature\W{0,3}.{0,30}(not support|deprecated|\bonly\b)/i),
    isIn: body => body.temperature !== undefined,
    without: ({ temperature: _, ...body }) => body,
  }),
  /** Temperatures above 1, where others go up to 2. */
  highTemperature: new Refusable({
    by: 'model',
    heard: says(/temperature/i),
    isIn: body => Number(body.temperature) > 1,
    without: body => ({ ...body, temperature: 1 }),
  }),
  /** Answers that don't come in a stream. Some let a model think only there, and it thinks unless it is told not to. */
  wholeAnswers: new Refusable({
    by: 'model',
    heard: says(/only supports? stream|stream must be (set to )?true|enable_thinking must be .{0,20} non-streaming/i),
    isIn: body => body.stream === false, // who leaves the field out can read no stream
    without: body => ({ ...body, stream: true }),
  }),
  /** `enable_thinking`: these models have no choice, so it isn't needed to keep them from thinking. */
  thinkingSwitch: new Refusable({
    by: 'model',
    heard: says(/not support (the )?parameter \W?enable_thinking/i),
    isIn: body => body.enable_thinking === false,
    without: ({ enable_thinking: _, ...body }) => body,
  }),
  /** All depths of thinking but these, lowest first. */
  otherEfforts: new Refusable({
    by: 'model',
    heard: effortsIn,
    isIn: ({ reasoning_effort, reasoning }, known) => {
      const effort = reasoning_effort ?? reasoning?.effort
      return effort !== undefined && known.length > 0 && !known.includes(effort)
    },
    without: ({ reasoning_effort, reasoning, ...body }, known) => ({
      ...body,
      ...(reasoning_effort && { reasoning_effort: nearestEffort(reasoning_effort, known) }),
      ...(reasoning && {
        reasoning: { ...reasoning, ...(reasoning.effort && { effort: nearestEffort(reasoning.effort, known) }) },
      }),
    }),
  }),
  /** Summaries of the thinking, which some accounts don't get in the Responses interface. */
  thinkingSummary: new Refusable({
    by: 'model',
    heard: says(/reasoning(\.| )summar/i),
    isIn: body => body.reasoning?.summary !== undefined,
    without: ({ reasoning: { summary: _, ...reasoning } = {}, ...body }) => ({ ...body, reasoning }),
  }),
  /** Thinking in the Responses interface, and all that asks for it. */
  reasoning: new Refusable({
    by: 'model',
    heard: says(/(reasoning\.effort\W{0,2}|encrypted content) is not supported/i),
    isIn: body => body.include !== undefined,
    without: ({ reasoning: _, include: __, ...body }) => body,
  }),
  /** The wish for token counts. */
  streamOptions: new Refusable({
    by: 'host',
    heard: says(/stream_options|include_usage/i),
    isIn: body => body.stream_options !== undefined,
    without: ({ stream_options: _, ...body }) => body,
  }),
  /** Marks that let the service cache the start of a request. */
  cacheMarks: new Refusable({
    by: 'host',
    heard: says(/cache_control/i),
    isIn: ({ system, tools, messages }) =>
      [system, tools, ...listOf(messages).map(message => fieldsOf(message).content)]
        .flatMap(listOf)
        .some(part => fieldsOf(part).cache_control),
    without: body => withoutMarks(body) as RequestBody,
  }),
  /** The wish that thoughts are left out to which something before them no longer fits. */
  blockBinding: new Refusable({
    by: 'host',
    heard: says(/block_binding|thinking-binding-controls/i),
    isIn: body => body.thinking?.block_binding !== undefined,
    without: ({ thinking: { block_binding: _, ...thinking } = {}, ...body }) => ({ ...body, thinking }),
  }),
  /** The wish to see the thinking. Where no effort is chosen, nothing else is said of thinking. */
  shownThinking: new Refusable({
    by: 'model',
    heard: says(/\bdisplay\b/i),
    isIn: body => body.thinking?.display !== undefined,
    without: ({ thinking: { display: _, ...thinking } = {}, ...body }) =>
      body.output_config ? { ...body, thinking } : body,
  }),
  /** Answers without thinking beside them. */
  thoughtlessAnswers: new Refusable({
    by: 'model',
    heard: says(/reasoning_content\W.{0,60}(missing|passed back)|missing \W?reasoning_content/i),
    isIn: ({ messages }) =>
      listOf(messages)
        .map(fieldsOf)
        // In the Messages format, thinking is a part of the content.
        .some(one => one.role === 'assistant' && !one.reasoning_content && !Array.isArray(one.content)),
    without: ({ messages, ...body }) => ({ ...body, messages: withThoughts(messages as ProviderMessage[]) }),
  }),
  /** `reasoning_effort` beside another field for thinking. */
  secondEffort: new Refusable({
    by: 'model',
    heard: refusal => isEffortRefused(refusal) && !isOldThinkingRefused(refusal),
    isIn: body => body.reasoning_effort !== undefined && body.thinking !== undefined,
    without: ({ reasoning_effort: _, ...body }) => body,
  }),

  // For these, more has to change than a field: whoever asks does that.
  /** Any word on how little to think, in a question of the program's own. How deep to think, the user may choose anew. */
  leastThinking: new Refusable({ by: 'model', heard: isEffortRefused }),
  /** Tools beside thinking, where there are only chat completions. */
  thinkingWithTools: new Refusable({ by: 'model', heard: isResponsesNamed }),
  /** The Messages format, refused by the account's relay. */
  messagesFormat: new Refusable({
    by: 'model',
    heard: refusal(null, /"type"\s*:\s*"tavrin_native_unavailable"/),
  }),
  /** Pictures. */
  pictures: new Refusable({ by: 'model', heard: isPictureRefused }),
  /** Search and reading done by the service itself. */
  serverTools: new Refusable({
    by: 'host',
    heard: refusal(
      [400, 403, 404, 422],
      /web_(search|fetch)_20\d{6}|server[_ ]tool|web.?(search|fetch)\b.{0,40}not enabled|organization_url_fetch_disabled/i,
    ),
  }),
  /** The service's own computer tools. */
  computerTools: new Refusable({
    by: 'host',
    heard: refusal([400, 404, 422], /computer_toolset|toolset_name|computer_20\d{6}|tools\.\d+.*type/i),
  }),
}

const rows = Object.values(refused)
/** Extras that a check tries out: there they stay in the request, so that their refusal is heard. */
const triedOut: unknown[] = [refused.cacheMarks, refused.shownThinking, refused.secondEffort]
const others = rows.filter(row => !triedOut.includes(row))

/** The request as its service takes it. */
export function withoutRefused(body: RequestBody, target: Target, isCheck = false): RequestBody {
  const { temperature: _, ...plain } = body
  const wished = waysOf(target.baseURL).ownTemperature ? plain : body
  return (isCheck ? others : rows).reduce<RequestBody>((rest, row) => row.leaveOut(rest, target), wished)
}

/** False when the request can't do without what was refused. */
export function learnRefusal(error: unknown, sent: RequestBody, target: Target, isCheck = false): boolean {
  return (isCheck ? others : rows).some(row => row.hear(error, target, sent))
}

function says(text: RegExp): (error: unknown) => boolean {
  return refusal([400, 422], text)
}

function isEffortRefused({ status, body }: HttpError): boolean {
  return isEffortRejection(status, body)
}

function withoutMarks(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutMarks)
  if (!isRecord(value)) return value
  const { cache_control: _, ...others } = value
  return Object.fromEntries(Object.entries(others).map(([name, one]) => [name, withoutMarks(one)]))
}
