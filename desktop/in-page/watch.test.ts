/*
 * Runs `watchWindow` without a browser: an `EventTarget` stands in for the window, and sizes and
 * timers are set by hand.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a page is told to be zoomed when the user zooms it, not while its window grows', async () => {
  vi.useFakeTimers()
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('navigator', { platform: '' })
  const become = (outerWidth: number, innerWidth: number, devicePixelRatio: number) => {
    for (const [name, value] of Object.entries({ outerWidth, innerWidth, devicePixelRatio })) vi.stubGlobal(name, value)
  }
  // Has to come before `watchWindow`, which notes the pixel ratio it starts with.
  become(1240, 1240, 1)
  const tell = vi.fn()
  const { watchWindow } = await import('./watch')
  watchWindow(tell)
  const zooms = () => tell.mock.calls.filter(([channel]) => channel === '@zoomed').map(([, zoom]) => zoom)

  become(1240, 1440, 1) // maximised, which the outer width doesn't know yet
  page.dispatchEvent(new Event('resize'))
  become(1440, 1440, 1)
  // Runs the check that follows half a second after the last resize. By then both widths are 1440,
  // so there is no zoom to tell.
  vi.advanceTimersByTime(5000)
  expect(zooms()).toEqual([])

  // 1440 / 1152 = 1.25. The pixel ratio changed as well, so this is told during the resize,
  // without the wait.
  become(1440, 1152, 1.25)
  page.dispatchEvent(new Event('resize'))
  expect(zooms()).toEqual([1.25])
})
