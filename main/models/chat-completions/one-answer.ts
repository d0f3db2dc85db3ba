import { asText, jsonIn } from '../../../shared/basics/values'
import type { RequestUsage } from '../../../shared/chat/usage'
import { noteEnd } from '../answer-end'
import { assertNoPage } from '../errors/http-error'
import { normalizeUsage } from '../service/request-usage'
import type { Target } from '../service/target'
import { isEnd } from '../stream/lines'
import { errorIn, isRefusal } from './chat-completions-answer'
import { contentText } from './content-pieces'

export interface OneAnswer {
  text: string
  usage: RequestUsage | null
  /** Why it ends, in the service's words. */
  finish?: string
}

interface Chunk {
  error?: { code?: unknown } | null
  success?: unknown
  choices?: {
    message?: { content?: unknown }
    delta?: { content?: unknown }
    finish_reason?: unknown
    error?: unknown
  }[]
  usage?: unknown
  tavrin?: unknown
}

/**
 * An answer that was read to its end. Services stream or not, whatever they were asked: then each line holds a piece.
 * Throws `HttpError` for a refusal inside. `hearNews` gets what our relay tells of the user's account.
 */
export function answerIn(body: string, service: Target, hearNews: (news: unknown) => void): OneAnswer {
  assertNoPage(body)
  const whole = jsonIn(body)
  const lines = body.split('\n')
  const chunks = whole ? [whole] : lines.flatMap(line => jsonIn(line.replace(/^data:\s*/, '')) ?? [])
  const answer: OneAnswer = { text: '', usage: null }
  let atOnce = ''
  for (const chunk of chunks as Chunk[]) {
    const { choices, usage, tavrin } = chunk
    if (isRefusal(chunk)) throw errorIn(chunk)
    answer.text += contentText(choices?.[0]?.delta?.content)
    atOnce = contentText(choices?.[0]?.message?.content) || atOnce
    answer.finish = asText(choices?.[0]?.finish_reason) || answer.finish
    answer.usage = normalizeUsage(usage) ?? answer.usage
    hearNews(tavrin)
  }
  if (!whole) noteEnd({ request: service, result: answer }, Boolean(answer.finish) || lines.some(isEnd))
  return { ...answer, text: answer.text || atOnce }
}
