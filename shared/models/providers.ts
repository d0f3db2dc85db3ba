import type { Secret } from '../settings/secret'

/**
 * One configured model service. Every service that the user talks to is an entry of `Settings.providers`; the pages
 * write them, the main process reads them unchanged for every request.
 */
export interface ProviderEntry {
  /** 12 random letters and digits; "tavrin" for the account service and "kilnor" for the local engine. */
  id: string
  /** Display name. The user may edit it, also to nothing. */
  name: string
  /** The preset it was made from; "custom" for one set up from scratch. */
  preset: string
  /** Base address of its API, without blanks around it. While empty, nothing can be fetched or checked. */
  baseURL: string
  /** Empty: none. */
  apiKey: Secret
  /** Only models of enabled services are offered. */
  enabled: boolean
  /** Absent: decided by preset and address. */
  format?: ApiFormat
  /** No two with the same id. */
  models: ModelEntry[]
  /** The day on which its list of models was last read: "2027-01-02". */
  listedOn?: string
  /** What the last check of one of its models found. */
  probe?: ProbeResult
  /** Generation jobs that it runs at once: 1, 2, 3, 4 or 8. Absent: the program finds out by itself. */
  maxJobs?: number
}

/** The call style of a service: chat completions, or messages. */
export const apiFormats = ['openai', 'anthropic'] as const
export type ApiFormat = (typeof apiFormats)[number]

/** One model of a service. Some fields are the user's; the others come from the service and are replaced by it. */
export interface ModelEntry {
  /** As the service names it. */
  id: string
  enabled: boolean
  /** Takes pictures. Guessed from the id, then told by the service, then set by the user or by a check. */
  vision: boolean
  /** The user or a check has set `vision`: what the service says of it no longer counts. */
  visionSet?: true
  /** When its service refused it as missing. It stays in the list, marked, until it answers again. */
  gone?: number
  /** Display name, given by the account service. */
  label?: string
  /** Context window in tokens as the user set it, at least 1000. */
  context?: number
  /** Context window that an error message of the service revealed. Kept only while `context` is unset. */
  learnedContext?: number
  /** What the service itself says about the model. */
  caps?: ModelCaps
  /** How pictures and videos are asked for. Absent: "auto". */
  api?: GenerationApi
  /** The user's own request, for `api` "custom". */
  template?: VideoApiTemplate
  /** Video lengths as the user typed them: a list ("5, 10") or a range ("4-30"). */
  durations?: string
  /** Goes before the service's own call style. */
  format?: ApiFormat
  price?: TokenPrice
  mediaPrice?: MediaPrice
}

/** Abilities of a model, as reported by its service. Each is absent when the service says nothing of it. */
export interface ModelCaps {
  /** Context window, from 1000 to 100,000,000 tokens. */
  context?: number
  /** Longest answer in tokens. */
  answer?: number
  /** Takes pictures in a chat. */
  vision?: boolean
  /** Takes whole videos in a chat. */
  watches?: boolean
  /** Calls tools. */
  tools?: boolean
  /** False for what only embeds, ranks, listens or speaks. */
  chat?: boolean
  /** Ollama lists it, and has it run at its own service. */
  remote?: true
  thinking?: ThinkingCaps
  /** The day from which it is no longer there: "2027-01-14". Passed when its service says that it has gone. */
  ends?: string
  /** Its service is going to switch it off, whether or not it names the day. */
  leaving?: true
  /** Makes videos. Wins when `image` is set too. */
  video?: boolean
  /** Makes pictures. */
  image?: boolean
  /** Video lengths in seconds, ascending. */
  durations?: number[]
  /** Shortest and longest video in seconds. */
  durationRange?: [shortest: number, longest: number]
  /** In lower case: "720p". */
  resolutions?: string[]
  /** Width to height, "16:9", or "adaptive". */
  ratios?: string[]
}

/** How deep a model can be told to think, in its service's own words. */
export interface ThinkingCaps {
  /**
   * Lowest first, with the word for not thinking where one is told. "false" and "true" are the values. Empty: it doesn't
   * think, or takes no such word.
   */
  levels: string[]
  /** What it does when it is told nothing. */
  default?: string
  /** It always thinks. */
  always?: true
  /** The kinds of `thinking` that a Messages service takes: "adaptive", "disabled" … */
  types?: string[]
}

/**
 * How a model that makes pictures or videos is called. "auto" guesses from the model and its service, "chat" asks it
 * in a chat request, "custom" uses the model's own template.
 */
export type GenerationApi =
  'auto' | 'chat' | 'custom' | 'ark' | 'dashscope' | 'openrouter' | 'siliconflow' | 'zhipu' | 'openai' | 'relay'

/**
 * The requests that start a generation and ask for its state. Addresses, headers and bodies hold placeholders such as
 * {{prompt}}. A result path is dotted ("data[0].url"), with alternatives between vertical bars.
 */
export interface VideoApiTemplate {
  /** Where the job is submitted; without a scheme, relative to the service's base address. */
  url: string
  /** Default "POST". "GET" sends no body. */
  method?: string
  headers?: Record<string, string>
  /** JSON text. Default "{}". */
  body?: string
  /** Path to the task's id. Absent: the first answer holds the result. */
  id?: string
  pollUrl?: string
  /** Default "GET"; "POST" sends `pollBody`. */
  pollMethod?: string
  /** JSON text. Default "{}". */
  pollBody?: string
  /** Path to the task's state. */
  status?: string
  /** States that mean finished, between commas. */
  done?: string
  /** States that mean failed, between commas. */
  failed?: string
  /** Path to the result's address. */
  result?: string
  /** Path to the service's error text. */
  error?: string
  /** Seconds between two questions for the state, 1 to 30. Default 4. */
  interval?: number
}

/** Yuan per million tokens. */
export interface TokenPrice {
  in: number
  out: number
  /** Output while the model thinks. Absent: the same as `out`. */
  outThinking?: number
}

/** Yuan per picture, or per second or piece of video by resolution ("720p"). */
export type MediaPrice =
  { per: 'image'; price: number } | { per: 'second' | 'video'; byResolution: Record<string, number> }

/** Points at a model. It may have gone since, or be switched off. */
export interface ModelRef {
  providerId: string
  /** The model's id. */
  model: string
}

/** A model that can be used now, with its service. */
export interface ModelChoice {
  provider: ProviderEntry
  model: ModelEntry
}

/** What the check of a model looks at, in this order. */
export type ProbeStep = 'chat' | 'stream' | 'tools' | 'thinking' | 'vision' | 'cache'

/** "ok": seen to work. "no": refused or failed. "unknown": the outcome said neither. */
export type ProbeState = 'ok' | 'no' | 'unknown'

/** What a few real requests showed about a model. A step that was not tried is absent. */
export interface ProbeResult extends Partial<Record<ProbeStep, ProbeState>> {
  /** When the check began. */
  at: number
  /** The model's id. */
  model: string
  /** The call style used. */
  format: ApiFormat
  chat: ProbeState
  /** Whether the same address also answers in the other call style. */
  other: ProbeState
  /** How long the check took. */
  ms: number
  /** Why a step is not "ok", in English, at most 300 characters each. */
  notes: Partial<Record<ProbeStep, string>>
}
