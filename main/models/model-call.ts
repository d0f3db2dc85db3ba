import type { Net } from '../../desktop'
import type { ChatRequest } from '../../shared/chat/chat'
import type { TurnEvent } from '../../shared/chat/turn-events'
import type { ThinkingFields } from '../../shared/models/effort'
import type { ModelFacts } from '../../shared/models/model-facts'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { StepResult, ToolDeclaration } from '../../shared/tools/tool'
import type { WebPage } from '../../shared/workspace'
import type { RequestBody } from './service/request-body'

/**
 * One streamed request to a model: what the turn hands to a client, whatever language the service speaks. The client
 * fills `result` while the answer arrives, so that the turn also knows what a failed or stopped call has brought. It
 * throws `HttpError` for what the service refuses, also when the refusal comes inside a successful answer.
 */
export type ModelClient = (call: ModelCall) => Promise<void>

export interface ModelCall {
  /** Model, address, key, temperature and the like. The messages and tools to send are those below. */
  request: ChatRequest
  /** With the data of attachments in them. */
  messages: ProviderMessage[]
  /** Empty: none. */
  tools: ToolDeclaration[]
  /** The model's facts: what it can, and how it wants to be asked. */
  facts: ModelFacts
  /** Absent: the model thinks as it always does. */
  think?: ThinkingFields
  /** The tool that the model has to call. */
  forcedTool?: string
  /** The tools are only there to explain the calls in the messages. */
  noCalls?: boolean
  /** For the body: what only this service understands. */
  serviceFields?: object
  signal: AbortSignal
  result: StepResult
  emit(event: TurnEvent): void
  /** To be called when the answer's headers are there, with the request as its service took it. */
  onConnected(sent?: RequestBody): void
  /** To be called before anything is shown. From then on a failure can't be made good unseen. */
  onOutput(): void
  /** Stores the media that come inside the answer. */
  sink: AnswerMedia
  /** Cited addresses and their numbers, which go on through all calls of a turn. */
  citations: Map<string, number>
  /** The service has read a web page by itself. */
  onPage?(page: WebPage): void
  fetch: Net['fetch']
}

/** The part of a call that its answer is read into. */
export interface AnsweredCall
  extends Pick<ModelCall, 'messages' | 'tools' | 'result' | 'emit' | 'onOutput' | 'sink' | 'citations' | 'onPage'> {
  request: Pick<ChatRequest, 'model' | 'baseURL'>
}

/** Keeps the media of an answer as attachments. What it returns is Markdown that shows them, or nothing. */
export interface AnswerMedia {
  /** An address or a data URL. A file that can't be fetched is shown from where it is. */
  toMarkdown(address: string, alt?: string): Promise<string>
  /** The stored file's name; null when there is no file in the data. */
  saveDataUrl(data: string): Promise<string | null>
  /** One more piece of speech in base64. */
  pushAudio(piece: string, format?: string): void
  flushAudio(): Promise<string>
}

/** For a question of the program's own: only the answer counts, so nothing of it is shown or stored. */
export function unseenCall(
  request: AnsweredCall['request'],
  messages: ProviderMessage[],
  tools: ToolDeclaration[] = [],
): AnsweredCall {
  return {
    request,
    messages,
    tools,
    result: newStepResult(),
    emit: () => {},
    onOutput: () => {},
    sink: {
      toMarkdown: async () => '',
      saveDataUrl: async () => null,
      pushAudio: () => {},
      flushAudio: async () => '',
    },
    citations: new Map(),
  }
}

export function newStepResult(): StepResult {
  return { content: '', reasoning: '', toolCalls: [], emitted: false, raw: '', argChars: 0 }
}
