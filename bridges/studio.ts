/*
 * Exposes `studioPage` to the page as `window.tavrinStudio`, with calls going through the given
 * port.
 */
import { studioPage } from '../shared/helper-pages/studio'
import type { PagePort } from '../shared/page-port'
import { openHelperBridge } from './common/helper-bridge'

export default function openBridge(port: PagePort): void {
  openHelperBridge(port, 'tavrinStudio', studioPage)
}
