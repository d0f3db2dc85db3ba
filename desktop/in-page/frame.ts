import type { FrameReport } from '../windows/frame-report'
import { previewHost } from '../wire/addresses'
import { swallowBrowserKeys } from './keys'
import { placeOf } from './place'

/**
 * Runs in frames, where other people's pages may be, in a world that those cannot see. It keeps the browser's own menu
 * and shortcuts away, and reports what the user asks for.
 */
export function start(report: (text: string) => void): void {
  if (self === top) return
  const tell = (message: FrameReport) => report(JSON.stringify(message))
  swallowBrowserKeys(
    () => 1,
    () => tell({ quit: true }),
  )
  addEventListener('contextmenu', event => {
    if (event.defaultPrevented || !event.isTrusted) return
    event.preventDefault()
    const { media, ...place } = placeOf(event, src => src) // pictures in here are out of the program's reach
    const menu = { ...place, x: event.screenX - screenX, y: event.screenY - screenY }
    // A menu that opened now would lose the keyboard to this frame, when the press that asked for it ends.
    if (event.buttons === 0) tell({ menu })
    else addEventListener('pointerup', () => tell({ menu }), { once: true, capture: true })
  })
  addEventListener('click', leadOutOfFrame, { capture: true })
  addEventListener('click', event => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !event.isTrusted || link?.protocol !== 'mailto:') return
    event.preventDefault()
    tell({ open: link.href })
  })
}

/**
 * A frame may not go to the web, so such a link asks for a window, whose address goes to the system's browser. The page
 * can still handle the click itself.
 */
function leadOutOfFrame(event: Event): void {
  const link = event
    .composedPath()
    .find((node): node is Element => node instanceof Element && node.matches(':any-link'))
  const href = link instanceof SVGAElement ? link.href.baseVal : link?.getAttribute('href')
  if (!href || !URL.canParse(href, document.baseURI)) return
  const { protocol, hostname } = new URL(href, document.baseURI)
  if (/^https?:$/.test(protocol) && !hostname.endsWith(`.${previewHost}`)) link?.setAttribute('target', '_blank')
}
