import type { MenuPlace } from '../api'

/** What the user asked for inside a frame: a menu, with the place counted from the window's corner, or a link. */
export type FrameReport = { menu: MenuPlace } | { open: string }
