/*
 * Checks how frames find and steer windows, using practice windows that another thread opens in
 * place of the browser's. Each step builds on the state that the one before left. The results are
 * polled because the windows change in their own time.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { Rect } from '../api'
import * as windows from './calls/windows'
import { createFrames } from './frames'
import type { PracticeJobs } from './threads/practice-windows.fixture'
import script from './threads/practice-windows.fixture?thread'
import { CallThread } from './threads/thread'

/** Wine opens no windows without a display. */
const hasScreen = process.platform === 'win32' && (!process.env.WINEPREFIX || !!process.env.DISPLAY)

test.runIf(hasScreen)('the browser’s windows are found, hidden, placed and shown', async () => {
  const practice = new CallThread<PracticeJobs>(script)
  onTestFinished(() => practice.end())
  // The practice thread lives in this process, so its windows carry the same process id.
  const frames = createFrames(id => id === process.pid)
  const expectFrame = (id: string, overlay: boolean) =>
    frames.expect(id, { overlay, bare: overlay, size: { width: 500, height: 300 }, changed: () => {} })
  const [main, pill] = [expectFrame('main-id', false), expectFrame('pill-id', true)]
  // The overlay's window opens first, so the order can't decide which frame gets which. The id at
  // the end of this title marks it as the pill's.
  const second = await practice.call('open', '127.0.0.1/@open/pill-id')
  const first = await practice.call('open', 'Tavrin')
  await expect.poll(() => [main.handle, pill.handle]).toEqual([BigInt(first), BigInt(second)])
  await expect.poll(() => windows.placeOf(first)?.x).toBeLessThan(-10_000) // until its page has been drawn

  main.settle()
  const place: Rect = { x: 50, y: 60, width: 700, height: 500 }
  main.place(place)
  // Placing alone must not show the window.
  await expect.poll(() => [windows.isVisible(first), windows.placeOf(first)]).toEqual([false, place])
  main.show({ maximised: false })
  await expect.poll(() => windows.isVisible(first)).toBe(true)

  // This lies within the main window. The title bar takes the 30 pixels above it, so the point at
  // y 140 falls on the bar and the one at 160 on the page.
  const part: Rect = { x: 200, y: 150, width: 460, height: 52 }
  pill.place(part)
  pill.show({ maximised: false })
  // Even with the focus on the main window, the overlay has to stay above it.
  main.focus()
  // Where its title bar is, nothing of it takes the mouse.
  await expect
    .poll(() =>
      [
        { x: 210, y: 160 },
        { x: 210, y: 140 },
      ].map(windows.windowAt),
    )
    .toEqual([second, first])
  expect(pill.setSeen(false)).toBe(true)
  await expect.poll(() => windows.windowAt({ x: 210, y: 160 })).toBe(first)
  pill.setSeen(true)
  await expect.poll(() => windows.windowAt({ x: 210, y: 160 })).toBe(second)
  // Here the pill isn't hidden with setSeen(), yet the mouse must reach the window beneath.
  pill.setMouse('pass')
  await expect.poll(() => windows.windowAt({ x: 210, y: 160 })).toBe(first)
  main.hide()
  await expect.poll(() => windows.isVisible(first)).toBe(false)
  // At rest a window is minimised and not visible either, and the next show() must bring it back
  // at its old size.
  main.rest()
  await expect.poll(() => [windows.isVisible(first), windows.isMinimised(first)]).toEqual([false, true])
  main.show({ maximised: false })
  const { width, height } = place // in Wine, the window manager chooses where
  await expect
    .poll(() => [windows.isVisible(first), windows.placeOf(first)])
    .toEqual([true, expect.objectContaining({ width, height })])
})
