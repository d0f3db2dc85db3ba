import { translate } from '../../shared/texts/translate'
import { dropStaleSignIn, isAccountRelay } from '../account'
import { ChatCompletionsAnswer } from './chat-completions-answer'
import { chatCompletionsBody } from './chat-completions-body'
import { HttpError } from './http-error'
import { eventData, keepRaw, linesOf } from './lines'
import type { AnsweredCall, ModelClient } from './model-call'
import { authHeaders, joinApiUrl } from './service-address'

/**
 * Talks to services in the style that most of them share. They agree on the request, less on the answer: it is read
 * whatever mixture of the known shapes it comes in.
 */
export const streamChatCompletion: ModelClient = async call => {
  const { request } = call
  const response = await call.fetch(joinApiUrl(request.baseURL, '/chat/completions'), {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Accept: 'text/event-stream, application/json',
      ...authHeaders(request),
    },
    body: chatCompletionsBody(call),
    signal: call.signal,
  })
  if (!response.ok) throw await refusalOf(response, request.baseURL)
  call.onConnected()
  await readChatCompletion(response, call)
}

/** Reads an answer into the call's result. */
export async function readChatCompletion(response: Response, call: AnsweredCall): Promise<void> {
  const answer = new ChatCompletionsAnswer(call)
  try {
    if (response.headers.get('content-type')?.includes('application/json')) {
      const text = await response.text()
      keepRaw(call.result, text)
      await answer.read(parsed(text))
    } else {
      await readEvents(response, call, answer)
    }
    await answer.end()
  } finally {
    answer.stop()
  }
}

/** The error of an answer that is no success. */
export async function refusalOf(response: Response, baseURL: string): Promise<HttpError> {
  if (response.status === 401 && isAccountRelay(baseURL)) dropStaleSignIn()
  return new HttpError(response.status, await response.text().catch(() => ''))
}

/** An answer that should be JSON. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(translate('接口返回的内容无法解析：{0}', clipForLog(text, 200)))
  }
}

/** Short enough for a log or a message: pictures and sounds are only named by their length. */
export function clipForLog(text: string, limit = 1500): string {
  return text
    .replace(/[A-Za-z0-9+/=]{200,}/g, data => `<base64 ${data.length} chars>`)
    .replace(/\s+/g, ' ')
    .slice(0, limit)
}

const largestStray = 60 * 1024 * 1024

async function readEvents(response: Response, { result }: AnsweredCall, answer: ChatCompletionsAnswer): Promise<void> {
  // Some services ignore the wish for a stream and send one JSON text under another name.
  let stray: string[] | null = []
  let strayLength = 0
  for await (const lines of linesOf(response, result)) {
    for (const line of lines) {
      const data = eventData(line)
      if (data !== null) {
        stray = null
        const chunk = jsonIn(data)
        if (chunk !== undefined) await answer.read(chunk)
      } else if (stray && strayLength < largestStray) {
        stray.push(line)
        strayLength += line.length
      }
    }
  }
  const whole = stray && jsonIn(stray.join('\n'))
  if (whole) await answer.read(whole)
}

function jsonIn(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined // a broken line costs its own piece only
  }
}
