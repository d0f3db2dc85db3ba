/*
 * Drives the confirm dialog, the command palette, the drop zone and the global shortcuts through
 * real DOM events and the real store. Only the bridge on `window` is replaced. The store lives as
 * long as the module, and `cleanup` merely unmounts components, so state passes from one test to
 * the next; each test has to set or undo what it depends on.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { askConfirm, composerFilesBus, composerTextBus, getStoreState, setPaletteOpen, setStoreState } from '../state'
import { CommandPalette } from './CommandPalette'
import { ConfirmDialog } from './ConfirmDialog'
import { DropZone } from './DropZone'
import { useShortcuts } from './shortcuts'

const invoke = vi.fn(async () => null)

beforeEach(() => {
  // The path is made from the file's name, so the folder "notes" becomes "/home/notes", which the
  // drop test looks for in the question.
  Object.assign(window, { zivel: { invoke, pathForFile: async (file: File) => `/home/${file.name}` } })
})
afterEach(cleanup)

test('a question is answered by its buttons, not by the press that led to it, and with no by Escape', async () => {
  render(<ConfirmDialog />)
  // Asking inside `act` means the dialog is drawn and has taken the focus when this returns. The
  // promise is handed out unawaited, because the test itself has to answer it.
  const ask = () => {
    let answer: Promise<boolean> | undefined
    act(() => {
      answer = askConfirm({ title: 'Delete?', okText: 'Delete' })
    })
    return answer
  }
  const first = ask()
  expect(document.activeElement?.textContent).toBe('Delete')
  fireEvent.click(screen.getByText('Delete'))
  expect(await first).toBe(true)

  // Neither a space on the focused button nor the second click of a double click may answer this
  // question. If one of them did, the promise would resolve to true before Escape is pressed.
  const second = ask()
  expect(document.activeElement?.textContent).toBe('Delete')
  const pressedAgain = fireEvent.keyDown(screen.getByText('Delete'), { key: ' ' })
  expect(pressedAgain).toBe(false) // else the browser makes a click of it
  fireEvent.click(screen.getByText('Delete'), { detail: 2 })
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(await second).toBe(false)
})

test('the palette finds conversations and actions, and runs the chosen one', () => {
  const convs = Array.from({ length: 10 }, (_, i) => ({ id: `c${i}`, title: `设置 ${i}`, updatedAt: 0 }))
  const spanish = { id: 'spanish', title: 'Señora Núñez', updatedAt: 0 }
  const chinese = { id: 'chinese', title: '用 Python读取 Excel表格', updatedAt: 0 }
  setStoreState(() => ({ convs: [...convs, spanish, chinese] as ConversationIndexEntry[] }))
  render(<CommandPalette />)
  act(() => setPaletteOpen(true))
  const input = screen.getByRole('combobox')
  const titles = () => screen.getAllByRole('option').map(option => option.querySelector('.ell')?.textContent)
  // Ten of the twelve conversations have this title, but without a query the palette lists only
  // the first eight.
  expect(titles().filter(title => title?.startsWith('设置'))).toHaveLength(8)
  // The palette must keep the list it had when it opened: the first row stays, and the Spanish and
  // Chinese titles are still found below although the store no longer holds them.
  act(() => setStoreState(() => ({ convs: convs.toReversed() as ConversationIndexEntry[] }))) // answers have come
  expect(titles()[0]).toBe('设置 0')

  fireEvent.change(input, { target: { value: 'NUNEZ' } })
  expect(titles()).toEqual([spanish.title])
  // Spaces in the title and in the query differ in each case, so the match has to ignore them, as
  // well as upper and lower case.
  for (const value of ['用python读', '用 Python 读取', 'excel 表格']) {
    fireEvent.change(input, { target: { value } })
    expect(titles()).toEqual([chinese.title])
  }
  // A query lifts the limit of eight: ten conversations and one action make eleven rows, and the
  // leading space does not count.
  fireEvent.change(input, { target: { value: ' 设置' } })
  expect(titles()).toEqual([...convs.map(({ title }) => title), '打开设置'])
  // One step up from the first of eleven rows and then eleven down ends on the last row, the
  // settings action, whether both ends wrap around or both hold.
  fireEvent.keyDown(input, { key: 'ArrowUp' })
  for (const _ of convs) fireEvent.keyDown(input, { key: 'ArrowDown' })
  fireEvent.keyDown(input, { key: 'ArrowDown' })
  // During composition Enter belongs to the input method, so it must not run the row.
  fireEvent.keyDown(input, { key: 'Enter', isComposing: true })
  expect(getStoreState().paletteOpen).toBe(true)
  fireEvent.keyDown(input, { key: 'Enter' })
  expect(getStoreState()).toMatchObject({ paletteOpen: false, settingsTab: 'general' })

  act(() => setPaletteOpen(true))
  fireEvent.change(screen.getByRole('combobox'), { target: { value: '新对话' } })
  fireEvent.keyDown(screen.getByRole('combobox'), { key: 'Enter' })
  expect(getStoreState().settingsTab).toBeNull() // they would hide the chat
})

test('dropped files go to the message box, folders are asked about, and open settings take nothing', async () => {
  const attached = vi.fn()
  const off = composerFilesBus.on(attached)
  // Both kinds yield a `File`, so only `isDirectory` tells a folder from a file.
  const entry = (name: string, isDirectory: boolean) => ({
    getAsFile: () => new File([], name),
    webkitGetAsEntry: () => ({ isDirectory }),
  })
  const dataTransfer = { types: ['Files'], items: [entry('a.txt', false), entry('notes', true), entry('b.txt', false)] }
  // A plain `Event` has no `dataTransfer`, so it is attached by hand. The result tells whether a
  // handler prevented the default.
  const drag = (name: string, target: Element = document.body) => {
    const event = Object.assign(new Event(name, { cancelable: true, bubbles: true }), { dataTransfer })
    act(() => void target.dispatchEvent(event))
    return event.defaultPrevented
  }
  setStoreState(() => ({ settings: { workspace: { folders: [] } } as never }))
  render(<DropZone />)

  // An element removed under the pointer never sends its `dragleave`. Merely counting enters and
  // leaves would give 1, 2, 1, then 2, 1 after the removal, and the zone would never go away.
  const message = document.body.appendChild(document.createElement('p'))
  drag('dragenter')
  drag('dragenter', message)
  drag('dragleave')
  expect(document.querySelector('.drop-zone.out')).toBeNull()
  message.remove() // as an answer that is being written does
  drag('dragenter')
  drag('dragleave')
  expect(document.querySelector('.drop-zone.out')).toBeTruthy()
  expect(drag('drop')).toBe(true)
  expect(attached.mock.calls[0]?.[0].map((file: File) => file.name)).toEqual(['a.txt', 'b.txt'])
  await vi.waitFor(() => expect(getStoreState().confirm?.message).toContain('/home/notes'))
  // A question left open in the store would make `hasForm` true and block Ctrl+K in the next test.
  getStoreState().confirm?.resolve(false)

  setStoreState(() => ({ settingsTab: 'general' }))
  // The drop is still prevented while settings are open, or the browser would handle the file
  // itself, but nothing more is attached.
  expect(drag('drop')).toBe(true)
  expect(attached).toHaveBeenCalledTimes(1)
  off()
})

test('shortcuts work on keyboards without Latin letters', () => {
  renderHook(useShortcuts)
  // `key` carries the Cyrillic or Hebrew letter, so the shortcut can only be found by `keyCode`:
  // 75 for K, 188 for the comma.
  fireEvent.keyDown(document.body, { key: 'л', keyCode: 75, ctrlKey: true })
  expect(getStoreState().paletteOpen).toBe(true)
  setPaletteOpen(false)
  fireEvent.keyDown(document.body, { key: 'ת', keyCode: 188, ctrlKey: true })
  expect(getStoreState().settingsTab).toBe('general')
})

test('what is typed anywhere goes to the message box, but a space to the button or player that has the focus', () => {
  renderHook(useShortcuts)
  setStoreState(() => ({ settingsTab: null }))
  const typing = vi.fn()
  const off = composerTextBus.on(typing)
  // A space presses a button or plays a video, while a letter means nothing to either and is
  // passed on. The mock is cleared so that each round counts from zero.
  for (const tag of ['button', 'video']) {
    const element = document.body.appendChild(document.createElement(tag))
    fireEvent.keyDown(element, { key: ' ' })
    expect(typing).not.toHaveBeenCalled()
    fireEvent.keyDown(element, { key: 'a' })
    expect(typing).toHaveBeenCalledTimes(1)
    typing.mockClear()
    element.remove()
  }
  off()
})
