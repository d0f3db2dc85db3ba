import { Mp4BoxReader } from '../../renderer/media/containers/mp4-box'
import { be32, concatBytes } from '../../shared/basics/bytes'
import { mp4Box, mp4FullBox } from '../../shared/studio/mp4/boxes'

/**
 * The MP4 as it is after someone has cut it without encoding it again: all is still there, and a list tells what to play.
 * Times are seconds. Its index has to stand at the end.
 */
export function withEditList(bytes: Uint8Array, pieces: { start: number; end: number }[]): Uint8Array {
  const file = new Mp4BoxReader(bytes)
  const movie = file.find('moov')
  if (!movie) throw new Error('no moov')
  const second = movie.find('mvhd')?.u32(12) ?? 0
  const cut = (track: Mp4BoxReader) => {
    const ticks = track.find('mdia', 'mdhd')?.u32(12) ?? 0
    const before = track.find('edts', 'elst')?.u32(12) ?? 0 // what only gets its decoder going
    const entries = pieces.map(({ start, end }) => be32([(end - start) * second, start * ticks + before, 0x10000]))
    const others = track.boxes().filter(({ type }) => type !== 'edts')
    return mp4Box(
      'trak',
      ...others.map(copy),
      mp4Box('edts', mp4FullBox('elst', 0, 0, be32(pieces.length), ...entries)),
    )
  }
  const boxes = movie.boxes().map(box => (box.type === 'trak' ? cut(box) : copy(box)))
  return concatBytes([bytes.subarray(0, movie.start), mp4Box('moov', ...boxes)])
}

const copy = ({ type, body }: Mp4BoxReader) => mp4Box(type, body)
