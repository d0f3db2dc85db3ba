/*
 * Checks what the stores for running turns and sub-agents leave on the disk, each test in a fresh
 * temporary folder. Opening the stores a second time on the same folder plays the next start of
 * the program, since the new stores know just what was written. Some tests depend on time: one
 * uses fake timers, another really blocks the thread, and pruning is given a later date.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProviderMessage } from '../../../../shared/models/provider-messages'
import { openStores } from '../stores'
import { fillMissingToolResults } from './checkpoint-messages'
import { CheckpointStore, type TurnCheckpoint } from './checkpoint-store'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'checkpoints-'))
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(dir, { recursive: true, force: true })
})

/**
 * A small valid checkpoint. Its `updatedAt` of 1 is a moment after 1970, so for pruning it is long
 * out of date unless a test overrides it.
 */
const checkpoint = (requestId: string, more: Partial<TurnCheckpoint> = {}): TurnCheckpoint => ({
  v: 1,
  requestId,
  convId: 'chat',
  target: { convId: 'chat', msgId: 'm', variantId: 'v' },
  messages: [],
  step: 0,
  taskStart: 0,
  model: 'm',
  ask: '',
  updatedAt: 1,
  ...more,
})

test('the latest state is written, at most every 1.5 s', () => {
  vi.useFakeTimers()
  const { checkpoints } = openStores(dir)
  // The saves fall at 0, 200, 400 and 600 ms, and the clock then stands at 800. The first is on
  // the disk by then and the others wait. Another 800 ms passes the 1.5 s, and the file holds step
  // 4.
  for (const step of [1, 2, 3, 4]) {
    checkpoints.save(checkpoint('a/b', { step }))
    vi.advanceTimersByTime(200)
  }
  expect(checkpoints.load('a/b')?.step).toBe(1)
  vi.advanceTimersByTime(800)
  expect(checkpoints.load('a/b')?.step).toBe(4)
  // The slash of the request's id became an underscore; otherwise the file would land in a
  // subfolder that the list does not read.
  expect(readdirSync(join(dir, 'tasks'))).toEqual(['a_b.json'])
})

test('at the end every turn left behind has its reason, and stays', () => {
  const { checkpoints } = openStores(dir)
  checkpoints.save(checkpoint('old', { left: 'update', updatedAt: 2 }))
  checkpoints.save(checkpoint('new'))
  checkpoints.save(checkpoint('new', { step: 7 }))
  // Closing first writes what still waits, so step 7 is kept. After it, dropping and saving do
  // nothing: "new" stays and "late" is never stored.
  checkpoints.closeAll('quit')
  checkpoints.drop('new')
  checkpoints.save(checkpoint('late'))
  // One file is cut short and one has another `v`. Neither may keep the rest from being listed.
  writeFileSync(join(dir, 'tasks/broken.json'), '{"v":1')
  writeFileSync(join(dir, 'tasks/other.json'), '{"v":2}')
  const next = openStores(dir).checkpoints
  expect(next.list().map(({ requestId, step, left }) => [requestId, step, left])).toEqual([
    ['old', 0, 'update'],
    ['new', 7, 'quit'],
  ])
  // Written straight away, not through the delayed writer, so the next line can load it.
  next.taken('new')
  expect(next.load('new')?.resumed).toBe(1)
  next.prune()
  expect(next.list()).toEqual([])
})

test('the steps of a stopped answer stay for a week, if their conversation does', () => {
  const { checkpoints, conversations } = openStores(dir)
  const messages = ['before', 'asked', 'done'].map((content): ProviderMessage => ({ role: 'user', content }))
  const answer = (convId: string) => ({ convId, msgId: 'm', variantId: 'v' })
  // Starting the task at 1 cuts off "before" and leaves two messages, the fewest that are set
  // aside. Both share the request id "a" but do not collide, as these files are named by
  // conversation and variant.
  for (const convId of ['chat', 'other'])
    checkpoints.setAside(checkpoint('a', { convId, target: answer(convId), messages, taskStart: 1 }))
  const kept = () => ['chat', 'other'].map(convId => checkpoints.stepsOf(answer(convId))?.messages)
  checkpoints.prune()
  expect(checkpoints.list()).toEqual([]) // nobody goes on with them
  expect(kept()).toEqual([messages.slice(1), messages.slice(1)])
  conversations.deleteConversation('chat')
  expect(kept()).toEqual([undefined, messages.slice(1)])
  // Eight days ahead is past the seven for which steps are kept. Their age is that of the
  // conversation's folder on the disk.
  checkpoints.prune(Date.now() + 8 * 24 * 3_600_000)
  expect(kept()).toEqual([undefined, undefined])
})

test('a turn in which the program hung, and was then killed, is known by that; what it did after it is not', async () => {
  const { checkpoints } = openStores(dir)
  const left = () => openStores(dir).checkpoints.list()[0]?.left
  checkpoints.noteHangs(500)
  checkpoints.save(checkpoint('stuck', { updatedAt: Date.now() }), true)
  expect(left()).toBeUndefined()
  await vi.waitUntil(() => {
    // Nothing ever wakes this wait, so it blocks the whole thread for 1.5 s, well over the 500 ms
    // set above. It is repeated until the mark shows, because the watching thread may not have
    // started at the first try.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1500)
    return left() === 'hang'
  })
  // A checkpoint counts as hung when it is older than the mark. This one is dated a minute ahead,
  // so it is newer.
  checkpoints.save(checkpoint('stuck', { updatedAt: Date.now() + 60_000 }), true)
  expect(left()).toBeUndefined()
})

test('a task with many pictures keeps the latest ones', () => {
  const checkpoints = new CheckpointStore(dir, () => false, 24_000)
  const url = `data:image/png;base64,${'A'.repeat(9000)}`
  const shown: ProviderMessage = { role: 'user', content: [{ type: 'image_url', image_url: { url } }] }
  const result: ProviderMessage = { role: 'tool', tool_call_id: '1', content: 'done', _images: ['data:'] }
  const text: ProviderMessage = { role: 'user', content: 'go on' }
  // Three pictures of 9,022 characters exceed the limit of 24,000. Of six messages the last four
  // keep theirs, so the first two get the note, and the third keeps its picture.
  checkpoints.save(checkpoint('a', { messages: [shown, result, shown, text, text, shown] }))
  const note = '[1 picture(s) left out when Tavrin restarted]'
  expect(checkpoints.load('a')?.messages).toEqual([
    { role: 'user', content: [{ type: 'text', text: note }] },
    { role: 'tool', tool_call_id: '1', content: `done\n${note}` },
    shown,
    text,
    text,
    shown,
  ])
  // Without pictures nothing can be trimmed, and 49,000 is more than twice the limit, so no file
  // is written.
  const large = { ...text, content: 'A'.repeat(49000) } as ProviderMessage
  checkpoints.save(checkpoint('c', { messages: [large] }))
  expect(checkpoints.load('c')).toBeNull()
})

test('calls that were cut off get a result, behind those that are there', () => {
  const call = (id: string) => ({ id, type: 'function', function: { name: `tool ${id}`, arguments: '' } }) as const
  const result = (id: string, content: string) => ({ role: 'tool', tool_call_id: id, content }) as const
  const asked: ProviderMessage = { role: 'assistant', content: null, tool_calls: [call('1'), call('2'), call('3')] }
  // Call 2 has its answer already; 1 and 3 are filled in behind it, in the order of the calls.
  expect(fillMissingToolResults([asked, result('2', 'done')], (_, tool) => tool)).toEqual([
    asked,
    result('2', 'done'),
    result('1', 'tool 1'),
    result('3', 'tool 3'),
  ])
})

test('the work of sub-agents is found again until its conversation is deleted', () => {
  const { agentRuns, conversations, checkpoints } = openStores(dir)
  const history: ProviderMessage[] = [{ role: 'user', content: 'look' }]
  const run = { id: 'run1', convId: 'chat', name: 'Ada', label: 'Looks around', type: 'explore', call: 'call_1' }
  const rest = {
    depth: 1,
    parent: null,
    model: 'm',
    status: 'running',
    startedAt: 1,
    report: '',
    path: [],
    oneShot: false,
  }
  const saved = { ...run, ...rest, history } as Parameters<typeof agentRuns.save>[0]
  agentRuns.save(saved)
  checkpoints.save(checkpoint('a'))
  for (const key of ['run1', ' ada ', 'looks AROUND', 'call_1']) expect(agentRuns.find('chat', key)).toEqual(saved)
  // The short file still lets the agent be found; the history was just in the long one.
  rmSync(join(dir, 'tasks/agents/chat/run1.json'))
  expect(agentRuns.find('chat', 'Ada')?.history).toBeNull()

  // Joined to the agents' folder, this id would name the data folder itself. Had that been
  // deleted, reading `tasks/agents` at the end would throw.
  agentRuns.drop('../..')
  conversations.deleteConversation('chat')
  // Saved at once, so a write that ignored the deletion would show up in the checks below.
  agentRuns.save(saved, true)
  checkpoints.save(checkpoint('b'))
  expect([agentRuns.list('chat'), checkpoints.list()]).toEqual([[], []])
  expect(readdirSync(join(dir, 'tasks/agents'))).toEqual([])
})
