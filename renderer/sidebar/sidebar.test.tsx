/*
 * Renders the sidebar on a store filled by hand and a fake bridge, then works it with mouse,
 * keyboard and store changes. `show` sets conversations and projects and renders; the tests then
 * read the page, the store, `localStorage` and the list `saved`, which the bridge fills. The store
 * is shared by all tests, and `show` sets only some of its keys, so a test that changes others
 * puts them back itself. Expected words are the Chinese ones that the user sees.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentView } from '../../shared/agents'
import type { Conversation, ConversationIndexEntry } from '../../shared/chat/conversation'
import type { Project } from '../../shared/project'
import { settingsDefaults } from '../../shared/settings/settings'
import type { WorkflowRunView } from '../../shared/workflows'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { Sidebar } from './Sidebar'

let saved: Conversation[]

// The bridge pushes to whatever list `saved` holds at that moment, so a new list for each test is
// enough to start counting from zero. Projects opened in one test would still be open in the next
// if `localStorage` weren't cleared.
beforeEach(() => {
  localStorage.clear()
  saved = []
  fakeBridge({
    saveConv: (conversation: Conversation) => saved.push(conversation),
    cronList: () => ({ crons: [], loop: null }),
  })
})
// The tests search the whole document: rows left by one test would be counted in the next.
afterEach(cleanup)

/**
 * Dated now, so that it stands under the heading of today. With fake timers, "now" is the fake
 * clock, which therefore has to be set up before.
 */
const entry = (id: string, projectId?: string) =>
  ({ id, title: `Chat ${id}`, createdAt: 0, updatedAt: Date.now(), projectId }) as ConversationIndexEntry

/**
 * Each conversation goes into the index and, with no messages, into the cache. None is open, so no
 * project opens by itself at the start.
 */
function show(convs: ConversationIndexEntry[], projects: string[] = []) {
  setStoreState(() => ({
    convs,
    cache: Object.fromEntries(convs.map(conv => [conv.id, { ...conv, messages: [], folders: [] } as never])),
    currentId: null,
    streaming: {},
    settings: {
      ...settingsDefaults,
      projects: projects.map(
        id => ({ id, name: `Project ${id}`, color: '#c4633f', folders: [] as string[] }) as Project,
      ),
    },
  }))
  render(<Sidebar />)
}

/**
 * An input has no text content, so a row that is being renamed gives an empty string. Comparing
 * with a title thus also proves that the field is gone.
 */
const titles = () => [...document.querySelectorAll('.conv-open, .conv input')].map(row => row.textContent)

// The cases run on one conversation and build on each other: "Garden" from the first is the title
// that the next three must leave alone.
test('a new title counts when Enter or leaving ends the typing, not after Escape and not when it is empty', async () => {
  const cases: [typed: string, end: (field: HTMLElement) => void, title: string][] = [
    [' Garden ', field => fireEvent.keyDown(field, { key: 'Enter' }), 'Garden'],
    ['Kitchen', field => fireEvent.keyDown(field, { key: 'Escape' }), 'Garden'],
    ['Kitchen', field => fireEvent.keyDown(field, { key: 'Enter', isComposing: true }), 'Garden'],
    ['   ', field => fireEvent.blur(field), 'Garden'],
    ['Kitchen', field => fireEvent.blur(field), 'Kitchen'],
  ]
  show([entry('a')])
  for (const [typed, end, title] of cases) {
    fireEvent.doubleClick(document.querySelector('.conv-open') as Element)
    const field = screen.getByLabelText('重命名')
    fireEvent.change(field, { target: { value: typed } })
    await act(async () => end(field))
    // An Enter that belongs to an input method must not end the typing, so the field is still
    // there after that case. It is closed here, or the next double click would find no row to
    // rename.
    if (field.isConnected) fireEvent.keyDown(field, { key: 'Escape' })
    await waitFor(() => expect(titles()).toEqual([title]))
  }
  // Five cases, two saves: giving up, composing and an empty title write nothing.
  expect(saved.map(({ title, titleLocked }) => [title, titleLocked])).toEqual([
    ['Garden', true],
    ['Kitchen', true],
  ])

  // The title changes while the field is open and nothing is typed. Leaving the field must then
  // keep the new title and not save the old one over it, so the count stays at two.
  fireEvent.doubleClick(document.querySelector('.conv-open') as Element)
  act(() => setStoreState(({ convs }) => ({ convs: convs.map(one => ({ ...one, title: 'Found by the model' })) })))
  await act(async () => void fireEvent.blur(screen.getByLabelText('重命名')))
  expect([titles(), saved.length]).toEqual([['Found by the model'], 2])
})

test('a right click on a chat or a project opens its menu', async () => {
  show([entry('a')], ['p'])
  for (const [row, item] of [
    ['Chat a', '重命名'],
    ['Project p', '项目设置'],
  ] as const) {
    fireEvent.contextMenu(screen.getByText(row))
    await screen.findByRole('menuitem', { name: item })
  }
})

// The clock has to be fake before `show`, so that the entry's date and the sidebar's timers both
// follow it. Nothing in the store changes after that: the heading has to move on by time alone.
test('a list that is open overnight knows yesterday from today', () => {
  vi.useFakeTimers()
  show([entry('a')])
  const heading = () => document.querySelector('.sb-heading[data-flip]')?.textContent
  expect(heading()).toBe('今天')
  act(() => vi.advanceTimersByTime(24 * 3600_000))
  expect(heading()).toBe('昨天')
  vi.useRealTimers()
})

test('a project shows its first five conversations, opens with its conversation and stays open', () => {
  // Valid JSON, but not a list: reading it must give no open projects instead of failing.
  localStorage.setItem('zivel.projects.open', '"no list"')
  show([...Array.from({ length: 6 }, (_, i) => entry(String(i), 'p')), entry('loose')], ['p', 'q'])
  const open = () => screen.getByText('Project p').closest('button')?.getAttribute('aria-expanded')
  expect(open()).toBe('false')
  act(() => setStoreState(() => ({ currentId: '5' })))
  expect(open()).toBe('true')
  expect(localStorage.getItem('zivel.projects.open')).toBe('["p"]')
  // Five of the six in the project and the loose one make 6. Conversation "5" is the sixth, so
  // opening it opens the project but doesn't lengthen its list. Showing all gives 6 + 1 = 7.
  expect(titles()).toHaveLength(6)
  fireEvent.click(screen.getByText('显示全部 6 个'))
  expect(titles()).toHaveLength(7)
})

test('what the list says when it has nothing to show by date', () => {
  show([])
  screen.getByText('还没有对话')
  screen.getByText('新建项目，绑定一个文件夹')
  act(() => setStoreState(({ settings }) => ({ convs: [entry('a', 'p')], settings })))
  // Without this, two sidebars would stand in the page when the second one is searched.
  cleanup()
  show([entry('a', 'p')], ['p'])
  screen.getByText('其他对话都在项目里')
})

test('one Tab stop leads to the list, where arrow keys walk and Enter is a click', () => {
  show([entry('a'), entry('b', 'p'), entry('c')], ['p'])
  const list = screen.getByRole('navigation')
  const focused = () => document.activeElement?.textContent
  expect(list.tabIndex).toBe(0)
  act(() => list.focus())
  // Focus on the list itself goes on to its first row. The list then leaves the Tab order, so that
  // Shift+Tab from a row doesn't land on it again.
  expect([focused(), list.tabIndex]).toEqual(['Project p', -1])
  const press = (key: string) => fireEvent.keyDown(document.activeElement as Element, { key })
  press('ArrowDown')
  expect(focused()).toBe('Chat a')
  press('ArrowUp')
  press('ArrowRight')
  press('ArrowDown')
  expect(focused()).toBe('Chat b')
  // The rows are now Project p, Chat b, Chat a, Chat c. Two presses reach Chat c, and the third
  // has no row to go to and leaves the focus there.
  press('ArrowDown')
  press('ArrowDown')
  press('ArrowDown')
  expect(focused()).toBe('Chat c')
  // Walking over conversations doesn't open them.
  expect(getStoreState().currentId).toBe(null)
})

// Without Chat b the focus goes to Chat c, which followed it. Chat c is then the last, so the
// focus goes back to Chat a.
test('whoever deletes a chat goes on from the next one, or from the one before', async () => {
  show([entry('a'), entry('b'), entry('c')])
  for (const [gone, next] of [
    ['Chat b', 'Chat c'],
    ['Chat c', 'Chat a'],
  ] as const) {
    fireEvent.contextMenu(screen.getByText(gone))
    fireEvent.click(await screen.findByRole('menuitem', { name: '删除' }))
    await waitFor(() => expect(getStoreState().confirm).toBeTruthy())
    // The question waits in the store with its `resolve`; answering it there stands for the click
    // on the dialog's button.
    act(() => getStoreState().confirm?.resolve(true))
    await waitFor(() => expect(document.activeElement?.textContent).toBe(next))
    expect(titles()).not.toContain(gone)
  }
})

test('where it floats over the chat, it has the keyboard until Escape, and then gives it back', () => {
  show([entry('a')])
  setStoreState(() => ({ narrowPanel: true, sidebarOpen: false }))
  const field = document.body.appendChild(document.createElement('textarea'))
  field.focus()
  act(() => setStoreState(() => ({ sidebarOpen: true })))
  expect(document.activeElement?.className).toBe('sidebar')
  fireEvent.keyDown(document.activeElement as Element, { key: 'Escape' })
  expect(getStoreState().sidebarOpen).toBe(false)
  expect(document.activeElement).toBe(field)
  // `cleanup` removes what `render` made, not this field. The two store keys aren't set by `show`
  // either, so they are put back below.
  field.remove()
  setStoreState(() => ({ narrowPanel: false, sidebarOpen: true }))
})

test('a chat whose work in the background waits for the user is marked, and so is its closed project', () => {
  show([entry('a'), entry('b', 'p'), entry('c'), entry('d')], ['p'])
  const marked = () => screen.queryAllByLabelText('等你确认').map(dot => dot.parentElement?.textContent)
  expect(marked()).toEqual([])
  const agent = { id: 'agent', status: 'running' } as AgentView
  const run = { id: 'run', convId: 'c', status: 'running', asks: [{}] } as WorkflowRunView
  // Agents are listed by the id of their conversation, while a run names its own in `convId`. The
  // agent of `d` runs without waiting, so Chat d stays unmarked.
  act(() => setStoreState(() => ({ agentsLive: { b: [{ ...agent, wait: true }], d: [agent] }, workflows: { run } })))
  const told = (title: string) => `${title}需要你确认 · ${title}` // by a screen reader
  expect(marked()).toEqual(['Project p', told('Chat b'), told('Chat c')])
})
