/*
 * Opens real zenity dialogs in a session with its own bus, display and window manager, and checks
 * how AccessibleTree describes them. TopLevels tells which window is in front, and the tree finds
 * that window's controls over the bus. Answers are polled for, since a dialog can be in front
 * before it describes itself.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { HelperWindow } from '../../hands/protocol'
import { TestSession } from '../session.fixture'
import { connectX11, type X11 } from '../x11'
import { AccessibleTree } from './controls'
import { TopLevels } from './top-levels'

const session = new TestSession()
let x11: X11

beforeAll(async () => {
  await Promise.all([session.startBus(), session.startDisplay()])
  // Bus.open takes its address from process.env, so this has to come before a tree is opened.
  for (const [name, value] of Object.entries(session.env)) vi.stubEnv(name, value)
  await session.startWindowManager()
  x11 = (await connectX11()) as X11
})
afterAll(async () => {
  x11.client.terminate()
  await session.close()
  vi.unstubAllEnvs()
})

test('a button is known by its name, wherever its window is', async () => {
  const windows = await TopLevels.open(x11)
  session.start('zenity', ['--question', '--text=Sure?', '--ok-label=Empty Trash', '--width=400'])
  await vi.waitUntil(async () => (await windows.front())?.cls === 'Zenity')
  const tree = await AccessibleTree.open()
  const nameAt = async () => {
    const win = await windows.front()
    if (!win) return
    const point = { x: win.x + win.w - 60, y: win.y + win.h - 25 }
    return (await tree?.controlAt(win, point))?.el
  }
  await expect.poll(nameAt).toEqual({ name: 'Empty Trash', type: 'Button', kind: 'push button' })
})

test('a password box with the keyboard is known, and what else its dialog shows', async () => {
  const windows = await TopLevels.open(x11)
  session.start('zenity', ['--password', '--username', '--title=Bank'])
  await vi.waitUntil(async () => (await windows.front())?.title === 'Bank')
  const bank = (await windows.front()) as HelperWindow
  const tree = await AccessibleTree.open()
  const focused = async () => (await tree?.focusedIn(bank))?.el
  await expect.poll(focused).toMatchObject({ type: 'Edit' })
  // Tab moves the keyboard from the user name to the password, whose role 'password text' sets pw.
  session.start('xdotool', ['key', 'Tab'])
  await expect.poll(focused).toMatchObject({ type: 'Edit', pw: true })
  // a busy dialog answers late, and what hasn't answered in time is left out
  const shown = async () => (await tree?.shownIn(bank))?.controls
  // Length and order must match too: outer things come first, as the tree is walked level by
  // level. What has neither a name nor a known role is left out.
  await expect
    .poll(shown)
    .toMatchObject([
      { name: 'Bank', type: 'Window' },
      { type: 'ListItem' },
      ...['Type your username and password', 'Username:', 'Password:'].map(name => ({ name, type: 'Text' })),
      { type: 'Edit' },
      { type: 'Edit', pw: true },
      { name: 'Cancel', type: 'Button', key: 'c', chosen: false },
      { name: 'OK', type: 'Button', key: 'o', chosen: true },
    ])
})
