/*
 * Runs the whole capture feature on a fake platform, from the requests of the main page to the
 * answers for the overlay pages. Each test sets up its own desk, starts a capture and moves fake
 * time on with pass(), because the code under test waits on timers and promises in turn. Overlays
 * are found as the windows that are not the main one, and the tests speak for their pages.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Display } from '../../desktop'
import { FakePlatform, type FakeWindow, picture } from '../../desktop/fake'
import { settingsDefaults } from '../../shared/settings/settings'
import type { Program } from '../shell'
import { CapturePictures } from '../shell/pages/capture-pictures'
import { setup } from '.'

const appDir = mkdtempSync(join(tmpdir(), 'capture-'))
mkdirSync(join(appDir, 'bridges'))
writeFileSync(join(appDir, 'bridges/capture.js'), '')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
afterAll(() => rmSync(appDir, { recursive: true }))

/**
 * The async variant also lets promise callbacks run between the timers. A plain advance would fire
 * a timer but not the steps that are chained to it.
 */
const pass = (ms = 1) => vi.advanceTimersByTimeAsync(ms)

function display(id: string, x: number, scale: number): Display {
  const bounds = { x, y: 0, width: 400, height: 300 }
  return { id, bounds, workArea: bounds, scale }
}

/** Two displays side by side; the right one is twice as fine, and has the pointer. */
async function desk() {
  const platform = new FakePlatform()
  platform.screen.all = [display('left', 0, 1), display('right', 400, 2)]
  platform.screen.at = { x: 500, y: 10 }
  const page = await platform.page()
  const window = page.window as FakeWindow
  window.show()
  const captures = new CapturePictures()
  setup({
    ...{ platform, appDir, captures, mainWindow: () => window },
    settings: { current: settingsDefaults } as Program['settings'],
    onMainWindowClosed: listener => window.on('closed', listener),
  })
  // The pair is only a type: the list is shorter once overlays are gone or a display was removed.
  // Tests that take it apart rely on the order of the displays, left before right.
  const overlays = () => platform.windows.all().filter(one => one !== window) as [FakeWindow, FakeWindow]
  const start = () => page.invoke('capture:start', { hideWindow: true })
  return { platform, page, window, captures, overlays, start }
}

test('a piece is cut in the pixels of its own display, and never from outside it', async () => {
  const { window, captures, overlays, start } = await desk()
  // First case: 400 units give 800 pixels, so 100x50 becomes 200x100, and x is 400 + 10 on the
  // whole desktop. Second: only 400 - 350 = 50 and 300 - 280 = 20 pixels remain inside. Third: the
  // corner is moved in to 399, 299 and the empty size raised to one pixel, while "from" keeps the
  // unclamped 400.
  const cases = [
    { on: 1, region: { x: 10, y: 20, w: 100, h: 50 }, width: 200, height: 100, x: 410 },
    { on: 0, region: { x: 350, y: 280, w: 100, h: 50 }, width: 50, height: 20, x: 350 },
    { on: 0, region: { x: 400, y: 300, w: 0, h: 0 }, width: 1, height: 1, x: 400 },
  ] as const
  for (const { on, region, x, ...size } of cases) {
    const result = start()
    await pass()
    expect(await start()).toEqual({ error: 'busy' })
    const [left, right] = overlays()
    // Both pages say that they are painted long before the 260 ms for the hidden main window are
    // over, so showing has to wait for the pictures.
    for (const { page } of overlays()) page.tell('capture:shown')
    await pass()
    expect([window.visible, left.visible]).toEqual([false, false]) // both would be in the picture
    await pass(260)
    expect([left.visible, left.focused, right.focused]).toEqual([true, false, true])
    expect(String.fromCharCode(...((await captures.answer('right')).body as Uint8Array))).toBe('jpeg 800x600')
    // The left page claims the selection although the pointer is on the right. From here on keys
    // belong to the left one, and the other page is told to reset.
    left.page.tell('capture:claim')
    expect([left, right].map(({ page }) => page.heardOn('capture:reset').length)).toEqual([0, 1])
    // The spies come after the claim, which focuses too; so just the focus that the right page
    // asks for is counted, and it must land on the left window.
    const focused = [left, right].map(overlay => vi.spyOn(overlay, 'focus'))
    right.page.tell('capture:focus') // the drag has ended there
    expect(focused.map(({ mock }) => mock.calls.length)).toEqual([1, 0])
    await overlays()[on].page.invoke('capture:finish', region)
    expect(await result).toMatchObject({ ...size, from: { ...region, x } })
    expect((await captures.answer('right')).status).toBe(404)
  }
})

type Desk = Awaited<ReturnType<typeof desk>>
const cancelled = { cancelled: true }
const refuse = () => Promise.reject(new Error('no'))
const copy = ({ overlays }: Desk) => overlays()[0].page.invoke('capture:finish', { x: 0, y: 0, w: 9, h: 9 }, 'copy')

// Each row has a name, the expected result, what happens while the overlays stand, and what is
// broken beforehand. A null in third place means that the capture ends by itself before any
// overlay is shown. The row without a picture expects no error code, since that differs between
// macOS and other systems.
test.each<[string, object, ((desk: Desk) => unknown) | null, ((desk: Desk) => unknown)?]>([
  ['Escape with no page that hears it', cancelled, ({ platform }) => platform.keys.press()],
  ['a closed overlay', cancelled, ({ overlays }) => overlays()[1].close()],
  ['a crashed page', cancelled, ({ overlays }) => overlays()[0].page.emit('gone', { reason: 'crashed' })],
  ['an unplugged display', cancelled, ({ platform: { screen } }) => screen.all.pop() && screen.emit('changed')],
  ['a copy', { copied: true, width: 9, height: 9 }, copy],
  ['a failed copy', { error: 'failed', message: 'no' }, copy, desk => (desk.platform.clipboard.writePicture = refuse)],
  ['a failed grab', { error: 'failed', message: 'no' }, null, ({ platform }) => (platform.screen.capture = refuse)],
  ['no picture', { message: 'no screen image' }, null, desk => (desk.platform.screen.capture = async () => new Map())],
  ['no window', { error: 'failed', message: 'no' }, null, ({ platform }) => (platform.windows.create = refuse)],
])('after %s the window is back, and no overlay is left', async (_, expected, meanwhile, before) => {
  const here = await desk()
  before?.(here)
  const result = here.start()
  // Longer than 260 ms before the grab plus 2500 ms of waiting for paint: no page reports here, so
  // the overlays come up by the time limit alone.
  await pass(3000)
  expect(here.overlays().map(overlay => overlay.visible)).toEqual(meanwhile ? [true, true] : [])
  await meanwhile?.(here)
  expect(await result).toMatchObject(expected)
  // The session gives Escape back when it ends, so a press now finds no taker.
  expect([here.overlays(), here.window.visible, here.platform.keys.press()]).toEqual([[], true, false])
})

test('a display without a picture is left alone; a capture ends with the main window', async () => {
  const { platform, window, overlays, start } = await desk()
  // The pointer is on the right display, whose overlay is dropped for want of a picture. Keys then
  // fall to the left overlay, and the drop must not count as a lost window, which would cancel the
  // capture.
  platform.screen.capture = async () => new Map([['left', picture({ width: 400, height: 300 })]])
  const result = start()
  await pass(3000)
  expect(overlays()).toMatchObject([{ bounds: { x: 0 }, visible: true, focused: true }])
  window.destroy()
  expect([await result, overlays()]).toEqual([cancelled, []])
})

test('prepared overlays wait for the capture, while the displays stay as they are and for 45 s', async () => {
  const { platform, page, overlays, start } = await desk()
  const prepare = () => page.invoke('capture:prepare').then(overlays)
  const [outdated] = await prepare()
  // Left pending on purpose: a prepared page gets its answer when its overlay is taken or
  // discarded. Here the changed layout discards it, and with no session the answer is null.
  const untaken = outdated.page.invoke('capture:info')
  platform.screen.all = [display('left', 0, 1.5)]
  const [first] = await prepare()
  expect([outdated.destroyed, await untaken]).toEqual([true, null])
  // 44 s is still within the limit, so the same overlay stays, and preparing again restarts the 45
  // s.
  await pass(44_000)
  expect(await prepare()).toEqual([first])
  await pass(45_000)
  expect(overlays()).toEqual([])

  const [waiting] = await prepare()
  const info = waiting.page.invoke('capture:info')
  await pass()
  void start()
  expect(await info).toMatchObject({ id: 'left', width: 400, scale: 1.5 })
  expect(overlays()).toEqual([waiting])
})
