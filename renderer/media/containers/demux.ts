import { asciiOf } from '../../../shared/studio/bytes'
import { type DemuxedVideo, fromItsStart } from './demuxed-video'
import { demuxMp4Video } from './read-mp4'
import { demuxWebmVideo } from './read-webm'

/** Nothing for a file that has no video, or is of a kind that we don't read. Throws for a damaged MP4. */
export function demux(bytes: Uint8Array, type = ''): DemuxedVideo | undefined {
  const video = demuxerOf(bytes, type)?.(bytes)
  return video && fromItsStart(video)
}

/**
 * How many seconds after its beginning a file has sound. The browser decodes it without the silence before. Nothing for a
 * file without sound, or one that we don't read.
 */
export function soundStartOf(bytes: Uint8Array): number | undefined {
  try {
    const start = demux(bytes)?.soundStart
    return start === undefined ? undefined : start / 1e6
  } catch {
    return undefined // the player reads it, if anybody does
  }
}

function demuxerOf(bytes: Uint8Array, type: string) {
  const start = asciiOf(bytes.subarray(0, 8))
  if (start.startsWith('\x1a\x45\xdf\xa3')) return demuxWebmVideo
  return start.endsWith('ftyp') || /mp4|quicktime|m4v/i.test(type) ? demuxMp4Video : undefined
}
