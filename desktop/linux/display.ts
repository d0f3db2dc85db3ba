import type { Pictures } from '../api'
import type { DisplayServer } from '../system/display'
import { createX11Frames } from './frames'
import { createX11Keys } from './keys'
import { createX11Screen } from './screen'
import { connectX11 } from './x11'

/** Null without an X server: Wayland has none of this, except for programs that it shows through X. */
export async function openDisplay(profile: string, pictures: Pictures): Promise<DisplayServer | null> {
  const x11 = await connectX11()
  if (!x11) return null
  return {
    frames: createX11Frames(x11, profile),
    keys: createX11Keys(x11),
    screen: await createX11Screen(x11, pictures),
    titleBar: 'page',
    seesAll: !process.env.WAYLAND_DISPLAY,
  }
}
