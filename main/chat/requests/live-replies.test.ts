/*
 * Checks how an answer reaches the page while it is written, and how a page does work that it is
 * asked for, such as reading a document. Events go in through `emit`, and the fake page records
 * what it hears, while `replies.list()` shows what a reloaded page would take up. The document
 * tests let a page be asked, find the request's id among what it heard and answer with that id.
 * Time is faked, so delays pass only when a test advances the clock.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import { LiveReplies } from './live-replies'
import { PageWork } from './page-work'

// The clock starts at 0, so the `at` of an event is simply the milliseconds that the test has let
// pass.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 0 }))
afterEach(() => void vi.useRealTimers())

const target = { convId: 'conv', msgId: 'message', variantId: 'variant' }
/**
 * Calls can be nested: `inAgent('1', inAgent('2', e))` is an event of agent 2, which agent 1 has
 * started.
 */
const inAgent = (id: string, event: TurnEvent): TurnEvent => ({ type: 'agent', id, rid: `r~${id}`, event })
const text = (delta: string): TurnEvent => ({ type: 'text', delta })
const reasoning = (delta: string): TurnEvent => ({ type: 'reasoning', delta })
const output = (id: string, text: string): TurnEvent => ({ type: 'tool_output', id, text })

async function openReply() {
  const page = await new FakePlatform().page()
  const replies = new LiveReplies()
  const emit = replies.open(page, 'request', target)
  // Each record is the list of arguments of one sending, and the event is the first of them.
  const heard = () => page.heardOn('chat:event').map(([event]) => event as { seq: number } & TurnEvent)
  return { page, replies, emit, heard }
}

// Each row has a name, the events as emitted and the events as the page should hear them. In the
// third row `b` joins `a` although `x` and `m` came between, because both come from agent 2 within
// agent 1.
test.each<[string, TurnEvent[], TurnEvent[]]>([
  [
    'pieces of the same kind are joined',
    [text('a'), text('b'), reasoning('c'), text('d')],
    [text('ab'), reasoning('c'), text('d')],
  ],
  [
    'so are those of sub-agents that write at the same time',
    [inAgent('1', text('a')), inAgent('2', text('x')), inAgent('1', text('b')), inAgent('2', text('y'))],
    [inAgent('1', text('ab')), inAgent('2', text('xy'))],
  ],
  [
    'and of agents that those have started',
    [
      inAgent('1', inAgent('2', text('a'))),
      inAgent('1', inAgent('3', text('x'))),
      inAgent('1', text('m')),
      inAgent('1', inAgent('2', text('b'))),
    ],
    [inAgent('1', inAgent('2', text('ab'))), inAgent('1', inAgent('3', text('x'))), inAgent('1', text('m'))],
  ],
  [
    'but not the output of different calls',
    [inAgent('1', output('A', 'a')), inAgent('1', output('B', 'b')), inAgent('1', output('B', 'c'))],
    [inAgent('1', output('A', 'a')), inAgent('1', output('B', 'bc'))],
  ],
])('%s', async (_, sent, expected) => {
  const { emit, heard } = await openReply()
  for (const event of sent) emit(event)
  // Streamed pieces are held back at first. Once 90 ms have passed they have gone out, already
  // joined.
  expect(heard()).toEqual([])
  vi.advanceTimersByTime(90)
  // `seq` counts what was sent after joining, not what was emitted: four pieces that become three
  // events are numbered 1 to 3.
  expect(heard()).toEqual(expected.map((event, i) => ({ ...event, at: 0, requestId: 'request', seq: i + 1 })))
})

test('whatever is no stream goes out at once, after all that came before it', async () => {
  const { emit, heard } = await openReply()
  emit(text('a'))
  emit({ type: 'tool_start', id: '1', name: 'read_file', args: '' })
  // The waiting text is sent first. Otherwise the tool would appear before the words that led to
  // it.
  expect(heard().map(event => event.type)).toEqual(['text', 'tool_start'])
})

test('a reloaded page takes up the answer where the old page had it', async () => {
  const { page, replies, emit, heard } = await openReply()
  emit(text('a'))
  // Long enough for `a` to go out by itself, so `b` is sent as a second event, though the kept
  // list joins them as `ab`.
  vi.advanceTimersByTime(24)
  emit(text('b'))
  for (const args of ['{', '{"path"', '{"path": "a"}']) emit({ type: 'tool_args', id: '1', args })
  page.destroy()
  emit({ type: 'notice', message: 'nobody hears this' })
  const next = await new FakePlatform().page()
  replies.window = next
  // The kept list is shorter than what was sent: two texts, three `tool_args` and the notice make
  // `seq` 6, but only three entries remain. Joined text keeps the time of its first piece, and the
  // last `tool_args` replaces the earlier ones, since it holds all arguments so far.
  expect(replies.list()).toEqual([
    {
      requestId: 'request',
      target,
      events: [
        { ...text('ab'), at: 0 },
        { type: 'tool_args', id: '1', args: '{"path": "a"}', at: 24 },
        { type: 'notice', message: 'nobody hears this', at: 24 },
      ],
      seq: 6,
      ended: false,
    },
  ])
  emit({ type: 'done' })
  // The old page heard the two texts and the three `tool_args`. The notice came after it was
  // destroyed, and `done` goes to the new page as number 7.
  expect(heard()).toHaveLength(5)
  expect(next.heardOn('chat:event')).toEqual([[{ type: 'done', at: 24, requestId: 'request', seq: 7 }]])
})

test('background work is told where it belongs after the end, and the answer is forgotten later', async () => {
  const { replies, emit, heard } = await openReply()
  emit({ type: 'done' })
  emit(inAgent('1', { type: 'done' }))
  // Only what comes after the end carries `late`, with the target that says which message it
  // belongs to.
  expect(heard()).toMatchObject([{ type: 'done' }, { type: 'agent', late: target }])
  expect(heard()[0]).not.toHaveProperty('late')
  // The answer is still listed one millisecond before five minutes are over, and gone at five
  // minutes.
  vi.advanceTimersByTime(299_999)
  expect(replies.list()).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(replies.list()).toEqual([])
  emit(inAgent('2', { type: 'done' }))
  // Late news brings the forgotten answer back with its earlier events: two `done` of agents and
  // the turn's own.
  expect(replies.list()[0]?.events).toHaveLength(3) // for a page that was being loaded just then
})

test('what an agent says after the end stands behind it, where a reloaded page looks for it', async () => {
  const { replies, emit } = await openReply()
  emit(inAgent('1', text('a')))
  emit({ type: 'done' })
  emit(inAgent('1', text('b')))
  vi.advanceTimersByTime(90)
  // Joined across the end, `b` would become part of the `a` before `done`, so the end has to stop
  // the joining.
  expect(replies.list()[0]?.events).toMatchObject([inAgent('1', text('a')), { type: 'done' }, inAgent('1', text('b'))])
})

test('a document is read by the page that is there, also when another one was asked first', async () => {
  const { page, replies } = await openReply()
  const work = new PageWork(asked => replies.receiver(asked))
  const reading = work.readDocument(page, 'a.pdf', new Uint8Array([1]))
  const next = await new FakePlatform().page()
  // The first page never answers. The hand-over puts the open request to the new page, and its
  // answer settles the original promise.
  work.handOver(next)
  const [request] = next.heardOn('extract:request')[0] as [{ id: string; name: string }]
  expect(request.name).toBe('a.pdf')
  expect(work.answer(request.id, 'the text')).toBe(true)
  // A request takes one answer. The second is refused and doesn't change the text.
  expect(work.answer(request.id, 'again')).toBe(false)
  await expect(reading).resolves.toBe('the text')
})

test('a page that fails, says nothing or has closed', async () => {
  const { page, replies } = await openReply()
  const work = new PageWork(asked => replies.receiver(asked))
  const failing = work.readDocument(page, 'a.pdf', new Uint8Array())
  const [{ id }] = page.heardOn('extract:request')[0] as [{ id: string }]
  // A null text means failure, and the third argument becomes the message of the error.
  work.answer(id, null, 'a password is needed')
  await expect(failing).rejects.toThrow('a password is needed')

  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes. Both requests are open by then, and one step of two minutes ends them.
  const silent = expect(work.readDocument(page, 'b.pdf', new Uint8Array())).rejects.toThrow('提取文字超时')
  const facts = work.videoFacts(page, 'zivel-file://att/a.mp4')
  vi.advanceTimersByTime(120_000)
  await silent
  // Missing facts about a video are no error: silence and a closed window both give null, where a
  // document rejects.
  await expect(facts).resolves.toBeNull()

  page.destroy()
  await expect(work.readDocument(page, 'c.pdf', new Uint8Array())).rejects.toThrow('窗口已关闭')
  await expect(work.videoFacts(page, 'zivel-file://att/a.mp4')).resolves.toBeNull()
})

async function openDocument() {
  const { page, replies } = await openReply()
  const work = new PageWork(asked => replies.receiver(asked))
  const folder = mkdtempSync(join(tmpdir(), 'document-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'long.pdf')
  writeFileSync(path, '')
  const asked = () => page.heardOn('extract:request').at(-1)?.[0] as { id: string }
  return {
    path,
    // Without an argument each call gets a fresh map, which stands for a new turn. Passing the
    // same map twice stays within one turn.
    read: (unreadable = new Map()) => work.readDocumentFile(page, path, unreadable),
    // The request may not be out yet, or the latest one may be settled already. Either makes the
    // attempt fail, and it is repeated until an open request takes the answer.
    answer: (text: string | null) => vi.waitFor(() => expect(work.answer(asked().id, text, 'too slow')).toBe(true)),
  }
}

test('a page reads a document once for all its parts, and again after a change', async () => {
  const { path, read, answer } = await openDocument()
  for (const text of ['first', 'the second']) {
    writeFileSync(path, text)
    const reading = read()
    await answer(text)
    // The second `read` gets no answer from the page, so it can only succeed with the text kept
    // from the first. In the next round the rewritten file makes the page be asked again.
    expect([await reading, await read()]).toEqual([text, text])
  }
})

test('a document that could not be read is tried again in the next turn, and not before', async () => {
  const { read, answer } = await openDocument()
  const thisTurn = new Map()
  const failing = expect(read(thisTurn)).rejects.toThrow('too slow')
  await answer(null)
  await failing
  // Nobody answers here: the failure noted in `thisTurn` is given again. The later read has its
  // own map, so the page is asked once more.
  await expect(read(thisTurn)).rejects.toThrow('too slow')
  const later = read()
  await answer('the text')
  expect(await later).toBe('the text')
})
