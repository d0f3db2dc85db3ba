/*
 * Gives the overlay page typed access to the bridge object found on window.
 */
import type { overlayPage } from '../../shared/helper-pages/overlay'
import type { HelperBridge } from '../../shared/helper-pages/table'

export const bridge: HelperBridge<typeof overlayPage> = Reflect.get(window, 'tavrinOverlay')
