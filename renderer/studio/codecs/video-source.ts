import type { Rotation } from '../containers/demuxed-video'

/** A video that is read frame by frame, at times that grow. They are seconds. */
export interface VideoSource {
  /** Upright. */
  readonly width: number
  readonly height: number
  readonly duration: number
  /** Of the pictures that it gives. */
  readonly rotation: Rotation
  seek(time: number): Promise<void>
  /** What is shown at that time. It stays the source's own, and is good until the next call. */
  frameAt(time: number): Promise<VideoFrame | ImageBitmap | undefined>
  close(): void
}

/**
 * Files round their times, WebM to milliseconds. A frame that is due within this counts as due: else every third one
 * of a video at 30 frames a second would be missed, and the one before it shown twice.
 */
export const timeRounding = 0.0006
