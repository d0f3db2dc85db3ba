import { expect, test } from 'vitest'
import type { ProviderMessage } from '../../shared/chat'
import {
  appendSystemText,
  appendUserNote,
  lastUserText,
  parseToolArguments,
  replaceSystemText,
  stripThinkBlocks,
} from './messages'

const user = (content: string): ProviderMessage => ({ role: 'user', content })

test('texts come into the system message, are exchanged, and go again', () => {
  const one = appendSystemText([user('hi')], 'Memory: $& tea')
  const two = appendSystemText(one, 'Skills')
  expect(two).toEqual([{ role: 'system', content: 'Memory: $& tea\n\nSkills' }, user('hi')])
  expect(replaceSystemText(two, 'Skills', '')).toEqual(one)
  expect(replaceSystemText(two, 'Memory: $& tea', 'Memory: $1')[0]?.content).toBe('Memory: $1\n\nSkills')
})

test('a note joins the words before it, and is never read as the user’s own message', () => {
  const asked = [user('hi')]
  expect(appendUserNote(asked, 'note')).toEqual([user('hi\n\nnote')])
  const answered = appendUserNote([...asked, { role: 'assistant', content: 'hello' }], 'note')
  expect(answered).toHaveLength(3)
  expect(lastUserText(answered)).toBe('hi')
  expect(
    lastUserText([
      {
        role: 'user',
        content: [
          { type: 'text', text: 'a' },
          { type: 'text', text: 'b' },
        ],
      },
      ...answered.slice(2),
    ]),
  ).toBe('a\nb')
})

test.each([
  ['', {}],
  ['5', {}],
  ['{"a":1', null],
  ['{"a":1}', { a: 1 }],
])('arguments %j', (text, args) => {
  expect(parseToolArguments(text)).toEqual(args)
})

test('thinking inside an answer is left out, also when its beginning is missing', () => {
  expect(stripThinkBlocks('a<think>1\n2</think>b</think>c')).toBe('c')
  expect(stripThinkBlocks('a<think>1</think>b')).toBe('ab')
})
