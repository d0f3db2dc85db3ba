import type { Bytes } from '../../shared/basics/bytes'
import { demux, isMp4 } from './containers/demux'
import type { Packet, VideoSample } from './containers/demuxed-file'
import { Mp4BoxReader } from './containers/mp4-box'

/** `end` is the position of the last byte. Fails when the file can't be read. */
type ReadPart = (part: { start: number; end: number }) => Promise<Uint8Array>
type Load = (start: number, end: number) => Promise<void>

/** Of a file's time, in seconds. */
export interface Stretch {
  start: number
  end: number
}

const largestPart = 64 * 2 ** 20
/** Reading on over a smaller gap is quicker than to ask again. */
const smallestGap = 2 ** 20

/** How to get the rest of the files of which only a part was read. */
const unread = new WeakMap<Uint8Array, () => Promise<void>>()

/**
 * A file of `size` bytes with its index and what is seen and heard in those stretches. All else is zeros, which take no
 * memory. Nothing for a file that doesn't tell in one place where its parts lie.
 */
export async function readUsed(size: number, read: ReadPart, stretches: Stretch[]): Promise<Bytes | undefined> {
  const bytes = new Uint8Array(size)
  const load: Load = async (from, to) => {
    const end = Math.min(to, size)
    for (let start = from; start < end; start += largestPart) {
      bytes.set(await read({ start, end: Math.min(start + largestPart, end) - 1 }), start)
    }
  }
  if (!(await loadIndex(bytes, load))) return undefined
  const { video, sound } = demux(bytes)
  if (!video) return undefined
  const firstKey = video.samples.filter(({ sync }) => sync).slice(0, 1) // tells the colours of all
  const used = stretches.flatMap(stretch => [
    ...picturesIn(video.samples, stretch),
    ...soundIn(sound?.packets ?? [], stretch),
  ])
  for (const { start, end } of spansOf([...firstKey, ...used])) await load(start, end)
  unread.set(bytes, () => load(0, size))
  return bytes
}

/** For whoever needs more of a file than was foreseen. */
export async function readRest(bytes: Uint8Array): Promise<void> {
  await unread.get(bytes)?.()
  unread.delete(bytes)
}

/** Answers whether there is one for the whole file: one in fragments has many. */
async function loadIndex(bytes: Uint8Array, load: Load): Promise<boolean> {
  let hasIndex = false
  for (let at = 0; at < bytes.length; ) {
    await load(at, at + 16)
    if (!isMp4(bytes)) return false
    // What is not yet read looks like one more box, up to the end.
    const boxes = new Mp4BoxReader(bytes).boxes()
    const place = boxes.findIndex(({ start }) => start === at)
    const type = boxes[place]?.type
    if (!type || type === 'moof') return false
    const next = boxes[place + 1]?.start ?? bytes.length
    if (type === 'moov') await load(at, next)
    hasIndex ||= type === 'moov'
    at = next
  }
  return hasIndex
}

/** A decoder is fed so many frames ahead of what is shown. */
const framesAhead = 32

/** From the last key frame before it to one that comes well after it. */
function picturesIn(samples: VideoSample[], { start, end }: Stretch): VideoSample[] {
  const first = Math.max(
    0,
    samples.findLastIndex(({ sync, us }) => sync && us <= start * 1e6),
  )
  const after = samples.findIndex(({ sync, us }) => sync && us > (end + 1) * 1e6)
  return samples.slice(first, after < 0 ? undefined : after + framesAhead)
}

function soundIn(packets: Packet[], { start, end }: Stretch): Packet[] {
  return packets.filter(({ us }) => (start - 1) * 1e6 < us && us < (end + 1) * 1e6)
}

function spansOf(packets: Packet[]): { start: number; end: number }[] {
  const spans: { start: number; end: number }[] = []
  for (const { offset, size } of packets.toSorted((a, b) => a.offset - b.offset)) {
    const last = spans.at(-1)
    if (last && offset - last.end < smallestGap) last.end = Math.max(last.end, offset + size)
    else spans.push({ start: offset, end: offset + size })
  }
  return spans
}
