/*
 * Checks the approval card as a user meets it: by Enter key, by click, and by what it shows before
 * an answer is given. The bridge to the main process is faked first, and only then is the card
 * loaded. The tests share a command request, a builder for waiting tool parts and a clock that
 * they move themselves, because the card tells deliberate presses from hasty ones by the time of
 * the event. Most answers land in a mock passed as onAnswer; the settings are looked at only where
 * programs are remembered.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { ApprovalRequest } from '../../../shared/tools/tool'
import { fakeBridge } from '../../../tests/fake-bridge'

const main = fakeBridge()
/**
 * A static import would be evaluated before fakeBridge has run; awaiting it here keeps the order.
 */
const { ApprovalCard } = await import('./ApprovalCard')
afterEach(cleanup)

const command: ApprovalRequest = { risk: 'command', title: '', detail: 'make test', cwd: '/desk' }
/**
 * The name stays run_command whatever the approval is about, since these tests vary only the
 * approval.
 */
const waiting = (id: string, approval: ApprovalRequest = command): ToolPart => ({
  type: 'tool',
  id,
  name: 'run_command',
  args: '{}',
  status: 'waiting',
  startedAt: 0,
  approval,
})

let now = 0
// Events take their time from the variable, so the pause between two presses is what a test says
// and not how fast the machine runs.
vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now)
/**
 * Moves the clock first, then presses where the focus is. The default of 1000 ms makes a press of
 * its own; a test that wants a hasty one passes less.
 */
const enter = ({ repeat = false, after = 1000 } = {}) => {
  now += after
  act(() => fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Enter', repeat }))
}

test('Enter answers the lowest card once, and nothing while the user is elsewhere', () => {
  const first = vi.fn()
  const second = vi.fn()
  render(
    <>
      <textarea data-testid="composer" />
      <section data-testid="thread" tabIndex={-1}>
        <ApprovalCard part={waiting('a')} onAnswer={first} />
        <ApprovalCard part={waiting('b')} onAnswer={second} />
      </section>
    </>,
  )
  // Finds the cards that show the Enter hint, by the id of their part. The hint has to agree with
  // what the key would do, so it is checked along with the answers.
  const hinted = () => screen.queryAllByText('Enter').map(hint => hint.closest<HTMLElement>('.approve')?.dataset.id)
  expect(hinted()).toEqual(['b'])
  act(() => screen.getByTestId('composer').focus())
  expect(hinted()).toEqual([])
  enter()
  expect(second).not.toHaveBeenCalled()
  act(() => screen.getByTestId('thread').focus()) // as a click into it does
  expect(hinted()).toEqual(['b'])
  // An element with data-layer stands for an open popover, which keeps Enter from the card below
  // it.
  const popover = document.body.appendChild(document.createElement('div'))
  popover.dataset.layer = ''
  enter()
  expect(second).not.toHaveBeenCalled()
  popover.remove()
  // A key that is held down repeats, and that must not count as consent.
  enter({ repeat: true })
  expect(second).not.toHaveBeenCalled()
  enter()
  enter()
  // The second press neither answers again nor moves up to the other card, whose mock stays
  // untouched.
  expect(second.mock.calls).toEqual([['allow']])
  expect(first).not.toHaveBeenCalled()
})

test('Enter brings a card into view that was scrolled away, and allows nothing that is not seen', () => {
  const answer = vi.fn()
  const { container } = render(<ApprovalCard part={waiting('a')} onAnswer={answer} />)
  container.style.overflowY = 'auto'
  const button = container.querySelector('.btn-primary') as Element
  const box = vi.spyOn(button, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 900, 80, 30))
  button.scrollIntoView = () => box.mockRestore()
  enter()
  expect(answer).not.toHaveBeenCalled()
  enter()
  expect(answer).toHaveBeenCalledWith('allow')
})

test('a payment can only be allowed once at a time, an empty call shows no arguments', () => {
  const pay: ApprovalRequest = { risk: 'browser', title: 'Buy', site: 'a.b', kind: 'pay', once: true }
  const { container, rerender } = render(<ApprovalCard part={waiting('a', pay)} />)
  // The hint sits inside the button, so its text runs on from the label. A button for the whole
  // session would appear between these two.
  expect(screen.queryAllByRole('button').map(button => button.textContent)).toEqual(['允许Enter', '拒绝'])
  const call: ApprovalRequest = { risk: 'mcp', title: 'Call', server: 'Files', detail: '{}' }
  rerender(<ApprovalCard part={waiting('a', call)} />)
  expect(container.querySelector('pre')).toBeNull()
})

test('pressing twice does not answer the next question, which nobody has read', () => {
  const [first, second] = [vi.fn(), vi.fn()]
  const { rerender } = render(<ApprovalCard key="a" part={waiting('a')} onAnswer={first} />)
  enter()
  // Another key mounts a new card with fresh state, so its own answered flag could not hold back
  // the hasty press.
  rerender(<ApprovalCard key="b" part={waiting('b')} onAnswer={second} />)
  enter({ after: 200 })
  // A detail of 2 marks the second click of a double click. None of the buttons may take it, not
  // even the one that refuses; a click with detail 1 then counts.
  for (const button of screen.getAllByRole('button')) fireEvent.click(button, { detail: 2 })
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 0])
  fireEvent.click(screen.getAllByRole('button')[0] as Element, { detail: 1 })
  expect(second).toHaveBeenCalledWith('allow')
})

test('a question hides neither signs that turn its text round nor that a change goes on', () => {
  const { container, rerender } = render(<ApprovalCard part={waiting('a', { ...command, detail: 'ls \u202e#' })} />)
  expect(container.querySelector('pre')?.textContent).toBe('ls <U+202E>#')
  rerender(<ApprovalCard part={waiting('a', { ...command, programs: ['core.fsmonitor = ./evil'] })} />)
  expect(screen.getByText(/core\.fsmonitor = \.\/evil$/)).toBeTruthy()
  // Of 250 added rows 200 are drawn. The 50 left over and the 30 that the last row already speaks
  // of make 80, in one closing row: 201 in all.
  const diff = [...Array(250).fill({ t: '+', s: 'x' }), { t: '@', s: '…还有 30 行' }]
  rerender(<ApprovalCard part={waiting('a', { risk: 'write', title: 'New', diff })} />)
  const rows = [...container.querySelectorAll('.diff > div')]
  expect([rows.length, rows.at(-1)?.textContent]).toEqual([201, '⋯还有 80 行'])
})

test('of a new letter, the page is shown that it becomes, and of one that was there what changes', async () => {
  Object.assign(main.answers, { showPage: () => 'zivel-preview://site/a.doc' })
  const page = { html: '<p>Dear Ada', path: '/desk/a.doc' }
  // An added line alone makes a new page, which opens as a page; a removed line makes a change,
  // which opens as source.
  const write = (t: '+' | '-'): ApprovalRequest => ({ risk: 'write', title: '', diff: [{ t, s: page.html }], page })
  const { unmount } = render(<ApprovalCard part={waiting('a', write('+'))} />)
  expect(await screen.findByTitle('预览')).toBeTruthy()
  expect(screen.queryByText(page.html)).toBeNull()
  fireEvent.click(screen.getByRole('radio', { name: '源码' }))
  expect(screen.getByText(page.html)).toBeTruthy()
  unmount()
  render(<ApprovalCard part={waiting('b', write('-'))} />)
  expect(screen.getByText(page.html)).toBeTruthy()
})

test.each<[ApprovalRequest, string]>([
  [command, '这个定时任务总是允许'],
  [{ risk: 'mcp', title: 'Call', server: 'Files' }, '这个定时任务总是允许'],
  [{ risk: 'browser', title: 'Send', site: 'a.b', kind: 'send' }, '这个定时任务总是允许'],
  [{ risk: 'budget', title: 'More' }, '这个定时任务总是允许'],
  [{ risk: 'browser', title: 'Buy', site: 'a.b', kind: 'pay', once: true }, '拒绝'],
])('in a scheduled run, the second answer to %j says that it lasts', (approval, second) => {
  // The task is what makes it a scheduled run. A payment still gets no lasting answer, so its
  // second button is the refusal.
  render(<ApprovalCard part={waiting('a', { ...approval, task: 'Morning news' })} />)
  expect(screen.getAllByRole('button')[1]?.textContent).toBe(second)
})

test('programs are allowed as far as the user says, and remembered when asked to', async () => {
  const { getStoreState, setStoreState } = await import('../../state')
  const app = (key: string) => ({ key, name: key, exe: `/${key}`, tier: 'full' as const, running: true })
  const access: ApprovalRequest = { risk: 'computer', kind: 'access', title: '', apps: [app('mail'), app('notes')] }
  const known = { key: 'notes', name: 'notes', tier: 'view' as const }
  setStoreState(() => ({ settings: { ...settingsDefaults, computer: { enabled: false, apps: [known] } } }))
  const onAnswer = vi.fn()
  const show = () => render(<ApprovalCard part={waiting('a', access)} onAnswer={onAnswer} />)
  // Each program has one radio of every label, so the index among equal labels is the row of the
  // program.
  const choose = (row: number, label: string) =>
    fireEvent.click(screen.getAllByRole('radio', { name: label })[row] as Element)

  const { unmount } = show()
  choose(0, '不允许')
  choose(1, '只能点')
  fireEvent.click(screen.getByRole('checkbox'))
  enter()
  expect(onAnswer.mock.calls).toEqual([['allow', { apps: [{ key: 'notes', tier: 'click' }] }]])
  const remembered = { key: 'notes', name: 'notes', tier: 'click', exe: '/notes' }
  // Notes was known at view and is replaced, not added twice; mail was refused and is missing.
  // Computer use stays off although a program was remembered.
  expect(getStoreState().settings?.computer).toEqual({ enabled: false, apps: [remembered] })
  unmount()

  show()
  for (const row of [0, 1]) choose(row, '不允许')
  expect(screen.getByRole('button', { name: /允许/ }).hasAttribute('disabled')).toBe(true)
})

test('the card says how much of a command is out of sight', () => {
  vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(1281)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(210)
  // 61 lines at 21 px make 1281 px. 10 of them fit into 210 px, which leaves 51 below.
  const detail = `ls${'\n'.repeat(60)}rm -rf ~`
  const { container } = render(<ApprovalCard part={waiting('a', { ...command, detail })} onAnswer={vi.fn()} />)
  const box = container.querySelector('pre') as HTMLElement
  expect(screen.getByText(/^下面还有 51 行/)).toBeDefined()
  // 1281 less 210: the very end, where the notice has to go.
  box.scrollTop = 1071
  fireEvent.scroll(box)
  expect(screen.queryByText(/^下面还有/)).toBeNull()
})

test.each([
  ['<p>Dear Ada', false],
  ['<p>Dear Ada<img alt=">" src=x onerror="document.body.innerHTML = 1">', true],
  ['<p>Dear Ada<iframe src="https://example.org"></iframe>', true],
])('of a page that a browser may show otherwise, the source is seen first: %s', (html, isSource) => {
  main.answers.showPage = () => 'zivel-preview://site/a.html'
  // Only an addition, so nothing but the html of the page can decide which form comes first. In
  // the second case a > inside an attribute must not be taken for the end of the tag.
  const diff = [{ t: '+' as const, s: 'the source' }]
  const approval: ApprovalRequest = { risk: 'write', title: '', created: true, diff, page: { html, path: '/a.html' } }
  render(<ApprovalCard part={waiting('a', approval)} />)
  expect(screen.queryByText('the source') !== null).toBe(isSource)
})
