/*
 * Renders the side panel in a simulated DOM and checks how it shares the window, which view it
 * shows, how long its preview frames live and how downloads are named. The tests act through the
 * global store, the artifact registry and DOM events, then read back the store and the screen.
 * Because that state outlives a single test, the hooks set a known page and window width before it
 * and close the panel after it. Store changes under a mounted panel go through `act`, so that
 * React has rendered before the next line looks.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeBridge } from '../../tests/fake-bridge'
import { typedWord } from '../content/artifacts/keep-focus'
import { artifactRegistry } from '../content/artifacts/registry'
import { getStoreState, openArtifact, setStoreState, toggleSidebar } from '../state'
import { downloadName } from './ArtifactPanel'
import { SidePanel } from './SidePanel'
import { isNarrow, panelWidth } from './window-layout'

const page = { id: 'm:0:0:1', kind: 'html', title: 'Waves', code: '<p>', complete: true } as const

beforeEach(() => {
  fakeBridge({ setArtifact: () => true })
  localStorage.clear()
  // Room for three columns: 1240 - 268 for the sidebar - 320 for the panel leaves 652, more than
  // the 480 the chat needs.
  window.innerWidth = 1240
  artifactRegistry.set(page)
})
afterEach(() => {
  cleanup()
  setStoreState(() => ({ artifactId: null, narrowPanel: false, sidebarOpen: true }))
})

const panel = () => document.querySelector<HTMLElement>('.panel')
const width = () => panel()?.style.width
const view = () => screen.getByRole('radio', { checked: true }).textContent

test.each([
  [1068, 1068 - 268, false, '320px', 'just enough for sidebar, chat and panel'],
  [1067, 1067, true, '491px', 'too little: the sidebar makes room'],
  [700, 700, true, '320px', 'the panel keeps its least width even where the chat gets less than its own'],
])('%d px are shared out', (windowWidth, room, narrow, panelGets) => {
  // 1068 - 268 - 320 leaves exactly 480, which is still enough; one pixel less leaves 479.
  expect(isNarrow(windowWidth, 268, true)).toBe(narrow)
  // 46 % of 1068 is 491, but 800 - 480 allows only 320. At 1067 the limit is 587, so 491 stands.
  // At 700 the limit falls to 220, and the least width wins.
  expect(`${panelWidth(Math.round(windowWidth * 0.46), room)}px`).toBe(panelGets)
})

test('the sidebar goes where there is no room for three, and comes back as the user left it', () => {
  window.innerWidth = 1000
  render(<SidePanel />)
  act(() => openArtifact(page.id))
  expect(getStoreState()).toMatchObject({ narrowPanel: true, sidebarOpen: false })
  act(() => toggleSidebar())
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(getStoreState()).toMatchObject({ artifactId: null, narrowPanel: false, sidebarOpen: true })

  // This time the user closes the sidebar before the panel opens, so closing the panel must not
  // bring it back.
  act(() => toggleSidebar())
  act(() => openArtifact(page.id))
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(getStoreState().sidebarOpen).toBe(false)
})

test('the width follows the edge, within bounds, and is remembered', () => {
  const { unmount } = render(<SidePanel />)
  act(() => openArtifact(page.id))
  // 46 % of 1240 is 570, cut to 1240 - 268 - 480 = 492.
  expect(width()).toBe('492px')
  const edge = screen.getByRole('separator')
  // The loop runs once per letter of the string: five presses take off 160 px together.
  for (const _ of 'twice') fireEvent.keyDown(edge, { key: 'ArrowRight' })
  expect(width()).toBe('332px')
  fireEvent.pointerDown(edge, { button: 0, clientX: 900 })
  fireEvent.pointerMove(edge, { clientX: 2000 })
  expect(width()).toBe('320px')
  // The drag counts from where it began, not from the bound it ran into: 332 + (900 - 850) = 382.
  fireEvent.pointerMove(edge, { clientX: 850 })
  fireEvent.pointerUp(edge)
  unmount()
  render(<SidePanel />)
  expect(width()).toBe('382px')
})

test('code is seen growing, and its page once it is complete, unless the user has chosen', () => {
  render(<SidePanel />)
  const write = (id: string, complete: boolean) => act(() => artifactRegistry.set({ ...page, id, complete }))
  for (const [id, chosen] of [
    ['first', '预览'],
    ['second', '代码'],
  ] as const) {
    write(id, false)
    act(() => openArtifact(id))
    expect(view()).toBe('代码')
    // The tab is checked already; the click alone turns it into the user's choice.
    if (id === 'second') fireEvent.click(screen.getByText('代码'))
    write(id, true)
    expect(view()).toBe(chosen)
  }
})

test('a page stays loaded once something is typed into it, until it is refreshed or its chat is left', async () => {
  const { happyDOM } = window as unknown as { happyDOM: { settings: object } }
  Object.assign(happyDOM.settings, { enableIframePageLoading: true })
  window.zivel.loadable = () => 'about:blank'
  render(<SidePanel />)
  artifactRegistry.set({ ...page, id: 'other', title: 'Other' })
  const frame = (title: string) => waitFor(() => screen.getByTitle<HTMLIFrameElement>(title))
  const show = (id: string) => act(() => openArtifact(id))
  const leave = async () => {
    // Switches to the code, shows another artifact, closes the panel and comes back, so a frame
    // that is still the same was kept through all of that.
    fireEvent.click(screen.getAllByText('代码')[0] as HTMLElement)
    show('other')
    await frame('Other')
    fireEvent.keyDown(window, { key: 'Escape' })
    show(page.id)
  }
  show(page.id)
  const untouched = await frame('Waves')
  await leave()
  const typedInto = await frame('Waves')
  expect(typedInto).not.toBe(untouched)

  // `source` tells which frame the message came from.
  act(() => void dispatchEvent(new MessageEvent('message', { source: typedInto.contentWindow, data: typedWord })))
  // A change of theme must not replace the frame either.
  act(() => setStoreState(({ dark }) => ({ dark: !dark })))
  await leave()
  expect(await frame('Waves')).toBe(typedInto)
  expect(view()).toBe('预览')

  fireEvent.click(screen.getByRole('button', { name: '刷新预览' }))
  await waitFor(() => expect(typedInto.isConnected).toBe(false))
  const again = await frame('Waves')
  act(() => void dispatchEvent(new MessageEvent('message', { source: again.contentWindow, data: typedWord })))
  show('other')
  await frame('Other')
  expect(again.isConnected).toBe(true)
  act(() => setStoreState(() => ({ currentId: 'another chat' })))
  expect(again.isConnected).toBe(false)
})

test('an artifact that nobody knows closes the panel', () => {
  render(<SidePanel />)
  act(() => openArtifact('gone'))
  expect(getStoreState().artifactId).toBeNull()
  expect(panel()?.className).toBe('panel')
})

test.each([
  ['a/b: "c"  d', 'a_b_c_d.html'],
  ['', 'artifact.html'],
  ['x'.repeat(60), `${'x'.repeat(50)}.html`],
])('%j is saved as %s', (title, name) => {
  // A run of unsuitable characters shrinks to one underscore, an empty title gets a fallback, and
  // the cut to 50 leaves the ending whole.
  expect(downloadName({ title, kind: 'html' })).toBe(name)
})
