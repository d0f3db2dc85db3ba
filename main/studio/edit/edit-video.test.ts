/*
 * Runs the `edit_video` tool against a window that renders nothing, and checks the spec it is
 * given and what the model and the user are told. The helper `edit` fills a fresh turn with the
 * same nine attachments in the same order, calls the tool, and returns its answer with the spec of
 * the first job. The ids in the tests follow from that order: v1 to v5, a1, i1, s1 and s2. Tests
 * that need a failing window or a full disk build their own turn.
 */
import { mkdtempSync, rmSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { EditJob, StudioResult } from '../../../shared/studio/jobs'
import { AttachmentStore } from '../../shell'
import { afterAMinute } from '../../shell/in-thread.fixture'
import type { Studio } from '../setup'
import { turnOn } from '../studio.fixture'

const dir = mkdtempSync(join(tmpdir(), 'edit-video-'))
const attachments = new AttachmentStore(dir)
afterAll(() => rmSync(dir, { recursive: true }))

const bytes = Uint8Array.of(1)
const out = { bytes, ext: 'webm', duration: 75.4, width: 64, height: 64, codecs: 'VP9' } as const

/** With a studio that only takes note of its job. */
async function edit(args: Record<string, unknown>, made: Partial<StudioResult> = {}, styled = bytes) {
  const jobs: EditJob[] = []
  // `push` returns the new length, at least 1, so `&&` goes on to the answer. `made` is spread
  // last, so a test can replace `out` or add fields such as `unopened`.
  const runStudio = async (job: EditJob) => jobs.push(job) && { out, looks: [], ...made }
  const turn = turnOn({ attachments, window: { runStudio } } as unknown as Studio)
  await turn.send('a.mp4', bytes)
  await turn.send('undone.mp4', bytes, { undone: true })
  await turn.send('pending.mp4', bytes, { pending: true, ref: '' })
  // Decoded, %2F is a slash, so this ref points above the attachment folder. The table of refusals
  // expects v4 to count as a file that is gone.
  await turn.send('outside.mp4', bytes, { ref: 'zivel-file://att/..%2Fsettings.json' })
  // Lengthens the stored file to 2,147,483,649 bytes, one more than 2 GB, without holding such a
  // buffer in memory.
  truncateSync(attachments.attachmentPathOfRef((await turn.send('huge.mp4', bytes)).ref) ?? '', 2 ** 31 + 1)
  await turn.send('a.mp3', bytes)
  await turn.send('a.png', bytes)
  await turn.send('a.srt', Buffer.from('\ufeff1\r\n00:01:00,000 --> 00:01:02,000\r\n再见', 'utf16le'), { kind: 'subs' })
  await turn.send('a.ass', styled, { kind: 'subs' })
  // `spec` is undefined when no job reached the window, which is how the tests tell that an edit
  // was refused before any rendering.
  return { ...(await turn.call('edit_video', args)), spec: jobs[0]?.spec }
}

const clips = (...sources: string[]) => ({ clips: sources.map(src => ({ src })) })

test.each<[Record<string, unknown>, string | RegExp]>([
  [{ clips: 'v1' }, 'give at least one clip'],
  [clips(...Array(61).fill('nothing')), 'at most 60 clips'],
  [
    { ...clips('v1', 'v9', 'v2', 'a1'), music: 'nothing' },
    /^Error: clip src "v9" is not in the media list; v2 was undone by the user; a1 is sound, not .*\)\. Use ids from the media list\.$/,
  ],
  [clips('v3', 'v4', 'v5'), /v3 is still being made.*; v4: its file is gone; v5 is larger than 2 GB/],
  [{ src: 'v1', subtitles: 'a.ass' }, /^Error: s2 has no lines that can be read\.$/],
  [{ clips: [null] }, 'clip src "" is not in'],
  ...[{ x: 100, y: 0, w: 640, h: 360 }, { w: 50 }, { w: '50%' }, { x: 1 }, { h: 0 }].map(
    crop => [{ src: 'v1', crop }, /^Error: v1: .* fractions/] as [Record<string, unknown>, RegExp],
  ),
  [
    { src: 'v1', overlays: [{ src: 'v1' }], music: { src: 'i1' }, subtitles: 'a1' },
    /^Error: overlay src "v1" is not a picture.*; music src "i1" is not a sound.*; subtitles "a1" are not subtitles in the media list\.$/,
  ],
])('%j is refused', async (args, text) => {
  const result = await edit(args)
  expect([result.ok, result.spec]).toEqual([false, undefined])
  expect(result.text).toMatch(text)
  expect(result.meta.error).toMatch(/\p{Script=Han}/u) // the user's words are not the model's
})

test('what a model writes loosely is read as far as it makes sense', async () => {
  // Values that cannot be read are dropped, and those out of range are drawn in: '1:05' becomes
  // 65, '01:00:07.5' becomes 3600 + 7.5, a transition of 10 s becomes 3, and a text from 5 to 5.1
  // lasts until 5.2.
  const { spec } = await edit({
    clips: [
      { src: ' @V1', start: '1.5', end: 'soon', mute: 'yes', crop: { x: 0.5, w: null }, transition: 'fade' },
      { src: 'a.png', fit: 'stretch', transition: { type: 'zoom', duration: 10 } },
      { src: 'v1', transition: { type: 'dissolve' } },
      { src: 'v1', start: '1:05', end: '01:00:07.5' },
      'v1',
    ],
    texts: [{ text: ' ' }, { text: 'a', start: 5, end: 5.1, style: 'huge', font: 'sans' }, { text: 'b', start: -1 }, 7],
    overlays: [{ src: 'i1' }],
    music: 'a1',
    subtitles: [
      { text: 'kept', start: -2, end: 1 },
      { text: 'no end', start: 1 },
    ],
    output: { format: 'avi', width: '640.4', height: 0, quality: 'best' },
  })
  expect(spec).toEqual({
    clips: [
      {
        src: 'v1',
        kind: 'video',
        start: 1.5,
        crop: { x: 0.5, y: 0, w: 1, h: 1 },
        transition: { type: 'fade', duration: 0.6 },
      },
      { src: 'i1', kind: 'image', transition: { type: 'zoom', duration: 3 } },
      { src: 'v1', kind: 'video' },
      { src: 'v1', kind: 'video', start: 65, end: 3607.5 },
      { src: 'v1', kind: 'video' },
    ],
    texts: [
      { text: 'a', start: 5, end: 5.2 },
      { text: 'b', start: 0, end: 2 },
    ],
    overlays: [{ src: 'i1', start: 0, end: 1_000_000 }],
    music: { src: 'a1' },
    subtitles: [{ text: 'kept', start: 0, end: 1 }],
    output: { format: 'mp4', width: 640 },
  })
})

test('a subtitle file of another program follows the only video', async () => {
  // The clip begins 50 s into v1, yet the line stays at 60 s, its time in the source, and
  // `subtitlesOf` says which source that is. The picture i1 does not keep v1 from being the only
  // video.
  const { spec } = await edit({ clips: [{ src: 'v1', start: 50 }, 'i1'], subtitles: 'a.srt' })
  expect(spec).toMatchObject({ subtitles: [{ start: 60, end: 62, text: '再见' }], subtitlesOf: 'v1' })
  // Text is the last field, so the comma in `Well, yes` must survive. The line with \p1 is a
  // drawing and has to vanish, and the two Bakery lines on layers 0 and 1 count once.
  const styled = [
    '[Script Info]\r\n[Events]\r\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text',
    'Dialogue: 0,0:01:05.50,0:01:07.00,Default,,0,0,0,,{\\an8\\fad(9,9)}Well, yes\\NNo',
    'Dialogue: 0,0:00:01.00,0:00:02.00,Sign,,0,0,0,,{\\p1}m 0 0 l 9 9{\\p0}',
    ' Dialogue: 0,0:01:02.00,0:01:03.00,Default,Anna,0,0,0,,First',
    'Dialogue: 0,0:01:02.00,0:01:03.00,Other,Anna,0,0,0,,第一',
    'Dialogue: 0,0:01:06.00,0:01:08.00,Sign,,0,0,0,,Bakery',
    'Dialogue: 1,0:01:06.00,0:01:08.00,Sign,,0,0,0,,{\\blur3}Bakery',
  ]
  const other = await edit({ src: 'v1', subtitles: 'a.ass' }, {}, Buffer.from(styled.join('\r\n')))
  // Lines that overlap are cut into spans: 65.5–67 and 66–68 become 65.5–66, 66–67 with both
  // texts, and 67–68. Lines with the same times are joined in the file's order.
  expect(other.spec?.subtitles).toEqual([
    { start: 62, end: 63, text: 'First\n第一' },
    { start: 65.5, end: 66, text: 'Well, yes\nNo' },
    { start: 66, end: 67, text: 'Well, yes\nNo\nBakery' },
    { start: 67, end: 68, text: 'Bakery' },
  ])
})

test('a subtitle file that keeps its reader busy for ever is given up', async () => {
  const endless = Buffer.from(`${'1'.repeat(300_000)} -->\nHello`)
  const { ok, text } = await afterAMinute(() => edit({ src: 'v1', subtitles: 'a.ass' }, {}, endless))
  expect([ok, text]).toEqual([false, expect.stringContaining('一分钟')])
})

test('the model is told of words that would begin after the end', async () => {
  const texts = [
    { text: 'seen', start: 70 },
    { text: 'late', start: 76 },
  ]
  expect((await edit({ src: 'v1', texts })).text).toContain('Note: "late" would begin after the end of the video')
})

test('where the result is not what was asked for, both the model and the user are told', async () => {
  // The picture comes first, but `of` and the name come from v1, the first video. The result is v6
  // because five videos were sent before it.
  const { text, meta } = await edit(clips('i1', 'v1'), { out: { ...out, note: 'h264-unavailable' }, unopened: ['v1'] })
  expect(text).toMatch(
    /^Done: v6 — WEBM · VP9, 64×64, 1:15 \(75\.4 s\), 1 KB\..* no H\.264 encoder.* v1 could not be opened.* edit v6; /,
  )
  expect(meta).toMatchObject({
    of: 'v1',
    name: 'a-剪辑.webm',
    note: expect.stringMatching(/做成了 WebM.*v1 中途打不开/),
  })
})

test.each(['edit_video', 'make_subtitles'])('what %s has made waits for room on a full disk', async tool => {
  const runStudio = async () => {
    // Set up only now, since storing a.mp4 earlier could use up the one rejection. The next call
    // goes to the real method, so the wait ends and the tool still succeeds.
    vi.spyOn(attachments, 'saveAttachment').mockRejectedValueOnce(Object.assign(new Error(), { code: 'ENOSPC' }))
    return { out, looks: [], chunks: [{ start: 0, end: 1, wav: bytes }], duration: 1, audio: true }
  }
  const transcriber = { transcribeSubtitles: async () => ({ texts: ['Hello'], via: 'Ears' }) }
  const turn = turnOn({ attachments, transcriber, window: { runStudio } } as unknown as Studio)
  await turn.send('a.mp4', bytes)
  const stages: unknown[] = []
  expect((await turn.call(tool, { src: 'v1' }, ({ progress }) => stages.push(progress?.stage))).ok).toBe(true)
  expect(stages.at(-1)).toContain('磁盘满了')
})

test('of a video that is damaged further on, the model hears how it may be mended', async () => {
  // `editVideo` does not catch this, so the text with the ffmpeg advice is made by its caller.
  const runStudio = () => Promise.reject(new Error('v1: Decoder error.'))
  const turn = turnOn({ attachments, window: { runStudio } } as unknown as Studio)
  await turn.send('a.mp4', bytes)
  expect((await turn.call('edit_video', clips('v1'))).text).toMatch(
    /^Error: v1: Decoder error\..*convert it with ffmpeg/,
  )
})
