/*
 * Exposes `capturePage` to the page as `window.tavrinCapture`, with calls going through the given
 * port.
 */
import { capturePage } from '../shared/helper-pages/capture'
import type { PagePort } from '../shared/page-port'
import { openHelperBridge } from './common/helper-bridge'

export default function openBridge(port: PagePort): void {
  openHelperBridge(port, 'tavrinCapture', capturePage)
}
