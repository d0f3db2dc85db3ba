/*
 * Makes small videos, pictures and sounds with ffmpeg, sends them into a turn, calls `edit_video`
 * and measures the bytes that come back: numbers read from the frames, times of flashes and beeps,
 * strength of a tone, colours at a point. One studio is started before the tests and stopped after
 * them, while a test takes its own turn from it. Ids follow the order in which things are sent or
 * made, so the result of an edit takes the next number.
 */
import { readdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeSrt } from '../../../shared/media/srt'
import { mp4Box } from '../../../shared/studio/mp4/boxes'
import { withEditList } from '../../../tests/media/edit-list'
import {
  beepsOf,
  flashesAndBeeps,
  flashesOf,
  frameNumbers,
  framesOf,
  joined,
  makeMedia,
  mkvOf,
  numberedFrames,
  probe,
  repack,
  soundOf,
  strengthOf,
  tone,
} from '../../../tests/media/ffmpeg'
import { log, openMainLog } from '../../shell/log'
import { colourName, type RunningStudio, startStudio, turnOn } from '../studio.fixture'

let studio: RunningStudio

beforeAll(async () => {
  studio = await startStudio()
})
afterAll(() => studio.stop())

/**
 * At 30 frames per second the three seconds are frames 0 to 89, and the number read from a result
 * tells which source frame it shows.
 */
const numbered = (name: string, args: string, fps = 30) => makeMedia(name, `${numberedFrames(3, fps)} ${args}`)
const plain = (name: string, colour: string, args = '-frames:v 1') =>
  makeMedia(name, `-f lavfi -i color=${colour}:s=128x72:r=30:d=2 ${args}`)
const counting = (from: number, count: number, step = 1) => Array.from({ length: count }, (_, i) => from + i * step)
/**
 * A keyframe comes every 25 frames, with runs of three B-frames between the others, so frame 33
 * can't be decoded without going back to 25. The x264 parameters have to stay last, since a row
 * below appends `:open-gop=1` to them.
 */
const withBFrames = '-c:v libx264 -bf 3 -g 25 -sc_threshold 0 -x264-params b-adapt=0'

/** Of three seconds. */
const piecesLeft = [
  { start: 0, end: 0.5 },
  { start: 1, end: 2.4 },
  { start: 2.6, end: 2.8 },
]

// The cut begins at frame 33, since 1.1 × 30 = 33, or at 66 in steps of two where the source has
// 60 frames per second. With the edit list, 1.1 lies 0.6 into the second piece, at 1.6 or frame
// 48; 24 frames reach that piece's end at 2.4, and the 6 from 78 on are the third. With the
// changing rate a missing frame shows the one before it, so 50 is read as 48.
test.each<[string, () => Promise<Buffer>, number[]]>([
  ['b-frames.mp4', () => numbered('a.mp4', withBFrames), counting(33, 30)],
  [
    'fragments.mp4',
    () => numbered('a.mp4', '-c:v libx264 -bf 0 -g 10 -movflags frag_keyframe+empty_moov'),
    counting(33, 30),
  ],
  ['sixty.mov', () => numbered('a.mov', withBFrames, 60), counting(66, 30, 2)],
  ['vp9.webm', () => numbered('a.webm', '-c:v libvpx-vp9 -g 20'), counting(33, 30)],
  ['vp8-live.webm', () => numbered('a.webm', '-c:v libvpx -live 1'), counting(33, 30)],
  ['open-groups.mp4', () => numbered('a.mp4', `${withBFrames}:open-gop=1`), counting(33, 30)],
  ['only-for-the-player.ogv', () => numbered('a.ogv', '-c:v libvpx -g 10'), counting(33, 30)],
  [
    'large.mp4',
    async () => Buffer.concat([await numbered('a.mp4', withBFrames), mp4Box('free', new Uint8Array(2 ** 25))]),
    counting(33, 30),
  ],
  [
    'cut before.mp4',
    async () => Buffer.from(withEditList(await numbered('a.mp4', withBFrames), piecesLeft)),
    [...counting(48, 24), ...counting(78, 6)],
  ],
  ['h264.mkv', () => numbered('a.mkv', withBFrames), counting(33, 30)],
  // From the 48th frame on only every third is there.
  [
    'changing-rate.mp4',
    () => numbered('a.mp4', '-vf select=lt(n\\,48)+not(mod(n\\,3)) -fps_mode vfr -c:v libx264'),
    counting(33, 30).map(n => (n < 48 ? n : n - (n % 3))),
  ],
])('a second is cut out of %s to the frame', async (name, make, expected) => {
  const turn = turnOn(studio)
  await turn.send(name, make())
  const { bytes, meta } = await turn.call('edit_video', { src: 'v1', start: 1.1, end: 2.1 })
  expect(meta).toMatchObject({ id: 'v2', of: 'v1', w: 128, h: 72, format: 'MP4 · H.264' })
  expect(await frameNumbers(bytes)).toEqual(expected)
})

/**
 * Drops the sound packets between 1.5 and 3.5 seconds, and with them the beeps at 2 and 3.
 */
const twoSecondsLost = '-bsf:a noise=drop=gt(pts*tb\\,1.5)*lt(pts*tb\\,3.5)'
const beeping = (name: string, args: string, late = 0) => makeMedia(name, `${flashesAndBeeps(6, late)} ${args}`)

// The numbers are the whole seconds at which a beep is expected. Sound that starts late leaves 2
// to 5, also where the file's timestamps begin at an hour.
test.each<[string, () => Promise<Buffer>, number[]]>([
  ['pauses.mp4', () => beeping('a.mp4', `-c:v libx264 -c:a aac ${twoSecondsLost}`), [0, 1, 4, 5]],
  [
    'pauses, in fragments.mp4',
    () => beeping('a.mp4', `-c:v libx264 -c:a libopus -movflags frag_keyframe+empty_moov ${twoSecondsLost}`),
    [0, 1, 4, 5],
  ],
  [
    'pauses.webm',
    async () => repack(await beeping('a.mp4', `-c:v libvpx-vp9 -c:a libopus ${twoSecondsLost}`), 'a.webm'),
    [0, 1, 4, 5],
  ],
  [
    'pauses.mkv',
    async () => mkvOf(await beeping('a.mp4', `-c:v libx264 -ar 44100 -c:a libmp3lame ${twoSecondsLost}`)),
    [0, 1, 4, 5],
  ],
  ['late.mp4', () => beeping('a.mp4', '-c:v libx264 -c:a aac', 2), [2, 3, 4, 5]],
  ['late.webm', () => beeping('a.webm', '-c:v libvpx -c:a libvorbis', 2), [2, 3, 4, 5]],
  ['a piece of a recording.mkv', () => beeping('a.mkv', '-c:v libx264 -output_ts_offset 3600', 2), [2, 3, 4, 5]],
  ['uncompressed.mov', () => beeping('a.mov', '-c:v libx264 -ar 22050 -c:a pcm_s24be'), [0, 1, 2, 3, 4, 5]],
  [
    'joined from pieces.mp4',
    async () => joined(await makeMedia('a.mp4', `${flashesAndBeeps(1)} -c:v libx264 -c:a aac`), 'a.mp4', 30),
    counting(0, 30),
  ],
])('the sound of %s stays with its pictures', async (name, make, expected) => {
  const turn = turnOn(studio)
  await turn.send(name, make())
  const whole = (await turn.call('edit_video', { src: 'v1' })).bytes
  const flashes = await flashesOf(whole)
  const heard = await beepsOf(whole)
  // Rounding tells which beeps are left. How exactly they sit is measured against the nearest
  // flash, where 0.02 seconds is less than one frame at 30 per second.
  expect(heard.map(time => Math.round(time))).toEqual(expected)
  // The first may begin before its picture does.
  const apart = heard.slice(1).map(time => Math.min(...flashes.map(flash => Math.abs(time - flash))))
  expect(Math.max(...apart)).toBeLessThan(0.02)
  // The beeps at 4 and 5 come at (4 − 3.4) / 2 = 0.3 and (5 − 3.4) / 2 = 0.8. The slice is for the
  // joined file, which goes on beeping.
  const end = (await turn.call('edit_video', { src: 'v1', start: 3.4, speed: 2 })).bytes
  expect((await beepsOf(end)).slice(0, 2)).toEqual([0.3, 0.8].map(time => expect.closeTo(time, 1)))
})

test.each(['mp4', 'mkv'])('an %s whose pixels are not square keeps its shape', async ext => {
  const turn = turnOn(studio)
  // Pixels twice as wide as high make 128 stored columns 256 to the eye, and the result has to be
  // that wide.
  await turn.send(`a.${ext}`, numbered(`a.${ext}`, '-vf setsar=2 -c:v libx264'))
  const { bytes, meta } = await turn.call('edit_video', { src: 'v1', end: 1 })
  expect([meta.w, meta.h, await frameNumbers(bytes)]).toEqual([256, 72, counting(0, 30)])
})

const hd = '-vf scale=out_color_matrix=bt709 -colorspace bt709 -color_primaries bt709 -color_trc bt709'

test.each([
  ['H.264 that tells nothing', 'mp4', '-c:v libx264'],
  ['large H.264 that tells nothing', 'mp4', '-c:v libx264 -vf scale=1280:720:out_color_matrix=bt709'],
  ['H.264 of the full range', 'mp4', `-c:v libx264 -pix_fmt yuvj420p ${hd}`],
  ['VP8', 'webm', '-c:v libvpx'],
  ['VP9 in the colours of HD', 'webm', `-c:v libvpx-vp9 ${hd}`],
  ['AV1 in the colours of HD', 'mp4', `-c:v libaom-av1 ${hd}`],
])('the colours of %s outlast two edits', async (_what, format, args) => {
  const turn = turnOn(studio)
  await turn.send(`a.${format}`, plain(`a.${format}`, '0xe03020', `${args} -t 0.2`))
  // Up to 720 lines and back to 72, the second time from the first result, so a colour matrix
  // misjudged at either size shows in the error.
  await turn.call('edit_video', { src: 'v1', output: { format, height: 720 } })
  const { bytes } = await turn.call('edit_video', { src: 'v2', output: { format, height: 72 } })
  const errors = (await framesOf(bytes)).at(0).map((value, i) => Math.abs(value - ([0xe0, 0x30, 0x20, 255][i] ?? 0)))
  expect(Math.max(...errors)).toBeLessThan(10) // read the wrong way, red is off by 20
  expect((await probe(bytes)).streams[0]?.color_range).toBe('tv') // the limited one, which players expect
})

test('a video that is only cut keeps its sound as it is, so that phones play it', async () => {
  const turn = turnOn(studio)
  await turn.send('phone.mp4', beeping('a.mp4', '-c:v libx264 -ar 44100 -ac 1 -c:a aac'))
  const { bytes, meta } = await turn.call('edit_video', { src: 'v1', start: 1.37, end: 4.6 })
  expect(meta).toMatchObject({ format: 'MP4 · H.264 + AAC' })
  const [heard, flashes] = [await beepsOf(bytes), await flashesOf(bytes)]
  // The beeps at 2, 3 and 4 lie inside the cut, and adding 1.37 brings them back to the time of
  // the source.
  expect(heard.map(time => time + 1.37)).toEqual([2, 3, 4].map(time => expect.closeTo(time, 1)))
  expect(heard).toEqual(flashes.map(time => expect.closeTo(time, 1)))
})

test('a video that was filmed upright stays so, and is cropped as it is seen', async () => {
  const turn = turnOn(studio)
  // The left half is blue and the right half red, so two opposite corners show how the picture was
  // turned.
  const sideways = await plain('a.mp4', 'red', '-vf drawbox=w=64:h=72:c=blue:t=fill -c:v libx264')
  for (const degrees of [90, 180, 270]) {
    const turned = await repack(sideways, 'a.mov', `-metadata:s:v rotate=${degrees}`)
    const { id } = await turn.send('phone.mov', turned)
    const { bytes, meta } = await turn.call('edit_video', { src: id, end: 0.1 })
    const corners = ({ at }: Awaited<ReturnType<typeof framesOf>>) => [at(0, 0.2, 0.2), at(0, 0.8, 0.8)].map(colourName)
    // The upright picture that ffmpeg makes is the measure, so the test needn't know which way the
    // number turns.
    const upright = await framesOf(await repack(turned, 'upright.mp4', '-c:v libx264 -t 0.1'))
    expect([meta.w, ...corners(await framesOf(bytes))]).toEqual([degrees === 180 ? 128 : 72, ...corners(upright)])
    // Without x and y the crop starts at the upper left. Its point at 0.9 is at 0.36 of the whole,
    // in the same half as the corner at 0.2. Cropped before the turn, a video turned by 180
    // degrees would show the other colour.
    const cropped = await turn.call('edit_video', { src: id, end: 0.1, crop: { w: 0.4, h: 0.4 } })
    expect(colourName((await framesOf(cropped.bytes)).at(0, 0.9, 0.9))).toBe(corners(upright)[0])
  }
})

test.each(['mp4', 'webm'])('clips are joined, titled and set to music, as %s', async format => {
  const turn = turnOn(studio, { look: true })
  await turn.send('harbour.mp4', plain('a.mp4', 'red', `${tone(440, 2)} -c:v libx264`))
  await turn.send('sky.png', plain('a.png', 'blue'))
  const logo = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><path d="M0 0h16v9H0" fill="green"/></svg>'
  await turn.send('logo.svg', Buffer.from(logo), { kind: 'image' })
  await turn.send('tune.mp3', makeMedia('a.mp3', tone(1000, 1)))
  const stages = new Set<unknown>()
  // The transition lets the two clips overlap for a second, so 2 + 4 − 1 = 5 seconds come out, or
  // 150 frames. The wipe runs from second 1 to 2, the text from 3 to 4, the logo from 2 to the
  // end.
  const edit = {
    clips: [
      { src: 'v1', fade_in: 0.3, transition: { type: 'wipe-left', duration: 1 } },
      { src: 'i1', duration: 4 },
    ],
    texts: [{ text: '█', start: 3, end: 4, size: 3, animate: 'none' }],
    overlays: [{ src: 'i2', start: 2, end: 5 }],
    music: 'a1',
    output: { format, width: 320 },
  }
  const { bytes, meta, text, look } = await turn.call('edit_video', edit, ({ progress }) => stages.add(progress?.stage))
  expect(text).toMatch(
    /^Done: v2 — (MP4 · H\.264 \+ (AAC|Opus)|WEBM · VP9 \+ Opus), 320×180, 0:05 \(5\.0 s\), \d+ KB\. /,
  )
  expect(meta).toMatchObject({
    name: `harbour-剪辑.${format}`,
    before: turn.index.find('v1')?.ref,
    bytes: bytes.length,
  })
  expect([...stages]).toEqual(expect.arrayContaining(['读取素材', '处理声音', '合成画面']))
  expect(look?.map(({ type }) => type)).toEqual(['text', ...Array(4).fill('image_url')])

  const [{ at, count }, sound, facts] = await Promise.all([framesOf(bytes), soundOf(bytes), probe(bytes)])
  expect([count, Number(facts.format.duration)]).toEqual([150, expect.closeTo(5, 1)])
  // Black is the start of the fade. Frame 45, at 1.5 seconds, is the middle of the wipe: still red
  // at 0.3 of the width, already blue at 0.7. The text covers frames 90 to 119, so the frames on
  // both sides of its beginning and end are looked at. The last point is on the logo, near the
  // upper right.
  const seen = [at(0), at(20), at(45, 0.3), at(45, 0.7), at(89), at(90), at(119), at(120), at(90, 0.88, 0.14)]
  expect(seen.map(colourName).join(' ')).toBe('black red red blue blue white white blue green')
  // Both tones are an eighth of full scale. The music plays at half of that, and gives way to the clip.
  const heard = (hertz: number, time: number) => 8 * strengthOf(sound, hertz, time)
  // Alone, then nearly halfway through the transition, then past the clip's end. The level in
  // between is about the square root of a half, not a half.
  expect([heard(440, 0.6), heard(440, 1.45), heard(440, 2.1)]).toEqual(
    [1, 0.7, 0].map(level => expect.closeTo(level, 1)),
  )
  // Quiet under the clip, near its half once the clip is over, almost gone at the end. The tune
  // lasts one second, so it must repeat to be heard at 3.5.
  expect([heard(1000, 0.7), heard(1000, 3.5), heard(1000, 4.9)]).toEqual(
    [0.15, 0.47, 0.02].map(level => expect.closeTo(level, 1)),
  )
})

test('an edit that several threads make is one video to the frame', async () => {
  openMainLog(studio.root)
  // This entry gives the log something to hold, since the reading at the end would throw if there
  // were no file.
  log('the edit begins')
  const turn = turnOn(studio, { look: true })
  await turn.send('a.mp4', makeMedia('a.mp4', `${numberedFrames(8)} ${withBFrames}`))
  const { bytes, look } = await turn.call('edit_video', {
    clips: [{ src: 'v1', start: 0.5, end: 5, speed: 2 }, { src: 'v1' }],
    texts: [{ text: 'Hafen 港', start: 4.5, end: 5.5, font: 'serif' }],
  })
  // The text is on from 4.5 to 5.5 seconds, frames 135 to 164, where it may cover the numbers, so
  // these are left out on both sides.
  const underText = (_: number, frame: number) => frame < 135 || frame >= 165
  // 4.5 seconds at double speed take 2.25, or 67.5 frames: 67 go from 15 to 147 in steps of two,
  // and the half one still shows 149. The whole clip follows with its 240.
  const expected = [...counting(15, 67, 2), 149, ...counting(0, 240)].filter(underText)
  expect([(await frameNumbers(bytes)).filter(underText), look?.length]).toEqual([expected, 5])
  // The page makes alone what they can't, so nothing else would tell.
  expect(readFileSync(join(studio.root, 'main.log'), 'utf8')).not.toMatch('the threads of an edit failed')
})

test('a clip whose sound can not be decoded is not silent without a word', async () => {
  const turn = turnOn(studio)
  await turn.send('film.mkv', plain('a.mkv', 'red', `${tone(440, 2)} -c:v libx264 -c:a ac3`))
  await turn.send('silent.mp4', plain('a.mp4', 'red', '-c:v libx264'))
  const { meta, text } = await turn.call('edit_video', {
    clips: [
      { src: 'v1', end: 0.2 },
      { src: 'v2', end: 0.2 },
    ],
  })
  // The second clip has no sound track to begin with, so it is v1 that the note for the user and
  // the text for the model must name.
  expect([meta.note, text]).toEqual([expect.stringMatching(/^v1 的声音/), expect.stringMatching('the sound of v1 is')])
})

test('in an upright video every text stays inside the frame', async () => {
  const turn = turnOn(studio)
  await turn.send('phone.mp4', makeMedia('a.mp4', '-f lavfi -i color=blue:s=216x384:r=5:d=0.4 -c:v libx264'))
  const person = 'Dr. Alexandra Hofmann-Lindqvist\nHead of Sustainable Product Development'
  const texts = [
    { text: 'Congratulations', size: 2 },
    { text: 'Wiedersehensfeier', style: 'label', position: 'top-right', size: 2 },
    { text: person, style: 'lower-third' },
  ].map(text => ({ ...text, start: 0, end: 9, animate: 'none' }))
  const { at } = await framesOf((await turn.call('edit_video', { clips: [{ src: 'v1' }], texts })).bytes)
  const column = (x: number) => new Set(Array.from({ length: 384 }, (_, y) => colourName(at(0, x, y / 384))))
  // The columns next to the two edges must show bare background. The middle must show more, or the
  // test would pass with no text drawn.
  expect([0.005, 0.995].map(x => [...column(x)])).toEqual([['blue'], ['blue']])
  expect(column(0.5).size).toBeGreaterThan(1)
})

test('subtitles follow their video when it is cut and sped up, and the voice keeps its pitch', async () => {
  const turn = turnOn(studio)
  // As in a film, the voice is in the middle channel of six.
  await turn.send('talk.mp4', plain('a.mp4', 'blue', `${tone(440, 2)} -ac 6 -c:v libx264`))
  await turn.send('talk.srt', Buffer.from(writeSrt([{ start: 1, end: 1.4, text: '██' }])), { kind: 'subs', of: 'v1' })
  const clips = [{ src: 'v1', start: 0.6, speed: 2 }]
  const { bytes } = await turn.call('edit_video', { clips, subtitles: 's1', output: { width: 640 } })
  const { at, count } = await framesOf(bytes)
  // With the cut at 0.6 and double speed, the line runs from (1 − 0.6) / 2 = 0.2 to (1.4 − 0.6) /
  // 2 = 0.4 seconds, which is frames 6 to 11.
  expect(counting(0, count).filter(frame => colourName(at(frame, 0.5, 0.91)) !== 'blue')).toEqual(counting(6, 6))
  // Looked for at 440, since a voice sped up along with its pitch would be at 880. 0.7 is about
  // the share that the middle channel gets when six are mixed down to two.
  expect(8 * strengthOf(await soundOf(bytes), 440, 0.3)).toBeCloseTo(0.7, 1)
  // The cut ends at 0.8, before the line begins at 1, and the result comes with a note.
  const without = await turn.call('edit_video', { src: 'v1', end: 0.8, subtitles: 's1' })
  expect([without.text, without.meta.note]).toEqual([
    expect.stringContaining('no subtitles are seen'),
    expect.any(String),
  ])
})

test('subtitles made for another video are refused, unless the times can fit', async () => {
  const turn = turnOn(studio)
  const sound = `${tone(440, 2)} -c:v libx264`
  await turn.send('talk.mp4', plain('a.mp4', 'blue', sound), { duration: 0 }) // unknown
  const lines = Buffer.from(writeSrt([{ start: 1, end: 1.4, text: '██' }]))
  await turn.send('talk.srt', lines, { kind: 'subs', from: 'subs', of: 'v1', duration: 2 })
  await turn.send('own.srt', lines, { kind: 'subs' })
  // The first result, v2, lacks the opening 0.6 seconds, so the lines would come too late on it.
  // The second, v3, has the full length, and the times still fit.
  await turn.call('edit_video', { src: 'v1', start: 0.6 })
  await turn.call('edit_video', { src: 'v1', mute: true })
  const [cut, whole] = ['v2', 'v3']
  const stages: unknown[] = []
  const refused = await turn.call('edit_video', { src: cut, subtitles: 's1' }, ({ progress }) =>
    stages.push(progress?.stage),
  )
  expect([refused.ok, refused.text, refused.meta.error, new Set(stages).size]).toEqual([
    false,
    expect.stringMatching(/s1 .* v1, .*make_subtitles/),
    expect.stringMatching(/\p{Script=Han}/u),
    1,
  ])
  // v3 is as long as v1, music from v1 brings the voice that the lines belong to, and s2 is tied
  // to no video. The spread comes last so that s2 replaces s1.
  for (const fine of [{ src: whole }, { src: cut, music: 'v1' }, { src: cut, subtitles: 's2' }])
    expect((await turn.call('edit_video', { subtitles: 's1', ...fine })).text).toMatch(/^Done/)
})

test('a subtitle stands above what appears below it, from its beginning on, and white words are seen on white', async () => {
  const turn = turnOn(studio)
  await turn.send('a.png', plain('a.png', 'white'))
  const still = { animate: 'none', text: '█' }
  const { bytes } = await turn.call('edit_video', {
    src: 'i1',
    duration: 2,
    texts: [
      { ...still, start: 1, end: 2, style: 'caption' },
      { ...still, start: 1, end: 2 },
    ],
    subtitles: [{ start: 0, end: 2, text: '█' }],
    output: { width: 640, height: 360, fps: 10 },
  })
  const { at } = await framesOf(bytes)
  // On a white picture, dark rows in the middle column belong to what is drawn with the words. At
  // 10 frames per second, frame 5 has the subtitle alone and frame 15 the two texts as well.
  const darkRows = (frame: number) => counting(0, 360).filter(y => (at(frame, 0.5, y / 360)[0] ?? 0) < 128)
  const [before, later] = [darkRows(5), darkRows(15)]
  // Rows count downwards: the title is in the upper part, and the caption is below the lowest row
  // of the subtitle.
  const [title, below] = [later.filter(y => y < 220), later.filter(y => y > Math.max(...before))]
  expect([before.length, title.length, below.length].map(count => count > 1)).toEqual([true, true, true])
  // What is neither title nor caption must be the very rows of frame 5, so the subtitle doesn't
  // jump when the caption appears.
  expect(later.filter(y => !title.includes(y) && !below.includes(y))).toEqual(before)
})

test.each([
  ['black', 'white'],
  ['white', 'black'],
])('a %s logo that fills no frame is seen on %s', async (colour, ground) => {
  const turn = turnOn(studio)
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 9"><path d="M9 0h22v9H9" fill="${colour}"/></svg>`
  await turn.send('logo.svg', Buffer.from(logo), { kind: 'image' })
  const output = { width: 160, height: 90, fps: 5 }
  const { at } = await framesOf((await turn.call('edit_video', { src: 'i1', duration: 0.4, output })).bytes)
  // The path covers 9 to 31 of a width of 40, and the rest is transparent. At 160 × 90 the drawing
  // is 36 high, which leaves bands above and below. The three points are the logo, a band and the
  // transparent margin.
  expect([at(0), at(0, 0.5, 0.1), at(0, 0.1)].map(colourName)).toEqual([colour, ground, ground])
})

test('a GIF is a picture, lasts as long as its clip, and moves in later edits', async () => {
  const turn = turnOn(studio)
  await turn.send('a.mp4', numbered('a.mp4', withBFrames))
  const { bytes, meta } = await turn.call('edit_video', { src: 'v1', name: 'my: loop.mp4', output: { format: 'gif' } })
  expect(meta).toMatchObject({ id: 'i1', name: 'my  loop.gif', format: 'GIF · 15 fps' })
  expect(await frameNumbers(bytes)).toEqual(counting(0, 45, 2))
  expect((await probe(bytes)).format.duration).toBe('3.000000')
  const clips = [
    { src: 'i1', start: 2 },
    { src: 'i1', duration: 4 },
  ]
  const again = await turn.call('edit_video', { clips, output: { fps: 15 } })
  // From 2 seconds on, a GIF of three has one second left: 15 frames from number 60. In the clip
  // of four seconds its 45 frames run once, and the first 15 come again.
  const expected = [...counting(60, 15, 2), ...counting(0, 45, 2), ...counting(0, 15, 2)]
  expect(await frameNumbers(again.bytes)).toEqual(expected)
})

test.each(['mp4', 'mkv'])('of an %s that was cut off, what is there is used', async ext => {
  const turn = turnOn(studio)
  // With a keyframe at every frame and the index of the MP4 in front, the first 70% of the bytes
  // can be decoded without the rest.
  const whole = await numbered(`a.${ext}`, '-c:v libx264 -bf 0 -g 1 -movflags faststart')
  await turn.send(`broken.${ext}`, whole.subarray(0, 0.7 * whole.length))
  const numbers = await frameNumbers((await turn.call('edit_video', { src: 'v1' })).bytes)
  expect(numbers.length).toBeGreaterThan(30)
  // The numbers must run on from 0 without a gap. More than 80 would fail, as a file cut at 70%
  // can't hold nearly all 90.
  expect(numbers).toEqual(counting(0, Math.min(numbers.length, 80)))
})

test('what can not be edited is told in words that the user can act on', async () => {
  const turn = turnOn(studio)
  const errorOf = async (edit: Record<string, unknown>) => (await turn.call('edit_video', edit)).meta.error
  await turn.send('silent.mp4', numbered('a.mp4', withBFrames))
  await turn.send('noise.mp4', Buffer.from('This is no video at all.'))
  await turn.send('hevc.mp4', numbered('a.mp4', `${tone(440, 3)} -c:v libx265 -x265-params log-level=none -tag:v hvc1`))
  const { text, meta: refused } = await turn.call('edit_video', { clips: [{ src: 'v1' }, { src: 'v2' }] })
  expect([text, refused.error]).toEqual([
    expect.stringMatching('^Error: v2: this video could not be opened'),
    expect.stringMatching('有个视频打不开'),
  ])
  await turn.send('DSC_1.jpg', Buffer.from('Half a photo.'))
  await turn.send('DSC_2.jpg', Buffer.from('Another half.'))
  // Both broken pictures are to be named in one answer, and i1 once, although two clips use it.
  const broken = await turn.call('edit_video', { clips: ['i1', 'v1', 'i2', 'i1'] })
  expect(broken.text).toMatch(/^Error: i1: [^;]+; i2: [^;]+$/)
  expect(broken.meta.error).toMatch(/^DSC_1\.jpg、DSC_2\.jpg：有张图片打不开/)
  expect(await errorOf({ src: 'v1', music: 'v1' })).toBe('读不出「silent.mp4」里的声音')
  // 0.1 seconds at four times the speed is 0.025, less than one frame at 30 per second.
  expect(await errorOf({ src: 'v1', start: 1, end: 1.1, speed: 4 })).toMatch('剪出来什么也没有')
  expect((await errorOf({ src: 'v3' })) ?? 'HEVC').toMatch('HEVC') // some graphics cards decode it

  const { ref } = await turn.send('Zoom call.mp4', numbered('a.mp4', withBFrames))
  const remove = () => rmSync(studio.attachments.attachmentPathOfRef(ref) ?? '', { force: true })
  // `remove` is called while the edit runs, so the item is still in the list when its file is
  // gone.
  const { meta } = await turn.call('edit_video', { src: 'Zoom call.mp4' }, remove)
  expect(meta.error).toMatch('找不到素材文件')
})

test.each([
  ['a stop', 'mp4', '已停止'],
  ['a stop', 'gif', '已停止'],
  ['the death of the browser', 'mp4', '处理视频的窗口中断了，可以再试一次'],
])('after %s in the middle of an %s nothing is stored, and the next edit works', async (what, format, error) => {
  const [turn, next] = [turnOn(studio), turnOn(studio)]
  await Promise.all([turn, next].map(one => one.send('a.png', plain('a.png', 'red'))))
  const stored = () => readdirSync(join(studio.root, 'attachments')).length
  const before = stored()
  // The target of the browser's lock link ends in a dash and the process id. A host name before it
  // may have dashes too, hence the last part.
  const kill = () =>
    process.kill(Number(readlinkSync(join(studio.root, 'web2/SingletonLock')).split('-').at(-1)), 'SIGKILL')
  let interrupt = what === 'a stop' ? turn.stop : kill
  const { meta } = await turn.call(
    'edit_video',
    { src: 'i1', duration: 600, output: { format, width: 640 } },
    ({ progress }) => {
      // Waits until the composing has begun, then acts once: progress may be reported again, and
      // by then `interrupt` does nothing.
      if (progress?.stage !== '合成画面') return
      interrupt()
      interrupt = () => {}
    },
  )
  expect([meta.error, stored(), turn.index.items.length]).toEqual([error, before, 1])
  expect((await next.call('edit_video', { src: 'i1', duration: 0.2 })).ok).toBe(true)
})

// A start of 3 lies after the end of the 2-second video, an offset of 1.5 after the end of the
// 1-second tune.
test.each([{ start: 3 }, { offset: 1.5 }])('music %j, of which nothing would be heard, is refused', async times => {
  const turn = turnOn(studio)
  await turn.send('sky.png', plain('a.png', 'blue'))
  await turn.send('tune.mp3', makeMedia('a.mp3', tone(1000, 1)))
  const { text, meta } = await turn.call('edit_video', { src: 'i1', duration: 2, music: { src: 'a1', ...times } })
  expect(text).toContain('the video is 2.0 s long, the music 1.')
  expect(meta.error).toContain('tune.mp3')
})
