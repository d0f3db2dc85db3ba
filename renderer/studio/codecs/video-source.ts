import type { DemuxedVideo, Rotation } from '../../media/containers/demuxed-file'

/** A video that is read frame by frame, at times that grow. They are seconds. */
export interface VideoSource {
  /** Upright. */
  readonly width: number
  readonly height: number
  readonly duration: number
  /** The rotation of the pictures that it gives. */
  readonly rotation: Rotation
  seek(time: number): Promise<void>
  /** What is shown at that time. It stays the source's own, and is good until the next call. */
  frameAt(time: number): Promise<VideoFrame | ImageBitmap | undefined>
  close(): void
  /** What another thread needs to read it between these times. Not every source can be shared so. */
  cut?(from: number, to: number): VideoPart
}

/** A piece of a file. */
export interface VideoPart {
  bytes: Uint8Array<ArrayBuffer>
  video: DemuxedVideo
}

/**
 * Files round their times, WebM to milliseconds, and many put the pictures 7 ms after the sound. A frame that is due
 * within this counts as due: else the one before it would be shown in its place.
 */
export const timeRounding = 0.008
