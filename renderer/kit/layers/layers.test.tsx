/*
 * Plays a menu, a dialog and a popover against the shared stack of layers, with focus, key and
 * press events on a drawn screen. The screen holds which layer is open, and the layers ask for a
 * change through their `onClose`. Most checks look at `document.activeElement` or at the classes
 * of a layer, since a closed layer may still be in the document.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { giveKeyboard } from './layers'
import { MenuPopover } from './Menu'
import { Modal } from './Modal'
import { Popover } from './Popover'

afterEach(cleanup)

const press = (key: string, options = {}) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key, ...options })
/**
 * The class is read from the dialog's parent, so a dialog that is still drawn but no longer `in`
 * counts as closed.
 */
const dialog = () => screen.queryByRole('dialog')?.parentElement?.classList.contains('in') ?? false

/** A button with a menu whose entry opens a dialog; in the dialog a button opens a popover. */
function Screen() {
  // Kept as state, not as a ref: storing the element draws the screen again, and the popover then
  // receives its anchor.
  const [anchor, setAnchor] = useState<Element | null>(null)
  const [inner, setInner] = useState<Element | null>(null)
  // One value for all three layers: 'popover' keeps the dialog open underneath, and closing the
  // popover goes back to 'dialog'.
  const [open, setOpen] = useState<'menu' | 'dialog' | 'popover' | null>(null)
  return (
    <>
      <button type="button" ref={setAnchor} onClick={() => setOpen('menu')}>
        more
      </button>
      <MenuPopover
        anchor={anchor}
        open={open === 'menu'}
        onClose={() => setOpen(null)}
        items={[
          { label: 'off', disabled: true },
          { label: 'rename', onClick: () => setOpen('dialog') },
        ]}
      />
      <Modal open={open === 'dialog' || open === 'popover'} onClose={() => setOpen(null)}>
        <h2>Rename</h2>
        <input autoFocus aria-label="name" />
        <button type="button" ref={setInner} onClick={() => setOpen('popover')}>
          colour
        </button>
      </Modal>
      <Popover anchor={inner} open={open === 'popover'} onClose={() => setOpen('dialog')}>
        <button type="button">red</button>
      </Popover>
    </>
  )
}

function openDialogFromMenu() {
  render(<Screen />)
  screen.getByText('more').focus()
  fireEvent.click(screen.getByText('more'))
  expect(document.activeElement?.textContent).toBe('rename') // the first entry that can be used
  fireEvent.click(screen.getByText('rename'))
  expect(screen.getByRole('dialog', { name: 'Rename' })).toBeTruthy()
}

test('Escape closes the topmost layer only, and each gives the focus back', () => {
  openDialogFromMenu()
  expect(document.activeElement).toBe(screen.getByLabelText('name'))
  screen.getByText('colour').focus()
  fireEvent.click(screen.getByText('colour'))

  // The popover is on top and takes the key in the capture phase, then stops it, so the listener
  // that closes dialogs does not get the same Escape.
  press('Escape')
  expect(dialog()).toBe(true)
  expect(document.activeElement?.textContent).toBe('colour')

  press('Escape', { isComposing: true })
  expect(dialog()).toBe(true)
  press('Escape')
  expect(dialog()).toBe(false)
  // The dialog was opened from a menu that is gone, so the menu's own button gets the focus.
  expect(document.activeElement?.textContent).toBe('more')
})

test('a dialog keeps the keyboard from what comes meanwhile, and passes it on when it closes', () => {
  render(<input aria-label="message" />)
  openDialogFromMenu()
  // With a layer open this moves no focus. It only replaces the opener remembered for the lowest
  // layer, here the dialog, which hands the focus there on closing.
  act(() => giveKeyboard(screen.getByLabelText('message')))
  expect(document.activeElement).toBe(screen.getByLabelText('name'))
  press('Escape')
  expect(document.activeElement).toBe(screen.getByLabelText('message'))
})

test('a menu closes when a shortcut takes the focus elsewhere, not when it goes to its own button', () => {
  render(
    <>
      <Screen />
      <input aria-label="message" />
    </>,
  )
  screen.getByText('more').focus()
  fireEvent.click(screen.getByText('more'))
  const menu = screen.getByText('rename').closest('[data-layer]')
  act(() => screen.getByText('more').focus())
  expect(menu?.classList.contains('closing')).toBe(false)
  // The focus has to start inside the menu again: a move closes it only if it leaves the panel,
  // and the step before had put the focus on the anchor.
  act(() => screen.getByText('rename').closest('button')?.focus())
  act(() => screen.getByLabelText('message').focus())
  expect(menu?.classList.contains('closing')).toBe(true)
  // Closing gives the focus back only if it is still in the panel or nowhere, so the field keeps
  // it.
  expect(document.activeElement).toBe(screen.getByLabelText('message'))
})

test('content of a dialog may keep Escape for itself', () => {
  openDialogFromMenu()
  // This listener sits on the field and runs before the dialog's, which waits on the window in the
  // bubble phase and ignores a key whose default is prevented.
  screen.getByLabelText('name').addEventListener('keydown', event => event.preventDefault())
  press('Escape')
  expect(dialog()).toBe(true)
})

test('a press outside closes what is on top, one layer of dialogs at a time', () => {
  openDialogFromMenu()
  const backdrop = screen.getByRole('dialog').parentElement as HTMLElement
  fireEvent.click(screen.getByText('colour'))
  fireEvent.mouseDown(screen.getByText('red'))
  expect(screen.getByText('red').closest('.closing')).toBeNull()
  // The press is outside the popover and on the backdrop at once. The popover closes, and the
  // dialog stays because one press has already closed something.
  fireEvent.mouseDown(backdrop)
  expect(screen.getByText('red').closest('.closing')).toBeTruthy()
  expect(dialog()).toBe(true)
  // A press inside the dialog's panel is not on the backdrop itself, so it closes nothing.
  fireEvent.mouseDown(screen.getByLabelText('name'))
  fireEvent.mouseDown(backdrop, { detail: 2 }) // of a double click that opened the dialog
  expect(dialog()).toBe(true)
  fireEvent.mouseDown(backdrop)
  expect(dialog()).toBe(false)
})
