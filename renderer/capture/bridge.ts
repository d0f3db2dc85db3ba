/*
 * Gives typed access to the bridge object found on window.
 */
import type { capturePage } from '../../shared/helper-pages/capture'
import type { HelperBridge } from '../../shared/helper-pages/table'

export const bridge: HelperBridge<typeof capturePage> = Reflect.get(window, 'tavrinCapture')
