// An MP4 lists its samples in tables in front, or, when it was written while recording, fragment by fragment.
import type { Mp4BoxReader } from './mp4-box'

/** Times are ticks of its track. */
export interface Mp4SampleInfo {
  offset: number
  size: number
  /** When it is decoded, and when it is shown. */
  dts: number
  cts: number
  duration: number
  sync: boolean
}

/** Days of video. A damaged count must not fill the memory. */
const mostSamples = 5_000_000

export function tableSamples(table: Mp4BoxReader): Mp4SampleInfo[] {
  const [times, delays, keys] = ['stts', 'ctts', 'stss'].map(type => table.find(type))
  const sizes = sizesOf(table)
  if (!times || !sizes) return []
  const nextDuration = runReader(times)
  const nextDelay = delays ? runReader(delays, 0) : () => 0
  const keyNumbers = keys && new Set(keys.entries(4, at => keys.u32(at)))
  const samples: Mp4SampleInfo[] = []
  let dts = 0
  for (let { offset, count } of chunksOf(table)) {
    for (; count > 0 && samples.length < sizes.count; count--) {
      const [size, duration] = [sizes.of(samples.length), nextDuration()]
      samples.push({
        offset,
        size,
        dts,
        cts: dts + nextDelay(),
        duration,
        sync: keyNumbers?.has(samples.length + 1) ?? true,
      })
      offset += size
      dts += duration
    }
  }
  return samples
}

/** Uncompressed sound lists every moment as a sample, of `size` bytes. These are longer pieces of it. */
export function plainSamples(table: Mp4BoxReader, size: number): Mp4SampleInfo[] {
  const times = table.find('stts')
  const tick = times ? runReader(times)() : 0
  const samples: Mp4SampleInfo[] = []
  let dts = 0
  for (let { offset, count } of chunksOf(table)) {
    while (count > 0 && samples.length < mostSamples) {
      const moments = Math.min(count, 4096)
      const duration = moments * tick
      samples.push({ offset, size: moments * size, dts, cts: dts, duration, sync: true })
      offset += moments * size
      dts += duration
      count -= moments
    }
  }
  return samples
}

function sizesOf(table: Mp4BoxReader): { count: number; of(sample: number): number } | undefined {
  const box = table.find('stsz') ?? table.find('stz2')
  if (!box) return undefined
  const count = Math.min(box.u32(8), mostSamples)
  if (box.type === 'stsz') return { count, of: i => box.u32(4) || box.u32(12 + 4 * i) }
  const bits = box.u8(7)
  if (bits === 16) return { count, of: i => box.u16(12 + 2 * i) }
  return { count, of: i => (bits === 8 ? box.u8(12 + i) : (box.u8(12 + (i >> 1)) >> (i % 2 ? 0 : 4)) & 15) }
}

/** Where each chunk lies, and how many samples it holds back to back. */
function chunksOf(table: Mp4BoxReader): { offset: number; count: number }[] {
  const [long, short, counts] = ['co64', 'stco', 'stsc'].map(type => table.find(type))
  const offsets = long?.entries(8, at => long.u64(at)) ?? short?.entries(4, at => short.u32(at)) ?? []
  const runs = counts?.entries(12, at => ({ first: counts.u32(at), count: counts.u32(at + 4) })) ?? []
  let run = 0
  return offsets.map((offset, i) => {
    while ((runs[run + 1]?.first ?? Number.POSITIVE_INFINITY) <= i + 1) run++
    return { offset, count: runs[run]?.count ?? 0 }
  })
}

/**
 * Gives the values of a table of counts and values one by one; beyond its end `after`, or the last one. They are read
 * with a sign whatever the box's version says: QuickTime files have negative delays in version 0.
 */
function runReader(box: Mp4BoxReader, after?: number): () => number {
  const runs = box.entries(8, at => ({ left: box.u32(at), value: box.i32(at + 4) }))
  let at = 0
  return () => {
    while (runs[at]?.left === 0) at++
    const run = runs[at]
    if (!run) return after ?? runs.at(-1)?.value ?? 0
    run.left--
    return run.value
  }
}

interface SampleDefaults {
  duration: number
  size: number
  flags: number
}

/** Appends those of one track. */
export function addFragmentSamples(samples: Mp4SampleInfo[], file: Mp4BoxReader, id: number): void {
  const extension = file.find('moov', 'mvex')
  if (!extension) return
  const ofTrack = extension.children('trex').find(box => box.u32(4) === id)
  const [duration = 0, size = 0, flags = 0] = [12, 16, 20].map(at => ofTrack?.u32(at))
  for (const { start, part, header } of fragmentsOf(file, id)) {
    const field = fieldReader(header, 8)
    const base = header.flags & 0x1 ? (field(0x1) ?? 0) * 2 ** 32 + (field(0x1) ?? 0) : start
    field(0x2) // which description
    const defaults = { duration: field(0x8) ?? duration, size: field(0x10) ?? size, flags: field(0x20) ?? flags }
    let dts = decodeTimeOf(part) ?? endOf(samples)
    for (const run of part.children('trun')) dts = addRun(samples, run, base, dts, defaults)
  }
}

/** A track's part of each fragment, and where that fragment lies. */
function* fragmentsOf(file: Mp4BoxReader, id: number) {
  for (const fragment of file.children('moof')) {
    for (const part of fragment.children('traf')) {
      const header = part.find('tfhd')
      if (header?.u32(4) === id) yield { start: fragment.start, part, header }
    }
  }
}

function decodeTimeOf(part: Mp4BoxReader): number | undefined {
  const time = part.find('tfdt')
  return time && (time.version === 1 ? time.u64(4) : time.u32(4))
}

/** Answers the time at which it ends. */
function addRun(
  samples: Mp4SampleInfo[],
  run: Mp4BoxReader,
  base: number,
  start: number,
  defaults: SampleDefaults,
): number {
  const field = fieldReader(run, 8)
  const count = Math.min(run.u32(4), mostSamples - samples.length)
  let [offset, dts] = [base + ((field(0x1) ?? 0) | 0), start]
  const firstFlags = field(0x4)
  for (let i = 0; i < count; i++) {
    const duration = field(0x100) ?? defaults.duration
    const size = field(0x200) ?? defaults.size
    const flags = field(0x400) ?? (i === 0 ? firstFlags : undefined) ?? defaults.flags
    samples.push({ offset, size, dts, cts: dts + ((field(0x800) ?? 0) | 0), duration, sync: !(flags & 0x10000) })
    offset += size
    dts += duration
  }
  return dts
}

/** Reads fields of 32 bits in their order. Each is there only when its flag is set. */
function fieldReader(box: Mp4BoxReader, from: number): (flag: number) => number | undefined {
  const { flags } = box
  let at = from - 4
  return flag => (flags & flag ? box.u32((at += 4)) : undefined)
}

function endOf(samples: Mp4SampleInfo[]): number {
  const last = samples.at(-1)
  return last ? last.dts + last.duration : 0
}
