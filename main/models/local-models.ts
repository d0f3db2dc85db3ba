import type { ChatRequest } from '../../shared/chat/chat'
import type { TurnEvent } from '../../shared/chat/turn-events'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { ModelCaps } from '../../shared/models/providers'
import type { OneAnswer } from './chat-completions/one-answer'
import type { ModelCall } from './model-call'

/** What the chat engine asks of the models on this computer: those in Ollama, and our own engine Kilnor. */
export interface LocalModels {
  /** Starts the engine and loads its model. Fails with a `KilnorLoadError`. The signal ends the wait, not the load. */
  ensureKilnorModel(options: { signal: AbortSignal; progress?(report: KilnorProgress): void }): Promise<void>
  /** Our own engine can answer at once. */
  isKilnorReady(): Promise<boolean>
  /** Until this work for a request has ended, our own engine, if it is asked, doesn't let go of its memory. */
  keepKilnorFor<Result>(request: { preset?: string | undefined }, work: Promise<Result>): Promise<Result>
  /** Go into the body of every request to our own engine. */
  kilnorRequestFields(): object
  /** Our own engine lets go of its memory, unless this model runs elsewhere. */
  makeRoomForOllama(origin: string, model: string): Promise<void>
  /** What Ollama says of a model. Fails when it can't be asked. */
  ollamaCaps(origin: string, model: string): Promise<ModelCaps>
  /** As many tokens of context as fit into the computer's memory. */
  fitLocalContext(origin: string, model: string): Promise<number>
  /** Fills the call's result like every model client, in Ollama's own language. */
  streamOllamaChat(call: ModelCall, options: OllamaOptions): Promise<void>
  /** One question, one answer. */
  askOllama(
    request: { model: string; messages: ProviderMessage[]; think?: boolean | string; temperature?: number },
    options: OllamaOptions & { timeoutMs: number; signal?: AbortSignal },
  ): Promise<OneAnswer>
  /** Loads a model before it is needed. */
  warm(origin: string, model: string): void
  /** Tells the user while the model of a request is being loaded. Null when no model has to be. */
  watchLoad(request: ChatRequest, emit: (event: TurnEvent) => void): LoadWatch | null
  /** The model stays loaded for some time after a request. */
  keepLoaded(request: ChatRequest): void
}

export interface LoadWatch {
  readonly loading: boolean
  stop(): void
}

export interface OllamaOptions {
  origin: string
  /** Tokens. */
  context?: number | undefined
  /** How long the model stays loaded, such as "30m". */
  keepAlive: string
  /** Longest answer in tokens. */
  maxTokens?: number
}

export interface KilnorProgress {
  /** The server starts; otherwise it loads the model. */
  starting: boolean
  since: number
  /** Milliseconds that it took last time. */
  eta?: number
}

export class KilnorLoadError extends Error {
  /** "config": the user has to see to it in the settings. */
  constructor(
    message: string,
    readonly kind: 'config' | 'server' = 'server',
    readonly detail = '',
  ) {
    super(message)
  }
}
