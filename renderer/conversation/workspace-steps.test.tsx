/*
 * Checks the steps that file tools, commands and monitors show in the thread, and what their
 * buttons do. Each test draws a call with `showCall`, and some hand the same step a later state
 * with `redraw`, as when a running call ends. What a click causes is read from the store, from the
 * kept meta of the call, or from the calls that the fake bridge has noted. The bridge has to be
 * made before a button is pressed, since it gives the answers to an undo.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { ToolPart } from '../../shared/chat/conversation'
import type {
  CommandMeta,
  DiffRow,
  FileChangeMeta,
  PutBackOptions,
  PutBackResult,
  RewindEntry,
} from '../../shared/workspace'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { call, keptMeta, line, showCall } from './card.fixture'

afterEach(cleanup)

const fs = (meta: Partial<FileChangeMeta>): FileChangeMeta => ({ kind: 'fs', op: 'read', path: '/desk/a.md', ...meta })
const cmd = (meta: Partial<CommandMeta>): CommandMeta => ({ kind: 'cmd', command: 'make', cwd: '/desk', ...meta })
/**
 * A background task that is over; rows that need a running one set `running` themselves.
 */
const bg = { id: 'sh-1', running: false, startedAt: 0, why: 'asked' as const }

// While a call runs, its arguments may be JSON that breaks off, and the path and the length so far
// are still read from it: 12,370 characters become 12.4k. Afterwards the meta counts. A missing
// number of removed lines reads as 0, and 已撤销 takes the place of the line counts. A monitor that
// has ended tells its number of events, not its exit code 2.
test.each<[ToolPart, string[]]>([
  [call('list_directory', {}, { status: 'running' }), ['正在浏览', 'desk', '']],
  [call('read_file', '{"path":"/desk/no', { status: 'running' }), ['正在读取', 'desk/no', '']],
  [call('search_files', { query: 'x' }, { meta: fs({ op: 'search', count: 0 }) }), ['搜索', '「x」', '0 处']],
  [call('move_file', {}, { meta: fs({ op: 'move', to: '/desk/b/a.md' }) }), ['移动', 'desk/a.md→desk/b/', '']],
  [
    call('write_file', `{"path":"a.md","content":"${'x'.repeat(12_370)}`, { status: 'running' }),
    ['正在写入', 'desk/a.md', '12.4k 字'],
  ],
  [call('write_file', {}, { meta: fs({ op: 'write', created: true, added: 3 }) }), ['新建', 'desk/a.md', '+3−0']],
  [call('write_file', {}, { meta: fs({ op: 'write', size: 9000, pages: 2 }) }), ['覆盖', 'desk/a.md', '2 页']],
  [call('edit_file', {}, { meta: fs({ op: 'edit', added: 3, undone: true }) }), ['修改', 'desk/a.md', '已撤销']],
  [call('run_command', { command: 'make' }, { status: 'denied', meta: cmd({}) }), ['运行', 'make', '已拒绝']],
  [call('run_command', {}, { status: 'error', meta: cmd({ exitCode: 2 }) }), ['运行', 'make', '退出码 2']],
  [call('run_command', {}, { meta: cmd({ bg: { ...bg, running: true } }) }), ['在后台运行', 'make', '后台']],
  [call('run_command', {}, { meta: cmd({ bg, exitCode: 0 }) }), ['运行', 'make', '完成']],
  [call('monitor', { ws: { url: 'wss://a.b' } }, { status: 'running' }), ['监视中', 'wss://a.b', '']],
  [call('monitor', {}, { meta: cmd({ bg, exitCode: 2, monitor: { events: 4 } }) }), ['监视', 'make', '结束 · 4 次']],
  [
    call('monitor', {}, { meta: cmd({ bg: { ...bg, stopped: true }, monitor: { events: 31, tooMany: true } }) }),
    ['监视', 'make', '太频繁，已停'],
  ],
])('%o reads %j', (part, expected) => {
  fakeBridge()
  showCall(part)
  expect(line()).toEqual(expected)
})

test('a command tells which files it changed and which it deleted, and what its undo has put back', () => {
  fakeBridge()
  // Neither entry has an `after` yet. As long as the command has no exit code, that doesn't make
  // them deleted, and both are told as changed.
  const changes = ['a.md', 'b.md'].map(name => ({ op: 'write' as const, path: `/desk/${name}`, at: 0 }))
  const [a, b] = changes as [RewindEntry, RewindEntry]
  const { container, redraw } = showCall(call('run_command', {}, { meta: cmd({ changes }) }))
  expect(container.textContent).toContain('改动了 a.md、b.md。')
  // Now the command has ended: `a.md` has an `after` and counts as changed, `b.md` has none and
  // counts as deleted.
  redraw(call('run_command', {}, { meta: cmd({ exitCode: 0, changes: [{ ...a, after: '1' }, b], undone: true }) }))
  expect(container.textContent).toContain('改动了 a.md。删除了 b.md。文件已恢复')
})

// An object as the command and a number as the folder are what the types forbid, hence the cast.
// The whole container is compared, so nothing of the broken card may be left beside the message
// and its retry button.
test('a damaged card loses only itself', () => {
  fakeBridge()
  const { container } = showCall(call('run_command', {}, { meta: { kind: 'cmd', command: {}, cwd: 7 } as never }))
  expect(container.textContent).toBe('这部分显示不出来重试')
})

// Waiting without an `approval` means standing in line, not a question to the user. There is no
// process yet that could go to the background.
test('a command that waits for the calls before it has not begun', () => {
  fakeBridge()
  showCall(call('run_command', { command: 'make' }, { status: 'waiting' }))
  expect(line()).toEqual(['运行', 'make', '排队中'])
  expect(screen.queryByRole('button', { name: '放到后台' })).toBeNull()
})

test('a page that was read opens beside the chat and goes away again', () => {
  fakeBridge()
  showCall(call('read_file', {}, { meta: fs({ count: 3 }) }))
  const head = screen.getByRole('button')
  fireEvent.click(head)
  expect(getStoreState().preview).toEqual({ path: '/desk/a.md', name: 'a.md' })
  fireEvent.click(head)
  expect(getStoreState().preview).toBeNull()
  // Without this the first card would still be there, and the loop over all buttons would open its
  // preview again.
  cleanup()
  for (const mark of ['sent', 'inner']) showCall(call('read_file', {}, { meta: fs({ [mark]: true }) }))
  for (const step of screen.getAllByRole('button')) fireEvent.click(step)
  expect(getStoreState().preview).toBeNull()
})

// The call is drawn as running first and then gets its diff, because the step is to open at the
// moment the change arrives.
test.each([
  [12, 'true'],
  [60, 'false'],
])('a change of %i lines shows itself when it is made: %s', (length, open) => {
  fakeBridge()
  const diff = Array.from({ length }, (): DiffRow => ({ t: '+', s: 'x' }))
  const { redraw } = showCall(call('edit_file', {}, { status: 'running' }))
  redraw(call('edit_file', {}, { meta: fs({ op: 'edit', diff }) }))
  expect(screen.getByRole('button', { name: /修改/ }).getAttribute('aria-expanded')).toBe(open)
})

/**
 * With `changedSince` empty, the undo goes through without a question.
 */
const undone: PutBackResult = { changedSince: [], done: [{ path: '/desk/a.md' }], skipped: [], opposite: [] }
/**
 * The asynchronous `act` lets the answers of the bridge arrive and be drawn before the test goes
 * on.
 */
const pressUndo = () => act(async () => fireEvent.click(screen.getByRole('button', { name: '撤销' })))

// An empty diff and no backup must not take the undo button away. The preview shows the very path
// that the undo removes, so it has to close.
test('a new file without lines to show can be undone at once, and its preview goes with it', async () => {
  fakeBridge({ putBack: () => undone, saveConv: () => null })
  const meta = fs({ op: 'write', created: true, diff: [] })
  setStoreState(() => ({ preview: { path: meta.path, name: 'a.md' } }))
  showCall(call('write_file', {}, { meta }))
  await pressUndo()
  expect(getStoreState().preview).toBe(null)
})

test('an undo counts for the chat in which it began, and a refused one changes nothing', async () => {
  const refused = { ...undone, done: [], skipped: [{ path: '/desk/a.md', why: '备份不在了' }] }
  // Kept in a variable, since `putBack` is replaced further down while the card stays on the
  // screen.
  const answers = { putBack: async (): Promise<PutBackResult> => refused, saveConv: () => null }
  fakeBridge(answers)
  showCall(call('edit_file', {}, { meta: fs({ op: 'edit', diff: [{ t: '+', s: 'x' }], backup: 'b' }) }))
  await pressUndo()
  expect(getStoreState().toasts.at(-1)).toMatchObject({ text: '1 处没有还原：a.md（备份不在了）', kind: 'error' })
  expect(keptMeta()).not.toHaveProperty('undone')

  let finish = (_result: PutBackResult) => {}
  // This undo stays open until the test calls `finish`, which leaves time to go to another chat in
  // between.
  answers.putBack = () => new Promise(resolve => (finish = resolve))
  await pressUndo()
  // No chat is current when the answer comes. The mark must still reach the call whose undo was
  // pressed, not whatever is open by then.
  act(() => setStoreState(() => ({ currentId: null })))
  await act(async () => finish(undone))
  expect(keptMeta()).toHaveProperty('undone', true)
})

const change = { op: 'write' as const, path: '/desk/a.md', backup: 'b', at: 0 }
const edit = fs({ op: 'edit', diff: [{ t: '+', s: 'x' }], backup: 'b', after: 'left' })

// `took` is the time that the undo has to send along. The edit names no end and sends 0, and the
// command with an exit code sends its end, 9. The one with a task but no exit code sends the
// largest safe integer in spite of its `endedAt`, so that no change can count as later than it.
test.each<[string, ToolPart, took: number]>([
  ['an edit', call('edit_file', {}, { meta: edit }), 0],
  ['a command', call('run_command', {}, { endedAt: 9, meta: cmd({ exitCode: 0, changes: [change] }) }), 9],
  [
    'one that still runs',
    call('run_command', {}, { endedAt: 9, meta: cmd({ changes: [change], bg }) }),
    Number.MAX_SAFE_INTEGER,
  ],
])('where later changes may go with %s, its undo asks first', async (_, part, took) => {
  // Plays a file that was changed since: nothing is put back until the options name a path in
  // `agreed`.
  const putBack = (_changes: unknown, { agreed = [] }: PutBackOptions) =>
    agreed.length > 0 ? undone : { ...undone, done: [], changedSince: ['/desk/a.md'] }
  const main = fakeBridge({ putBack, saveConv: () => null })
  showCall(part)
  // The first round says no and makes one call. The second says yes and makes two, the question
  // and then the same options with the agreed path, which gives the three calls expected below.
  for (const answer of [false, true]) {
    await pressUndo()
    await act(async () => getStoreState().confirm?.resolve(answer))
  }
  const asked = { alone: true, took }
  expect(main.callsOf('putBack').map(([, options]) => options)).toEqual([
    asked,
    asked,
    { ...asked, agreed: ['/desk/a.md'] },
  ])
})

// A running call has no task id yet, so it goes to the background under its own. Once the meta
// holds a task, stopping uses that id, `sh-1`.
test('a command sent to the background from its step is named by its call, a stopped one by its task', async () => {
  const main = fakeBridge()
  const { redraw } = showCall(call('run_command', { command: 'make' }, { status: 'running' }))
  fireEvent.click(screen.getByRole('button', { name: '放到后台' }))
  redraw(call('run_command', {}, { meta: cmd({ bg: { ...bg, running: true } }) }))
  fireEvent.click(screen.getByRole('button', { name: '停止' }))
  expect(main.callsOf('agentsBackground')).toEqual([['chat', 'call']])
  expect(main.callsOf('agentsStop')).toEqual([['chat', 'sh-1']])
})
