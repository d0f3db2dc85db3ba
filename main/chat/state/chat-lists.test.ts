/*
 * Checks when the answers of a chat share one media list and when they get separate ones. Each
 * test opens answers on the same `ChatLists`, adds pictures and decks through the lists it gets
 * back, and looks them up by number.
 */
import { expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { MediaItem } from '../../../shared/media/media-item'
import { ChatLists } from './chat-lists'

const image = (ref: string, from: MediaItem['from'] = 'gen') => ({ kind: 'image', ref, from }) as const

/** Opens the list of a chat for an answer that follows these. */
function chat() {
  const lists = new ChatLists()
  return (answer: string, before: string[] = [], more: Partial<ChatRequest> = {}) =>
    lists.open({
      convId: 'chat',
      requestId: answer,
      target: { convId: 'chat', msgId: answer, variantId: answer },
      answersBefore: [...before, answer],
      ...more,
    } as ChatRequest)
}

test('an agent of an earlier answer and the turns after it give no number twice, and find what the other has made', () => {
  const open = chat()
  const agents = open('first')
  const cat = agents.add({ ...image(''), pending: true })
  const shown: MediaItem = { ...cat, pending: true }
  // `shown` was copied before this, so the second request still calls the picture pending. The
  // list must keep what it knows better.
  Object.assign(cat, { ref: 'cat', pending: false }) // its card was late
  const dog = agents.add(image('dog')) // and this one's has not come to the page at all
  const photo: MediaItem = { id: dog.id, ...image('photo', 'user') }
  const turns = open('second', ['first'], { media: [shown, photo] })
  // Cat and dog have i1 and i2. The photo arrives as i2 too, which is taken, and becomes i3, so
  // the fish gets i4. Decks are counted apart and begin at d1.
  expect([turns.add(image('fish')).id, agents.addDeck({ spec: 's', title: '', slides: 1 }).id]).toEqual(['i4', 'd1'])
  expect(['i1', 'i2', 'i3', 'i4'].map(id => turns.find(id)?.ref)).toEqual(['cat', 'dog', 'photo', 'fish'])
  expect([agents.find('i4')?.ref, turns.addDeck({ spec: 's', title: '', slides: 1 }).id]).toEqual(['fish', 'd2'])
  open('third', ['first', 'second'], { media: [{ id: 'i1', ...image('cat'), undone: true }] })
  expect(agents.find('i1')?.undone).toBe(true)
})

test('another version of a message has a list of its own, whose numbers follow those of all answers', () => {
  const open = chat()
  const [first, earlier] = [open('first'), open('second', ['first'])]
  earlier.add(image('cat'))
  // "second" is not among the answers before "another", so its list doesn't fit and a new one
  // begins. The numbers i7 and d2 count as used: i8 and d3 follow.
  const anew = open('another', ['first'], { numbered: ['i7', 'd2'], media: [{ id: 'i1', ...image('photo', 'user') }] })
  expect([anew.add(image('dog')).id, anew.addDeck({ spec: 's', title: '', slides: 1 }).id]).toEqual(['i8', 'd3'])
  expect([first, earlier, anew].map(list => [list.find('i1')?.ref, list.find('i8')?.ref])).toEqual([
    ['cat', undefined],
    ['cat', undefined],
    ['photo', 'dog'],
  ])
  // Both "first" and "second" come before "third", so it gets the very list they share, not the
  // newer one of "another".
  expect(open('third', ['first', 'second'])).toBe(earlier)
})
