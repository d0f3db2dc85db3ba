export interface Mp4Track {
  kind: 'video' | 'audio'
  codec: 'avc' | 'hevc' | 'av1' | 'vp9' | 'png' | 'aac' | 'opus'
  /** Ticks a second. */
  timescale: number
  width?: number
  height?: number
  /** Default 48,000. */
  sampleRate?: number
  /** Default 2. */
  channels?: number
  /** What its decoder is set up with. */
  description?: Uint8Array
  /** So many ticks at its beginning only get the decoder going, and are not played. */
  runUp?: number
  vp9?: { profile: number; level: number; depth: number }
  /** In decoding order. */
  samples: Mp4Sample[]
}

export interface Mp4Sample {
  data: Uint8Array
  /** When it is shown, in ticks. */
  pts: number
  duration: number
  /** A key frame. */
  sync: boolean
}

export interface PreparedTrack extends Mp4Track {
  samples: (Mp4Sample & { dts: number })[]
  /** The earliest `pts`. */
  first: number
  /** All samples are shown this much later, so that none is due before it is decoded. */
  lead: number
  /** What the edit list skips at the beginning. */
  skipped: number
  /** What is played, in ticks. */
  length: number
}

/** Encoders tell only when a sample is shown. Those same times, in ascending order, serve for decoding. */
export function prepareMp4Track(track: Mp4Track): PreparedTrack {
  const sorted = track.samples.map(({ pts }) => pts).sort((a, b) => a - b)
  const [first = 0] = sorted
  const samples = track.samples.map((sample, i) => ({ ...sample, dts: (sorted[i] ?? 0) - first }))
  const lead = samples.reduce((most, { dts, pts }) => Math.max(most, dts + first - pts), 0)
  const length = samples.reduce((most, { pts, duration }) => Math.max(most, pts + duration - first), 0)
  const { runUp = 0 } = track
  return { ...track, samples, first, lead, skipped: lead + runUp, length: Math.max(0, length - runUp) }
}

/** In ticks of 90,000 a second, a frame of every usual rate lasts a whole number. */
export const videoTimescale = 90_000
