/*
 * Exports one made-up chat and compares the three pieces that come out: the text up to the
 * picture's address, the address itself, and the text after it.
 */
import { expect, test } from 'vitest'
import type { Conversation, MessagePart } from '../../../shared/chat/conversation'
import { conversationToMarkdown } from './conversation-markdown'

const text = (words: string) => ({ type: 'text', text: words })
const figure = (name: string) => ({
  ...{ type: 'tool', id: name, name: 'draw_figure', args: '{}', status: 'done', startedAt: 0 },
  meta: { kind: 'draw', src: `zivel-file://att/${name}.png` },
})
const film = (src: string) => ({ type: 'gen', kind: 'video', prompt: 'A duck\ndives', jobs: [{ status: 'done', src }] })

test('an exported chat holds all that was said, in its order, with its pictures and the names of its films', () => {
  // A steer part splits the answer, so the model's heading comes twice, but not a third time after
  // the last one, which no words follow.
  const parts = [
    ...[text('First.'), figure('one'), text('Then.'), { type: 'steer', id: 's', text: 'In blue!', at: 0 }],
    ...[film('zivel-file://att/duck.mp4'), text('As in ![the song](zivel-file://att/song.mp3).')],
    ...[{ type: 'steer', id: 't', text: 'Thanks', at: 0 }],
  ] as MessagePart[]
  // A scheduled message appears under its title, Draw, in place of its prompt.
  const due = { id: '1', role: 'user', text: 'Tell the user to draw', scheduled: { kind: 'reminder', title: 'Draw' } }
  const answer = { id: '2', role: 'assistant', variants: [{ id: 'v', model: 'm', parts }] }
  const chat = { id: 'c', title: 'Growth', messages: [due, answer] } as unknown as Conversation
  const [before, picture, after] = conversationToMarkdown(chat)
  expect(String(before).split(/\n\n+/)).toEqual(['# Growth', '## 用户', 'Draw', '## m', 'First.', '![图片]('])
  expect(picture).toEqual({ picture: 'zivel-file://att/one.png' })
  // The bracket is the end of the picture's Markdown, whose start is in the first piece.
  expect(String(after).trimEnd().split(/\n+/)).toEqual([
    ...[')', 'Then.', '## 用户', 'In blue!', '## m', '[视频：A duck dives]', 'As in [音频：the song].'],
    ...['## 用户', 'Thanks'],
  ])
})
