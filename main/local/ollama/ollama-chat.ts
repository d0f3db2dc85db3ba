/*
 * Sends a conversation to Ollama's `/api/chat` and turns the reply into the app's own terms. A
 * streamed call builds its body, posts it and passes each parsed line to one `OllamaAnswer`, which
 * writes thinking, text and tool calls into the shared `call.result`; its `end` must follow the
 * last line. The single-answer way posts without streaming and returns text, usage and finish
 * reason instead of touching a result. Both ways share the posting, the conversion of messages and
 * the counting of tokens.
 */
import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import type { RequestUsage } from '../../../shared/chat/usage'
import type { ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import type { ToolCall } from '../../../shared/tools/tool'
import {
  AnswerWriter,
  appendNoThink,
  HttpError,
  linesOfAnswer,
  type ModelCall,
  type OllamaOptions,
  type OneAnswer,
  parseAnswer,
  ThinkTagSplitter,
  ToolCards,
} from '../../models'
import { log } from '../../shell'
import { type Fetch, keepAliveOf } from './ollama'

/** One line of an answer. */
interface AnswerLine {
  message?: {
    content?: string
    thinking?: string
    tool_calls?: { function?: { name?: string; arguments?: unknown } }[] | null
  }
  done?: boolean
  done_reason?: string
  prompt_eval_count?: number
  /** Of those. An old server doesn't tell. */
  prompt_eval_cached_count?: number
  eval_count?: number
  error?: string
}

/** Talks to Ollama in its own language: only there can a request choose context length, thinking and keep-alive. */
export async function streamOllamaChat(call: ModelCall, options: OllamaOptions): Promise<void> {
  const { result, request } = call
  const response = await postChat(call.fetch, options.origin, ollamaBody(call, options), { signal: call.signal })
  // Comes after `postChat`, which throws on a refusing status, so a refused request is never
  // reported as connected.
  call.onConnected()
  const answer = new OllamaAnswer(call)
  for await (const lines of linesOfAnswer(response, result)) {
    for (const line of lines) {
      const json = jsonIn(line) // undefined when empty, or cut off with the connection
      if (json) answer.read(json)
    }
  }
  // Has to run before the check below: `end` writes out text still held back and only then fills
  // `result.toolCalls`. If reading throws, this step is skipped.
  answer.end()
  // An answer without text or calls is only logged here; the caller gets no error from this.
  if (!result.emitted && result.toolCalls.length === 0 && !result.raw.trim()) {
    log('ollama: empty answer from', request.model)
  }
}

/** One question, one answer, no tools, and no thinking unless it can't be helped. */
export async function ollamaChatOnce(
  fetch: Fetch,
  request: { model: string; messages: ProviderMessage[]; think?: boolean | string; temperature?: number },
  { origin, context, keepAlive, maxTokens, ...limits }: OllamaOptions & { timeoutMs: number; signal?: AbortSignal },
): Promise<OneAnswer> {
  const { model, messages, think = false, temperature } = request
  // `think` is sent even when it is false, whereas the streamed body leaves it out if nothing was
  // chosen. An undefined `context` vanishes in `JSON.stringify`, so the request then names no
  // context length.
  const body = {
    model,
    messages: toOllamaMessages(withoutThinking(messages, model)),
    stream: false,
    think,
    keep_alive: keepAliveOf(keepAlive),
    options: {
      num_ctx: context,
      ...(maxTokens !== undefined && { num_predict: maxTokens }),
      ...(temperature !== undefined && { temperature }),
    },
  }
  const response = await postChat(fetch, origin, body, limits)
  const answer = parseAnswer(await response.text()) as AnswerLine
  // A reply without a message counts as empty text, not as a failure.
  const text = answer.message?.content ?? ''
  return { text, usage: usageOf(answer), finish: answer.done_reason }
}

/**
 * `limits` is spread into the fetch options, so a signal or a time limit passes through unchanged.
 */
async function postChat(fetch: Fetch, origin: string, body: object, limits: object): Promise<Response> {
  const response = await fetch(`${origin}/api/chat`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    ...limits,
  })
  // If the error's body can't be read either, the status is still thrown, with an empty text.
  if (!response.ok) throw new HttpError(response.status, await response.text().catch(() => ''))
  return response
}

/**
 * Fields that are undefined disappear when the body is written as JSON, so `num_ctx` and
 * `num_predict` need no check. A null temperature would stay in as null, which is why it is left
 * out by hand. `think` is sent only if the call carries a value for it, and false counts as one.
 */
function ollamaBody({ request, messages, tools, think }: ModelCall, options: OllamaOptions): object {
  const { model, temperature } = request
  return {
    model,
    messages: toOllamaMessages(think?.effort === 'none' ? withoutThinking(messages, model) : messages),
    stream: true,
    keep_alive: keepAliveOf(options.keepAlive),
    options: {
      num_ctx: options.context,
      num_predict: options.maxTokens,
      ...(temperature !== null && { temperature }),
    },
    ...(tools.length > 0 && { tools }),
    ...(think?.body.think !== undefined && { think: think.body.think }),
  }
}

/** Qwen 3 itself, and no later one, also wants to hear it in its own way. */
function withoutThinking(messages: readonly ProviderMessage[], model: string): readonly ProviderMessage[] {
  // The lookahead turns away a dot or digit after the 3: "qwen3:8b" and "Qwen3" match, "qwen3.5"
  // and "qwen30" don't.
  return /qwen3(?![.\d])/i.test(model) ? appendNoThink(messages) : messages
}

/**
 * Collects one streamed answer. The tag splitter lives as long as the answer because a think tag
 * can be cut in two by the border between lines. Calls gather in `calls` and reach the result only
 * in `end`, so use one instance per answer: `read` for each line, then `end` once.
 */
class OllamaAnswer {
  private readonly writer: AnswerWriter
  private readonly cards: ToolCards
  private readonly tags = new ThinkTagSplitter()
  private readonly calls: ToolCall[] = []

  constructor(private readonly call: ModelCall) {
    this.writer = new AnswerWriter(call)
    this.cards = new ToolCards(call)
  }

  /**
   * The order within a line matters: thinking first, then text, then calls. Finish reason and
   * usage are taken only from the line marked `done`.
   */
  read(line: AnswerLine): void {
    const { result } = this.call
    // In the shape in which other services refuse, so that it is understood like theirs.
    if (line.error) throw new HttpError(500, JSON.stringify({ error: { message: line.error } }))
    const { thinking, content, tool_calls } = line.message ?? {}
    const calls = tool_calls ?? []
    if (thinking) {
      this.writer.thinking(thinking)
      // Under this name `toOllamaMessages` looks for earlier thinking when the conversation is
      // sent again.
      result.reasoningField = 'reasoning_content'
    }
    if (content) this.writer.sorted(this.tags.push(content))
    // Text that the splitter still holds belongs before the calls, so it is let out before the
    // first of them is announced.
    if (calls.length > 0) this.writer.sorted(this.tags.flush())
    for (const call of calls) this.addCall(call.function?.name, call.function?.arguments ?? {})
    if (!line.done) return
    // With `||`, an empty reason becomes "stop" too, so `end` won't take a finished answer for a
    // broken connection.
    result.finish = line.done_reason || 'stop'
    result.usage = usageOf(line) ?? undefined
  }

  end(): void {
    // No more text will come to complete a tag, so whatever the splitter kept back is written now.
    this.writer.sorted(this.tags.flush())
    const { result } = this.call
    result.toolCalls = this.calls
    result.finish ??= 'connection_error' // every answer says that it ends
  }

  /** Calls come whole, but without an id. */
  private addCall(name: string | undefined, input: unknown): void {
    // Without a name there is nothing to run, so such a call is dropped and doesn't count in the
    // id of the next.
    if (!name) return
    // The app keeps arguments as JSON text: a string is taken as it is, an object is written out,
    // and missing arguments arrive here as `{}`.
    const args = typeof input === 'string' ? input : JSON.stringify(input)
    // Calls of one answer can share a millisecond; the running number at the end keeps their ids
    // apart.
    const id = `call_${Date.now().toString(36)}_${this.calls.length}`
    const shown = this.cards.has(name)
    this.calls.push({ id, name, arguments: args, shown })
    // Counted before the return below, so calls that emit no `tool_start` add to the total as
    // well.
    this.call.result.argChars += args.length
    if (!shown) return
    this.writer.begin()
    this.call.emit({ type: 'tool_start', id, name, args })
  }
}

function usageOf(line: AnswerLine): RequestUsage | null {
  const { prompt_eval_count: input, prompt_eval_cached_count: cached, eval_count: output } = line
  // Null only when both counts are missing. With 1200 tokens in and no output count, the usage is
  // 1200 and 0. A cached count of 0 is left out, just like a missing one.
  if (input === undefined && output === undefined) return null
  return { input: input ?? 0, output: output ?? 0, ...(cached && { cached }) }
}

interface OllamaMessage {
  role: string
  /** What it thought before its calls. */
  thinking?: string
  content: string
  images?: string[]
  tool_calls?: { function: { name: string; arguments: object } }[]
  tool_name?: string
}

/** Results know their call by the tool's name, not by an id. */
export function toOllamaMessages(messages: readonly ProviderMessage[]): OllamaMessage[] {
  // Filled while the messages are converted in order, so a result finds its tool's name only if
  // the assistant message with the call stands before it. Otherwise `tool_name` is left out.
  const names = new Map<string, string>()
  return messages.map(message => {
    const parts = typeof message.content === 'string' ? [] : (message.content ?? [])
    // Text parts and notes on files become lines of one string; pictures add no line, as they
    // travel in `images`. Null content gives an empty string.
    const content = typeof message.content === 'string' ? message.content : parts.flatMap(lineOf).join('\n')
    if (message.role === 'tool') {
      const tool_name = names.get(message.tool_call_id)
      return { role: 'tool', content, ...(tool_name && { tool_name }) }
    }
    const images = parts.flatMap(pictureData)
    // Only assistant messages carry calls and thinking; for other roles the empty object makes
    // both fall away.
    const { tool_calls: calls = [], reasoning_content } = message.role === 'assistant' ? message : {}
    for (const call of calls) names.set(call.id, call.function.name)
    // Stored arguments are JSON text, but Ollama's messages hold them as an object, so they are
    // parsed back here.
    const tool_calls = calls.map(call => ({
      function: { name: call.function.name, arguments: fieldsOf(jsonIn(call.function.arguments)) },
    }))
    return {
      role: message.role,
      ...(reasoning_content?.trim() && { thinking: reasoning_content }),
      content,
      ...(images.length > 0 && { images }),
      ...(tool_calls.length > 0 && { tool_calls }),
    }
  })
}

/**
 * Gives a list so that `flatMap` can drop a part altogether: an empty string for a picture would
 * leave a blank line in the joined text.
 */
function lineOf(part: ContentPart): string[] {
  if (part.type === 'text') return [part.text]
  if (part.type === 'image_url') return []
  const name = part._name || (part.type === 'file' && part.file.filename) || 'file'
  return [`[Attached file "${name}" — this model can't read this kind of file directly.]`]
}

/**
 * Keeps only what follows "base64,": "data:image/png;base64,iVBO" gives "iVBO". An address of any
 * other form gives an empty list, and the picture isn't sent. The `s` flag lets the data contain
 * line breaks.
 */
function pictureData(part: ContentPart): string[] {
  const data = part.type === 'image_url' && /^data:[^;,]*;base64,(.+)$/s.exec(part.image_url.url)?.[1]
  return data ? [data] : []
}
