import type { Pictures } from '../api'
import type { DisplayServer } from '../system/display'
import { createFrames } from './frames'
import { createKeys } from './keys'
import { WindowsScreen } from './screen'

export const openDisplay = (pictures: Pictures): DisplayServer => ({
  frames: createFrames(),
  keys: createKeys(),
  screen: new WindowsScreen(pictures),
  titleBar: 'system', // the browser draws its own, and has no switch against it
  seesAll: true,
})
