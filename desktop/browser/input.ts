/*
 * Turns mouse and key input into the protocol's input events for one page. Mouse events go
 * straight through until the session reports an intercepted drag; from then on, all but the wheel
 * become drag events carrying its data, until a drop ends it. Keys keep no state: keyNamed builds
 * one from a name, and sendKey sends it down or up.
 */
import type { Protocol } from 'devtools-protocol'
import type { KeyInput, MouseInput } from '../hidden/live-input'
import type { Session } from './devtools'

const mouseEvents = { move: 'mouseMoved', down: 'mousePressed', up: 'mouseReleased', wheel: 'mouseWheel' } as const

/** The mouse over a hidden page. What it drags, the system would carry; but the system knows nothing of that page. */
export class Mouse {
  /**
   * Set when the page starts a drag and cleared just before its drop. While it is null, events go
   * out as plain mouse events.
   */
  private carried: { data: Protocol.Input.DragData; hasEntered: boolean } | null = null

  constructor(private readonly session: Session) {
    session.on('Input.dragIntercepted', ({ data }) => {
      this.carried = { data, hasEntered: false }
    })
    session.tell('Input.setInterceptDrags', { enabled: true })
  }

  async send(event: MouseInput): Promise<void> {
    const { carried, session } = this
    if (!carried || event.type === 'wheel') return sendMouse(session, event)
    const { x, y, modifiers } = event
    const carry = (type: 'dragEnter' | 'dragOver' | 'drop') =>
      session.send('Input.dispatchDragEvent', { type, x, y, modifiers, data: carried.data })
    // Goes out once for each drag, ahead of its first dragOver.
    if (!carried.hasEntered) await carry('dragEnter')
    carried.hasEntered = true
    await carry('dragOver')
    // A move leaves the drag going. A release goes on to drop at the place that dragOver has just
    // named.
    if (event.type === 'move') return
    // Cleared before the wait, so that input arriving during the drop is no longer taken for part
    // of this drag.
    this.carried = null
    await carry('drop')
  }
}

async function sendMouse(session: Session, event: MouseInput): Promise<void> {
  const { type, x, y, buttons = 0, dx = 0, dy = 0, modifiers } = event
  const presses = type === 'down' || type === 'up'
  // Bit 1 of `buttons` is the left button: without a named button, a move with `buttons` 1 is sent
  // as 'left', one with 0 or 2 as 'none'.
  const button = (event.button ?? (presses || buttons & 1 ? 'left' : 'none')) as Protocol.Input.MouseButton
  const clickCount = event.clicks ?? (presses ? 1 : 0)
  const wheel = type === 'wheel' ? { deltaX: dx, deltaY: dy } : {}
  await session.send('Input.dispatchMouseEvent', {
    type: mouseEvents[type],
    x,
    y,
    button,
    buttons,
    clickCount,
    modifiers,
    ...wheel,
  })
}

export async function sendKey(session: Session, input: KeyInput, direction: 'down' | 'up'): Promise<void> {
  const { key, code, keyCode, text, modifiers, commands } = input
  const stroke = { key, code, windowsVirtualKeyCode: keyCode, modifiers }
  if (direction === 'up') return session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...stroke })
  // A key with text is a keyDown, which also types it. One without, such as ArrowLeft, is a
  // rawKeyDown.
  await session.send('Input.dispatchKeyEvent', { type: text ? 'keyDown' : 'rawKeyDown', text, commands, ...stroke })
  if (key === 'Escape') session.tell('Runtime.evaluate', { expression: letGo })
}

/** What Escape does in a browser's own window, whatever the page makes of the key. Many pages know no other way out. */
const letGo = 'document.exitPointerLock(); document.fullscreenElement && document.exitFullscreen()'

const namedKeys: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
}
const otherNames: Record<string, string> = {
  Left: 'ArrowLeft',
  Up: 'ArrowUp',
  Right: 'ArrowRight',
  Down: 'ArrowDown',
  Space: ' ',
}

/** The key called "Enter", "PageDown" or simply "a". */
export function keyNamed(name: string): KeyInput {
  const key = otherNames[name] ?? name
  const keyCode = namedKeys[key]
  if (keyCode) return { key, code: key, keyCode, text: key === 'Enter' ? '\r' : undefined }
  const upper = key.toUpperCase()
  // "a" gives KeyA and 65, "7" gives Digit7 and 55, a space gives Space and 32. Others, such as
  // "é", get an empty code and the key code 0, and count by their key and text alone.
  const code = /^[A-Z]$/.test(upper) ? `Key${upper}` : /^\d$/.test(key) ? `Digit${key}` : key === ' ' ? 'Space' : ''
  return { key, code, keyCode: code ? upper.charCodeAt(0) : 0, text: key }
}
