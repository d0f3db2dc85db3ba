/*
 * Checks how calls of agent tools are drawn in a conversation: the line of a closed card, the run
 * inside an open one, questions that wait for the user, messages to a teammate, and the wording of
 * news from the background. Small builders make tool parts and runs, showCall draws them, and the
 * tests read the page mostly by class names. A fake bridge stands in for the main process and
 * records what was sent to it.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { AgentNoteView } from '../../shared/agents'
import { type MessagePart, type MessageVariant, newVariant, type ToolPart } from '../../shared/chat/conversation'
import type { ToolMeta } from '../../shared/tools/tool'
import { fakeBridge } from '../../tests/fake-bridge'
import { call, line, showCall } from '../conversation/card.fixture'
import { focusAgent, setStoreState } from '../state'
import { teammateView } from './agents.fixture'
import { agentNoteText, noticeText } from './notes/note-texts'

// Many checks search the whole document, so cards of the test before must be gone.
afterEach(cleanup)

/**
 * The cast lets a test name only the fields it needs.
 */
const card = (more: object) => ({ kind: 'agent', name: 'Survey', ...more }) as ToolMeta
/**
 * The run of an agent. Its id is used for rid as well, so two runs on one page need different ids
 * to be told apart.
 */
const run = (status: MessageVariant['status'], parts: MessagePart[] = [], id = 'run') => ({
  ...newVariant('model', 'Service'),
  id,
  rid: id,
  status,
  parts,
})
/**
 * A meta in more replaces this one whole; tests wrap theirs in card() to keep the name Survey.
 */
const agent = (more: Partial<ToolPart>) => call('agent', { prompt: 'Look' }, { meta: card({}), ...more })
const read = (id: string, more: Partial<ToolPart> = {}) => call('read_file', { path: 'a/notes.md' }, { id, ...more })
const said = (text: string): MessagePart => ({ type: 'text', text })
const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent)
/**
 * Takes the first head in the document, which is that of the outermost card.
 */
const openCard = () => fireEvent.click(document.querySelector('.tool-head') as Element)

// Each row holds a part, the three texts of its line, and the glimpse of what is going on, if
// there is one. The first row has arguments that break off inside a string: the description must
// be readable while the JSON is still coming in. A run that finished at 65,000 ms reads as 1
// minute 5 seconds.
test.each<[ToolPart, string[], string?]>([
  [
    call('agent', '{"description": "Count \\"all', { status: 'running' }),
    ['子智能体', 'Count "all', ''],
    '正在交代任务…',
  ],
  [
    agent({
      meta: card({ type: 'Explore', background: true }),
      sub: run('streaming', [read('1', { status: 'running' })]),
    }),
    ['探索', 'Survey', '后台'],
    '读取 notes.md',
  ],
  [
    agent({ sub: { ...run('done', [read('1'), read('2')]), finishedAt: 65_000 } }),
    ['子智能体', 'Survey', '2 步 · 1 分 5 秒'],
  ],
  [
    agent({ meta: card({ partial: true }), sub: { ...run('done', [read('1')]), finishedAt: 5000 } }),
    ['子智能体', 'Survey', '没有做完 · 1 步 · 5 秒'],
  ],
  [agent({ status: 'error', meta: card({ error: 'Stopped' }) }), ['子智能体', 'Survey', '已停止']],
  [agent({ sub: run('error') }), ['子智能体', 'Survey', '失败']],
  [call('send_message', { to: 'Main', message: 'Hi' }), ['发消息', '给主智能体', '']],
  [call('send_message', { to: 'x' }, { meta: card({ name: 'Main agent' }) }), ['发消息', '给主智能体', '']],
  [call('task_output', { task_id: 'b1', block: true }, { status: 'running' }), ['等后台任务', 'b1', '']],
  [call('task_update', { taskId: 2, owner: 'lead' }), ['分派任务', '#2 → 领队', '']],
  [call('task_update', { taskId: 2, owner: 'ann', status: 'completed' }), ['完成任务', '#2', '']],
])('the line of call %#', (part, expected, now) => {
  showCall(part)
  expect(line()).toEqual(expected)
  // A row without a third value demands that there is no glimpse at all.
  expect(textsOf('.tool-glimpse')).toEqual(now ? [now] : [])
})

test('an opened run shows each round with the message that began it, its steps and its own report', () => {
  // The resume flag marks a message that woke the agent again, so a second round begins with it.
  // "First." is then the report of the first round, while "Looking." has steps after it and stays
  // a remark.
  const woken: MessagePart = { type: 'steer', id: 's', text: 'More', at: 0, from: 'teammate "ann"', resume: true }
  showCall(agent({ sub: run('streaming', [said('Looking.'), read('1'), said('First.'), woken, said('Second')]) }))
  // A closed card does not even mount the run.
  expect(document.querySelector('.agent-run')).toBeNull()
  openCard()
  expect([...document.querySelectorAll('.agent-run > *')].map(({ className }) => className)).toEqual([
    'agent-task',
    'agent-said',
    'steps',
    'agent-report',
    'agent-mail',
    'agent-report',
  ])
  // Heading and message run together because textContent puts nothing between elements.
  expect(textsOf('.agent-mail')).toEqual(['队友「ann」发来的消息More'])
  expect(screen.getAllByLabelText('复制报告')).toHaveLength(1) // the second is still being written
})

test('a report stays one when the files that its agent changed are checked after it', () => {
  // A check sits between the two last texts. It must not count as a step that turns "All found."
  // into a mere remark: both texts belong to the report.
  const check = call('verify', {}, { id: 'v', meta: { kind: 'verify', ok: false, label: 'Broken' } as ToolMeta })
  showCall(agent({ sub: run('done', [said('Looking.'), read('1'), said('All found.'), check, said('Mended.')]) }))
  openCard()
  expect(textsOf('.agent-said').join().trim()).toBe('Looking.')
  expect(textsOf('.agent-report p')).toEqual(['All found.', 'Mended.'])
})

test('what an agent has made for the user is in sight as long as its card is closed', async () => {
  const made = (id: string, name: string) =>
    call('make_file', {}, { id, meta: { kind: 'file', name, src: 'zivel-file://a' } as ToolMeta })
  // Two of the three files have the same name. The closed card shows each name once, so two are
  // found, while the opened run lists all four calls.
  showCall(agent({ sub: run('done', [made('1', 'a.pdf'), read('2'), made('3', 'a.pdf'), made('4', 'b.pdf')]) }))
  expect(await screen.findAllByText(/^[ab]\.pdf$/)).toHaveLength(2)
  openCard()
  expect(document.querySelectorAll('.agent-run .tool')).toHaveLength(4)
})

test('a question deep inside holds the cards open, and is answered for its own agent, whatever ids the others use', () => {
  const main = fakeBridge()
  // Both children ask under the same call id, so only the id of the run can tell whose question is
  // answered.
  const asking = () =>
    call('run_command', {}, { id: 'call_0', status: 'waiting', approval: { risk: 'command', title: '' } })
  const child = (id: string) => agent({ id, status: 'running', sub: run('streaming', [asking()], id) })
  const { redraw } = showCall(agent({ sub: run('streaming', [child('one'), child('two')]) }))
  openCard()
  // The outer run asks nothing itself; its line reports the question of an agent inside it.
  expect(line()[2]).toBe('等待确认')
  // Only the outer card was clicked, so finding these buttons shows that the inner cards are held
  // open by their questions. The second button belongs to 'two', and the answer has to carry that
  // id.
  fireEvent.click(screen.getAllByText('拒绝')[1] as Element)
  expect(main.callsOf('approveTool')).toEqual([['two', 'call_0', 'deny', undefined]])

  // Once the questions are gone the card must not fall shut in front of the user.
  redraw(agent({ sub: run('done') }))
  expect(document.querySelector('.tool')?.className).toContain('open')
})

test('an agent’s question what its task may cost is in sight, and counts as answered only when it was', () => {
  fakeBridge()
  const asking = call(
    'budget_check',
    {},
    { id: 'asks', status: 'waiting', approval: { risk: 'budget', title: 'So much' } },
  )
  const { redraw } = showCall(agent({ status: 'running', sub: run('streaming', [read('1'), asking]) }))
  openCard()
  expect(screen.getByText('So much')).toBeTruthy()
  // The status is 'denied' both times and only the meta differs. With 'held' the card must not
  // speak of a choice by the user; with the other kind it must.
  const ended = (meta: ToolMeta) => agent({ sub: run('done', [{ ...asking, status: 'denied', meta }]) })
  redraw(ended({ kind: 'held' }))
  expect(screen.queryByText(/按你的选择/)).toBeNull()
  redraw(ended({ kind: 'other' }))
  expect(screen.getByText(/按你的选择/)).toBeTruthy()
})

test('asked for from the panel, an agent’s card opens with those around it, once', async () => {
  // The wish to see a card runs out with time, so the test moves the clock itself.
  vi.useFakeTimers()
  const nested = agent({ sub: run('done', [agent({ id: 'inner', sub: run('done', [said('Found.')]) })]) })
  showCall(nested)
  // The path leads from the outer card to the one sought, and both have to open for its report to
  // be in sight.
  await act(() => focusAgent({ path: ['call', 'inner'] }))
  expect(textsOf('.tool.open .sought .agent-report .md').join().trim()).toBe('Found.')
  // Three seconds later the same cards are drawn afresh and must stay closed: the wish was used up
  // and does not open them again.
  await act(() => vi.advanceTimersByTimeAsync(3000))
  cleanup()
  showCall(nested)
  expect(document.querySelector('.tool.open')).toBeNull()
  vi.useRealTimers()
})

test('a teammate takes messages while it is on the team; one that fails stays in the field', async () => {
  // An answer of false means that the message was not taken.
  const main = fakeBridge({ agentsMessage: () => false })
  // The card finds its teammate in the store by the id in its meta, 'a1', under the conversation
  // 'chat'. That is why the line says idle although the run is done.
  const present = (status: 'idle' | 'stopped') =>
    act(() => setStoreState(() => ({ agentsLive: { chat: [teammateView('a1', { status })] } })))
  showCall(call('agent', { name: 'ann', teammate: true }, { meta: card({ id: 'a1' }), sub: run('done') }))
  present('idle')
  expect(line()).toEqual(['队友', 'annSurvey', '空闲'])
  openCard()
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const send = () => act(async () => void fireEvent.submit(field))
  fireEvent.change(field, { target: { value: ' Go on ' } })
  await send()
  // The failed text stays exactly as typed, spaces included; only what is sent is trimmed.
  expect(field.value).toBe(' Go on ')
  main.answers.agentsMessage = () => true
  await send()
  // Index 1, because the failed attempt was recorded as well.
  expect([field.value, main.callsOf('agentsMessage')[1]]).toEqual(['', ['chat', 'a1', 'Go on']])
  // Off the team, the teammate can no longer be written to, so the field goes away.
  present('stopped')
  expect([line()[2], screen.queryByRole('textbox')]).toEqual(['离开了团队', null])
})

// Rows give only what differs from a workflow "a" that is done.
test.each<[Partial<AgentNoteView>, string]>([
  [{}, '工作流「a」做完了，结果已交给模型'],
  [{ partial: true }, '工作流「a」结束了，但有智能体没有做完；结果已交给模型'],
  [{ kind: 'stopped' }, '工作流「a」被停下了'],
  [{ kind: 'failed' }, '工作流「a」没有做完'],
])('the end of a workflow (%j) reads %s', (note, text) => {
  expect(agentNoteText({ agent: 'id', label: 'a', kind: 'done', task: 'workflow', ...note })).toBe(text)
})

// Notes that arrive together become one sentence. Three ended commands labelled a, a and b name
// "a" once, an exit code of null reads as a dash, and a single monitor event shows its own text.
// Fields left out are filled in below with the label "a" and the kind 'done'.
test.each<[Partial<AgentNoteView>[], string]>([
  [[{ task: 'monitor', kind: 'event', text: 'up' }], '监视「a」：up'],
  [[{ task: 'monitor' }], '监视有新动静：a'],
  [[{ task: 'command', kind: 'failed', code: null }], '后台命令「a」出错结束（退出码 —）'],
  [[{ task: 'command' }, { task: 'command' }, { task: 'command', label: 'b' }], '后台命令结束了：a、b'],
  [[{ kind: 'stopped', teammate: true }], '队友「a」被停下了'],
  [[{ kind: 'message' }], '子智能体发来消息：a'],
  [[{ kind: 'idle' }, { label: 'b' }], '后台的子智能体有结果了：a、b'],
  [[{ task: 'workflow' }], '后台任务有消息了：a'],
])('the news %j reads %s', (notes, text) => {
  expect(noticeText(notes.map(note => ({ agent: 'id', label: 'a', kind: 'done', ...note })))).toBe(text)
})
