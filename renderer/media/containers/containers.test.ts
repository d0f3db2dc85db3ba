/*
 * Has ffmpeg make small files and compares what our readers find in them with what ffprobe
 * reports: times, sizes, key frames and codec names. Other tests send samples through our writers
 * and read them back, or change the bytes of a file first: sizes wiped out, a fragment removed,
 * two bytes overwritten. Most call the MP4 or WebM reader directly; `demuxFile` is used where the
 * choice by first bytes or the shift to a start at 0 matters.
 */
import { expect, test, vi } from 'vitest'
import { writeMp4 } from '../../../shared/studio/mp4/write-mp4'
import { frameNumbers, makeMedia, mkvOf, numberedFrames, probe, repack, tone } from '../../../tests/media/ffmpeg'
import { demux as demuxFile } from './demux'
import type { DemuxedVideo, Packet } from './demuxed-file'
import { EbmlReader, ids } from './ebml'
import { Mp4BoxReader } from './mp4-box'
import { demuxMp4 } from './read-mp4'
import { demuxWebm } from './read-webm'
import { writeWebm } from './write-webm'

vi.setConfig({ testTimeout: 90_000 }) // ffmpeg is slow to start on a busy machine

const make = (name: string, args: string) => makeMedia(name, `${numberedFrames(1)} ${args}`)
/**
 * The name chooses the reader, so a file with a damaged start still gets to the one it is meant
 * for.
 */
const demux = (name: string, bytes: Uint8Array) =>
  (/webm|mkv/.test(name) ? demuxWebm : demuxMp4)(bytes).video as DemuxedVideo
/**
 * B-frames make the decoding order differ from the order of showing, so times don't simply rise
 * from sample to sample.
 */
const h264 = '-c:v libx264 -bf 3 -g 12'

// Where `-map 1` comes before `-map 0`, the sound is the first track, and the pictures must be
// found by their kind rather than their place.
test.each([
  ['b-frames.mp4', `${tone(440, 1)} -map 1 -map 0 ${h264}`, /^avc1\.64000a$/],
  ['negative-delays.mov', `${h264} -movflags negative_cts_offsets`, /^avc1/],
  ['fragments.mp4', `${tone(440, 1)} -c:v libx264 -bf 0 -g 12 -movflags frag_keyframe`, /^avc1/],
  ['streamed.mp4', '-c:v libx264 -bf 0 -g 12 -movflags frag_keyframe+empty_moov+default_base_moof', /^avc1/],
  ['hevc.mp4', '-c:v libx265 -x265-params log-level=none -tag:v hvc1', /^hvc1\.1\.6\.L30\.90$/],
  ['vp9.mp4', '-c:v libvpx-vp9', /^vp09\.00\.10\.08$/],
  ['av1.webm', '-c:v libaom-av1 -cpu-used 8 -pix_fmt yuv420p10le', /^av01\.0\.00M\.10$/],
  ['with-alpha.webm', '-c:v libvpx -pix_fmt yuva420p -auto-alt-ref 0 -g 12', /^vp8$/], // its frames lie in block groups
  ['h264.mkv', `${tone(440, 1)} -map 1 -map 0 -c:a flac ${h264}`, /^avc1\.64000a$/],
])('the frames of %s are found where ffprobe finds them', async (name, args, codec) => {
  const bytes = await make(name, args)
  const { streams, packets } = await probe(bytes)
  // Only streams of pictures have a width, so this leaves out the packets of sound.
  const theirs = packets.filter(packet => streams[packet.stream_index]?.width)
  const video = demux(name, bytes)
  expect(video).toMatchObject({ codec: expect.stringMatching(codec), width: 128, height: 72 })
  // The order is compared too. A precision of -1 allows a difference of less than 5 microseconds.
  expect(video.samples.map(({ us, size, sync }) => [us, size, sync])).toEqual(
    theirs.map(({ pts_time, size, flags }) => [
      expect.closeTo(Number(pts_time) * 1e6, -1),
      Number(size),
      flags.startsWith('K'),
    ]),
  )
})

test.each([
  ['aac.mp4', '-c:a aac', 'mp4a.40.2'],
  ['opus.mp4', '-c:a libopus', 'opus'],
  ['mp3.mov', '-c:a libmp3lame -ar 22050', 'mp3'],
  ['fragments.mp4', '-c:a flac -strict -2 -movflags frag_keyframe+empty_moov', 'flac'],
  ['opus.webm', '-c:a libopus', 'opus'],
  ['vorbis.mkv', '-c:a libvorbis -ac 2', 'vorbis'],
  ['plain.mkv', '-c:a pcm_s24le -ac 2', 'A_PCM/INT/LIT'],
])('the sound of %s is found where ffprobe finds it', async (name, args, codec) => {
  // WebM doesn't take H.264, so its pictures are VP8. Mapping 0 before 1 makes the sound stream 1,
  // which the filter below relies on.
  const bytes = await make(
    name,
    `${tone(440, 1)} -map 0 -map 1 ${name.endsWith('webm') ? '-c:v libvpx' : h264} ${args}`,
  )
  const { packets } = await probe(bytes)
  // Not through `demuxFile`, which may move the times to begin at 0, while ffprobe gives them as
  // they are in the file.
  const { sound } = (/webm|mkv/.test(name) ? demuxWebm : demuxMp4)(bytes)
  expect(sound?.codec).toBe(codec)
  expect(sound?.packets.map(({ us, size }: Packet) => [us / 1e6, size])).toEqual(
    packets
      .filter(({ stream_index }) => stream_index === 1)
      .map(({ pts_time, size }) => [expect.closeTo(Number(pts_time), 2), Number(size)]),
  )
})

// The last value is how many seconds of the packets come before the sound proper: 1105 samples at
// 48,000 a second are about 0.023. Without the Xing header nothing tells of it, so 0 is expected.
test.each([
  ['a.mp3', '-b:a 128k', 1105 / 48_000],
  ['a.mp3', '-ar 22050 -q:a 4 -id3v2_version 3 -metadata title=Harbour -write_id3v1 1', 1105 / 22_050],
  ['a.mp3', '-ac 2 -write_xing 0', 0],
  ['a.wav', '-ar 44100 -ac 2', 0],
  ['a.wav', '-c:a pcm_f32le', 0],
])('%s (%s) has the sound that ffprobe finds', async (name, args, delay) => {
  const bytes = await makeMedia(name, `${tone(440, 3)} ${args}`)
  const { packets } = await probe(bytes)
  const { sound } = demuxFile(bytes)
  // Only the sum is compared, so the packets may be divided otherwise than ffprobe does it.
  expect(sound?.packets.reduce((sum, { size }) => sum + size, 0)).toBe(
    packets.reduce((sum, { size }) => sum + Number(size), 0),
  )
  // The first packet must begin at minus the delay, to within 50 microseconds; the end may be off
  // by up to half a second.
  expect([(sound?.packets[0]?.us ?? 0) / 1e6, (sound?.end ?? 0) / 1e6]).toEqual([
    expect.closeTo(-delay, 4),
    expect.closeTo(3, 0),
  ])
})

test.each(['libmp3lame', 'libvorbis -ac 2'])('frames of sound (%s) that share a block are told apart', async codec => {
  const bytes = await mkvOf(await make('a.mkv', `${tone(440, 3)} -map 0 -map 1 ${h264} -c:a ${codec}`))
  const { packets } = await probe(bytes)
  const theirs = packets.filter(({ stream_index }) => stream_index === 1).map(({ size }) => Number(size))
  const { sound } = demuxWebm(bytes)
  expect(sound?.packets.map(({ size }) => size)).toEqual(theirs)
  // Frames from one block have the same time. Few different times prove that the file really has
  // shared blocks; otherwise the sizes would match without testing anything.
  expect(new Set(sound?.packets.map(({ us }) => us)).size).toBeLessThan(theirs.length / 2)
})

test.each([
  ['avc', h264],
  ['hevc', '-c:v libx265 -x265-params log-level=none -tag:v hvc1'],
  ['av1', '-c:v libaom-av1 -cpu-used 8'],
  ['vp9', '-c:v libvpx-vp9'],
] as const)('%s that we read and write again plays as before', async (codec, args) => {
  const bytes = await make('a.mp4', args)
  // The rest keeps size, rotation and description for the writer. Its codec string is replaced
  // below by the short name, which must therefore come after the spread.
  const { samples: read, ...video } = demux('a.mp4', bytes)
  const samples = read.map(({ offset, size, us, dur, sync }) => ({
    data: bytes.subarray(offset, offset + size),
    pts: us,
    duration: dur,
    sync,
  }))
  // With a million units a second, the microseconds can be used as they are.
  const written = writeMp4([{ ...video, kind: 'video', codec, timescale: 1e6, samples }])
  expect(await frameNumbers(written)).toEqual([...Array(30).keys()])
  expect((await probe(written)).format.duration).toBe('1.000000')
})

test('a WebM gets a cluster at each key frame and in long stretches without one, and cues that point at them', () => {
  // Sizes run from 1 to 12,574 bytes, past 126, the most that a one-byte EBML size can tell. Times
  // of 999.6 ms a step show the rounding: the second sample is read back at 1,000 ms.
  const samples = Array.from({ length: 100 }, (_, i) => ({
    data: new Uint8Array(127 * i + 1),
    ms: 999.6 * i,
    sync: i < 50,
  }))
  const file = writeWebm([{ kind: 'video', codec: 'vp9', samples }])
  const read = demux('webm', file).samples.map(({ us, size, sync }) => [us, size, sync])
  expect(read).toEqual(samples.map(({ ms, data, sync }) => [1000 * Math.round(ms), data.length, sync]))

  const reader = new EbmlReader(file)
  // A made-up element that spans the whole file, so that the segment can be looked up as its
  // child.
  const segment = reader.child({ id: 0, start: 0, body: 0, end: file.length, open: false, cut: false }, 'Segment')
  const cues = reader.child(segment, 'Cues')
  const pointedAt = [...(cues ? reader.children(cues) : [])].map(point => {
    // Cues count from the start of the segment's content, not from that of the file.
    const position = reader.uint(reader.child(reader.child(point, 'CueTrackPositions'), 'CueClusterPosition'))
    return reader.elementAt((segment?.body ?? 0) + position, file.length)?.id
  })
  // Fifty for the key frames and one more for the 50 seconds after the last of them: a block's
  // time within its cluster is a signed 16-bit number, so it ends at 32,767 ms.
  expect(pointedAt).toEqual(Array(51).fill(ids.Cluster))
})

test('clusters of a live recording, which have no size, are read', async () => {
  const bytes = await repack(await make('a.webm', '-c:v libvpx -g 10'), 'a.webm', '-live 1 -cluster_time_limit 300')
  // Read before the loop, which overwrites the sizes in place. The file keeps its length, so even
  // the offsets must be the same afterwards.
  const before = demux('webm', bytes).samples
  const reader = new EbmlReader(bytes)
  const mark = Buffer.from([0x1f, 0x43, 0xb6, 0x75])
  for (let at = bytes.indexOf(mark); at >= 0; at = bytes.indexOf(mark, at + 1)) {
    const { end } = reader.numberAt(at + 4)
    // An unknown size has all its value bits set, behind the marker that tells its length. For
    // eight bytes the first is 0xff >> 7, so 0x01, and seven of 0xff follow.
    bytes.fill(0xff, at + 4, end)[at + 4] = 0xff >> (end - at - 5)
  }
  expect([before.length, demux('webm', bytes).samples]).toEqual([30, before])
})

test('a piece of a stream begins at 0, whatever time it had in the whole', async () => {
  const stream = '-c:v libx264 -bf 0 -g 12 -movflags frag_keyframe+empty_moov+default_base_moof'
  const whole = await make('a.mp4', `${tone(440, 1)} ${stream}`)
  const [first, second] = new Mp4BoxReader(whole).children('moof')
  // Keeps the header and everything from the second fragment on, whose times count from the start
  // of the whole.
  const { video, sound } = demuxFile(Buffer.concat([whole.subarray(0, first?.start), whole.subarray(second?.start)]))
  // A missing track becomes NaN, which fails the check for 0.
  const starts = [video?.samples[0]?.us, sound?.start].map(Number)
  expect(Math.min(...starts)).toBe(0)
  expect(Math.max(...starts)).toBeLessThan(30_000)
})

test.each(['a.mp4', 'a.mkv'])('damage anywhere in %s never leads beyond the file, or to a hang', async name => {
  // `faststart` moves an MP4's index to the front, where the damage is done.
  const whole = await make(name, `${h264} -movflags faststart`)
  for (let at = 0; at < 1400; at++) {
    // A fresh copy each time, so that only one place is damaged at once.
    const damaged = Buffer.from(whole).fill(0xff, at, at + 2)
    let video: DemuxedVideo | undefined
    try {
      video = demux(name, damaged)
    } catch (error) {
      if (name === 'a.mkv') throw error // of an MP4 the player is asked next
    }
    // A reader that threw leaves no video, which counts as no samples beyond the end.
    expect(video?.samples.filter(({ offset, size }) => offset + size > whole.length) ?? []).toEqual([])
  }
})
