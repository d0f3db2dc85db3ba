/*
 * Exposes `overlayPage` to the page as `window.tavrinOverlay`, with calls going through the given
 * port.
 */
import { overlayPage } from '../shared/helper-pages/overlay'
import type { PagePort } from '../shared/page-port'
import { openHelperBridge } from './common/helper-bridge'

export default function openBridge(port: PagePort): void {
  openHelperBridge(port, 'tavrinOverlay', overlayPage)
}
