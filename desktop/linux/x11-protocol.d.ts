/** The part of the X11 client that we use. Requests without an answer report faults as the client's `error` event. */
declare module 'x11' {
  import type { EventEmitter } from 'node:events'

  // On failure only the error counts: `call` in x11.ts rejects with it and otherwise resolves with
  // the answer.
  type Callback<T> = (error: Error | null, answer: T) => void

  // One shape for all kinds of events, so a listener has to check the optional fields that its
  // kind carries.
  export interface Event {
    name: string
    wid: number
    /**
     * The property that changed, in events about properties; screen.ts compares it with the atoms
     * interned at the start.
     */
    atom?: number
    keycode?: number
    /** The window directly below. */
    aboveSibling?: number
    /**
     * True for windows such as menus, which ask the window manager to leave them alone.
     */
    overrideRedirect?: boolean
    width?: number
    height?: number
    /** Of a message from another program. */
    data?: number[]
    /** Of raw input: the key or button, and the device that it came from. */
    detail?: number
    sourceId?: number
  }
  export interface Client extends EventEmitter {
    on(name: 'event', fn: (event: Event) => void): this
    on(name: 'error', fn: (error: Error) => void): this
    on(name: 'end', fn: () => void): this
    atoms: Record<string, number>
    display: Display
    GetAtomName(atom: number, done: Callback<string>): void
    /**
     * Answers 0 when nobody owns the selection.
     */
    GetSelectionOwner(selection: number, done: Callback<number>): void
    /**
     * With onlyIfExists, an unknown name answers 0; without it, the name is created.
     */
    InternAtom(onlyIfExists: boolean, name: string, done: Callback<number>): void
    /**
     * Offset and length count in units of four bytes, so the 1024 in x11.ts reads at most 4096
     * bytes. Type 0 accepts any type.
     */
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Callback<{ data: Buffer; format: number }>,
    ): void
    ChangeProperty(mode: number, window: number, name: number, type: number, format: number, data: number[]): void
    /**
     * A new eventMask replaces the one this client had on the window, so all wanted flags must be
     * given together.
     */
    ChangeWindowAttributes(window: number, values: { eventMask?: number; overrideRedirect?: boolean }): void
    ConfigureWindow(
      window: number,
      values: { x?: number; y?: number; width?: number; height?: number; stackMode?: number },
    ): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SetInputFocus(window: number, revertTo: number): void
    SendClientMessage(to: number, about: number, type: number, format: number, data: number[], mask?: number): void
    /**
     * A callback for any type fits `never`, so the caller names the extension's interface, as
     * connectX11 does with Shape.
     */
    require(extension: string, done: Callback<never>): void
    QueryPointer(window: number, done: Callback<{ rootX: number; rootY: number; keyMask: number }>): void
    /**
     * Children come in stacking order, the lowest first.
     */
    QueryTree(window: number, done: Callback<{ parent: number; children: number[] }>): void
    GetWindowAttributes(window: number, done: Callback<{ klass: number; mapState: number }>): void
    GetGeometry(
      window: number,
      done: Callback<{ xPos: number; yPos: number; width: number; height: number; borderWidth: number }>,
    ): void
    /**
     * The child is the one of `to` that contains the point, or 0.
     */
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      done: Callback<{ child: number; destX: number; destY: number }>,
    ): void
    GetInputFocus(done: Callback<{ focus: number }>): void
    /**
     * One bit for each keycode, in 32 bytes.
     */
    QueryKeymap(done: Callback<Buffer>): void
    GetKeyboardMapping(firstCode: number, count: number, done: Callback<number[][]>): void
    ChangeKeyboardMapping(firstCode: number, symbolsPerCode: number, symbols: number[]): void
    GetPointerMapping(done: Callback<number[]>): void
    /**
     * The server refuses a rectangle that reaches beyond the screen; takePictures then leaves that
     * monitor out.
     */
    GetImage(
      format: number,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      done: Callback<{ data: Buffer }>,
    ): void
    /**
     * Only reserves a number on our side; the window exists once CreateWindow has used it.
     */
    AllocID(): number
    CreateWindow(window: number, parent: number, x: number, y: number, width: number, height: number): void
    /**
     * A refused grab is not an error: the answer is a status, 0 when granted.
     */
    GrabKeyboard(
      window: number,
      ownerEvents: number,
      time: number,
      pointerMode: number,
      keyboardMode: number,
      done: Callback<number>,
    ): void
    GrabKey(
      window: number,
      ownerEvents: boolean,
      modifiers: number,
      keycode: number,
      pointerMode: number,
      keyboardMode: number,
      done: Callback<unknown>,
    ): void
    /**
     * Keycode and modifiers stand in the opposite order to GrabKey. Both are numbers, so the
     * compiler does not notice a swap.
     */
    UngrabKey(window: number, keycode: number, modifiers: number): void
    SendEvent(to: number, propagate: boolean, mask: number, event: { name: string }): void
    terminate(): void
  }
  export interface Display {
    client: Client
    /** The bits of a window's id that its program may choose; the others tell which program that is. */
    resource_mask: number
    /**
     * Both bounds are inclusive: 8 to 255 would make 248 keycodes to ask GetKeyboardMapping for.
     */
    min_keycode: number
    max_keycode: number
    screen: { root: number; pixel_width: number; pixel_height: number }[]
  }
  // The client is returned at once, but its screens are known only when done is called.
  export function createClient(options: { display?: string }, done: Callback<Display>): Client
  // Single bits, to be joined with | into one mask.
  export const eventMask: {
    StructureNotify: number
    SubstructureNotify: number
    SubstructureRedirect: number
    PropertyChange: number
  }
}
