/*
 * Checks the fake platform itself, once for which pages may ask on a channel and hear a broadcast,
 * and once for the order of quitting.
 */
import { expect, test } from 'vitest'
import { FakePlatform } from './index'

test('a page asks only what its kind may', async () => {
  const platform = new FakePlatform()
  platform.channels.handle('double', (_from, n: number) => n * 2)
  const [main, overlay] = [await platform.page(), await platform.page('overlay')]
  expect(await main.invoke('double', 4)).toBe(8)
  await expect(overlay.invoke('double', 4)).rejects.toThrow('double')
  platform.channels.broadcast('news', 1)
  // One message came, with the single argument 1, hence the list within a list.
  expect(overlay.heardOn('news')).toEqual([[1]])
})

test('quitting closes the windows and waits for what is handed to it', async () => {
  const { app, windows } = new FakePlatform()
  let saved = false
  const window = await windows.create({ kind: 'main', address: '', bridge: '', title: '', background: '' })
  window.on('close', event => event.preventDefault())
  window.close()
  expect(window.destroyed).toBe(false)
  app.on('quitting', ({ wait }) =>
    wait(
      Promise.resolve().then(() => {
        saved = true
      }),
    ),
  )
  // Quitting destroys windows without raising `close`, so the listener that held the window back
  // above cannot keep it now.
  app.quit()
  // The exit code is set only after the promise given to `wait` has settled, so it has to be
  // polled for.
  await expect.poll(() => app.exited).toBe(0)
  expect([saved, window.destroyed]).toEqual([true, true])
})
