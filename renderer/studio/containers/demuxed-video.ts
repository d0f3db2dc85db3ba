/** The frames of a file's video track, as a decoder takes them. */
export interface DemuxedVideo {
  /** "avc1.640028" */
  codec: string
  /** As stored. */
  width: number
  height: number
  rotation: Rotation
  description?: Uint8Array
  /** In decoding order. */
  samples: VideoSample[]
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
