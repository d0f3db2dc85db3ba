import type { Bytes } from '../../../shared/basics/bytes'
import { demux } from '../../media/containers/demux'
import type { DemuxedVideo } from '../../media/containers/demuxed-file'
import { readRest } from '../../media/read-used'
import { FrameDecoder } from './frame-decoder'
import { MediaElementSource } from './media-element-source'
import type { VideoSource } from './video-source'

/**
 * Opens a video with a decoder of its own where we can read the file, which is exact and quick. Else with the browser's
 * player.
 */
export async function openVideoSource(bytes: Bytes, type: string): Promise<VideoSource> {
  let video: DemuxedVideo | undefined
  try {
    video = demux(bytes).video
    const decoder = video && (await FrameDecoder.open(bytes, video))
    if (decoder) return decoder
  } catch (error) {
    console.warn('decoding the file directly failed, using the player', error)
  }
  await readRest(bytes)
  return MediaElementSource.open(bytes, type).catch((error: Error) => {
    // By the codec, the user can be told what his computer lacks.
    throw video ? new Error(`${error.message} (codec ${video.codec})`) : error
  })
}
