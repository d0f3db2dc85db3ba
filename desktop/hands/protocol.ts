/**
 * What "tavrin-hands" speaks, the small program that works mouse and keyboard. A request is a line of words: an id, a
 * command and its arguments. Free text is percent-encoded, and "-" stands for no modifiers. Replies and events are lines
 * of JSON. Points are pixels of the whole desktop.
 */
export interface HelperCommands {
  hello(): { dpi: number; admin: boolean }
  cursor(): { x: number; y: number }
  /** Top-most first. */
  wins(): { wins?: HelperWindow[] }
  /** The window that has the keyboard. */
  fore(): { win?: HelperWindow | undefined }
  /** The window that a click there would reach. */
  at(x: number, y: number): { win?: HelperWindow | undefined }
  focus(hwnd: number): { front: 0 | 1 }
  move(x: number, y: number, ms: number): void
  button(button: 'left' | 'right' | 'middle', mode: 'click' | 'down' | 'up', count: number, modifiers: string): void
  /** In notches; below zero is left, or up. */
  scroll(dx: number, dy: number, modifiers: string): void
  /** `missed`: characters that the keyboard can't produce. */
  type(text: string): Composed & { missed?: number }
  key(mode: 'press' | 'down' | 'up', combination: string, presses?: number): Composed
  /** The user's next own input is told by the event "user", once. */
  watch(on: 'on'): void
  /** Ends the input that is under way, and lets go of every key and button. */
  release(): void
}

export interface Composed {
  /** An input method that could not be switched off, and may have made other text of the keys. */
  composedBy?: string | undefined
}

export interface HelperWindow {
  hwnd: number
  pid: number
  /** Path of the program; may be empty. */
  exe: string
  cls: string
  title: string
  /** Windows: the description in the program's file. */
  desc: string
  x: number
  y: number
  w: number
  h: number
  /** Minimised, or on another workspace. */
  min: boolean
  /** Not really on the screen. */
  ghost: boolean
  /** The window's process has higher rights than ours, so the system refuses input to it. */
  admin: 0 | 1
  /** A menu or a tooltip: it can't be brought to the front. */
  popup?: boolean
  /** X11: a toolbox or the like, beside the app's real windows. A question that blocks them is none. */
  aside?: boolean
  /** What lies below shows through it. */
  glass?: boolean
  /** The pieces of a window that is no plain rectangle. Between them, what lies below shows through. */
  shape?: { x: number; y: number; width: number; height: number }[]
}

/** A second instance, started with "--uia", knows the controls inside windows, as far as their apps tell. */
export interface UiaAnswer {
  el?: UiaElement
  /** The element's ancestors, nearest first. */
  up?: UiaElement[]
  /** With "focused": what was copied is marked as a password, as their managers do. */
  secretCopied?: boolean
}

export interface UiaElement {
  name?: string
  /** By Windows' names: "Button", "MenuItem" … */
  type?: string
  /** The type in words for people. */
  kind?: string
  /** A password box. */
  pw?: boolean
  /** What stands in a text box of one line. */
  value?: string
  /** The letter that presses it, in a menu or with Alt. */
  key?: string
  /** Enter presses it, wherever in the window the keyboard is. */
  chosen?: boolean
}

/** What a window shows, or the menu that is open there. */
export interface UiaShown {
  controls?: UiaElement[]
  /** There are many more. */
  more?: boolean
}

export interface HelperReplyLine {
  id: number
  ok: boolean
  /** A short code, such as "blocked", or words for the model. */
  error?: string
}

export interface HelperEventLine {
  ev: string
}
