import type { slidesPage } from '../../shared/helper-pages/slides'
import type { HelperBridge } from '../../shared/helper-pages/table'

export function bridge(): HelperBridge<typeof slidesPage> {
  return Reflect.get(window, 'tavrinSlides')
}

/** HTML or CSS in which the addresses of stored files are ones that this page can load. */
export function loadableIn(code: string): string {
  return code.replace(/zivel-file:\/\/att\/[\w.-]+/g, address => bridge().loadable(address))
}

/** The way back. A loadable address holds the key to the user's files, which must not get into a deck. */
export function storedIn(code: string): string {
  return code.replace(/http:\/\/[^\s"'<>()&]+/g, address => bridge().stored(address))
}
