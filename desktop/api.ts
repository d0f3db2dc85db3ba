/**
 * What the desktop runtime offers to the rest of the program: its windows, pages and channels, and the desktop around
 * them.
 *
 * State is read at once from the last known state, which the runtime keeps fresh. What a desktop cannot do is false in
 * `Caps`; calls for it do nothing and answer null, false or an empty list.
 */
export interface Platform {
  caps: Caps
  app: App
  windows: Windows
  hidden: HiddenPages
  channels: Channels
  schemes: Schemes
  net: Net
  /** Address of a proxy on this computer that goes the way which `net` goes, for programs that we start. */
  proxyForPrograms: string
  shell: Shell
  dialogs: Dialogs
  tray: Tray
  notices: Notices
  clipboard: Clipboard
  pictures: Pictures
  screen: Screen
  keys: GlobalKeys
  light: Light
  power: Power
  secrets: Secrets
  theme: Theme
}

export interface StartOptions {
  /** What the user sees: in dialogs, notices and the task bar. */
  name: string
  appId: string
  version: string
  /** Path of a PNG. */
  icon: string
  /** Folder of all per-user data; the browser's files go into folders of their own below it. */
  root: string
  /** For tests: windows exist and answer as always, but no display is needed. */
  headless?: boolean
  log(...parts: unknown[]): void
}

/** Known before the platform has started. */
export interface Facts {
  platform: 'linux' | 'win32' | 'darwin'
  arch: string
  osRelease: string
  locale: string
  runtime: { name: string; version: string }
  /** Empty until the browser has answered. */
  engineVersion: string
  home: string
  appData: string
  downloads: string
  temp: string
  execPath: string
  packaged: boolean
  /** The packaged program, when it is one plain file. */
  archive: string | null
}

/** What this desktop can do. Ask it instead of the platform's name. */
export interface Caps {
  /** 'full': a hidden window is gone from the screen. */
  hide: 'full' | 'minimise'
  /** 'page': the window has no frame, and the runtime draws its buttons inside the page. */
  titleBar: 'page' | 'system'
  overlays: boolean
  screenPictures: boolean
  globalKeys: boolean
  tray: boolean
  notices: boolean
  secrets: boolean
  keepAwake: boolean
}

/** Light that lies over all windows and is in nobody's way. Nothing happens where windows can't be seen through. */
export interface Light {
  /** A soft light along the edges of a display; null puts it out. */
  surround(display: Display | null, look?: { colour: string; strength: number; breathes: boolean }): void
  /** Rings that spread from a point, which is given in pixels. Colours are written as "#d97a55". */
  ripple(at: Point, colour: string, count: number): void
}

/** Ends the subscription that returned it. */
export type Off = () => void

/** Listeners run in the order in which they were added. */
export interface Events<E> {
  on<K extends keyof E>(name: K, fn: (event: E[K]) => void): Off
}

/** An event that can be held back, until its listener returns. */
export interface Held {
  preventDefault(): void
}

/** In screen units, which are pixels only where the display's scale is 1. */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}

// The program

export interface AppEvents {
  secondStart: void
  /** macOS: a click on the icon in the dock. */
  activated: void
  /** Not raised while the program quits, nor when the browser has crashed. */
  allWindowsClosed: void
  /** Before any window closes. */
  quitAsked: Held
  /** All windows are gone. What is handed to `wait` gets ten seconds, all of it together. */
  quitting: { wait(work: Promise<unknown>): void }
  /** The user logs off or the computer shuts down. On Linux also when somebody ends the program by a signal. */
  systemEnding: void
}
export interface App extends Events<AppEvents> {
  /** `code`: what the process ends with, also when this try is held back and a later one goes through. */
  quit(code?: number): void
  /** At once: no events, no waiting. */
  exit(code: number): never
  /** Starts a program that lives on without this one; also a new copy of this one. */
  startProgram(path: string, args: string[], o?: { hidden?: boolean }): void
  /** The menu bar at the top of the screen on macOS; ignored elsewhere. */
  setMenu(items: MenuItem[] | null): void
  /** Ids of all processes of this program, the browser's among them: windows on the screen belong to those. */
  ownProcesses(): number[]
  /** How pages are drawn; "disabled_software" without a graphics card. */
  gpu(): Promise<string>
  /** False where the system refuses it to the program, as macOS may. */
  access(what: 'screen' | 'microphone'): Promise<boolean>
}

export interface MenuItem {
  label?: string
  separator?: boolean
  /** True unless given. */
  enabled?: boolean
  role?: string
  click?(): void
  items?: MenuItem[]
}

// Windows

export interface Windows {
  /** Resolves when the page's scripts have run and it hears what is sent. The window is not visible yet. */
  create(o: WindowOptions): Promise<AppWindow>
  all(): AppWindow[]
  focused(): AppWindow | null
}

export interface WindowOptions {
  /** "main", "capture", "overlay": channels go by it whom they trust. */
  kind: string
  /** As `app://zivel/index.html?dark=1`. */
  address: string
  /** Script text that leaves a function `bridge`. It gets the page's port before any script of the page runs. */
  bridge: string
  title: string
  background: string
  bounds?: Partial<Rect>
  minSize?: Size
  /** No frame, above everything, in no task bar, of a size that the user cannot change. */
  overlay?: { focusable: boolean }
}

export interface WindowEvents {
  /** The page has been drawn for the first time: showing the window now shows no empty one. */
  ready: void
  /** The user or `close` closes the window. Not raised by `destroy`, nor while the program quits. */
  close: Held
  /** `crashed`: it went with the browser. The next window gets a new one. */
  closed: { crashed: boolean }
  shown: void
  hidden: void
  focus: void
  blur: void
  resize: void
  move: void
}
export interface AppWindow extends Events<WindowEvents> {
  readonly page: Page
  readonly destroyed: boolean
  readonly visible: boolean
  readonly minimised: boolean
  readonly maximised: boolean
  readonly focused: boolean
  readonly bounds: Rect
  /** Where the window goes when it is no longer maximised. */
  readonly normalBounds: Rect
  readonly contentBounds: Rect
  /** On Linux the id of the X11 window, on Windows its handle. */
  readonly nativeHandle: bigint | null
  /** With the focus, unless told otherwise. */
  show(o?: { focus?: boolean; maximise?: boolean }): void
  /** The page works on, but is not drawn: like that of a minimised window, it finds itself hidden. */
  hide(): void
  /** Also brings a minimised window back. */
  focus(): void
  minimise(): void
  restore(): void
  maximise(): void
  raise(): void
  close(): void
  destroy(): void
  setBounds(bounds: Partial<Rect>): void
  /** Brings the bounds up to date. On a Mac, nothing tells that a window was moved. */
  locate(): Promise<void>
  setBackground(colour: string): void
  /** The buttons that the runtime draws; no effect on the system's own title bar. */
  setTitleBar(o: { color: string; symbolColor: string; height: number }): void
  /** Overlays only: 'pass' lets clicks through to what lies below. */
  setMouse(mouse: 'take' | 'pass'): void
  /** Overlays only: for a moment nothing of it is seen, or it is again. Answers false where that can't be done. */
  setSeen(seen: boolean): boolean
}

// Pages

export interface PageEvents {
  loadStarted: void
  loaded: void
  loadFailed: { code: string; text: string; address: string }
  navigated: { address: string; withinPage: boolean }
  titleChanged: string
  /** `canGoBack` and `canGoForward` are known a moment after a navigation. */
  historyChanged: void
  loadingChanged: boolean
  /** A hidden page whose browser died, or that closed itself, is destroyed by then. Not raised by `destroy`. */
  gone: { reason: 'crashed' | 'killed' | 'oom' | 'clean' }
  unresponsive: void
  bridgeFailed: Error
  console: { level: 'info' | 'warning' | 'error'; text: string; source: string; line: number }
  /** Hidden pages only. The user has pressed or written something in the live picture. */
  pressed: void
  downloadRefused: { name: string; address: string }
  /** Hidden pages only. It wants files from the user, who has pressed nothing. */
  filesRefused: void
  contextMenu: MenuPlace
}
/** The page of a window, or a hidden one. */
export interface Page extends Events<PageEvents> {
  readonly id: string
  readonly kind: string
  readonly window: AppWindow | null
  readonly destroyed: boolean
  readonly address: string
  readonly title: string
  readonly loading: boolean
  readonly canGoBack: boolean
  readonly canGoForward: boolean
  readonly zoomFactor: number
  /** False when nobody can hear it: the page has gone, or is between two loads. */
  send(channel: string, ...args: unknown[]): boolean
  /**
   * Rejects with the browser's name for the failure, `ERR_…`. "ERR_ABORTED" is no end: a download, or another load.
   * `early`: resolves as soon as the page begins to arrive.
   */
  load(address: string, o?: { early?: boolean }): Promise<void>
  /** `veil`: the old picture stays until the page says that it has painted. */
  reload(o?: { veil?: boolean }): Promise<void>
  back(): void
  forward(): void
  stop(): void
  /** Answers a copy of the script's value, waiting for it when it is a promise. `isolated`: unseen by the page. */
  run(script: string, o?: { isolated?: boolean; gesture?: boolean; timeoutMs?: number }): Promise<unknown>
  /** Works while the page is hidden. Answers an empty picture instead of failing. */
  capture(): Promise<Picture>
  edit(command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'): void
  copyPictureAt(x: number, y: number): Promise<void>
  /** Drawn inside the page. */
  popupMenu(items: MenuItem[], at: Point): void
}

/** Where the user asked for a menu, and what lies there. */
export interface MenuPlace extends Point {
  link?: string
  media?: { kind: 'image' | 'video' | 'audio'; src: string }
  editable: boolean
  can: Record<'undo' | 'redo' | 'cut' | 'copy' | 'paste', boolean>
  selection: string
}

// Hidden pages

export interface HiddenPages {
  open(o: HiddenOptions): Promise<HiddenPage>
  profile(o: ProfileOptions): Profile
}

export interface HiddenOptions {
  kind: string
  address?: string
  /** Only for pages of ours. */
  bridge?: string
  profile: ProfileOptions
  size: Size
  scale?: number
  transparent?: boolean
  /** True unless given. */
  images?: boolean
  popups?: 'refuse' | 'sameTab'
  /** The page may not navigate away. */
  stayOn?: boolean
  /** Scripts for the page and all its frames, also those of other sites: for each picture, one before and one after. */
  forPictures?: { before: string; after: string }
  /**
   * A browser draws its pages one after the other, at the pace of a screen. A page with a number here has another one,
   * which draws as fast as it can and goes with its last page. Pages with the same number share it.
   */
  camera?: number
}

/** Cookies, storage and cache of their own. The first use of a name fixes the rest. */
export interface ProfileOptions {
  name: string
  /** Outlives the program. One profile only can: the built-in browser's. */
  keep?: boolean
  /** 'offline': its pages reach our own schemes, and neither the network nor this computer's ports. */
  proxy: 'app' | 'system' | 'offline'
  /** Permissions that pages get. All others and every download are refused. */
  allow?: string[]
}
export interface Profile {
  /** Forgets everything that its pages have stored. Close them first. */
  clear(): Promise<void>
}

/** Whose answer a page is made of. */
export interface PageSource {
  address: string
  /** In numbers. Missing behind a proxy, which alone knows it. */
  from?: string
}

/** What a page asks in a dialog of the browser's own. */
export interface PageQuestion {
  kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
  text: string
  /** The text that a prompt offers. */
  offered?: string
}

export interface HiddenPage extends Page {
  /** Of pages from elsewhere: all that the present one, its frames and its workers have got. Its own comes first. */
  readonly sources: PageSource[]
  /** At once, also while the page loads. */
  destroy(): void
  /** Of pages from elsewhere: this one answered a sent form, which a reload would send again. */
  readonly answersForm: boolean
  /**
   * Says yes or no, or what a prompt gets, while the page stands still. Without it, that is a yes. `left`: the page was
   * left meanwhile, and nobody needs the answer any more.
   */
  answers?: ((question: PageQuestion, left: AbortSignal) => Promise<boolean | string>) | undefined
  /**
   * A part of the page as a file that the browser makes, so no pixels pass this process: a PNG, or a JPEG of the quality
   * `jpeg`. `area` is in CSS pixels, each of which becomes `scale` pixels. Empty instead of failing. Without an area, it
   * is what the page shows as it has been scrolled.
   */
  photograph(o: { area?: Rect; scale?: number; jpeg?: number }): Promise<Uint8Array>
  /** 750 wide at zoom 0.75 gives the page 1000 CSS pixels. */
  resize(size: Size, zoom?: number): void
  /** `x` and `y` are CSS pixels of the page, whatever its zoom. */
  mouse(event: {
    type: 'move' | 'down' | 'up' | 'wheel'
    x: number
    y: number
    button?: string
    /** All that are held down, as `MouseEvent.buttons`. */
    buttons?: number
    clicks?: number
    dx?: number
    dy?: number
  }): Promise<void>
  /** Presses and releases a key, as "Enter", "PageDown" or "a". */
  key(name: string): Promise<void>
  insertText(text: string): Promise<void>
  /** A live picture for the box that the viewer gave its port; null ends it. */
  showIn(viewer: Page | null): void
  /** Nothing runs in the page any more, nor in its frames and workers, until `resume`. Taking a picture sets it going. */
  pause(): void
  resume(): void
}

// Channels

/** `from` is the page that really sent the message. Pages of other kinds than `kinds`, by default "main", are refused. */
export interface Channels {
  handle(name: string, fn: (from: Page, ...args: never[]) => unknown, kinds?: string[]): Off
  on(name: string, fn: (from: Page, ...args: never[]) => void, kinds?: string[]): Off
  /** To the page of every window. */
  broadcast(name: string, ...args: unknown[]): void
}

/** A handler may answer with it: the file's bytes arrive in the page and are never held by this process. */
export class FileBytes {
  /** `end` is the position of the last byte. Without a part it is the whole file. */
  constructor(
    readonly path: string,
    readonly part?: { start: number; end: number },
  ) {}
}

// Schemes

/** Answers what pages ask of `app`, `zivel-file`, `zivel-preview` and `zivel-icon`, and by `fromWeb` of `http` and `https`. */
export interface Schemes {
  handle(scheme: string, fn: (request: SchemeRequest) => Answer | Promise<Answer>): void
  /** Lends stored files to one model-written page: their addresses in its text work until `end`. */
  lendFiles(): { rewrite(html: string): string; end(): void }
}

export interface SchemeRequest {
  url: URL
  /** By their names in small letters. */
  headers: Record<string, unknown>
}

export interface Answer {
  status: number
  headers?: Record<string, string>
  /** Files are streamed. `end` is the last byte's position. */
  body?: string | Uint8Array | AsyncIterable<Uint8Array> | { file: string; start?: number; end?: number }
}

// Network

export interface Net {
  /** Holds at once, also for connections that are open. Names of this computer never go through a proxy. */
  setProxy(route: { mode: 'system' | 'direct' } | { mode: 'custom'; url: string }): void
  /** The answer is streamed; its `url` is the final address. */
  fetch(url: string, o?: RequestOptions): Promise<Response>
  webSocket(url: string, protocols?: string[]): Promise<WebSocket>
  /** In numbers: where our own connections have found a host so far. None behind a proxy. */
  addressesOf(host: string): string[]
}
export interface RequestOptions {
  method?: string
  headers?: Record<string, string>
  /** Pieces from a function are made anew when a redirect has them sent again. */
  body?: string | Uint8Array | ReadableStream | (() => AsyncIterable<Uint8Array>)
  signal?: AbortSignal
  /** No limit unless given. */
  timeoutMs?: number
  redirect?: 'follow' | 'manual'
  /**
   * Asked of each address, in numbers, before anything is sent there, redirects too. A proxy looks up names by itself: of
   * these, it is asked what we find.
   */
  mayReach?(address: string): boolean
}

// The desktop around us

export interface Shell {
  /** Answers false for anything but http, https and mailto. */
  openAddress(url: string): Promise<boolean>
  /** Answers what went wrong, or an empty text. */
  openPath(path: string): Promise<string>
  showInFolder(path: string): void
  /** Rejects rather than deletes. */
  trash(path: string): Promise<void>
  /** Windows: what a shortcut leads to. */
  readShortcut(path: string): Promise<string | null>
  /** Windows: a program's icon as a data address. */
  programIcon(path: string): Promise<string | null>
}

/**
 * `over` is the window a dialog belongs to, if any. A cancelled dialog answers null or an empty list. They reject with
 * `MissingProgram` where the desktop has none.
 */
export interface Dialogs {
  openFiles(
    over: AppWindow | null,
    o: { title: string; button?: string; several?: boolean; filters?: Filter[] },
  ): Promise<string[]>
  openFolders(over: AppWindow | null, o: { title: string; several?: boolean; start?: string }): Promise<string[]>
  save(over: AppWindow | null, o: { title: string; path: string; filters?: Filter[] }): Promise<string | null>
  /** Answers the position of the chosen button. */
  ask(
    over: AppWindow | null,
    o: { title: string; message: string; detail?: string; buttons: string[]; default: number; cancel: number },
  ): Promise<number>
}
export interface Filter {
  name: string
  extensions: string[]
}

export interface Tray {
  create(o: { icon: Picture; tooltip: string; menu: MenuItem[]; click(): void }): TrayIcon | null
}
export interface TrayIcon {
  set(o: { tooltip?: string; menu?: MenuItem[] }): void
  destroy(): void
}

export interface Notices {
  show(o: { title: string; body: string; icon?: string; silent?: boolean; click?(): void }): Promise<boolean>
}

export interface Clipboard {
  writeText(text: string): Promise<void>
  readText(): Promise<string>
  writePicture(picture: Picture): Promise<void>
}

export interface Pictures {
  /** PNG, JPEG, WebP, GIF, TIFF or SVG; anything else gives an empty picture. */
  decode(bytes: Uint8Array): Promise<Picture>
  /**
   * A picture file with no side longer than `side`: as JPEG, or as PNG where one sees through it. Needs a small part of
   * the memory that its pixels would take. Null for what is no picture, and for a file that is fine as it is: of that
   * size, of no more than `heavy` bytes, the right way up, and of a format that everybody reads.
   */
  lighten(bytes: Uint8Array, side: number, heavy: number): Promise<{ bytes: Uint8Array; mime: string } | null>
  /**
   * A picture file in another format. Null for what is no picture, or can't be as small as the limits have it. For them
   * it loses fine detail, and pixels only without a `size`.
   */
  encode(
    bytes: Uint8Array,
    format: PictureFormat,
    limits?: PictureLimits,
  ): Promise<({ bytes: Uint8Array } & Size) | null>
  fromPixels(bgra: Uint8Array, size: Size): Picture
}
export type PictureFormat = 'jpeg' | 'png' | 'webp'
/** Done in this order. */
export interface PictureLimits {
  /** Cut out, in hundredths of the sides. */
  part?: Rect | undefined
  /** Clockwise. */
  turn?: 90 | 180 | 270 | undefined
  /** One side alone keeps the proportions. With both, what is beside the part that draws the eye is lost. */
  size?: Partial<Size> | undefined
  /** In bytes. */
  most?: number
}
export interface Picture extends Readonly<Size> {
  readonly empty: boolean
  readonly bgra: Uint8Array
  crop(area: Rect): Picture
  /** One side alone keeps the proportions. */
  resize(size: Partial<Size>): Promise<Picture>
  png(): Promise<Uint8Array>
  jpeg(quality: number): Promise<Uint8Array>
}

export interface Screen extends Events<{ changed: void }> {
  displays(): Display[]
  primary(): Display
  nearest(point: Point): Display
  /** Where the system can't be asked: its last place over a window of ours. */
  pointer(): Promise<Point>
  toPixels(area: Rect): Rect
  fromPixels(point: Point): Point
  /** Pictures in pixels by display id. A display may be missing. */
  capture(): Promise<Map<string, Picture>>
}
export interface Display {
  id: string
  bounds: Rect
  /** Without panels and docks. */
  workArea: Rect
  scale: number
}

export interface GlobalKeys {
  /**
   * Takes the key away from every other program, and from whoever has taken it here before. Answers how to give it back,
   * which resolves when a press would reach them; null when another program has it already.
   */
  take(key: 'Escape', fn: () => void): Promise<(() => Promise<void>) | null>
}

export interface Power extends Events<{ resumed: void }> {
  /** Keeps the computer from suspending; the display may still sleep. */
  keepAwake(reason: string): Off
}

/** The key is fetched at start, so sealing and opening take no time. */
export interface Secrets {
  readonly available: boolean
  /** The system's key store could not be asked for our key at start. What was sealed may open again in a later run. */
  readonly unread: boolean
  /**
   * Makes them available where they can be, which may ask the user to open the system's key store. Answers whether they
   * are. What was sealed before our key lies there would be lost with this run.
   */
  prepare(): Promise<boolean>
  seal(text: string): Uint8Array
  /** Throws when the bytes were sealed with another key, or were damaged. */
  open(bytes: Uint8Array): string
}

/** `changed` tells whether pages are dark now. */
export interface Theme extends Events<{ changed: boolean }> {
  set(theme: 'light' | 'dark' | 'system'): void
  readonly systemDark: boolean
}
