import { useEffect } from 'react'
import { captureScreenshot } from '../composer'
import { letterOf } from '../kit/letter-of'
import { composerTextBus, getStoreState, isMac, openSettings, setPaletteOpen, startChat, toggleSidebar } from '../state'

/** The keys that work everywhere in the window. */
export function useShortcuts(): void {
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
}

/** Held with Ctrl, or Command on a Mac. `shift` absent: with and without it. */
const shortcuts: { key: string; shift?: boolean; run(): void }[] = [
  { key: 'n', shift: false, run: () => hasForm() || startChat() },
  { key: 'o', shift: true, run: () => hasForm() || startChat() },
  { key: 's', shift: true, run: () => void captureScreenshot() },
  { key: 'k', run: () => hasForm() || setPaletteOpen(!getStoreState().paletteOpen) },
  { key: 'b', run: () => toggleSidebar() },
  { key: ',', run: () => openSettings() },
]

/** Something waits for the user's words or answer, and another chat would take the keyboard from it. */
function hasForm(): boolean {
  const { projectEditor, schedulesOpen, editor, confirm } = getStoreState()
  return Boolean(projectEditor || schedulesOpen || editor || confirm)
}

function onKeyDown(event: KeyboardEvent): void {
  const held = isMac() ? event.metaKey : event.ctrlKey
  const key = letterOf(event)
  const shortcut =
    held &&
    !event.altKey &&
    shortcuts.find(({ key: own, shift = event.shiftKey }) => own === key && shift === event.shiftKey)
  if (shortcut) {
    event.preventDefault()
    shortcut.run()
  } else if (!held && !event.altKey && event.key.length === 1 && isFree(event)) {
    composerTextBus.emit()
  }
}

/** Whoever just begins to type means the message box, unless something else is in use. */
function isFree({ target, key }: KeyboardEvent): boolean {
  const { viewer, editor } = getStoreState()
  if (viewer !== null || editor !== null || document.querySelector('[data-layer]')) return false
  if (getSelection()?.isCollapsed === false) return false
  if (!(target instanceof HTMLElement)) return true
  if (key === ' ' && target.matches('button, a, summary, video, audio, [role="button"]')) return false // it is for them
  return !target.matches('input, textarea, select') && !target.isContentEditable
}
