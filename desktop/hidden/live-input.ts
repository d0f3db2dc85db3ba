/** A mouse event in the page's own pixels. */
export interface MouseInput {
  type: 'move' | 'down' | 'up' | 'wheel'
  x: number
  y: number
  button?: string
  /** All that are held down, as `MouseEvent.buttons`. */
  buttons?: number
  clicks?: number
  dx?: number
  dy?: number
  modifiers?: number
}
export interface KeyInput {
  key: string
  /** The key's place on the keyboard, as "KeyA". */
  code: string
  keyCode: number
  /** What it writes, if anything. */
  text?: string
  /** 1 Alt, 2 Control, 4 Meta, 8 Shift. */
  modifiers?: number
  /** What it does to the text, unless the page takes it. On a Mac the browser's menu says so, which a hidden page has not. */
  commands?: string[]
}

/** What the user does on a live picture, as it travels from the page that shows it. */
export type LiveInput = { page: string } & (
  | { kind: 'shown' }
  /** Places and distances are parts of the picture's size, as it may be drawn in any. */
  | { kind: 'mouse'; event: MouseInput }
  | { kind: 'key'; input: KeyInput; direction: 'down' | 'up' }
  /** Text that an input method is still working on. */
  | { kind: 'compose'; text: string }
  | { kind: 'text'; text: string }
  | { kind: 'copy'; cut: boolean }
  /** In a calendar or the like, for the field that it was opened for. */
  | { kind: 'picked'; value: string }
)

/** What has the focus in a page, in the words of screen readers. */
export interface LiveFocus {
  role: string
  name: string
  value: string
  /** By their ARIA names, such as "checked". */
  states: Record<string, string>
}
