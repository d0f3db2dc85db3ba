/*
 * Tests the helper program that lists windows and sends keys and mouse input, on an X display of
 * its own with two terminals, a window that records mouse buttons, and a window manager. The
 * helper acts, xdotool plays the person at the machine, and what the terminals and the recorder
 * received is the evidence. One helper and one set of windows serve all tests, so text, focus and
 * window order carry over, and several tests compare with what was there before.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Helper } from '../main/computer/helper/helper'
import { type Display, openDisplay } from './program/display'
import { XApps } from './program/x-apps'

/**
 * The built binary is run, so it has to be built before these tests.
 */
const program = join(import.meta.dirname, '../dist/bin/tavrin-hands-linux-x64')
const helper = new Helper(() => program)
const user = vi.fn()
let display: Display
let apps: XApps
let notes: Awaited<ReturnType<XApps['terminal']>>
let other: typeof notes
let buttons: () => string[]

beforeAll(async () => {
  display = await openDisplay()
  // Set before anything is asked of the helper, so that a process started from here inherits this
  // display.
  vi.stubEnv('DISPLAY', display.name)
  apps = new XApps(display.name)
  buttons = await apps.recorder('400x300+900+500')
  // Other opens before Notes, which leaves Notes on top where the two overlap. The first test
  // counts on that.
  other = await apps.terminal('Other', '60x20+300+200')
  notes = await apps.terminal('Notes', '60x20+100+100')
  helper.on('user', user)
})
// Lifts whatever a test still holds, so that no pressed key or button reaches the next one.
afterEach(() => helper.ask('release'))
afterAll(async () => {
  await helper.stop()
  apps.close()
  await display.close()
})

/**
 * Splits at spaces, so no single argument may contain one.
 */
const xdotool = (words: string) => apps.run('xdotool', ...words.split(' '))
/**
 * Popups are left out because a menu bears the class of its app and could be taken for the window.
 */
const windowOf = async (name: string) => (await helper.windows()).find(({ cls, popup }) => cls === name && !popup)
/**
 * Asked again until the window is in front; a window not found yet is asked for as 0 and simply
 * tried again.
 */
const focus = (name: string) =>
  expect.poll(async () => helper.ask('focus', (await windowOf(name))?.hwnd ?? 0)).toMatchObject({ front: 1 })
/**
 * Text is percent-encoded for the request, so spaces, line breaks and percent signs in it arrive
 * as text.
 */
const type = (text: string) => helper.askWithin(40_000, 'type', encodeURIComponent(text))

test('windows are told top-most first, with their menus, and as the window manager hides and raises them', async () => {
  const names = async () => (await helper.windows()).filter(win => !win.ghost).map(win => win.cls || win.title)
  expect(await names()).toEqual(['Notes', 'Other', 'recorder'])
  expect(await windowOf('Notes')).toMatchObject({
    pid: notes.process.pid,
    exe: expect.stringMatching(/xterm$/),
    x: 100,
  })
  // This point lies within both terminals, so the answer shows which one is on top.
  expect((await helper.at({ x: 350, y: 250 }))?.cls).toBe('Notes')
  expect(await helper.at({ x: 5, y: 900 })).toBeUndefined()

  await xdotool(`windowminimize ${(await windowOf('Other'))?.hwnd}`)
  await expect.poll(() => windowOf('Other')).toMatchObject({ min: true })
  await focus('Other')
  expect((await helper.at({ x: 350, y: 250 }))?.cls).toBe('Other') // no longer on its way there

  await helper.ask('move', 500, 400, 0)
  await helper.ask('button', 'left', 'down', 1, 'ctrl') // its menu, which has no class
  // The menu is told under the class of the app it belongs to, and ahead of its windows.
  await expect.poll(async () => (await helper.windows())[0]).toMatchObject({ cls: 'Other', popup: true })
  // The button is still down. Away from the menu, the release after the test chooses no entry.
  await helper.ask('move', 5, 900, 0)
})

test('any text arrives as it is, whatever the locks and the layout, which are as before afterwards', async () => {
  const chinese = String.fromCodePoint(...Array.from({ length: 70 }, (_, i) => 0x4e00 + i * 7)) // more than free keys
  const text = `Hello, "World" <+%20> größer\t${chinese} 🙂\n`
  await focus('Notes')
  await xdotool('key Caps_Lock')
  // The escape character at the end is the one counted as missed, and it is absent from the text
  // expected below.
  expect(await type(`${text}\u001b`)).toMatchObject({ missed: 1 })
  await helper.ask('key', 'press', encodeURIComponent('shift+a'), 2)
  await helper.ask('key', 'press', 'plus', 1)
  await helper.ask('key', 'press', 'numpad7', 1)
  await expect(helper.ask('key', 'press', 'ctrl%2Bnonsense', 1)).rejects.toThrow('no key "nonsense"')
  await helper.ask('release')
  // Caps Lock is still on from before, so this x arrives as X and proves that the lock was put
  // back. The same command then turns it off. The tail is thus AA from shift+a twice, then +, 7
  // and X.
  await xdotool('key x Caps_Lock')
  await expect.poll(notes.typed).toBe(`${text}AA+7X`)
})

test('typing ends when it is released, and when another app takes the keyboard', async () => {
  await focus('Other')
  // The expectation is attached before the release, so the rejection finds a handler whenever it
  // comes. 5000 letters leave time to break in.
  const interrupted = expect(type('a'.repeat(5000))).rejects.toThrow('interrupted')
  await expect.poll(other.typed).toContain('a')
  await helper.ask('release')
  await interrupted

  const before = notes.typed()
  const diverted = expect(type('b'.repeat(5000))).rejects.toThrow('another app took the keyboard')
  await expect.poll(other.typed).toContain('b')
  await focus('Notes')
  await diverted
  // Shows that the helper can type again, and marks the end of what Notes received.
  await type('.')
  await expect.poll(() => notes.typed().slice(before.length)).toMatch(/^b?\.$/) // one may have been on its way
})

test('a menu of the desktop that has grabbed the keyboard is what is in front, and gets no repeated key', async () => {
  await focus('Notes')
  // The menu opened by the first press takes the keyboard, so the other 99 repetitions must not
  // follow.
  await expect(helper.ask('key', 'press', 'alt%2Bspace', 100)).rejects.toThrow('another app took the keyboard')
  expect(await helper.front()).toMatchObject({ exe: expect.stringMatching(/openbox$/), popup: true })
  await xdotool('key Escape')
  await expect.poll(async () => (await helper.front())?.cls).toBe('Notes')
})

test.each(['key shift', 'click 8', 'mousemove_relative 3 0', 'mousemove 20 950'])(
  'its own input is not the user’s, but "%s" through the same device is',
  async input => {
    await focus('Notes')
    // The mock is shared by all tests and may hold calls from earlier ones.
    user.mockClear()
    await helper.ask('watch', 'on')
    await type('Ab字')
    await helper.ask('move', 1000, 600, 100)
    await helper.ask('button', 'left', 'click', 2, 'shift')
    await helper.ask('scroll', 0, 2, '-')
    await helper.ask('move', 1599, 999, 60)
    // Typing, moving, clicking and scrolling by the helper itself must not have been reported; the
    // one xdotool command after it must be, exactly once.
    expect(user).not.toHaveBeenCalled()
    await xdotool(input)
    await expect.poll(() => user).toHaveBeenCalledOnce()
  },
)

test('a press goes where it was aimed, and what a killed helper held is lifted by the next', async () => {
  const before = buttons().length
  await helper.ask('move', 1001, 603, 0)
  // Moves the pointer away between aim and press. The press is still expected at 1001,603.
  await xdotool('mousemove 1100 700')
  await helper.ask('button', 'left', 'down', 1, 'shift')
  // Finds the helper among the children of this process by the path in its command line.
  const children = readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, 'utf8').trim().split(' ')
  const pid = children.find(child => readFileSync(`/proc/${child}/cmdline`, 'utf8').includes(program))
  // Listens before the kill, so the event can't slip by.
  const lost = new Promise<void>(resolve => helper.once('lost', resolve))
  process.kill(Number(pid), 'SIGKILL')
  await lost
  // Asking again brings up a new helper, which has to lift the button left down by the old one.
  await focus('Notes')
  await expect.poll(() => buttons().slice(before)).toEqual(['down 1 at 1001,603', 'up 1 at 1001,603'])
  // A small q shows that Shift was lifted as well; with it held, Q would arrive.
  await xdotool('key q')
  await expect.poll(notes.typed).toMatch(/q$/)
})

test('an edge that a window manager has added unseen is no part of the window', async () => {
  const whole = await windowOf('Notes')
  const extents = ['-f', '_NET_FRAME_EXTENTS', '32c', '-set', '_NET_FRAME_EXTENTS', '0,0,0,0'] // as if its title were one
  await apps.run('xprop', '-id', String(whole?.hwnd), ...extents)
  const seen = await windowOf('Notes')
  // With its extents set to zero, the title bar is an edge nobody declares. If 20 pixels are cut
  // off, the top moves down by 20 and the height shrinks by at least 20.
  const cut = (seen?.y ?? 0) - (whole?.y ?? 0)
  expect(cut).toBeGreaterThan(10)
  expect(seen?.h).toBeLessThanOrEqual((whole?.h ?? 0) - cut)
})

test('a toolbox is told from the real windows of its app', async () => {
  const toolbox = ['_NET_WM_WINDOW_TYPE', '_NET_WM_WINDOW_TYPE_UTILITY']
  await apps.run(
    'xprop',
    '-id',
    String((await windowOf('Other'))?.hwnd),
    '-f',
    '_NET_WM_WINDOW_TYPE',
    '32a',
    '-set',
    ...toolbox,
  )
  // A normal window has no such mark at all, rather than a false one.
  expect([(await windowOf('Other'))?.aside, (await windowOf('Notes'))?.aside]).toEqual([true, undefined])
})
