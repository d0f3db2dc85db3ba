import { expect, test, vi } from 'vitest'
import type { AnswerMessage, Conversation, MessagePart, ToolPart } from '../../../shared/chat/conversation'
import { markdownToPassOn } from './conversation-markdown'

test('an exported chat holds its reminders as they were read, and its figures and pictures, to be seen anywhere', async () => {
  vi.stubGlobal('zivel', { loadable: (address: string) => address })
  vi.stubGlobal('fetch', async (address: string) =>
    address.includes('gone')
      ? new Response('', { status: 404 })
      : new Response(new Blob(['hi'], { type: 'image/png' })),
  )
  const figure = (name: string): MessagePart =>
    ({
      ...{ type: 'tool', id: name, name: 'draw_figure', args: '{}', status: 'done', startedAt: 0 },
      meta: { kind: 'draw', src: `zivel-file://att/${name}.png` },
    }) as ToolPart
  const text = (words: string): MessagePart => ({ type: 'text', text: words }) as MessagePart
  const variant = { id: 'v', model: 'm', parts: [text('First.'), figure('a'), text('Then.'), figure('gone')] }
  const answer = { id: '2', role: 'assistant', active: 0, variants: [variant] } as unknown as AnswerMessage
  const due = { id: '1', role: 'user', text: 'Tell the user to draw', scheduled: { kind: 'reminder', title: 'Draw' } }
  const chat = { id: 'c', title: 'Growth', messages: [due, answer] }
  expect((await markdownToPassOn(chat as unknown as Conversation)).split('\n\n')).toEqual([
    '# Growth',
    '## 用户',
    'Draw',
    '## m',
    'First.',
    '![图片](data:image/png;base64,aGk=)',
    'Then.',
    '![图片](zivel-file://att/gone.png)\n',
  ])
})
