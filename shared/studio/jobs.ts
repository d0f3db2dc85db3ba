import type { SpeechChunks } from '../speech/speech-chunks'
import type { EditOutput, EditSpec, VideoQuality } from './edit-spec'

/** All that the studio page does: what each job is given, and what it answers. */
interface Jobs {
  edit: { job: EditJob; result: StudioResult }
  frames: { job: FramesJob; result: StudioResult }
  speech: { job: SpeechJob; result: SpeechChunks }
}

export type JobType = keyof Jobs
export type JobPayload<Type extends JobType> = Jobs[Type]['job']
export type JobResult<Type extends JobType> = Jobs[Type]['result']
export type StudioJob = { [Type in JobType]: { type: Type } & JobPayload<Type> }[JobType]

export interface EditJob {
  spec: EditSpec
  /** By key. Their paths stay in the main process. */
  files: Record<string, StudioFile>
  /** How many look pictures are wanted. */
  looks: number
}

export interface StudioFile {
  name: string
  /** Its content type, or empty. */
  type: string
  /** Bytes. */
  size: number
}

/** Cuts out the stretches of a file's sound in which people speak. */
export interface SpeechJob {
  /** The file's key. */
  file: string
}

/** Encodes the frames that the main process sends, one after the other. */
export interface FramesJob {
  width: number
  height: number
  fps: number
  /** How many will come. */
  count: number
  format: VideoContainer
  quality: VideoQuality
  /** A checkerboard shows where they are transparent. Otherwise it is black there. */
  checker: boolean
  looks: number
}

/** A picture file, as the browser made it. As bare pixels, each frame would be 8 MB for the main process to carry. */
export type StudioFrame = Uint8Array

export interface StudioResult {
  out: StudioOutput
  /** JPEGs of frames spread over the video, for the model to check its work. */
  looks: Uint8Array[]
  /** The keys of clips that could not be opened when their time came, and are black. */
  unopened?: string[]
  /** The keys of clips whose sound can't be decoded, and that are silent. */
  unheard?: string[]
  /** No line of the subtitles falls into the parts that were taken of their video. */
  unseenSubtitles?: boolean
}

export interface StudioOutput {
  bytes: Uint8Array
  ext: EditOutput['format']
  duration: number
  width: number
  height: number
  /** "H.264 + AAC" */
  codecs: string
  /** Why it is not in the format that was asked for. */
  note?: 'h264-unavailable' | 'webm-unavailable'
}

export type VideoContainer = 'mp4' | 'webm'

/** What a job fails with when it has been asked to stop. */
export const cancelledMessage = 'cancelled'

/** Encoders take no odd sides. */
export function evenSize(size: number): number {
  return Math.max(2, 2 * Math.round(size / 2))
}

/** The factor by which both sides shrink to cover no more than `area`. */
export function scaleWithin(width: number, height: number, area: number): number {
  return width * height > area ? Math.sqrt(area / (width * height)) : 1
}
