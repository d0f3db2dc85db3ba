/*
 * Saves corrected cues through a page's request and reads the attachments back from the disk.
 * Refused requests come first, so that both files can be shown to hold their old content before
 * one is replaced.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { attachmentUrl } from '../../shared/chat/conversation'
import { parseSrt } from '../../shared/media/srt'
import { startSpeech } from './speech.fixture'

test('corrections replace a subtitle file, and nothing else ever does', async () => {
  const { ask, attachments } = await startSpeech()
  const save = ask.saveSubs as (ref: unknown, cues: unknown) => Promise<boolean>
  const [srt = '', video = ''] = await Promise.all(
    ['a.srt', 'a.mp4'].map(name => attachments.saveAttachment(name, Buffer.from('old'))),
  )
  const read = (name: string) => readFileSync(attachments.attachmentPath(name) ?? '', 'utf8')

  // A video lacks the .srt ending, the second reference climbs out of its folder, and null is no
  // reference.
  for (const ref of [attachmentUrl(video), attachmentUrl(`../${srt}`), null]) expect(await save(ref, [])).toBe(false)
  expect(await save(attachmentUrl(srt), null)).toBe(false)
  expect([read(srt), read(video)]).toEqual(['old', 'old'])

  // The text '4' counts as 4, while 'x' becomes 0 and so moves its cue to the front.
  const cues = [
    { start: '4', end: 5, text: ' two\n\nparagraphs ' },
    { start: 'x', end: 1, text: 'first' },
    ...[null, { start: 2, end: 2, text: 'no time' }, { start: 2, end: 3, text: ' ' }, { start: 2, end: 3, text: 7 }],
  ]
  expect(await save(attachmentUrl(srt), cues)).toBe(true)
  expect(parseSrt(read(srt))).toEqual([
    { start: 0, end: 1, text: 'first' },
    { start: 4, end: 5, text: 'two\nparagraphs' },
  ])
})
