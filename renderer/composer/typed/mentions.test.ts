/*
 * Pins down how an "@" name is recognised before the caret, how the numbered media are filtered by
 * it, and how mentions follow their media when the attachments change. The chip helper uses the
 * name as the id, and renumbering matches chips by that id.
 */
import { expect, test } from 'vitest'
import type { PendingAttachment } from '../attachments/attachments'
import { filterMentionItems, mentionQueryAt, numberedMedia, renumberMentions } from './mentions'

const chip = (name: string, kind: PendingAttachment['kind'], more = {}): PendingAttachment => ({
  id: name,
  name,
  kind,
  size: 1,
  status: 'loading',
  ...more,
})

test.each([
  ['看看@', { start: 2, query: '' }],
  ['look at @图2', { start: 8, query: '图2' }],
  ['me@example', null],
  ['a_@', null],
  ['@图2 ', null],
  ['@123456789', null],
  ['@图，', null],
  ['一@二@三', { start: 3, query: '三' }],
])('a name begins in "%s": %o', (text, query) => {
  // The text added behind the caret shows that only what stands before it counts.
  expect(mentionQueryAt(`${text}后面`, text.length)).toEqual(query)
})

test('media are found by kind, number and name', () => {
  const chips = [
    chip('cat.png', 'image'),
    chip('gone.png', 'image', { leaving: true }),
    chip('notes.txt', 'file'),
    chip('图2.mp4', 'video'),
    ...Array.from({ length: 12 }, (_, i) => chip(`p${i}.png`, 'image')),
  ]
  const found = (query: string) =>
    filterMentionItems(numberedMedia(chips), query).map(({ kind, number }) => `${kind} ${number}`)
  // 14 of the 16 chips: the leaving picture and the plain file get no number, which leaves
  // pictures 1 to 13 and one video.
  expect(found('')).toHaveLength(14)
  // The video matches by its file name, the picture by kind and number.
  expect(found('图2')).toEqual(['video 1', 'image 2'])
  expect(found('vid')).toEqual(['video 1'])
  expect(found('12')).toEqual(['image 12'])
  expect(found('CAT')).toEqual(['image 1'])
  expect(found('频')).toEqual(['video 1'])
})

test.each([
  ['@图片1 看 @图片2', '看 @图片1', '@图片2 看 @图片3'],
  ['@图片1@图片1 @视频1', '@视频1', '@图片2@图片2 @视频1'],
  ['用@图片12和@音频1', '用@图片11和@音频1', '用@图片13和@音频1'],
])('without the first picture "%s" is "%s", and with one before it "%s"', (text, without, behind) => {
  const chips = Array.from({ length: 12 }, (_, i) => chip(`p${i}.png`, 'image'))
  expect(renumberMentions(text, chips, chips.slice(1))).toBe(without)
  expect(renumberMentions(text, chips, [chip('new.png', 'image'), ...chips])).toBe(behind)
})
