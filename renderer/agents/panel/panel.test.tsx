/*
 * Runs the whole `AgentPanel` on a faked clock and checks the texts, attributes and bridge calls
 * that come of it. `give` fills the store and `showOpen` also renders the panel and clicks its
 * toggle, so the work must be given before the toggle can be there. A later `give` changes the
 * same rendered panel, and `pass` lets time go by. The fixed `now` is what the ages and fire times
 * are counted from.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShellTaskView } from '../../../shared/agents'
import type { ConversationCron } from '../../../shared/schedule'
import { fakeBridge } from '../../../tests/fake-bridge'
import { setStoreState } from '../../state'
import { agentView, runView, teammateView, teamTask } from '../agents.fixture'
import { AgentPanel } from './AgentPanel'
import type { BackgroundWork } from './panel-items'

/**
 * Built from local date fields, so that the expected 09:01 of the timer holds in whatever time
 * zone the tests run.
 */
const now = new Date(2030, 0, 1, 9).getTime()

beforeEach(() => void vi.useFakeTimers({ now }))
// The panel is unmounted while the fake timers are still in place, so that what it clears belongs
// to the clock that it was set on.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * What is left out is written as empty, so a second call replaces the first one's work instead of
 * adding to it. Runs are keyed by id, so two with the same id would become one.
 */
function give({ workers = [], tasks = [], runs = [], crons = [], loop = null }: Partial<BackgroundWork>) {
  act(() =>
    setStoreState(() => ({
      currentId: 'chat',
      agentsLive: { chat: workers },
      teamTasks: { chat: tasks },
      crons: { chat: { crons, loop } },
      workflows: Object.fromEntries(runs.map(run => [run.id, run])),
    })),
  )
}

function showOpen(work: Partial<BackgroundWork>) {
  give(work)
  render(<AgentPanel />)
  fireEvent.click(document.querySelector('.agent-panel-toggle') as Element)
}

const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent)
/**
 * The async variant also lets pending promises settle between timers, and `act` applies the state
 * changes that follow.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

const five = ['a', 'b', 'c', 'd', 'e'].map(name => teammateView(name))
/**
 * Made from an agent and turned into a command by its `task`; the leftover agent fields are why
 * the cast goes through `unknown`.
 */
const command = { ...agentView('make'), task: 'command', background: true } as unknown as ShellTaskView
const wakeup = { id: 'c1', kind: 'wakeup', prompt: 'Check', nextAt: now + 60_000 } as ConversationCron
const loop = { convId: 'chat', prompt: 'Check', asked: '', startedAt: 0 }

// A case without a second element expects no panel at all. In the first one, `b` is counted as an
// agent, as queued and as in the background, while the background command counts only as a
// command, and the run of another conversation isn't counted. Five idle teammates alone show
// nothing, since idle ones are listed only when something is lively; with a task they do show,
// because a team keeps even a finished list in view.
test.each<[Partial<BackgroundWork>, string?]>([
  [
    {
      workers: [agentView('a', { wait: true }), agentView('b', { status: 'queued', background: true }), command],
      runs: [runView('r', { status: 'paused' }), runView('other', { convId: 'elsewhere' })],
    },
    '1 个工作流已暂停 · 2 个子智能体在工作 · 1 个排队 · 1 个在后台 · 1 个命令在运行 · 1 个等你确认',
  ],
  [{ workers: five, tasks: [teamTask('1', 'completed')] }, '团队 5 人 · 都空闲 · 任务 1/1'],
  [{ workers: five }],
  [{ tasks: [teamTask('1', 'completed'), teamTask('2', 'pending')] }, '任务 1/2'],
  [{ tasks: [teamTask('1', 'completed')] }],
  [{ crons: [wakeup], loop }, '1 个定时 · 循环中 · 下次 今天 09:01'],
  [{ workers: [teammateView('a', { status: 'stopped', endedAt: now })] }, '队友都离开了团队'],
  [{ workers: [{ ...command, status: 'done', endedAt: now }] }, '后台任务都结束了'],
  [{ workers: [{ ...command, status: 'done', endedAt: now, background: false }] }],
  [{ runs: [runView('r', { status: 'done', endedAt: now })] }, '工作流结束了'],
])('case %# is summed up in one line, or not shown at all', (work, summary) => {
  // The panel stays closed here, so the toggle's text is the summary alone.
  give(work)
  render(<AgentPanel />)
  expect(textsOf('.agent-panel-toggle')).toEqual(summary ? [summary] : [])
})

test('agents stand under those that started them; what has ended leaves after 30 s, and the panel with the last', async () => {
  // Already 20 s old at the start, so it drops out 10 s later, well before the child that ended
  // just now.
  const parent = agentView('parent', { status: 'done', endedAt: now - 20_000 })
  const child = agentView('child', { parent: 'parent', status: 'failed', endedAt: now })
  showOpen({ workers: [child, parent, { ...command, status: 'failed', code: 2, startedAt: 1, endedAt: now }] })
  // Each row is read as its depth and its status text, so one comparison covers both the nesting
  // and the order.
  const rows = () =>
    [...document.querySelectorAll<HTMLElement>('.panel-row')].map(
      row => `${row.style.getPropertyValue('--depth')} ${row.querySelector('.panel-row-now')?.textContent}`,
    )
  expect(rows()).toEqual(['0 做完了', '1 没有做完', '0 退出码 2'])
  // The parent is now 49 s old and gone, the child 29 s and still listed. With its parent no
  // longer in the list, the child moves up from depth 1 to 0.
  await pass(29_000)
  expect(rows()).toEqual(['0 没有做完', '0 退出码 2'])
  // This brings the age to exactly 30 000 ms, which is no longer below the limit. The panel is
  // looked for only after one more second.
  await pass(1000)
  await pass(1000)
  expect(document.querySelector('.agent-panel')).toBeNull()
})

test('idle teammates beyond three fold away, but not the one that is being written to', async () => {
  const main = fakeBridge({ agentsMessage: () => true })
  // The busy agent is needed: without something at work or just ended, none of the idle teammates
  // would be listed. Being at work, it also sorts before them.
  showOpen({ workers: [...five, agentView('busy')] })
  expect(textsOf('.panel-row b, .agent-panel-more')).toEqual(['busy', 'a', 'b', 'c', '还有 2 个空闲的队友'])
  // Index 1 is `b`, as the busy agent offers no such button. Taken out of the foldable rows, `b`
  // leaves a, c, d and e; three of these stay, so only `e` folds away.
  fireEvent.click(screen.getAllByLabelText('给它发消息')[1] as Element)
  expect(textsOf('.panel-row b, .agent-panel-more')).toEqual(['busy', 'a', 'b', 'c', 'd', '还有 1 个空闲的队友'])
  fireEvent.change(document.activeElement as Element, { target: { value: 'Wake up' } })
  // The async `act` waits for the bridge's answer to the message, after which the box is expected
  // to close.
  await act(async () => void fireEvent.submit(screen.getByRole('textbox')))
  await pass(1000)
  expect([main.callsOf('agentsMessage'), screen.queryByRole('textbox')]).toEqual([[['chat', 'b', 'Wake up']], null])
})

test('half a message to a teammate waits until its box is opened again, and a double click interrupts one turn', async () => {
  const main = fakeBridge({ agentsInterrupt: () => true })
  showOpen({ workers: [teammateView('a', { status: 'running' })] })
  const write = () => fireEvent.click(screen.getByLabelText('给它发消息'))
  write()
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Mind the' } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' })
  await pass(1000)
  write()
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Mind the')
  // `detail` is the browser's click count, so 1 and 2 together stand for a double click.
  for (const detail of [1, 2]) fireEvent.click(screen.getByLabelText('打断这一轮（它留在团队里）'), { detail })
  expect(main.callsOf('agentsInterrupt')).toHaveLength(1)
})

test('Ctrl+T opens the panel with the task list and closes the list, only while there is one', () => {
  // `fireEvent` returns false when the default was prevented, so true here means that the panel
  // took the key.
  const press = () => !fireEvent.keyDown(window, { key: 'T', ctrlKey: true })
  const expanded = () => [...document.querySelectorAll('[aria-expanded]')].map(one => one.getAttribute('aria-expanded'))
  give({ workers: [agentView('a')] })
  render(<AgentPanel />)
  // Without tasks the key is left alone for others to handle.
  expect(press()).toBe(false)
  give({ tasks: [teamTask('1', 'completed'), teamTask('2', 'pending'), teamTask('3', 'pending', ['1', '2'])] })
  // The two values are the panel and, inside it, the task list: one press opens both, the next
  // closes the list and leaves the panel open.
  expect([press(), expanded()]).toEqual([true, ['true', 'true']])
  // Task 3 is blocked by 1 and 2, but only 2 is named, because 1 is completed.
  expect(textsOf('.team-task').at(-1)).toBe('#3Task 3等 #2')
  expect([press(), expanded()]).toEqual([true, ['true', 'false']])
})

test('a loop has one row, whether it waits or works; other timers are cancelled one by one', () => {
  const main = fakeBridge()
  showOpen({ crons: [wakeup], loop })
  // The wakeup belongs to the loop and gets no row of its own, so one row stands for both.
  expect(textsOf('.panel-row small')).toEqual(['循环 · c1'])
  // With no wakeup left the loop's row says that its turn is under way, and the reminder gets a
  // separate row.
  give({ crons: [{ ...wakeup, id: 'c2', kind: 'reminder' }], loop })
  expect(textsOf('.panel-row small')).toEqual(['提醒 · c2', '这一轮在做'])
  // The first label is matched by its beginning only, the second in full.
  for (const tip of [/^取消这个定时/, '停止循环']) fireEvent.click(screen.getByLabelText(tip))
  expect(main.asked.mock.calls).toEqual([
    ['cronDelete', { convId: 'chat', id: 'c2' }],
    ['cronStopLoop', 'chat'],
  ])
})
