import type { Dialog } from '../../../shared/tools/risky-questions'

/** What the main process asks of a page, and hears from it. An element is named by its number in a snapshot. */
export interface PageAgent {
  /** The page as an outline of about `budget` characters. It numbers the elements. */
  snapshot(budget: number): PageSnapshot
  /** Scrolls the element into view. Null when it has gone. */
  locate(ref: number): ElementLocation | null
  /** The numbers of all links to an address, and of the buttons that ask for it. */
  linksTo(address: string): number[]
  /**
   * After a click into it: gives it the keyboard, and selects what typing is to replace. Where the click has opened
   * another field over it, that keeps the keyboard. False when it has gone.
   */
  prepareType(ref: number, append: boolean): boolean
  /** How many letters what has the keyboard takes, or takes besides those that it holds. Null: as many as there are. */
  roomFor(append: boolean): number | null
  /** Hands a text to an editor that takes no typed one as it is. False where it is to be typed. */
  paste(text: string): boolean
  hasSelection(): boolean
  /** Gives a field with a picker a whole value. False when it isn't one for this field, or there is no such field. */
  fill(ref: number, value: string): boolean
  /** What `choose` would choose. Null when there is no such option, or nobody could choose it. */
  optionFor(ref: number, value: string): string | null
  /** In a list of which several can be chosen, it adds the option or takes it away, and tells all that are chosen. */
  choose(ref: number, value: string): { ok: true; text: string; chosen?: string[] } | { ok: false; why: string }
  /**
   * By a part of the window's height, or, with a number other than 0, to that element. Tells what has moved: where the
   * page is at its end, a box in it may still go on. A PDF only the mouse wheel moves: tells where and how far to turn it.
   */
  scroll(direction: string, amount: number, ref: number): 'page' | 'box' | 'nothing' | 'gone' | (Point & { dy: number })
  /** Whether the words can be read on the page, whatever blanks and breaks stand between them. */
  find(text: string): boolean
  focused(): ElementLocation | null
  /** An element by its number, or the place under a title by its words. Null when it can't be seen now. */
  placeToDrop(to: string): (Point & { name: string }) | null
  /** Draws a ring around a place, for the user's eyes. Null takes it away. */
  mark(place: ElementPlace | null): void
}

export interface PageSnapshot {
  text: string
  /** Elements to act on, also those that the text had no room for. */
  refs: number
  url: string
  title: string
}

/** In the pixels of the page's window. */
export interface Point {
  x: number
  y: number
}

/** The point to click and the size of the box around it. */
export interface ElementPlace extends Point {
  w: number
  h: number
}

/** By what one tells whether a press pays, deletes or sends something. */
export interface PressFacts {
  form: FormFacts | null
  /** The choice that is marked in a field's list, which Enter presses. Empty where there is none. */
  byEnter: string
  /** What the press may answer. */
  dialog: Dialog | null
}

export interface ElementLocation extends ElementPlace, PressFacts {
  /** Empty when it has none; so is `type`. */
  role: string
  name: string
  tag: string
  type: string
  /** A link that only goes somewhere. */
  leadsAway: boolean
  /** The address that a press asks the site for. Empty where that isn't known. */
  leadsTo: string
  password: boolean
  /** A field, a button or a link where typed text goes nowhere. */
  readOnly: boolean
  /** One of a grid, which opens a field in its place. */
  isCell: boolean
  /** Enter in this field only searches, fills a cell, picks from a list or begins a new line. */
  staysByEnter: boolean
  /** In a notice about cookies, in which nothing is typed. */
  inNotice: boolean
  /** What shows when the mouse rests on it. */
  title: string
  /** The few of these facts that count for those who want no questions. */
  plain: PressFacts
  /** What lies on top of the point, if anything. */
  covered: string
}

export interface FormFacts {
  /** The element sends the form when it is pressed. */
  submits: boolean
  /** The form changes something where it is sent: one that only asks for a page is sent in its address. */
  posts: boolean
  /** It says that it only asks for a page. */
  gets: boolean
  search: boolean
  /** The form holds a password box. */
  password: boolean
  fields: number
  /** The name of the button that Enter in one of its fields presses. Empty when it has none. */
  button: string
}
