import type { Mp4BoxReader } from './mp4-box'

/** A stretch of a track's media that is played. */
export interface Mp4Edit {
  /** When it is, in microseconds from the file's beginning. */
  at: number
  /** Ticks of the media. */
  start: number
  end: number
}

export type Mp4Edits = [Mp4Edit, ...Mp4Edit[]]

/**
 * The track's edits in their order, at least one. Whoever cuts a recording without encoding it again leaves all of it in
 * the file, and lists what is to be played. An entry that starts at -1 is a pause.
 */
export function editsOf(track: Mp4BoxReader, movie: Mp4BoxReader, ticksASecond: number): Mp4Edits {
  const movieTicks = movie.find('mvhd')
  const second = movieTicks ? afterTimes(movieTicks) : ticksASecond
  // What is recorded in fragments can't know its length in front.
  const open = movie.find('mvex') !== undefined
  const edits: Mp4Edit[] = []
  let at = 0
  for (const { length, start } of entriesOf(track)) {
    const end = length && !open ? start + (length / second) * ticksASecond : Number.POSITIVE_INFINITY
    if (start >= 0) edits.push({ at: (at / second) * 1e6, start, end })
    at += length
  }
  const [first = { at: 0, start: 0, end: Number.POSITIVE_INFINITY }, ...rest] = edits
  // We play a file forwards. What jumps back in it begins as it should.
  const inOrder = rest.every(({ start }, i) => start >= (edits[i]?.end ?? 0))
  return inOrder ? [first, ...rest] : [{ ...first, end: Number.POSITIVE_INFINITY }]
}

/** Lengths count in ticks of the movie, starts in those of the media. */
function entriesOf(track: Mp4BoxReader): { length: number; start: number }[] {
  const list = track.find('edts', 'elst')
  if (list?.version !== 1) return list?.entries(12, at => ({ length: list.u32(at), start: list.i32(at + 4) })) ?? []
  return list.entries(20, at => ({ length: list.u64(at), start: list.i32(at + 8) < 0 ? -1 : list.u64(at + 8) }))
}

/** The field behind the dates of a header: the id of a track, the timescale of its media or of the movie. */
export function afterTimes(header: Mp4BoxReader): number {
  return header.u32(header.version === 1 ? 20 : 12)
}
