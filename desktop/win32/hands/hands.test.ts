/*
 * Works real Windows programs with the keyboard, mouse and window list, then checks the outcome in
 * a saved file, in the window order or in what the accessibility calls tell. A window is opened,
 * found and brought to the front before keys are sent, as they go to whichever window has the
 * keyboard. The tests share one Input, and with it the mock that stands for the user's
 * interference. They run just where OWN_SCREEN is set, as they take over the desktop.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Point } from '../../api'
import { Mouse } from '../../hands/mouse'
import type { HelperWindow } from '../../hands/protocol'
import { focusedControl } from '../calls/accessibility'
import { openAutomation } from '../calls/automation'
import { startCom } from '../calls/com'
import { shownIn } from '../calls/contents'
import { type InputEvent, keyEvent, mouseEvent, moveEvent, send } from '../calls/input'
import { pointer } from '../calls/screen'
import { CallThread } from '../threads/thread'
import { waitAlone } from '../waiting'
import { Input } from './input'
import { WindowsKeyboard } from './keyboard'
import type { PasswordJobs } from './password-dialog.fixture'
import passwordDialog from './password-dialog.fixture?thread'
import { topLevels } from './top-levels'

/** Tests work the real mouse and keyboard: `OWN_SCREEN=1 DISPLAY=:9 node scripts/windows.mjs test desktop/win32/`. */
const hasOwnScreen = process.env.OWN_SCREEN !== undefined
/**
 * The controller isn't kept, so this signal never aborts; it fills the parameter that typing,
 * pressing and gliding take.
 */
const { signal } = new AbortController()

/**
 * The window is matched by the process id of the child, so this suits programs whose window
 * belongs to the very process that was started. The child is killed when the test finishes, passed
 * or not.
 */
async function openProgram(...command: [string, ...string[]]): Promise<HelperWindow> {
  const [program, ...args] = command
  const child = spawn(program, args, { stdio: 'ignore' })
  onTestFinished(() => void child.kill())
  return windowWhere(({ pid }) => pid === child.pid)
}

/**
 * The poll only waits, so the window is looked up once more for its value. It is in front when
 * this returns.
 */
async function windowWhere(isMeant: (win: HelperWindow) => boolean): Promise<HelperWindow> {
  const find = async () => (await topLevels.list()).find(isMeant)
  await expect.poll(find).toBeDefined()
  const found = (await find()) as HelperWindow
  await bringToFront(found)
  return found
}

/**
 * Focusing answers false when its patience runs out, so the result has to be checked before keys
 * are sent.
 */
const bringToFront = ({ hwnd }: HelperWindow) => expect.poll(() => topLevels.focus(hwnd)).toBe(true)

describe.runIf(hasOwnScreen)('in other programs', () => {
  const user = vi.fn()
  const input = new Input(user)
  const keyboard = new WindowsKeyboard(input)
  const mouse = new Mouse(input, keyboard)

  test('text of any script is typed exactly, whatever the locks, and shortcuts arrive', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'hands-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const file = join(folder, 'text.txt')
    // The byte order mark makes Notepad read the file as UTF-8 and save it so; the expected text
    // below therefore starts with the same mark.
    writeFileSync(file, '\ufeff')
    const notepad = await openProgram('notepad.exe', file)
    expect(notepad).toMatchObject({ cls: 'Notepad', exe: expect.stringMatching(/\\notepad\.exe$/i), admin: 0 })

    startCom()
    await expect.poll(() => [...focusedControl()][0]?.type).toBe('Edit') // it has begun to listen
    await keyboard.press(['capslock'], 1, signal)
    const text = '你好，世界！𠮷🙂 <"größer">\t%20+1\r\nSecond line '
    // Escape is a control character that has no writer, so it is the one counted as missed. The
    // rest has to arrive, also the characters made of two UTF-16 units.
    expect(await keyboard.type(`${text}\u001b`, signal)).toEqual({ missed: 1 })
    // Caps lock is on here. Left to itself it would turn Shift+A into "a" and B into "B", so the
    // expected "AAb" shows that the lock doesn't reach these presses.
    await keyboard.press(['shift', 'a'], 2, signal)
    await keyboard.press(['b'], 1, signal)
    await keyboard.press(['plus'], 1, signal)
    await keyboard.press(['capslock'], 1, signal)
    // Notepad handles keys in its own time, so each try saves again before it reads.
    const saved = async () => {
      await keyboard.press(['ctrl', 's'], 1, signal)
      return readFileSync(file, 'utf8')
    }
    await expect.poll(saved).toBe(`\ufeff${text}AAb+`)
    await expect(keyboard.press(['ctrl', 'nonsense'], 1, signal)).rejects.toThrow('no key "nonsense"')
  })

  test('windows are told top-most first, and a click reaches the upper one', async () => {
    const below = await openProgram('notepad.exe')
    const above = await openProgram('winver.exe')
    const order = (await topLevels.list()).map(({ hwnd }) => hwnd)
    expect(order.indexOf(above.hwnd)).toBeLessThan(order.indexOf(below.hwnd))
    // The point has to lie within both windows, as the same spot is asked again once the lower one
    // has come up.
    const middle = { x: above.x + 200, y: above.y + 100 }
    expect((await topLevels.at(middle))?.hwnd).toBe(above.hwnd)
    await bringToFront(below)
    expect((await topLevels.front())?.hwnd).toBe(below.hwnd)
    await expect.poll(async () => (await topLevels.at(middle))?.hwnd).toBe(below.hwnd)
  })

  test('typing ends when another program takes the keyboard', async () => {
    const notepad = await openProgram('notepad.exe')
    const other = await openProgram('winver.exe')
    await bringToFront(notepad)
    // The expectation is attached before the other window comes up, so the rejection is handled
    // whenever it arrives. 5000 letters keep the typing busy until then.
    const diverted = expect(keyboard.type('b'.repeat(5000), signal)).rejects.toThrow('another app took the keyboard')
    await bringToFront(other)
    await diverted
  })

  test('a password box and a button are known for what they are, to both of Windows’ ways', async () => {
    startCom()
    const automation = openAutomation()
    // Takes the first control that each of the two ways tells; the checks below want the same from
    // both.
    const focused = () => [focusedControl(), automation.focused()].map(([control]) => control)
    const dialog = new CallThread<PasswordJobs>(passwordDialog)
    // Not awaited yet: the call lasts until the dialog closes, which is why it runs on a thread of
    // its own.
    const asked = dialog.call('askPassword', 'bank.example')
    await windowWhere(({ title }) => title.includes('bank.example'))
    // Goes on from the user name to the password.
    await keyboard.press(['tab'], 1, signal)
    await expect.poll(focused).toMatchObject(Array(2).fill({ type: 'Edit', pw: true }))
    await keyboard.press(['escape'], 1, signal)
    await asked
    dialog.end()

    const buttons = ['立即支付', 'Later']
    const question = { owner: 0, title: 'Shop', message: 'Your order', buttons, default: 0, cancel: 1 }
    const answer = waitAlone('askQuestion', question)
    const shop = await windowWhere(({ title }) => title === 'Shop')
    await expect.poll(focused).toMatchObject(Array(2).fill({ name: '立即支付', pw: false }))
    // The control at the point comes first and what surrounds it after, with the window last.
    const [button, ...around] = automation.at({ x: shop.x + 200, y: shop.y + 86 })
    expect([button, around.at(-1)]).toMatchObject([{ name: 'Later', type: 'Button' }, { name: 'Shop' }])
    expect(shownIn(shop.hwnd).controls?.slice(1)).toMatchObject([
      { name: 'Your order', type: 'Text' },
      { name: '立即支付', type: 'Button', chosen: true },
      { name: 'Later', type: 'Button', chosen: false },
    ])
    await keyboard.press(['enter'], 1, signal)
    // Enter takes the default button, and the answer is its index in the list.
    expect(await answer).toBe(0)
  })

  // Clears the extra information by which our own events are told apart. In the 64-bit INPUT
  // structure the union starts at 8; that field follows 16 bytes into a key event, at 24, and 24
  // bytes into a mouse event, at 32.
  const unmarked = (event: InputEvent, mark: number) => {
    event.writeUInt32LE(0, mark)
    return event
  }
  test.each([
    ['a key', () => [unmarked(keyEvent(0x10, 0), 24), unmarked(keyEvent(0x10, 0, { up: true }), 24)]],
    ['the wheel', () => [unmarked(mouseEvent(0x800, undefined, 120), 32)]],
    ['a move', (from: Point) => [unmarked(moveEvent({ x: from.x + 40, y: from.y }), 32)]],
  ])('its own input is not the user’s, but %s is', async (_, theirs) => {
    const { x, y } = await openProgram('notepad.exe')
    user.mockClear()
    // Watching records this place as ours, so the move goes 40 pixels beside it: from 500 to 540,
    // say.
    const before = pointer()
    await input.watch()
    await keyboard.type('Ab字', signal)
    await mouse.glide({ x: x + 200, y: y + 200 }, 100, signal)
    expect(pointer()).toEqual({ x: x + 200, y: y + 200 })
    await mouse.button('left', 'click', 2, ['shift'])
    await mouse.scroll(0, 2, [], signal)
    expect(user).not.toHaveBeenCalled()
    send(...theirs(before))
    // The thread and the look at the pointer may both notice the same move, yet one report is due.
    await expect.poll(() => user).toHaveBeenCalledOnce()
  })
})
