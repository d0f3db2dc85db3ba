/** The frames of a file's video track, as a decoder takes them. */
export interface DemuxedVideo {
  /** "avc1.640028" */
  codec: string
  /** The width as stored. */
  width: number
  height: number
  /** How wide it is to be shown at that height, where its pixels are not square. */
  shownWidth?: number
  rotation: Rotation
  description?: Uint8Array
  /** The samples in decoding order. */
  samples: VideoSample[]
  /** When the file's sound begins, in microseconds. */
  soundStart?: number
}

/** Degrees by which the stored picture is turned to stand upright. */
export type Rotation = 0 | 90 | 180 | 270

export interface VideoSample {
  /** Where its bytes lie in the file. */
  offset: number
  size: number
  /** When it is shown and how long, in microseconds. */
  us: number
  dur: number
  /** A key frame. */
  sync: boolean
}

export function uprightSize({ width, height, rotation }: Pick<DemuxedVideo, 'width' | 'height' | 'rotation'>) {
  return rotation % 180 === 0 ? { width, height } : { width: height, height: width }
}

/**
 * The video with times that count from its first picture or sound. A piece of a longer recording has those of the
 * whole.
 */
export function fromItsStart(video: DemuxedVideo): DemuxedVideo {
  const { samples, soundStart } = video
  const start = samples.reduce((least, { us }) => Math.min(least, us), soundStart ?? Number.POSITIVE_INFINITY)
  if (!(start > 0)) return video // pictures before 0 only serve to decode those after them
  const moved = samples.map(sample => ({ ...sample, us: sample.us - start }))
  return { ...video, samples: moved, soundStart: soundStart && soundStart - start }
}
