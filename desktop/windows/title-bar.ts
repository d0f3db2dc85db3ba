/** How the page draws the window's own parts now. */
export interface TitleBarState {
  /** Colour of the signs on the buttons. */
  symbolColor: string
  height: number
  maximised: boolean
}

/** What the user takes hold of: the whole window, or the edges named by their directions, as "n" or "se". */
export type Grip = 'move' | `${'n' | 's' | ''}${'e' | 'w' | ''}`

/** A step of a drag. It begins with `start`. */
export interface Drag {
  grip: Grip
  start: boolean
  /** Where the pointer is on the screen. */
  x: number
  y: number
}
