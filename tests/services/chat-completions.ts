/*
 * Writes answers in the format of chat completions: as server-sent events for a stream, or as one
 * object from `whole`. `Answer` calls `start` first, then the methods for the deltas, and `end`
 * last. `call` remembers its index for the pieces of arguments that follow, which name no call
 * themselves, so each answer needs a wire of its own.
 */
import type { Said, Wire } from './answer'

/** The style of most services: events with a `delta`, closed by "[DONE]". */
export function chatCompletionsWire(model: string): Wire {
  const head = { id: 'chatcmpl-practice', created: 0, model }
  const line = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`
  const chunk = (delta: object, finish_reason: string | null = null) =>
    line({ ...head, object: 'chat.completion.chunk', choices: [{ index: 0, delta, finish_reason }] })
  let calls = 0

  return {
    contentType: 'text/event-stream',
    start: () => chunk({ role: 'assistant', content: '' }),
    text: content => chunk({ content }),
    thinking: reasoning_content => chunk({ reasoning_content }),
    call: ({ id, name, index }) => {
      calls = index
      // The arguments begin empty, because the reader joins the pieces from `callArguments` to
      // them.
      return chunk({ tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' } }] })
    },
    callArguments: text => chunk({ tool_calls: [{ index: calls, function: { arguments: text } }] }),
    // Finish reason, usage and "[DONE]" leave as one string. `Relay` looks for the usage in the
    // same piece as the mark, so splitting them would make a stream cost nothing.
    end: said => `${chunk({}, finishOf(said))}${line({ ...head, choices: [], usage: usageOf(said) })}data: [DONE]\n\n`,
    // The body is JSON text already, and `line` would quote it a second time.
    failure: (_status, body) => `data: ${body}\n\n`,
    whole: said => ({
      ...head,
      object: 'chat.completion',
      choices: [{ index: 0, finish_reason: finishOf(said), message: messageOf(said) }],
      usage: usageOf(said),
    }),
  }
}

/**
 * An answer of calls alone has `content` null, not an empty string. Thoughts and calls are left
 * out altogether when there are none.
 */
function messageOf({ text, thinking, calls }: Said) {
  return {
    role: 'assistant',
    content: text || null,
    ...(thinking && { reasoning_content: thinking }),
    ...(calls.length > 0 && {
      tool_calls: calls.map(({ id, name, arguments: text }) => ({
        id,
        type: 'function',
        function: { name, arguments: text },
      })),
    }),
  }
}

/**
 * A reason set by the script wins: with calls and `finish` "length" the answer is "length".
 */
function finishOf({ finish, calls }: Said): string {
  return finish ?? (calls.length > 0 ? 'tool_calls' : 'stop')
}

/**
 * `Relay` reads the first two fields by their order, so nothing may come between them. Cached and
 * reasoning tokens are parts of input and output: 100 in, all cached, and 20 out make a total of
 * 120.
 */
function usageOf({ usage }: Said) {
  return {
    prompt_tokens: usage.input,
    completion_tokens: usage.output,
    total_tokens: usage.input + usage.output,
    prompt_tokens_details: { cached_tokens: usage.cached },
    completion_tokens_details: { reasoning_tokens: usage.reasoning },
  }
}
