/** What the desktop runtime offers to the rest of the program. The whole of it: nothing below this file is called from outside. */
/** Ends the subscription that returned it. */
export type Off = () => void

export interface Events<E> {
  on<K extends keyof E>(name: K, fn: (e: E[K]) => void): Off
}
export interface Rect {
  x: number
  y: number
  width: number
  height: number
} // screen units, not pixels
export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export interface Held {
  preventDefault(): void
} // must be called before the listener returns

export interface Facts {
  platform: 'linux' | 'win32' | 'darwin'
  arch: string
  osRelease: string
  locale: string
  runtime: { name: string; version: string }
  engineVersion: string // empty until the browser answered
  home: string
  appData: string
  downloads: string
  temp: string
  execPath: string
  packaged: boolean
  archive: string | null // the packaged program as a plain file
}
export interface StartOptions {
  name: string
  appId: string
  version: string
  icon: string
  root: string
  browserPath?: string // else TAVRIN_BROWSER, else the first one found
  headless?: boolean // tests: windows exist, no display needed
  log(...parts: unknown[]): void
}
export interface Platform {
  caps: Caps
  app: App
  windows: Windows
  hidden: HiddenPages
  channels: Channels
  schemes: Schemes
  net: Net
  shell: Shell
  dialogs: Dialogs
  tray: Tray
  notices: Notices
  clipboard: Clipboard
  pictures: Pictures
  screen: Screen
  keys: GlobalKeys
  power: Power
  secrets: Secrets
  theme: Theme
}
export interface Caps {
  // section 8; ask it, never the platform name
  hide: 'full' | 'minimise'
  titleBar: 'page' | 'system'
  overlays: boolean
  opacity: boolean
  screenPictures: boolean
  globalKeys: boolean
  tray: boolean
  notices: boolean
  secrets: boolean
  keepAwake: boolean
}

// app.ts
export interface App
  extends Events<{
    secondStart: void
    activated: void // activated: macOS dock
    allWindowsClosed: void // not while quitting
    quitAsked: Held // before any window closes
    quitting: { wait(p: Promise<unknown>): void } // windows are gone; all waits together get 10 s
    systemEnding: void // log-off or shut-down; on Linux SIGTERM and SIGHUP
  }> {
  // listeners run in the order of registration
  quit(): void
  exit(code: number): never // no events, browsers die with the pipe
  startProgram(path: string, args: string[], o?: { hidden?: boolean }): void // detached; also for restarting oneself
  setMenu(items: MenuItem[] | null): void // macOS only, else ignored
  ownProcesses(): number[] // browser processes too: windows on screen belong to them
  gpu(): Promise<string> // "disabled_software" without a graphics card
  access(what: 'screen' | 'microphone'): Promise<boolean> // macOS may refuse; true elsewhere
}
export interface MenuItem {
  label?: string
  separator?: boolean
  enabled?: boolean
  role?: string
  click?(): void
  items?: MenuItem[]
}

// windows.ts
export interface Windows {
  create(o: WindowOptions): Promise<AppWindow> // resolves when the page can receive; not yet visible
  all(): AppWindow[]
  focused(): AppWindow | null
}
export interface WindowOptions {
  kind: string // "main", "capture", "overlay": whom channels trust
  address: string // app://zivel/index.html?dark=1
  bridge: string // script text, see PagePort
  title: string
  background: string
  bounds?: Partial<Rect>
  minSize?: Size
  overlay?: { focusable: boolean } // no frame, above everything, in no task bar, fixed size
}
export interface AppWindow
  extends Events<{
    ready: void // first paint
    close: Held // user or close(); destroy() and quitting skip it
    closed: void
    shown: void
    hidden: void
    focus: void
    blur: void
    resize: void
    move: void
  }> {
  readonly page: Page
  readonly destroyed: boolean
  readonly visible: boolean
  readonly minimised: boolean
  readonly maximised: boolean
  readonly focused: boolean
  readonly bounds: Rect
  readonly normalBounds: Rect
  readonly contentBounds: Rect
  readonly nativeHandle: bigint | null // X11 window id on Linux
  show(o?: { focus?: boolean; maximise?: boolean }): void // default: with focus
  hide(): void // page keeps full speed where caps.hide is 'full'
  focus(): void // also restores
  minimise(): void
  restore(): void
  maximise(): void
  raise(): void
  close(): void
  destroy(): void
  setBounds(b: Partial<Rect>): void
  setBackground(colour: string): void
  setTitleBar(o: { color: string; symbolColor: string; height: number }): void // no effect with a system title bar
  setMouse(m: 'take' | 'pass'): void // overlay: 'pass' lets clicks through
  setOpacity(n: number): void // no effect without caps.opacity
}

// page.ts: the page of a window, or a hidden page
export interface Page
  extends Events<{
    loadStarted: void
    loaded: void
    loadFailed: { code: string; text: string; address: string }
    navigated: { address: string; withinPage: boolean }
    titleChanged: string
    loadingChanged: boolean
    gone: { reason: 'crashed' | 'killed' | 'oom' | 'clean' }
    unresponsive: void
    bridgeFailed: Error
    console: { level: 'info' | 'warning' | 'error'; text: string; source: string; line: number }
    dialog: { kind: 'alert' | 'confirm' | 'prompt'; text: string } // hidden pages: answered yes or with the default
    downloadRefused: { name: string; address: string }
    contextMenu: MenuPlace
  }> {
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
  send(channel: string, ...args: unknown[]): boolean // false: page gone or between two loads, nothing sent
  load(address: string): Promise<void> // rejects with ERR_…; "ERR_ABORTED" is no end (redirect, download)
  reload(o?: { veil?: boolean }): Promise<void> // veil: old picture stays until the page says painted()
  back(): void
  forward(): void
  stop(): void
  run(script: string, o?: { isolated?: boolean; gesture?: boolean; timeoutMs?: number }): Promise<unknown> // value is a copy
  capture(): Promise<Picture> // also while hidden; empty picture instead of a failure
  edit(command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'): void
  copyPictureAt(x: number, y: number): Promise<void>
  popupMenu(items: MenuItem[], at: Point): void // drawn by the layer inside the page
}
export interface MenuPlace extends Point {
  link?: string
  media?: { kind: 'image' | 'video' | 'audio'; src: string }
  editable: boolean
  can: Record<'undo' | 'redo' | 'cut' | 'copy' | 'paste', boolean>
  selection: string
}

// hidden.ts
export interface HiddenPages {
  open(o: HiddenOptions): Promise<HiddenPage>
  profile(name: string): Profile
}
export interface HiddenOptions {
  kind: string
  address?: string
  bridge?: string // a bridge only for our own pages
  profile: ProfileOptions
  size: Size
  scale?: number
  transparent?: boolean
  images?: boolean
  popups?: 'refuse' | 'sameTab'
  stayOn?: boolean // stayOn: the page may not navigate away
}
export interface ProfileOptions {
  // own cookies, storage, cache; first use fixes it
  name: string
  keep?: boolean // keep: survives restarts; one profile only (the built-in browser)
  proxy: 'app' | 'system'
  allow?: string[] // permissions granted; all others and every download refused
}
export interface Profile {
  clear(): Promise<void>
}
export interface HiddenPage extends Page {
  destroy(): void // at once, also while loading
  resize(size: Size, zoom?: number): void // 750 wide at zoom 0.75 gives the page 1000 CSS pixels
  mouse(e: {
    type: 'move' | 'down' | 'up' | 'wheel'
    x: number
    y: number
    button?: string
    clicks?: number
    dx?: number
    dy?: number
  }): Promise<void>
  key(name: string): Promise<void> // down, character, up
  insertText(text: string): Promise<void>
  showIn(viewer: Page | null): void // live picture for PagePort.live, null ends it
}

// channels.ts
export interface Channels {
  // from: the page that really sent it
  handle(name: string, fn: (from: Page, ...args: never[]) => unknown, kinds?: string[]): Off // default kinds: ["main"]
  on(name: string, fn: (from: Page, ...args: never[]) => void, kinds?: string[]): Off
  broadcast(name: string, ...args: unknown[]): void // every page of a window
}
/** A handler may answer with it: the file's bytes arrive in the page, never in this process. */
export class FileBytes {
  constructor(readonly path: string) {}
}

// schemes.ts: app, zivel-file, zivel-preview, zivel-icon
export interface Schemes {
  handle(scheme: string, fn: (r: { url: URL; headers: Headers }) => Answer | Promise<Answer>): void
  lendFiles(): { rewrite(html: string): string; end(): void }
  // for one model-written page: its zivel-file addresses work on the preview site until end()
}
export interface Answer {
  status: number
  headers?: Record<string, string>
  body?: string | Uint8Array | { file: string; start?: number; end?: number }
} // files are streamed

// net/
export interface Net {
  setProxy(r: { mode: 'system' | 'direct' } | { mode: 'custom'; url: string }): void // at once, open tunnels are cut; never for local names
  fetch(url: string, o?: RequestOptions): Promise<Response> // standard Response, streamed, final address in url
  webSocket(url: string, protocols?: string[]): WebSocket
}
export interface RequestOptions {
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array | ReadableStream
  signal?: AbortSignal
  timeoutMs?: number
  redirect?: 'follow' | 'manual'
} // no time limit unless given

// the desktop around us
export interface Shell {
  openAddress(url: string): Promise<boolean> // http, https, mailto; all else false
  openPath(path: string): Promise<string> // error text, "" when fine
  showInFolder(path: string): void
  trash(path: string): Promise<void> // rejects rather than deletes
  readShortcut(path: string): Promise<string | null>
  programIcon(path: string): Promise<string | null> // Windows, else null
}
export interface Dialogs {
  // over: null = of its own; null or [] when cancelled
  openFiles(
    over: AppWindow | null,
    o: { title: string; button?: string; several?: boolean; filters?: Filter[] },
  ): Promise<string[]>
  openFolders(over: AppWindow | null, o: { title: string; several?: boolean; start?: string }): Promise<string[]>
  save(over: AppWindow | null, o: { title: string; path: string; filters?: Filter[] }): Promise<string | null>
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
  writeText(t: string): Promise<void>
  readText(): Promise<string>
  writePicture(p: Picture): Promise<void>
}
export interface Pictures {
  decode(bytes: Uint8Array): Promise<Picture> // PNG, JPEG, WebP, GIF; empty picture when it cannot
  fromPixels(bgra: Uint8Array, s: Size): Picture
}
export interface Picture extends Readonly<Size> {
  readonly empty: boolean
  readonly bgra: Uint8Array
  crop(r: Rect): Picture
  resize(s: Partial<Size>): Promise<Picture> // one side keeps the proportions
  png(): Promise<Uint8Array>
  jpeg(quality: number): Promise<Uint8Array>
}
export interface Screen extends Events<{ changed: void }> {
  displays(): Display[]
  primary(): Display
  nearest(p: Point): Display
  pointer(): Point
  toPixels(r: Rect): Rect
  fromPixels(p: Point): Point
  capture(): Promise<Map<string, Picture>> // by display id, in pixels; a display may be missing
}
export interface Display {
  id: string
  bounds: Rect
  workArea: Rect
  scale: number
}
export interface GlobalKeys {
  take(key: 'Escape', fn: () => void): Promise<Off | null>
} // null: another program has it
export interface Power extends Events<{ resumed: void }> {
  keepAwake(reason: string): Off
} // the display may still sleep
export interface Secrets {
  // key fetched at start, then all synchronous
  readonly available: boolean
  seal(text: string): Uint8Array
  open(bytes: Uint8Array): string
} // open may throw
export interface Theme extends Events<{ changed: boolean }> {
  set(s: 'light' | 'dark' | 'system'): void
  readonly systemDark: boolean
}
