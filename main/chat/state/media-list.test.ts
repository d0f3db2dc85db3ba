import { expect, test } from 'vitest'
import type { MediaItem } from '../../../shared/media/media-item'
import { MediaList, mediaListText } from './media-list'

const items: MediaItem[] = [
  { id: 'i2', kind: 'image', ref: 'zivel-file://att/a.png', name: 'lake.png', w: 640, h: 480, from: 'user' },
  { id: 'v1', kind: 'video', ref: '', from: 'gen', failed: true },
  { id: 'v2', kind: 'video', ref: '', prompt: 'A lake…', from: 'gen', pending: true },
  { id: 's1', kind: 'subs', ref: 'zivel-file://att/b.srt', of: 'v3', duration: 64.6, from: 'subs', undone: true },
]

test('media are found by id, address or name, and new ones get the next number', () => {
  const list = new MediaList(items)
  for (const text of [' @I2 ', 'zivel-file://att/a.png', 'lake.png']) expect(list.find(text)?.id).toBe('i2')
  for (const text of ['', 'v1', 'river.png']) expect(list.find(text)).toBeNull()
  expect(list.add({ kind: 'video', ref: 'zivel-file://att/c.mp4', from: 'edit' }).id).toBe('v3')
  expect(list.add({ kind: 'audio', ref: 'zivel-file://att/d.mp3', from: 'user' }).id).toBe('a1')
})

test('the model gets a list of what there is', () => {
  expect(mediaListText(items).split('\n').slice(1)).toEqual([
    '- i2 · picture · "lake.png" · 640×480 · sent by the user · ref zivel-file://att/a.png',
    '- v2 · video · "A lake…" · made by a video or picture model — still being made in the background, not ready yet',
    "- s1 · subtitles · of v3 · 1:05 · made with make_subtitles — UNDONE by the user: don't use it",
  ])
  expect(mediaListText([])).toMatch(/^There are no videos/)
})
