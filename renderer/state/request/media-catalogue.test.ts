/*
 * Checks how media, decks and ids in use are gathered from conversations built by hand. Small
 * builders make sent messages, answers, tool parts and generation parts, and each test passes a
 * list of them to a collector and compares ids, order and origin. Most cases turn on two passes:
 * numbersIn first reserves the ids that tools have given, then a walk in message order hands the
 * free ones to everything else. Expected ids therefore depend on the whole list, not just on what
 * came earlier.
 */
import { expect, test } from 'vitest'
import {
  type Attachment,
  type Message,
  type MessagePart,
  newAnswerMessage,
  newSentMessage,
} from '../../../shared/chat/conversation'
import type { GenJob } from '../../../shared/chat/generation'
import type { ToolMeta } from '../../../shared/tools/tool'
import { collectMediaCatalogue, collectSlideDecks, idsInUse, numbersIn } from './media-catalogue'

/**
 * The kind set here is only a first guess, since the collector lets the file name overrule it. An
 * .svg goes in as "file" and comes out as an image, and a .potx goes in as "image" and comes out
 * as a template.
 */
const sent = (text: string, ...names: string[]): Message => {
  const kindOf = (name: string): Attachment['kind'] =>
    name.endsWith('.mp4') ? 'video' : /\.(srt|svg)$/.test(name) ? 'file' : 'image'
  const attachments = names.map(name => ({ id: name, kind: kindOf(name), name, mime: '', size: 1, file: name }))
  return newSentMessage({ text, attachments })
}

/**
 * Keeps just one variant, with its parts replaced, so the active variant is the one that holds
 * them.
 */
const answered = (...parts: MessagePart[]): Message => {
  const answer = newAnswerMessage('m', 'Service')
  return { ...answer, variants: [{ ...answer.variants[0], parts }] }
}

/**
 * The status is "done" by default because the collector reads a tool's own media only from
 * finished calls without an error. Fields in `more` come last and can override it, or add `sub`
 * for the work of a sub-agent.
 */
const tool = (meta: ToolMeta, more = {}): MessagePart => ({
  type: 'tool',
  id: 't',
  name: 'x',
  args: '',
  status: 'done',
  startedAt: 0,
  meta,
  ...more,
})

const made = (...jobs: GenJob[]): MessagePart => ({
  type: 'gen',
  id: 'g',
  kind: 'image',
  model: 'm',
  prompt: '',
  params: {},
  jobs,
  startedAt: 0,
})

const ids = (messages: Message[]) => collectMediaCatalogue(messages).map(({ id }) => id)

test('media keep their numbers, failed ones too, and new ones go on from what a tool has numbered', () => {
  const jobs: GenJob[] = [{ status: 'done', src: '1' }, { status: 'error' }, { status: 'running' }]
  // It has no args in its meta, so they are parsed from the JSON of the call.
  const figure = tool({ kind: 'draw', id: 'i7', src: 'figure.png' }, { args: '{"svg":"<svg/>"}' })
  const brought = [
    { id: 'i6', kind: 'image', ref: 'cat.png', name: 'cat.png', from: 'folder' },
    { id: 't1', kind: 'template', ref: 'ours.pptx', name: 'ours.pptx', from: 'folder' },
  ]
  const messages = [
    sent('in this style', 'a.png', 'b.png'),
    answered(made(...jobs), tool({ kind: 'slides', error: 'no', brought }), figure),
    sent('and', 'c.svg', 'v.mp4', 'v.srt', 'new.potx'),
  ]
  // i6, t1 and i7 are reserved beforehand. The two sent pictures and three jobs fill i1 to i5,
  // then c.svg skips to i8 and new.potx to t2. The slides call failed, yet the files it brought
  // still count.
  expect(ids(messages)).toEqual(['i1', 'i2', 'i3', 'i4', 'i5', 'i6', 't1', 'i7', 'i8', 'v1', 's1', 't2'])
  expect(collectMediaCatalogue(messages)).toMatchObject([
    { look: true },
    { look: true },
    { ref: '1', from: 'gen' },
    { ref: '', failed: true },
    { ref: '', pending: true },
    { from: 'folder', name: 'cat.png' },
    { from: 'folder', name: 'ours.pptx' },
    { from: 'draw', args: { svg: '<svg/>' } },
    { from: 'user', kind: 'image' },
    { from: 'user' },
    { from: 'user', kind: 'subs' },
    { from: 'user', kind: 'template' },
  ])
})

test.each([
  ['Use this as a reference', true],
  ['参考这张图', true],
  ['Put this photo on the slide about the reference population', undefined],
  ['把这张照片放到参考人群那一页', undefined],
])('"%s" sends an example of a style: %s', (words, look) => {
  expect(collectMediaCatalogue([sent(words, 'a.png')])[0]?.look).toBe(look)
  // A template sent along takes the words about style to itself, so the picture loses its mark
  // even where the text matches.
  expect(collectMediaCatalogue([sent(words, 'a.png', 'firm.pptx')])[0]?.look).toBeUndefined()
})

test('of the first figures of two papers, each says which paper it is from', () => {
  const figures = (id: string, file: string) =>
    tool({ kind: 'pdf', op: 'figures', file, figures: [{ id, label: 'Figure 1', page: 2, src: id }] })
  const items = collectMediaCatalogue([answered(figures('i1', 'a.pdf'), figures('i2', 'b.pdf'))])
  expect(items.map(({ name, of }) => [name, of])).toEqual([
    ['Figure 1 · p.2', 'a.pdf'],
    ['Figure 1 · p.2', 'b.pdf'],
  ])
})

test('what was made from a video says so, also inside the work of a sub-agent', () => {
  // `before` must equal the address that the collector gives the sent v.mp4, as `of` is found by
  // comparing refs.
  const subtitles = tool({ kind: 'video', op: 'subs', id: 's1', src: 'x.srt', before: 'zivel-file://att/v.mp4' })
  const answer = newAnswerMessage('m', 'Service').variants[0]
  const agent = tool({ kind: 'agent', name: 'helper' }, { sub: { ...answer, parts: [subtitles] } })
  expect(collectMediaCatalogue([sent('subtitles', 'v.mp4'), answered(agent)])[1]).toMatchObject({
    id: 's1',
    kind: 'subs',
    ref: 'x.srt',
    of: 'v1',
  })
})

// The sent file comes first in the list but gets s3, because s1 and s2 were reserved before the
// walk began.
test('subtitles that were made keep their number beside those that were sent before it was given', () => {
  const madeOne = (id: string) => answered(tool({ kind: 'video', op: 'subs', id, src: `${id}.srt` }))
  const items = collectMediaCatalogue([sent('these', 'v.srt'), madeOne('s1'), madeOne('s2')])
  expect(items.map(({ id, from }) => [id, from])).toEqual([
    ['s3', 'user'],
    ['s1', 'subs'],
    ['s2', 'subs'],
  ])
})

test('a sent picture takes no number of an answer that isn’t shown, and of two with one number the later gets another', () => {
  const drawn = (id: string, src: string) => tool({ kind: 'draw', id, src })
  const [shown, hidden] = [answered(drawn('i2', 'cat')), answered(drawn('i3', 'dog'))]
  if (shown.role !== 'assistant' || hidden.role !== 'assistant') return
  const both: Message = { ...shown, variants: [...shown.variants, ...hidden.variants] }
  // b.png passes over i3, which belongs to the hidden variant, and gets i4. The fish asks for i2,
  // finds it held by another ref, and moves on to i5.
  const messages = [sent('', 'a.png'), both, sent('', 'b.png'), answered(drawn('i2', 'fish'))]
  expect(collectMediaCatalogue(messages).map(({ id, ref }) => `${id} ${ref.replace(/.*\//, '')}`)).toEqual([
    'i1 a.png',
    'i2 cat',
    'i4 b.png',
    'i5 fish',
  ])
})

test('a tool takes no number that a sent picture has in another version of the conversation', () => {
  const drawn = (id: string) => answered(tool({ kind: 'draw', id, src: id }))
  const other = [sent('first'), drawn('i2'), sent('', 'b.png', 'c.png'), drawn('i5')]
  // The older version is followed in a copy of the catalogue, where b.png and c.png become i3 and
  // i4. Back in the current one d.png gets i3 as well, which is fine, as only the set of ids
  // counts.
  const messages = [{ ...sent('edited', 'a.png'), versions: [other] } as Message, drawn('i6'), sent('', 'd.png')]
  expect(idsInUse(messages, numbersIn(messages)).sort()).toEqual(['i1', 'i2', 'i3', 'i4', 'i5', 'i6'])
})

test('pictures of agents that worked side by side keep the ids by which they told of them', () => {
  const agent = (part: MessagePart) => tool({ kind: 'agent' }, { sub: { parts: [part] } })
  const picture = { ...made({ status: 'done', src: 'cat.png' }), ids: ['i2'] } as MessagePart
  const messages = [
    answered(agent(picture), agent(tool({ kind: 'draw', id: 'i1', src: 'dog.png' }))),
    sent('', 'a.png'),
  ]
  // The order is that of the conversation, not of the numbers, so i2 stands before i1.
  expect(collectMediaCatalogue(messages).map(({ id, ref }) => [id, ref])).toEqual([
    ['i2', 'cat.png'],
    ['i1', 'dog.png'],
    ['i3', expect.any(String)],
  ])
})

test('a deck that an agent made is known in later turns, so that its id is not given again', () => {
  const deck = (id: string) => tool({ kind: 'slides', id, spec: `${id}.json` })
  const agent = tool({ kind: 'agent' }, { sub: { parts: [deck('d2')] } })
  expect(collectSlideDecks([answered(deck('d1'), agent)]).map(({ id }) => id)).toEqual(['d1', 'd2'])
})
