/*
 * Tests make_subtitles from a media file to the finished subtitle file, with ffmpeg making the
 * input and a real browser finding the speech. Only the recogniser is replaced: hearing() gives a
 * turn one that answers each piece with a text chosen by its number, so the wording is known while
 * the times come from the sound itself. All tests share one studio, but each turn has its own
 * media list, so ids begin at v1 or a1 again.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { MediaItem } from '../../../shared/media/media-item'
import { parseSrt } from '../../../shared/media/srt'
import { makeMedia, numberedFrames, tone } from '../../../tests/media/ffmpeg'
import { type RunningStudio, startStudio, turnOn } from '../studio.fixture'

const voice = join(import.meta.dirname, '../../speech/voice-test.wav')

let studio: RunningStudio
beforeAll(async () => {
  studio = await startStudio()
})
afterAll(() => studio.stop())

/** A turn whose recogniser hears this in the pieces, by their numbers. */
function hearing(textOf: (piece: number) => string) {
  // Pieces are counted from 0, and there must be one text for each, in the same order.
  const transcribeSubtitles = async (pieces: unknown[]) => ({ texts: pieces.map((_, i) => textOf(i)), via: 'Ears' })
  return turnOn(studio, { transcriber: { transcribeSubtitles } })
}

test('lines stand where the voice is, in a file that joins the media list', async () => {
  const turn = hearing(i => `Sentence ${i + 1}`)
  // Twice, at 2 s and at 10 s, and in the right channel only. The sound track begins a second after the pictures.
  const sound =
    '[1]asplit[a][b];[a]adelay=1000[c];[b]adelay=9000[d];[c][d]amix,apad,aresample=48000,pan=stereo|c1=c0,asetpts=PTS+1/TB'
  await turn.send(
    'talk.v2.mp4',
    makeMedia('a.mp4', `${numberedFrames(17, 2)} -i ${voice} -filter_complex ${sound} -t 17`),
  )
  const { text, meta, bytes } = await turn.call('make_subtitles', { src: 'v1' })
  const times = meta.cues?.flatMap(({ start, end }) => [start, end])
  // Zero digits allow a difference of just under half a second, as the edges of speech are not
  // found exactly.
  expect(times).toEqual([1.9, 7.5, 9.9, 15.5].map(time => expect.closeTo(time, 0)))
  // The stored file and the card have to hold the same lines, since later calls read the file.
  expect(parseSrt(String(bytes))).toEqual(meta.cues)
  expect(text).toMatch(
    /^Done: s1 — 2 subtitle lines for v1 \(recognised by Ears\).*\nThe lines:\n1\. \[1\.\d–7\.\d\] Sentence 1\n2\./,
  )
  // Only the last ending is replaced: talk.v2.mp4 gives talk.v2.srt.
  expect(turn.index.find('s1')).toMatchObject({ kind: 'subs', ref: meta.srt, name: 'talk.v2.srt', of: 'v1' })
})

test('the model reads the first 80 lines and can read on, the card has all', async () => {
  // A line holds 28 of these characters, so 3360 of them make 120 lines: 80 are told at first and
  // 40 are left.
  const turn = hearing(() => '字'.repeat(28 * 120))
  await turn.send('a.mp3', makeMedia('a.mp3', `-i ${voice} -af apad=pad_dur=2`))
  const { text, meta } = await turn.call('make_subtitles', { src: 'a1' })
  expect(text).toMatch(/\n80\. .*\n… \(40 more\)$/)
  expect(meta.cues).toHaveLength(120)
  const rest = await turn.call('make_subtitles', { src: 's1', from: 81 })
  expect(rest.text).toMatch(/^s1 has 120 lines\. From line 81:\n81\. .*\n120\. [^\n]*$/s)
})

// Rows without ffmpeg input are refused before the file is decoded, so a single byte is enough for
// them.
test.each<[string, string, Partial<MediaItem>]>([
  ['is not a video or sound', '', { kind: 'image' }],
  ['was undone', '', { undone: true }],
  ['is still being made', '', { pending: true }],
  ['找不到素材文件', '', { ref: 'zivel-file://att/gone.mp4' }],
  ['has no sound track', numberedFrames(1), {}],
  ['sound is of a kind that cannot be decoded', `${numberedFrames(1)} ${tone(440, 1)} -c:a ac3`, {}],
  ['sound is of a kind that cannot be decoded', `${tone(440, 1)} -f aiff`, { kind: 'audio' }],
  ['No speech found', '-f lavfi -i anullsrc -t 2', {}],
  ['No speech found', tone(440, 2), {}],
  ['heard no words', `-i ${voice}`, {}],
])('nothing is made of what %s', async (reason, input, item) => {
  // Blank text counts as nothing heard, which only the last row gets as far as.
  const turn = hearing(() => ' ')
  const { id } = await turn.send('a.mp4', input ? makeMedia('a.mp4', input) : Buffer.from('x'), item)
  expect(await turn.call('make_subtitles', { src: id })).toMatchObject({
    ok: false,
    text: expect.stringContaining(reason),
  })
  // Just the source that was sent: a refusal must not leave a subtitle item behind.
  expect(turn.index.items).toHaveLength(1)
})
