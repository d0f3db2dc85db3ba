/*
 * Hands out the studio window's bridge, typed by its page table.
 */
import type { studioPage } from '../../shared/helper-pages/studio'
import type { HelperBridge } from '../../shared/helper-pages/table'

export function bridge(): HelperBridge<typeof studioPage> {
  return Reflect.get(window, 'tavrinStudio')
}
