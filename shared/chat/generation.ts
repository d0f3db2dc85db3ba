import { ellipsize, oneLine } from '../basics/values'
import type { VideoFacts } from '../media/media-item'
import { translate } from '../texts/translate'
import type { ReplyTarget } from './reply-target'
import type { RequestUsage } from './usage'

/** What can be chosen for a generation. */
export type GenParamKey = 'resolution' | 'ratio' | 'duration'

/** Chosen values as the service takes them: "720p", "16:9" or "adaptive" (follow the picture), seconds as digits. */
export type GenParams = Partial<Record<GenParamKey, string>>

/** One setting that a generation service offers for a model. */
export interface VideoSpecParam {
  key: GenParamKey
  /** Allowed values in the order in which they are offered. */
  options: string[]
  default: string
  /** Durations only: every whole number of seconds between the two is allowed as well. */
  range?: [number, number]
  /** Durations only: the service's limits are unknown, the options are just common values. */
  loose?: boolean
}

/** How much reference media went into a generation. */
export interface MediaCounts {
  images?: number
  videos?: number
  audios?: number
}

/** Addresses of the media that a generation was given, kept so that a slot can be made again. */
export interface GenInputs {
  images?: string[]
  videos?: string[]
  audios?: string[]
}

/** "signedOut": it is fetched once the user signs in. "full": it is made, and the disk has no room for it. */
export type GenStage = 'queued' | 'making' | 'signedOut' | 'downloading' | 'full'

/** One picture or video of a generation, as its tile shows it. */
export interface GenJob {
  status: 'running' | 'done' | 'error'
  /** What the job does now, in the user's words. */
  label?: string
  /** What the job does now, for the program, whatever the language; comes and goes with the label. */
  stage?: GenStage
  /** 0 to 100. */
  pct?: number
  /** The service's own number for the job; the user can quote it to the service's support. */
  taskId?: string
  /** Address of the finished picture or video. */
  src?: string
  w?: number
  h?: number
  facts?: VideoFacts
  /** When the slot was started again; the first time it starts with its part. */
  since?: number
  /** Ended by the user or by a restart, not by a failure; `status` is then "error". */
  stopped?: boolean
  error?: string
  /** It is paid for, and the service may still have it: it is fetched, not made anew. */
  unfetched?: boolean
  endedAt?: number
}

/** A generation in an answer: one request, one job per picture or video asked for. */
export interface GenPart {
  type: 'gen'
  id: string
  /** Absent for videos. */
  kind?: 'image'
  /** The tool call that asked for it; absent when the chat model itself makes the media. */
  callId?: string
  providerId?: string
  model: string
  prompt: string
  params: GenParams
  refs?: MediaCounts
  inputs?: GenInputs
  jobs: GenJob[]
  /** By which the model knows each. Agents that work side by side begin in another order than they stand in the answer. */
  ids?: string[]
  startedAt: number
  /** The jobs go on in the main process, whatever happens to the answer. */
  bg?: boolean
}

/** Announces a generation; the page makes a `GenPart` of it with `count` running jobs. */
export interface GenStartEvent extends Omit<GenPart, 'type' | 'jobs' | 'startedAt'> {
  type: 'gen_start'
  count: number
}

/** Changes one job of a generation: the given fields replace the job's. */
export interface GenJobEvent {
  type: 'gen_job'
  id: string
  index: number
  job: Partial<GenJob>
}

/** Card of a call that makes pictures or videos. */
export interface GenStepMeta {
  kind: 'gen'
  media: 'image' | 'video'
  model: string
  prompt: string
  params: GenParams
  images?: number
  videos?: number
  audios?: number
  /** Asked for, when more than one. */
  count?: number
  /** Really made, when fewer than asked for. */
  made?: number
  /** The model looked at its first result and makes it again. */
  redo?: boolean
  /** Nothing was made yet: the user has to choose these first. */
  missing?: GenParamKey[]
  bg?: boolean
  error?: string
  taskId?: string
}

/** Where a job's tile stands. */
export interface GenTarget extends ReplyTarget {
  genId: string
  index: number
}

/** The state of a job that the main process follows by itself. */
export interface BackgroundGenEvent {
  /** See `genJobKey`. */
  key: string
  target: GenTarget
  job: GenJob
  ended?: boolean
  /** A page has already put the result into its conversation. */
  taken?: boolean
  usage?: RequestUsage
}

/** Asks for one job of an earlier generation again. */
export interface GenRetryRequest extends GenTarget, GenInputs {
  kind: 'image' | 'video'
  providerId?: string
  model: string
  prompt: string
  params: GenParams
  /** The number the job had at its service, which may still hold the result. */
  taskId?: string
  /** The user wants another one, whatever the service still holds. */
  anew?: boolean
  /** Its result had come once, and is in the usage book. */
  booked?: boolean
}

/** So much of a prompt tells which picture is meant. */
export const promptStart = (prompt: string) => ellipsize(oneLine(prompt), 60)

/** The name of a job across windows and restarts. */
export function genJobKey(genId: string, index: number): string {
  return `${genId}#${index}`
}

/** A job that waits for a place at its service. */
export function queuedGenJob(): GenJob {
  return { status: 'running', stage: 'queued', label: translate('排队中') }
}

export function doneGenJob({ src, w, h }: { src: string; w?: number; h?: number }): GenJob {
  return { status: 'done', src, ...(w && h ? { w, h } : {}), pct: 100, endedAt: Date.now() }
}

/** A job that the user or a restart ended; spread it over the old job to keep what that had. */
export function stoppedGenJob(endedAt = Date.now()): GenJob {
  return { status: 'error', stopped: true, error: translate('已停止'), endedAt }
}
