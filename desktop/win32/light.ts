/*
 * Passes light effects on to a thread that starts with the first effect and is kept for later
 * ones.
 */
import type { Light } from '../api'
import type { WindowsScreen } from './screen'
import type { ShiningJobs } from './threads/shining'
import script from './threads/shining?thread'
import { CallThread } from './threads/thread'

export function createLight(screen: WindowsScreen): Light {
  let thread: CallThread<ShiningJobs> | undefined
  const shining = () => (thread ??= new CallThread(script))
  return {
    surround(display, look) {
      if (display && look) {
        const { scale, bounds } = display
        // The thread draws in pixels, so the bounds are converted and the scale goes along.
        void shining().call('shine', { ...look, scale, area: screen.toPixels(bounds) })
      } else void thread?.call('shine', null)
    },
    // Here the point is in pixels already; it is converted just to find its display's scale.
    ripple(at, colour, count) {
      const { scale } = screen.nearest(screen.fromPixels(at))
      void shining().call('ripple', at, count, { colour, scale })
    },
  }
}
