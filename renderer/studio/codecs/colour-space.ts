import type { DemuxedVideo } from '../../media/containers/demuxed-file'

/** The matrices by their number in a VP9 key frame. */
const vp9Matrices: Record<number, VideoMatrixCoefficients> = { 1: 'smpte170m', 2: 'bt709', 3: 'smpte170m' }

/**
 * How a decoder is to read the video's colours; nothing where it does so rightly by itself. Left alone it takes a video
 * that doesn't tell for HD, where players take a small one for standard definition, and it never asks a VP9 stream.
 * Reds and greens would shift with every edit.
 */
export function colourSpaceOf(
  bytes: Uint8Array,
  { codec, height, samples }: DemuxedVideo,
): VideoColorSpaceInit | undefined {
  const keyFrame = codec.startsWith('vp09') && samples.find(({ sync }) => sync)
  const told = keyFrame ? vp9Colours(bytes.subarray(keyFrame.offset)) : undefined
  const matrix = told?.matrix ?? (height < 720 || codec === 'vp8' ? 'smpte170m' : undefined)
  return matrix && { matrix, primaries: 'bt709', transfer: 'bt709', fullRange: told?.fullRange ?? false }
}

/** The colours that a VP9 key frame tells. In the profile of 8 bits, they follow the frame's sync code. */
function vp9Colours([first = 0, , , , colours = 0]: Uint8Array) {
  return first >> 4 === 0b1000 ? { matrix: vp9Matrices[colours >> 5], fullRange: (colours & 0x10) !== 0 } : undefined
}
