/*
 * Plays short sequences of turn events against a fresh answer and compares what applyChatEvent
 * makes of them. Small builders create the events, play folds them into one variant while a fake
 * clock moves on, and the expectation looks at the parts, status and usage that come out. Most
 * behaviour sits in a table of named cases that share one partial match; the tests outside it need
 * exact equality, string lengths or record identity, which a partial match can't show.
 */
import { expect, test, vi } from 'vitest'
import { type MessageVariant, newVariant, type ToolPart } from '../../../../shared/chat/conversation'
import type { TurnEvent } from '../../../../shared/chat/turn-events'
import { applyChatEvent } from './apply-chat-event'

// play passes no time, so applyChatEvent falls back to Date.now(), which this clock controls.
// Nothing sets it back between tests: the time at which a case starts depends on those before it,
// so expectations ask for any number where an event's time matters.
vi.useFakeTimers({ now: 1000 })

const text = (delta: string): TurnEvent => ({ type: 'text', delta })
const reasoning = (delta: string): TurnEvent => ({ type: 'reasoning', delta })
const call = (id: string, name = 'read_file', args = '{}'): TurnEvent => ({ type: 'tool_start', id, name, args })
/**
 * The plain meta of kind 'other' lets a case see whether later card data has replaced what the end
 * of the call brought.
 */
const end = (id: string, ok = true): TurnEvent => ({ type: 'tool_end', id, ok, meta: { kind: 'other' } })
const usage = (input: number): TurnEvent => ({ type: 'usage', usage: { input, output: 1, cached: 0, reasoning: 0 } })
/**
 * The question belongs to call 'a', so that call has to be started first at the same level;
 * without it the event would change nothing.
 */
const ask: TurnEvent = { type: 'tool_wait', id: 'a', approval: { risk: 'delete', title: 'Delete it?' } }
/**
 * The id names the call whose sub-agent speaks. Wrapped twice, the outer id is looked up first:
 * inside(inside(usage(5), 'b')) goes to call 'a' and from there to call 'b' in its sub-agent.
 */
const inside = (event: TurnEvent, id = 'a'): TurnEvent => ({ type: 'agent', id, rid: 'run', event })

/** The answer after these events, each of them a second after the one before. */
function play(events: TurnEvent[], variant = newVariant('model', 'Service', 0)): MessageVariant {
  // The default variant is made anew on each call of play, with 0 as its creation time, so cases
  // don't see each other's parts.
  return events.reduce((answer, event) => {
    // The clock moves before the event is applied, so no two events of a sequence share a time.
    vi.advanceTimersByTime(1000)
    return applyChatEvent(answer, event)
  }, variant)
}

// The main process sends its list of changes without knowing of the undo. The same list again, or
// none at all, must keep the mark; a list that differs must drop it.
test('what the user took back of a command that goes on stays so until it has changed more', () => {
  const update = (meta: object): TurnEvent => ({ type: 'tool_update', id: 'a', meta: { kind: 'cmd', ...meta } })
  const changes = [{ op: 'write', path: '/a.txt', at: 1 }]
  const events = [call('a', 'run_command'), end('a'), update({ changes, undone: true })]
  const after = (meta: object) => play([...events, update(meta)]).parts
  // An update with an empty meta counts as unchanged too, because the earlier changes stand in for
  // the missing ones.
  for (const meta of [{ changes }, {}]) expect(after(meta)).toMatchObject([{ meta: { changes, undone: true } }])
  const more = { changes: [{ ...changes[0], after: 'new' }] }
  // The meta is compared whole here: a leftover undone: true would fail, where toMatchObject would
  // let it pass.
  expect(after(more)).toEqual([expect.objectContaining({ meta: { kind: 'cmd', ...more } })])
})

/**
 * Each case holds its name, the events and the fields that must come out. Lengths in
 * retro_reasoning count characters of text from the end: 'so ' and 'then' make 7, so both become
 * thinking and 'kept', before the call, is out of reach. With 'Done.\n\nso' and a length of 2, the
 * first 7 characters stay text. A retraction counts too: 'xyz' takes three characters off '1234',
 * though they don't match.
 */
const cases: [string, TurnEvent[], object][] = [
  [
    'a service that was away and answers again is no longer waited for',
    [text('a'), { type: 'progress', label: 'Offline', stage: 'stalled' }, text('b')],
    expect.not.objectContaining({ progress: expect.anything() }),
  ],
  [
    'thinking ends where the answer goes on',
    [text('a'), text('b'), reasoning('hm'), text('c')],
    { parts: [{ text: 'ab' }, { text: 'hm', endedAt: expect.any(Number) }, { text: 'c' }] },
  ],
  [
    'what was said since the last tool turns out to be thinking',
    [text('kept'), call('a'), end('a'), text('so '), text('then'), { type: 'retro_reasoning', length: 7 }],
    { parts: [{ text: 'kept' }, { id: 'a' }, { type: 'reasoning', text: 'so then', startedAt: 0 }] },
  ],
  [
    'not what an earlier step said, nor the news that came in between',
    [text('kept'), { type: 'agent_note', notes: [] }, text('so'), { type: 'retro_reasoning', length: 2 }],
    { parts: [{ text: 'kept' }, { type: 'note' }, { type: 'reasoning', text: 'so' }] },
  ],
  [
    'nor an answer that was sent back for more',
    [reasoning('hm'), text('Done.'), text('\n\n'), text('so'), { type: 'retro_reasoning', length: 2 }, text('More.')],
    { parts: [{ text: 'hm' }, { text: 'Done.\n\n' }, { type: 'reasoning', text: 'so' }, { text: 'More.' }] },
  ],
  [
    'text is taken back from the end',
    [text('Done. I swear'), { type: 'retract', text: ' I swear' }],
    { parts: [{ text: 'Done.' }] },
  ],
  [
    'even when it reads differently by now',
    [text('1234'), { type: 'retract', text: 'xyz' }],
    { parts: [{ text: '1' }] },
  ],
  ['a part taken back whole disappears', [text('ab'), { type: 'retract', text: 'longer' }], { parts: [] }],
  [
    'a call announced again only gets new arguments',
    [call('a', 'read_file', '{"p'), text('x'), call('a', 'read_file', '{"path":"b"}')],
    { parts: [{ id: 'a', args: '{"path":"b"}' }, { text: 'x' }] },
  ],
  [
    'a call waits in line until it begins',
    [
      call('a'),
      ...['b', 'c'].flatMap(id => [call(id), { type: 'tool_args', id, args: '', queued: true } as const]),
      call('b'),
    ],
    { parts: [{ status: 'running' }, { status: 'running' }, { status: 'waiting' }] },
  ],
  [
    'card data of a running call comes too late once it has ended, an update does not',
    [
      call('a'),
      end('a'),
      { type: 'tool_meta', id: 'a', meta: { kind: 'late' } },
      call('b'),
      end('b'),
      { type: 'tool_update', id: 'b', meta: { kind: 'new' } },
    ],
    { parts: [{ meta: { kind: 'other' } }, { meta: { kind: 'new' } }] },
  ],
  [
    'a call that is done is not taken up again',
    [call('a'), end('a'), { type: 'tool_resume', id: 'a' }],
    { parts: [{ status: 'done' }] },
  ],
  [
    'a picture that is done does not run again',
    [
      { type: 'gen_start', id: 'g', kind: 'image', model: 'm', prompt: 'p', params: {}, count: 2 },
      { type: 'gen_job', id: 'g', index: 0, job: { status: 'done', src: 'a.png' } },
      { type: 'gen_job', id: 'g', index: 0, job: { status: 'running', pct: 90 } },
    ],
    { parts: [{ jobs: [{ status: 'done', src: 'a.png' }, { status: 'running' }] }] },
  ],
  [
    'stopping leaves the question on its card, and what a call had said',
    [
      call('a', 'delete_file'),
      ask,
      call('b', 'run_command', '{"command":"make"}'),
      { type: 'tool_output', id: 'b', text: 'half' },
      call('c', 'mcp__git__log'),
      { type: 'tool_meta', id: 'c', meta: { kind: 'mcp', title: 'History' } },
      { type: 'aborted' },
    ],
    {
      status: 'stopped',
      parts: [
        { status: 'denied', meta: { kind: 'held' }, approval: { title: 'Delete it?' } }, // nobody has refused it
        { status: 'error', meta: { kind: 'cmd', command: 'make', output: 'half', error: '已停止' } },
        { status: 'error', meta: { kind: 'mcp', title: 'History', error: '已停止' } },
      ],
    },
  ],
  [
    'a call that asked in its middle may have done a part of its work before the stop',
    [
      call('a', 'browser'),
      { type: 'tool_wait', id: 'a', approval: { risk: 'delete', title: 'All?', midway: true } },
      { type: 'aborted' },
    ],
    { parts: [{ status: 'error', meta: { error: '已停止' } }] },
  ],
  [
    'a stop leaves agents in the background at work, and their questions open',
    [
      ...[call('back', 'agent'), inside(call('a'), 'back'), inside(ask, 'back'), end('back')],
      ...[call('front', 'agent'), inside(call('a'), 'front'), inside(ask, 'front'), { type: 'aborted' } as const],
    ],
    {
      parts: [
        { sub: { status: 'streaming', parts: [{ status: 'waiting' }] } },
        { sub: { status: 'stopped', parts: [{ status: 'denied' }] } },
      ],
    },
  ],
  [
    'a finished turn leaves a call in the background running',
    [call('a'), { type: 'done' }],
    { status: 'done', parts: [{ status: 'running' }] },
  ],
  [
    "a sub-agent's work and usage are its own, and count for its caller too",
    [call('a', 'agent'), usage(1), inside(text('hi')), inside(call('b', 'agent')), inside(inside(usage(5), 'b'))],
    {
      usage: { input: 6 },
      parts: [{ sub: { rid: 'run', usage: { input: 5 }, parts: [{ text: 'hi' }, { sub: { usage: { input: 5 } } }] } }],
    },
  ],
  [
    'a message wakes a sub-agent that had finished',
    [
      call('a', 'agent'),
      inside({ type: 'done' }),
      { type: 'agent', id: 'a', rid: 'run', event: { type: 'resumed', rid: 'run-2', text: 'more', from: 'main' } },
    ],
    { parts: [{ sub: { rid: 'run-2', status: 'streaming', parts: [{ text: 'more', resume: true }] } }] },
  ],
]

test.each(cases)('%s', (_, events, expected) => {
  // Fields that a case doesn't name are ignored, but arrays must have the same length, so a part
  // too many or too few still fails.
  expect(play(events)).toMatchObject(expected)
})

// Two chunks make 79,998 characters, just within the limit of 80,000, and stay whole. Three more
// make 80,001, and only the last 60,000 are kept.
test('a chatty command keeps only the end of its output', () => {
  const chunk = 'x'.repeat(39_999)
  const events = [chunk, chunk, 'end'].map((output): TurnEvent => ({ type: 'tool_output', id: 'a', text: output }))
  // Both sequences are played from the start with a call of their own, since output for a call
  // that isn't there would be lost.
  const [before, after] = [play([call('a'), ...events.slice(0, 2)]), play([call('a'), ...events])].map(
    variant => (variant.parts[0] as ToolPart).output ?? '',
  )
  // The last four characters show that the cut takes from the front: the newest output survives
  // behind the older x's.
  expect([before?.length, after?.length, after?.slice(-4)]).toEqual([79_998, 60_000, 'xend'])
})

// Identity is what counts here, hence toBe: an equal copy would fail. Whoever compares records to
// find out what changed can rely on it.
test('what an event does not concern stays the same record, and unknown events change nothing', () => {
  const variant = play([call('a'), call('b')])
  const changed = applyChatEvent(variant, { type: 'tool_args', id: 'b', args: '1' })
  expect(changed.parts[0]).toBe(variant.parts[0])
  // The first event has no handler at all; the second has one, but names a call that isn't there.
  // Both ways must end in the very same variant.
  for (const event of [{ type: 'from_a_later_version' }, { type: 'tool_args', id: 'nowhere', args: '' }]) {
    expect(applyChatEvent(variant, event as TurnEvent)).toBe(variant)
  }
})
