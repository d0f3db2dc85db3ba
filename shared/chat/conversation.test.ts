/*
 * Checks the functions that work out what lists and pages show of a chat: its title, the variant
 * on view, the sums of usage and the order of chats. They run on values made here, without files.
 */
import { describe, expect, it } from 'vitest'
import {
  type Attachment,
  activeVariant,
  addUsage,
  conversationSummaryOf,
  firstTitle,
  newAnswerMessage,
  newestFirst,
  newVariant,
} from './conversation'

describe('firstTitle', () => {
  const photo: Attachment = { id: 'a', kind: 'image', name: 'cat.png', mime: 'image/png', size: 1 }
  // A title may have 40 characters. The question with "november" has 41 and is cut after 32, at
  // the last space that leaves at most 39; with "October" it has exactly 40 and stays.
  it.each([
    ['the first line', '\n  Plan a trip\r\nto Oslo', [photo], 'Plan a trip'],
    ['the first file when nothing was written', '  \n', [photo], 'cat.png'],
    ['whole characters when cut', `${'a'.repeat(38)}🙂 and more`, [], `${'a'.repeat(38)}🙂…`],
    ['whole words', 'how much did we spend on food in november', [], 'how much did we spend on food in…'],
    ['all that fits', 'how much did we spend on food in October', [], 'how much did we spend on food in October'],
  ])('takes %s', (_, text, attachments, title) => expect(firstTitle(text, attachments)).toBe(title))
})

it('shows the first variant when the stored index is missing or out of range', () => {
  const message = newAnswerMessage('m', 'p')
  const second = newVariant('m', 'p')
  message.variants.push(second)
  expect(activeVariant({ ...message, active: 1 })).toBe(second)
  for (const active of [undefined, 7, -1]) expect(activeVariant({ ...message, active })).toBe(message.variants[0])
})

it('sums usage, keeps an estimate marked and leaves out media that were not made', () => {
  const first = addUsage(undefined, { input: 10, output: 2, estimated: true, images: 0 })
  // There is no `images` key: a media count that sums to zero isn't written, while the token
  // counts are, even at zero.
  expect(first).toEqual({ input: 10, output: 2, cached: 0, reasoning: 0, estimated: true })
  expect(addUsage(first, { input: 5, videos: 1, videoSec: 5 })).toEqual({
    input: 15,
    output: 2,
    cached: 0,
    reasoning: 0,
    estimated: true,
    videos: 1,
    videoSec: 5,
  })
})

it('lists a conversation without its messages', () => {
  const entry = { id: 'abcd', title: 'Trip', createdAt: 1, updatedAt: 2, pinned: true, projectId: 'p' }
  const conversation = { ...entry, messages: [], folders: [], modelRef: { providerId: 'p', model: 'm' } }
  expect(JSON.parse(JSON.stringify(conversationSummaryOf(conversation)))).toEqual(entry)
})

it('lists chats of the future below those of today, in their own order, whatever the clock was', () => {
  const at = (text: string) => ({ id: text, title: '', createdAt: 0, updatedAt: new Date(text).getTime() })
  const now = new Date('2026-05-04T12:00').getTime()
  const days = ['2026-05-03T20:00', '2029-01-01T00:00', '2026-05-04T08:00', '2031-01-01T00:00', '2026-05-04T12:01']
  // 12:01 is less than an hour ahead, so it keeps its own time and comes first. The chats of 2029
  // and 2031 both count as midnight of today, below 08:00 and above yesterday, and their own times
  // settle which of them leads.
  expect(newestFirst(days.map(at), now).map(({ id }) => id)).toEqual([4, 2, 3, 1, 0].map(i => days[i]))
})
