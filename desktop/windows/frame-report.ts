import type { MenuPlace } from '../api'

/** What the user asked for inside a frame: a menu, with the place counted from the window's corner, a link, or the end. */
export type FrameReport = { menu: MenuPlace } | { open: string } | { quit: true }
