/** The tracks of a file, of each kind the first, with times that count from its first picture or sound. */
export interface DemuxedFile {
  video?: DemuxedVideo
  sound?: DemuxedSound
}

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
}

/** Degrees by which the stored picture is turned to stand upright. */
export type Rotation = 0 | 90 | 180 | 270

export interface VideoSample extends Packet {
  /** How long it is shown, in microseconds. */
  dur: number
  /** A key frame. */
  sync: boolean
}

export interface SoundFormat {
  /** "mp4a.40.2". What we don't know has the file's own name. */
  codec: string
  /** Samples a second. */
  rate: number
  channels: number
  description?: Uint8Array
  /** It is not compressed. */
  plain?: PlainFormat
}

/** The numbers of uncompressed sound. */
export interface PlainFormat {
  /** Bytes. */
  size: number
  float: boolean
  /** The highest byte comes first. */
  highFirst: boolean
}

/** The packets of a file's sound track, as a decoder takes them. */
export interface DemuxedSound extends SoundFormat {
  /** What the packets have before that is not to be heard. Microseconds. */
  start: number
  end: number
  packets: Packet[]
}

export interface Packet {
  /** Where its bytes lie in the file. */
  offset: number
  size: number
  /** When it is seen or heard, in microseconds. A packet of sound with the time of the one before it follows on that. */
  us: number
}

export function uprightSize({ width, height, rotation }: Pick<DemuxedVideo, 'width' | 'height' | 'rotation'>) {
  return rotation % 180 === 0 ? { width, height } : { width: height, height: width }
}
