import { fieldsOf, jsonIn, listOf } from '../../../shared/basics/values'
import { noteEnd } from '../answer-end'
import type { AnsweredCall, ModelClient } from '../model-call'
import { parseAnswer } from '../service/responses'
import { EventReader, eventData, isEnd, keepRaw, linesOfAnswer } from '../stream/lines'
import { ChatCompletionsAnswer } from './chat-completions-answer'
import { chatCompletionsBody } from './chat-completions-body'
import { postCompletion } from './post-completion'

/**
 * Talks to services in the style that most of them share. They agree on the request, less on the answer: it is read
 * whatever mixture of the known shapes it comes in.
 */
export const streamChatCompletion: ModelClient = async call => {
  const { request, fetch, signal, onConnected } = call
  const response = await postCompletion(request, chatCompletionsBody(call), { fetch, signal, onConnected })
  await readChatCompletion(response, call)
}

/** Reads an answer into the call's result. */
export async function readChatCompletion(response: Response, call: AnsweredCall): Promise<void> {
  const answer = new ChatCompletionsAnswer(call)
  try {
    if (response.headers.get('content-type')?.includes('application/json')) {
      const text = await response.text()
      keepRaw(call.result, text)
      await answer.read(parseAnswer(text))
    } else {
      await readEvents(response, call, answer)
    }
    await answer.end()
  } finally {
    answer.close()
  }
}

const largestStray = 60 * 1024 * 1024

async function readEvents(response: Response, call: AnsweredCall, answer: ChatCompletionsAnswer): Promise<void> {
  const { result } = call
  // Some services ignore the wish for a stream and send one JSON text under another name.
  let stray: string[] | null = []
  let strayLength = 0
  let hasBegun = false
  let isOver = false
  const events = new EventReader()
  for await (const lines of linesOfAnswer(response, result)) {
    for (const line of lines) {
      const chunk = events.read(line)
      if (chunk !== undefined) await answer.read(chunk)
      hasBegun ||= listOf(fieldsOf(chunk).choices).length > 0
      if (eventData(line) !== null) {
        stray = null
      } else if (isEnd(line)) {
        isOver = true
      } else if (stray && strayLength < largestStray) {
        stray.push(line)
        strayLength += line.length
      }
    }
  }
  const whole = stray && jsonIn(stray.join('\n'))
  if (whole) return answer.read(whole)
  if (events.isOpen && !isOver) result.finish ??= 'connection_error'
  else if (hasBegun || !result.emitted) noteEnd(call, isOver || Boolean(result.finish))
  if (events.isDamaged) result.finish = 'damaged'
}
