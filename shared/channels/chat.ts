import type { ChatRequest } from '../chat/chat'
import type { ReplyTarget } from '../chat/reply-target'
import type { ChatEvent, SteerMessage, TimedEvent } from '../chat/turn-events'
import type { VideoFacts } from '../media/media-item'
import type { ProviderMessage } from '../models/provider-messages'
import type { ModelCaps, ProbeResult, ProbeState, ProbeStep, ProviderEntry } from '../models/providers'
import type { ApprovalDecision, ApprovalExtra, ApprovalRequest } from '../tools/tool'
import { ask, tell } from './row'

/** What a page that was reloaded needs to take up a running answer again. */
export interface LiveReply {
  requestId: string
  target?: ReplyTarget
  events: TimedEvent[]
  /** Number of the last event in the list: later ones also arrive as news. */
  seq: number
  ended: boolean
  /** What the user has said into it and the model has not read yet. */
  unread?: SteerMessage[]
}

/** A call of background work that waits for the user's word. */
export interface OpenQuestion {
  /** Of the agent's own round. */
  requestId: string
  callId: string
  approval: ApprovalRequest
}

/** One question to a model, outside any conversation: a title, a summary, something to remember. */
export interface OneShotRequest {
  baseURL: string
  apiKey: string
  model: string
  providerId?: string
  providerName?: string
  messages: ProviderMessage[]
  /** What the call is booked as; "title" when absent. */
  kind?: 'title' | 'summary' | 'memory'
  convId?: string
  /** Fail when the answer stops before its end: it takes the place of something that would be lost. */
  whole?: true
  maxTokens?: number
  temperature?: number
  timeoutMs?: number
}

/** A service that is asked for its models. */
export interface ListedService extends Pick<ProviderEntry, 'baseURL' | 'apiKey' | 'format'> {
  preset?: string
  /** Only those to talk with are wanted. */
  chat?: boolean
}

/** A model that a service offers. */
export interface ListedModel {
  id: string
  caps?: ModelCaps
}

/** Which of several models answered first, or why none did. */
export type FirstAnswer =
  | { model: string }
  | {
      /** In the user's language. */
      error: string
      /** The service can't be reached, or refuses the key. */
      unreached: boolean
    }

/** A service has refused a model as missing, or one that was gone has answered. */
export interface ModelNews {
  providerId: string
  model: string
  gone: boolean
}

/** An answer that was cut off when the program closed or its request failed, and can go on. */
export interface ResumableTask {
  requestId: string
  target: ReplyTarget
  step: number
  updatedAt: number
  left?: 'quit' | 'update' | 'shutdown' | 'failure' | 'hang'
  resumed: number
  ask: string
  /** What the answer says after its last call is known to the model, which else writes it again. */
  said?: true
  /** What the user had said into it and the model had not read yet. */
  unread?: string
}

/** One step of a model's check has ended; "skip" when it was not tried. */
export interface ProbeProgress {
  token: string
  key: ProbeStep
  state: ProbeState | 'skip'
}

/** A document whose text the main process needs. */
export interface ExtractRequest {
  id: string
  name: string
  bytes: Uint8Array
}

export const chatRequests = {
  /** Answers at once; the reply itself arrives as chat events. */
  chatStart: ask<[request: ChatRequest], boolean>('chat:start'),
  chatAbort: ask<[requestId: string], boolean>('chat:abort'),
  chatLive: ask<[], LiveReply[]>('chat:live'),
  /** False when the request has ended: then the text is an ordinary message. */
  chatSteer: ask<[requestId: string, messageId: string, text: string], boolean>('chat:steer'),
  chatUnsteer: ask<[requestId: string, messageId: string], boolean>('chat:unsteer'),
  /** The user took back, or brought back, what these calls did: what each has come to, by its key. */
  chatUndone: ask<[convId: string, lines: Record<string, string>], boolean>('chat:undone'),
  /** The folders that are ticked now. What is unticked is closed for running answers, too. */
  chatFolders: ask<[convId: string, folders: string[]], boolean>('chat:folders'),
  chatComplete: ask<[request: OneShotRequest], string>('chat:complete'),
  approveTool: ask<[requestId: string, callId: string, decision: ApprovalDecision, extra?: ApprovalExtra], boolean>(
    'tool:approve',
  ),
  /** What is asked in a conversation now. Its file may tell of other questions, or of the same in other words. */
  openQuestions: ask<[convId: string], OpenQuestion[]>('tool:questions'),
  extractResult: ask<[id: string, text: string | null, error?: string], boolean>('extract:result'),
  factsResult: ask<[id: string, facts: VideoFacts | null], boolean>('facts:result'),
  listModels: ask<[service: ListedService], ListedModel[]>('models:list'),
  /** Asks the models one after the other, for a minute at most. */
  firstAnswer: ask<[provider: ProviderEntry, modelIds: string[]], FirstAnswer>('models:first'),
  /** With a token, each step is also told as it ends. */
  probeProvider: ask<[provider: ProviderEntry, modelId: string, token?: string], ProbeResult>('provider:probe'),
  tasksResumable: ask<[], ResumableTask[]>('tasks:resumable'),
  tasksForget: ask<[requestId: string], boolean>('tasks:forget'),
  /** Nobody goes on with it. What the user says next may still be about what was done. */
  tasksSetAside: ask<[requestId: string], boolean>('tasks:set-aside'),
  tasksTaken: ask<[requestId: string], boolean>('tasks:taken'),
}

export const chatNews = {
  onChatEvent: tell<ChatEvent>('chat:event'),
  onProbeProgress: tell<ProbeProgress>('probe:progress'),
  onModelNews: tell<ModelNews>('models:news'),
  /** Work that only a page can do: a document's text, and the frames and facts of a video. */
  onExtractRequest: tell<ExtractRequest>('extract:request'),
  onFactsRequest: tell<{ id: string; src: string }>('facts:request'),
}
