/*
 * Exposes `slidesPage` to the page as `window.tavrinSlides`, with calls going through the given
 * port.
 */
import { slidesPage } from '../shared/helper-pages/slides'
import type { PagePort } from '../shared/page-port'
import { openHelperBridge } from './common/helper-bridge'

export default function openBridge(port: PagePort): void {
  openHelperBridge(port, 'tavrinSlides', slidesPage)
}
