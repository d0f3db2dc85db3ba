/*
 * Puts encoded pictures and sound into one file, in the container that the video's plan names. The
 * chunks are only relabelled here: their times are converted to the unit that each writer takes,
 * and their bytes pass through as they are.
 */
import { type Mp4Track, videoTimescale } from '../../../shared/studio/mp4/track'
import { writeMp4 } from '../../../shared/studio/mp4/write-mp4'
import { type WebmTrack, writeWebm } from '../../media/containers/write-webm'
import { sampleRate } from '../sound/stereo'
import type { EncodedAudio } from './encode-audio'
import type { EncodedVideo } from './encode-video'

/** The finished file. */
export function muxOutput(video: EncodedVideo, audio?: EncodedAudio): Uint8Array {
  return video.plan.container === 'webm' ? writeWebm(webmTracks(video, audio)) : writeMp4(mp4Tracks(video, audio))
}

function webmTracks({ plan, chunks }: EncodedVideo, audio?: EncodedAudio): WebmTrack[] {
  const { width, height } = plan.config
  const frames = chunks.map(({ data, ts, key }) => ({ data, ms: ts / 1000, sync: key }))
  // Sound times count samples, so they are divided by the sample rate; 33,333 microseconds of
  // video likewise become 33.333 ms above.
  const sound = audio?.chunks.map(({ data, pts }) => ({ data, ms: (pts / sampleRate) * 1000, sync: true })) ?? []
  return [
    { kind: 'video', codec: 'vp9', width, height, samples: frames },
    { kind: 'audio', codec: 'opus', description: audio?.description, samples: sound },
  ]
}

function mp4Tracks({ plan, chunks, description }: EncodedVideo, audio?: EncodedAudio): Mp4Track[] {
  const { width, height } = plan.config
  // Each time is rounded from its own absolute value, so rounding errors don't add up over a long
  // video.
  const ticks = (microseconds: number) => Math.round((microseconds / 1e6) * videoTimescale)
  const frames = chunks.map(({ data, ts, duration, key }) => ({
    data,
    pts: ticks(ts),
    duration: ticks(duration) || 1,
    sync: key,
  }))
  // Without sound the track is left out altogether, whereas the WebM writer gets one with no
  // samples.
  return [
    { kind: 'video', codec: plan.kind, timescale: videoTimescale, width, height, description, samples: frames },
    ...(audio ? [soundTrackOf(audio)] : []),
  ]
}

export function soundTrackOf({ chunks, ...how }: EncodedAudio): Mp4Track {
  return {
    kind: 'audio',
    timescale: how.sampleRate ?? sampleRate,
    ...how,
    samples: chunks.map(chunk => ({ ...chunk, sync: true })),
  }
}
