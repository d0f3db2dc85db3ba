import { fieldsOf, finiteNumber } from '../../../shared/basics/values'
import { newsOfBalance } from '../../account'
import { HttpError } from '../errors/http-error'
import type { AnsweredCall } from '../model-call'
import { normalizeUsage } from '../service/request-usage'
import { AnswerText } from '../stream/answer-text'
import { AnswerWriter } from '../stream/answer-writer'
import { collectMediaFromAnswer } from '../stream/media-in-answer'
import { contentPieces } from './content-pieces'
import { type CallDelta, ToolCallAssembly } from './tool-call-assembly'

/** What a chunk of an answer may hold. Nothing of it is sure: services only resemble each other. */
interface Chunk {
  error?: { code?: unknown } | null
  /** False beside a reason in the chunk itself, where a refusal is no `error`. */
  success?: unknown
  /** Beside a `message` or `msg`. */
  code?: unknown
  message?: unknown
  msg?: unknown
  base_resp?: { status_code?: unknown } | null
  /** News of the user's account, from its own relay. */
  tavrin?: unknown
  usage?: unknown
  usageMetadata?: unknown
  x_groq?: { usage?: unknown } | null
  response?: { usage?: unknown } | null
  choices?: {
    delta?: Delta | null
    message?: Delta | null
    finish_reason?: unknown
    usage?: unknown
    /** It broke off here, though the answer is a success. */
    error?: unknown
  }[]
  /** As picture services answer. */
  data?: { b64_json?: unknown; url?: unknown }[]
  candidates?: { content?: { parts?: { text?: unknown; thought?: unknown }[] } | null }[]
  output?: { type?: unknown; content?: unknown; result?: unknown }[]
  type?: unknown
  delta?: unknown
}

interface Delta {
  reasoning_content?: unknown
  reasoning?: unknown
  thinking?: unknown
  reasoning_details?: ReasoningDetail[]
  /** The thinking, sealed. It comes once. */
  encrypted_content?: unknown
  audio?: { transcript?: unknown; data?: unknown; format?: unknown } | null
  content?: unknown
  /** Stands in the place of the content when the model won't answer. */
  refusal?: unknown
  tool_calls?: CallDelta[]
}

/** Reads an answer chunk by chunk; one that came whole is a single chunk. */
export class ChatCompletionsAnswer {
  private readonly writer: AnswerWriter
  private readonly text: AnswerText
  private readonly calls: ToolCallAssembly
  private details: ReasoningDetail[] = []
  private sealed = ''
  private hadText = false
  private hadCalls = false
  private hadMedia = false
  /** Deltas have brought something. */
  private inPieces = false
  /**
   * The answer so far, whole. Some services send it beside each delta, others after the last one, and a few leave the
   * deltas empty: of it counts what no delta has brought.
   */
  private whole: Delta | null = null
  private readonly hearNews: (news: unknown) => void

  constructor(private readonly call: AnsweredCall) {
    this.writer = new AnswerWriter(call)
    this.text = new AnswerText(call, this.writer)
    this.calls = new ToolCallAssembly(call, this.writer)
    this.hearNews = newsOfBalance(call.request.baseURL)
  }

  async read(json: unknown): Promise<void> {
    if (typeof json !== 'object' || json === null) return
    const chunk = json as Chunk
    if (isRefusal(chunk)) throw errorIn(chunk)
    this.hearNews(chunk.tavrin)
    const choice = listOf(chunk.choices)[0]
    this.readUsage([chunk.usage, choice?.usage, chunk.usageMetadata, chunk.response?.usage, chunk.x_groq?.usage])
    if (choice?.finish_reason) this.call.result.finish = String(choice.finish_reason)
    if (choice?.delta) await this.readDelta(choice.delta)
    if (choice?.message) await this.readMessage(choice.message, Boolean(choice.delta))
    await this.readOtherStyles(chunk)
  }

  async end(): Promise<void> {
    await this.flushText()
    const { whole } = this
    if (whole?.tool_calls && !this.hadCalls) this.calls.push(listOf(whole.tool_calls))
    if (whole && !this.hadMedia) await this.readMedia(whole)
    const speech = await this.call.sink.flushAudio()
    if (speech) this.writer.text(speech)
    this.call.result.toolCalls = this.calls.end()
  }

  /** Ends what runs beside the reading, however that has ended. Calls that the user has stopped go back signed, too. */
  close(): void {
    this.calls.close()
    const { details, sealed } = this
    const { extras } = this.calls
    if (details.length === 0 && extras.length === 0 && !sealed) return
    this.call.result.signed = { details, extras, ...(sealed && { sealed }) }
  }

  private readUsage(places: unknown[]): void {
    for (const place of places) {
      const usage = normalizeUsage(place)
      if (!usage) continue
      this.call.result.usage = usage
      return
    }
  }

  private async readDelta(delta: Delta): Promise<void> {
    const pieces = listOf(delta.reasoning_details)
    for (const piece of pieces) addReasoningPiece(this.details, piece)
    this.readThinking(delta, pieces)
    await this.readWords(delta)
    await this.readMediaAndCalls(delta)
    this.inPieces ||= this.hadText || this.hadCalls || this.hadMedia || this.call.result.reasoning !== ''
  }

  private async readMessage(message: Delta, isBesideDelta: boolean): Promise<void> {
    const details = listOf(message.reasoning_details)
    if (details.length > 0) this.details = details
    if (isBesideDelta || this.inPieces) {
      const told = Object.entries(message).filter(([, value]) => value)
      this.whole = { ...this.whole, ...Object.fromEntries(told) }
      return
    }
    this.readThinking(message, details)
    await this.readWords(message)
    await this.readMediaAndCalls(message)
  }

  /** Details mostly repeat what stands in a field. */
  private readThinking(delta: Delta, details: ReasoningDetail[]): void {
    const { result } = this.call
    const { reasoning_content, reasoning, encrypted_content } = delta
    if (typeof encrypted_content === 'string' && encrypted_content) this.sealed = encrypted_content
    const thinking = reasoning_content ?? reasoning ?? delta.thinking
    if (typeof thinking === 'string' && thinking) {
      result.reasoningField = reasoning && !reasoning_content ? 'reasoning' : 'reasoning_content'
      this.writer.thinking(thinking)
    }
    if (!result.reasoningField) this.writer.thinking(details.map(reasoningText).join(''))
  }

  private async readWords({ content, refusal }: Delta): Promise<void> {
    await this.readContent(content)
    if (refusal !== content) await this.readContent(refusal)
  }

  private async readContent(content: unknown): Promise<void> {
    for (const { think, text } of contentPieces(content)) {
      if (think) this.writer.thinking(text)
      else await this.text.push(text)
      this.hadText ||= !think
    }
  }

  private async readMediaAndCalls(delta: Delta): Promise<void> {
    await this.readMedia(delta)
    const calls = listOf(delta.tool_calls)
    if (calls.length > 0) {
      await this.flushText() // the text before a call belongs above its card
      this.calls.push(calls)
      this.hadCalls = true
    }
  }

  private async readMedia(delta: Delta): Promise<void> {
    if (delta.audio) await this.readSpeech(delta.audio)
    const media = collectMediaFromAnswer(delta)
    for (const address of media) await this.text.media(address)
    this.hadMedia ||= Boolean(delta.audio) || media.length > 0
  }

  private async flushText(): Promise<void> {
    if (this.whole && !this.call.result.reasoning) this.readThinking(this.whole, this.details)
    if (this.whole && !this.hadText) await this.readWords(this.whole)
    await this.text.flush()
  }

  private async readSpeech({ transcript, data, format }: NonNullable<Delta['audio']>): Promise<void> {
    if (typeof transcript === 'string' && transcript) await this.text.push(transcript)
    if (typeof data !== 'string' || !data) return
    this.writer.begin()
    this.call.sink.pushAudio(data, typeof format === 'string' ? format : undefined)
  }

  /** Services that answer as a picture interface does, or in the newer style of one maker or the own one of another. */
  private async readOtherStyles(chunk: Chunk): Promise<void> {
    for (const item of listOf(chunk.data)) {
      if (item.b64_json) await this.text.media(unnamedMedia(item.b64_json))
      else if (typeof item.url === 'string') await this.text.media(item.url)
    }
    for (const part of listOf(chunk.candidates?.[0]?.content?.parts)) {
      if (typeof part.text === 'string' && !part.thought) await this.text.push(part.text)
      for (const address of collectMediaFromAnswer({ media: [part] })) await this.text.media(address)
    }
    for (const item of listOf(chunk.output)) {
      if (item.type === 'message') await this.readContent(item.content)
      if (item.type === 'image_generation_call' && typeof item.result === 'string') {
        await this.text.media(unnamedMedia(item.result))
      }
    }
    if (chunk.type === 'response.output_text.delta') await this.readContent(chunk.delta)
  }
}

/** Some services refuse inside an answer that is a success, a few only by a code and words in its place. */
export function isRefusal(chunk: Chunk): boolean {
  const { error, success, code, message, msg, base_resp, choices, data, output, candidates } = chunk
  if (error || choices?.[0]?.error || success === false) return true
  if (choices?.length || data || output || candidates) return false
  const hasReason = typeof (message ?? msg) === 'string' && Boolean(code) && !/^(0|200|ok|success)$/i.test(String(code))
  return hasReason || Number(base_resp?.status_code) > 0
}

export function errorIn(chunk: Chunk): HttpError {
  const error = chunk.error ?? chunk.choices?.[0]?.error
  const code = finiteNumber(fieldsOf(error).code) ?? 0
  return new HttpError(code >= 400 && code < 600 ? code : 400, JSON.stringify(error ? { error } : chunk))
}

const unnamedMedia = (data: unknown) => `data:application/octet-stream;base64,${data}`

/** Services also send null for a list, or inside it. */
function listOf<Item>(value: Item[] | null | undefined): NonNullable<Item>[] {
  return Array.isArray(value) ? value.filter(item => item !== null && item !== undefined) : []
}

/** An entry of `reasoning_details`: thinking as a text, as a summary or sealed, often with a signature. */
type ReasoningDetail = Record<string, unknown>

const growing = ['text', 'summary']

/** Adds a piece from a stream to the entries so far. A signature only holds for an entry that is put together exactly. */
function addReasoningPiece(entries: ReasoningDetail[], piece: ReasoningDetail): void {
  const isSealed = /encrypted/.test(String(piece.type))
  const entry = isSealed ? undefined : entries.find(({ index, type }) => index === piece.index && type === piece.type)
  if (!entry) {
    entries.push({ ...piece })
    return
  }
  for (const [field, value] of Object.entries(piece)) {
    if (value === null || value === '') continue
    entry[field] = growing.includes(field) ? `${entry[field] ?? ''}${value}` : value
  }
}

/** The words of an entry, empty when it is sealed. */
function reasoningText({ text, summary }: ReasoningDetail): string {
  return [text, summary].find((words): words is string => typeof words === 'string' && words !== '') ?? ''
}
