import { expect, test } from 'vitest'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { dropEarliestMessages, foldOldToolResults, isFolded, thinScreenshots } from './folding'

const result = (content: string): ProviderMessage => ({ role: 'tool', tool_call_id: 'call', content })
const user = (content: string): ProviderMessage => ({ role: 'user', content })
const assistant = (content: string): ProviderMessage => ({ role: 'assistant', content })
const sizes = (messages: ProviderMessage[]) => messages.map(message => String(message.content).length)

const calls: ProviderMessage = {
  role: 'assistant',
  content: null,
  tool_calls: [{ id: 'call', type: 'function', function: { name: 'look', arguments: '' } }],
}

test('tool results that the model has read are cut once all together pass the budget, the two newest never', () => {
  const long = 'word '.repeat(20_000)
  const short = 'x'.repeat(1600)
  const read = [result(long), result(short), result(`${short}x`), result(long)]
  const folded = foldOldToolResults([...read, calls, result('x')])
  expect(sizes(folded).slice(1, 2)).toEqual([1600])
  expect(folded[0]?.content).toMatch(/^(word ){200}\n…\n\[Tavrin: to save context/)
  expect(folded.slice(3)).toEqual([result(long), calls, result('x')])
  expect(foldOldToolResults(folded, 0)).toEqual(folded)
  const unread = [calls, ...read, user('[Tavrin: news]')]
  expect(foldOldToolResults([result(long), ...unread]).slice(1)).toEqual(unread)
  expect(foldOldToolResults(unread, 0, 1).filter(isFolded)).toHaveLength(2)
})

test('of more than ten screenshots the newest three stay, wherever they are kept', () => {
  const shown: ProviderMessage = {
    role: 'user',
    _tavrin: true,
    content: [
      { type: 'text', text: 'look' },
      { type: 'image_url', image_url: { url: 'data:1' }, _screen: true },
      { type: 'image_url', image_url: { url: 'data:2' }, _screen: true },
    ],
  }
  const native: ProviderMessage = { role: 'tool', tool_call_id: 'call', content: 'done', _images: ['data:3'] }
  const ten = [...Array<ProviderMessage>(4).fill(shown), native, native]
  expect(thinScreenshots(ten)).toEqual(ten)
  const thinned = thinScreenshots([...ten, shown])
  expect(JSON.stringify(thinned).match(/data:\d/g)).toEqual(['data:3', 'data:1', 'data:2'])
  expect(thinned[4]).toMatchObject({ content: 'done\n(The screenshot that was here was taken out to save room.)' })
  expect(thinned[0]?.content?.[0]).toEqual({ type: 'text', text: 'look' })
})

const earlier = Array.from({ length: 5 }, (_, i) => [
  user(`question ${i}`),
  assistant(`answer ${i} `.repeat(100)),
]).flat()

test.each([
  ['half of the earlier messages without a target', 0, 6],
  ['as many as needed with one', 900, 4],
  ['all that stand before the task when the target is out of reach', 10, 10],
])('trimming drops %s, whole exchanges at a time', (_, target, dropped) => {
  const messages = [{ role: 'system', content: 'be kind' } as const, ...earlier, user('the task')]
  const trimmed = dropEarliestMessages(messages, 11, target)
  expect(trimmed).toMatchObject({ dropped, taskStart: 11 - dropped })
  expect(trimmed?.messages[0]?.content).toMatch(/^be kind\n\n\[Tavrin: the earliest part/)
  expect(trimmed?.messages[trimmed.taskStart]).toEqual(user('the task'))
  expect(trimmed?.messages[1]?.role).toBe('user')
  expect(messages).toHaveLength(12)
})

test('nothing is done when nothing can become smaller', () => {
  expect(dropEarliestMessages([user('a very long text '.repeat(1000)), user('the task')], 1, 10)).toBeNull()
})
