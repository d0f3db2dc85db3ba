/*
 * Builds a complete `ModelCall` for tests, with no network and no storage behind it. Fields in
 * `request` and `more` replace the defaults, and what a client emits collects in `events` for the
 * test to compare.
 */
import type { ChatRequest } from '../../shared/chat/chat'
import type { TurnEvent } from '../../shared/chat/turn-events'
import { modelFacts } from '../../shared/models/model-facts'
import { type ModelCall, newStepResult } from './model-call'

/** A call with one user message. It notes the events, text and thinking pieces joined. */
export function callWith(
  content: string,
  request: Partial<ChatRequest>,
  more: Partial<ModelCall> = {},
): ModelCall & { events: TurnEvent[] } {
  const events: TurnEvent[] = []
  return {
    request: {
      requestId: 'r',
      messages: [],
      model: 'practice-large',
      baseURL: '',
      apiKey: 'practice-key',
      temperature: null,
      maxTokens: null,
      tools: false,
      folders: [],
      memory: false,
      ...request,
    },
    messages: [{ role: 'user', content }],
    tools: [],
    facts: modelFacts(request.model ?? 'practice-large', { baseURL: request.baseURL ?? '' }),
    signal: new AbortController().signal,
    result: newStepResult(),
    events,
    emit: event => {
      const last = events.at(-1)
      // Pieces "a" and "b" in a row become one event "ab", while an event of another type between
      // them starts a new one. Since `delta` grows in place, the list holds copies, and the
      // emitter's own object stays as it was.
      if ((event.type === 'text' || event.type === 'reasoning') && last?.type === event.type) last.delta += event.delta
      else events.push({ ...event })
    },
    onConnected: () => {},
    onOutput: () => {},
    sink: {
      toMarkdown: async address => `![](${address.slice(0, 30)})`,
      // The name tells the length of the data: four characters give "4.png".
      saveDataUrl: async data => `${data.length}.png`,
      pushAudio: () => {},
      flushAudio: async () => '',
    },
    citations: new Map(),
    // A test that needs an answer passes its own `fetch` in `more`, which is spread last.
    fetch: () => Promise.reject(new Error('this call has no network')),
    ...more,
  }
}

/** Tools without any arguments. */
export function toolsNamed(...names: string[]): ModelCall['tools'] {
  return names.map(name => ({ type: 'function', function: { name, description: '', parameters: { type: 'object' } } }))
}
