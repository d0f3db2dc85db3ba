import type { FrameReport } from '../windows/frame-report'
import { swallowBrowserKeys } from './keys'
import { placeOf } from './place'

/**
 * Runs in frames, where other people's pages may be, in a world that those cannot see. It keeps the browser's own menu
 * and shortcuts away, and reports what the user asks for.
 */
export function start(report: (text: string) => void): void {
  if (self === top) return
  const tell = (message: FrameReport) => report(JSON.stringify(message))
  swallowBrowserKeys(() => 1)
  addEventListener('contextmenu', event => {
    if (event.defaultPrevented || !event.isTrusted) return
    event.preventDefault()
    const { media, ...place } = placeOf(event, src => src) // pictures in here are out of the program's reach
    const menu = { ...place, x: event.screenX - screenX, y: event.screenY - screenY }
    // A menu that opened now would lose the keyboard to this frame, when the press that asked for it ends.
    if (event.buttons === 0) tell({ menu })
    else addEventListener('pointerup', () => tell({ menu }), { once: true, capture: true })
  })
  addEventListener('click', event => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !event.isTrusted || link?.protocol !== 'mailto:') return
    event.preventDefault()
    tell({ open: link.href })
  })
}
