import type { Pictures } from '../api'
import type { DisplayServer } from '../system/display'
import { createFrames } from './frames'
import { createKeys } from './keys'
import { createLight } from './light'
import { WindowsScreen } from './screen'

export function openDisplay(pictures: Pictures): DisplayServer {
  const screen = new WindowsScreen(pictures)
  return {
    frames: createFrames(),
    keys: createKeys(),
    screen,
    light: createLight(screen),
    titleBar: 'system', // the browser draws its own, and has no switch against it
    seesAll: true,
  }
}
