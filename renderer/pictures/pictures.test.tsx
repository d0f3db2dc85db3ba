/*
 * These tests run the marking and viewing of pictures against a faked bridge: `main.answers` holds
 * what the main process would reply. They open the viewer and the editor through the shared store,
 * act on the screen as a user would, then check the store, the toasts or the screen. Answers stay
 * in place between tests, so a test that reads a picture sets its own `readFile` first.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../tests/fake-bridge'
import { composerAttachBus, getStoreState, openImageEditor, openImageViewer } from '../state'
import { ImageMarkEditor } from './ImageMarkEditor'
import { ImageViewer } from './ImageViewer'
import { MarkLayer } from './mark-layer'

const main = fakeBridge()
// The store outlives a test, so viewer and editor are closed here as well as unmounted; otherwise
// the next test would start with one of them open.
afterEach(() => {
  cleanup()
  openImageViewer(null)
  openImageEditor(null)
})

test('of many changes the last 29 can be undone, and a new one ends what could be redone', () => {
  const layer = new MarkLayer(100, 100)
  expect([layer.canUndo, layer.canRedo]).toEqual([false, false])
  // Each box is one change. After 35 of them 29 can be taken back, so the six oldest stay for
  // good.
  for (let i = 0; i < 35; i++) layer.addBox({ x: i, y: 0 }, { x: i + 9, y: 9 })
  let undone = 0
  for (; layer.canUndo; undone++) layer.undo()
  expect(undone).toBe(29)
  layer.redo()
  expect(layer.canRedo).toBe(true)
  // Clearing counts as a change too: it ends the redo that was just possible, and the undo after
  // it makes a redo possible again.
  layer.clear()
  expect(layer.canRedo).toBe(false)
  layer.undo()
  expect(layer.canRedo).toBe(true)
})

test('the picture in the viewer goes into the message box, unless it can’t be read', async () => {
  const attached = vi.fn()
  const off = composerAttachBus.on(attached)
  Object.assign(main.answers, { readFile: () => null, saveAttachment: () => 'stored.jpg' })
  render(<ImageViewer />)
  act(() => openImageViewer('zivel-file://att/a.jpg'))
  fireEvent.click(screen.getByText('引用'))
  await waitFor(() => expect(getStoreState().toasts.at(-1)?.text).toBe('无法读取这张图片'))
  // After a failed read the viewer stays open, so the same button can be tried again below.
  expect(getStoreState().viewer).not.toBeNull()

  main.answers.readFile = () => new Uint8Array(7)
  fireEvent.click(screen.getByText('引用'))
  await waitFor(() => expect(getStoreState().viewer).toBeNull())
  // Comparing the whole list of calls also proves that the failed first click attached nothing;
  // the size 7 is the length of the array above.
  expect(attached.mock.calls).toEqual([
    [{ atts: [expect.objectContaining({ name: '参考图.jpg', file: 'stored.jpg', size: 7 })] }],
  ])
  off()
})

test('a picture that can’t be read closes the editor; letters are keys only outside of texts', async () => {
  // This read never ends, so the editor stays open without a picture while the keys are tried.
  main.answers.readFile = () => new Promise(() => {})
  render(<ImageMarkEditor />)
  act(() => openImageEditor('/a.png'))
  const tool = () => screen.getByRole('button', { pressed: true }).getAttribute('aria-label')
  const prompt = screen.getByRole('textbox')
  // The rows build on each other: R picks the box, E typed into the prompt leaves it, and E on the
  // slider, an input without text, picks the eraser.
  for (const [target, key, chosen] of [
    [document.body, 'r', '框选  R'],
    [prompt, 'e', '框选  R'],
    [screen.getByRole('slider'), 'e', '橡皮  E'],
  ] as const) {
    fireEvent.keyDown(target, { key })
    expect(tool()).toBe(chosen)
  }
  main.answers.readFile = () => null
  act(() => openImageEditor('/gone.png'))
  await waitFor(() => expect(getStoreState().editor).toBeNull())
})

test('what is to be changed is still there after a click beside the editor, until it is cancelled', () => {
  main.answers.readFile = () => new Promise(() => {})
  const prompt = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  const open = () => {
    // Unmounting first shows that the text is kept outside of the mounted editor.
    cleanup()
    render(<ImageMarkEditor />)
    act(() => openImageEditor('/a.png'))
  }
  open()
  fireEvent.change(prompt(), { target: { value: 'a white shirt' } })
  fireEvent.mouseDown(document.querySelector('.modal-root') ?? document.body)
  expect(getStoreState().editor).toBeNull()
  open()
  expect(prompt().value).toBe('a white shirt')
  fireEvent.click(screen.getByText('取消'))
  open()
  expect(prompt().value).toBe('')
})
