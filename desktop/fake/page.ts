import type { AppWindow, HiddenPage, MenuItem, Page, PageEvents, Picture, Point } from '../api'
import { Emitter } from '../emitter'
import type { PageChannels } from '../wire/channels'

/** A page without a browser. Tests speak for it with `invoke` and `tell`, and read what it got in `heard`. */
export class FakePage extends Emitter<PageEvents> implements HiddenPage {
  private static lastId = 0
  readonly id = `page${++FakePage.lastId}`
  window: AppWindow | null = null
  destroyed = false
  title = ''
  loading = false
  canGoBack = false
  canGoForward = false
  zoomFactor = 1
  answersForm = false
  paused = false
  /** Everything sent to the page, oldest first. */
  readonly heard: { channel: string; args: unknown[] }[] = []
  /** Menus shown inside the page, newest last. */
  readonly menus: MenuItem[][] = []
  /** What is done to the page: "reload", "edit copy", "click 10 20" … */
  readonly actions: string[] = []
  /** What `capture` answers. */
  picture: Picture
  /** Answers scripts. Tests put their own in its place. */
  answer: (script: string) => unknown = () => undefined

  constructor(
    readonly kind: string,
    public address: string,
    private readonly channels: PageChannels,
    emptyPicture: Picture,
  ) {
    super()
    this.picture = emptyPicture
  }

  /** As if the page had asked. Rejects as it would there. */
  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.channels.answer(this, channel, args)
  }

  tell(channel: string, ...args: unknown[]): void {
    this.channels.hear(this, channel, args)
  }

  /** What came on one channel, oldest first. */
  heardOn(channel: string): unknown[][] {
    return this.heard.filter(message => message.channel === channel).map(message => message.args)
  }

  send(channel: string, ...args: unknown[]): boolean {
    if (this.destroyed) return false
    this.heard.push({ channel, args: structuredClone(args) })
    return true
  }

  get sources() {
    return [{ address: this.address }]
  }

  async load(address: string): Promise<void> {
    this.address = address
    this.emit('loadStarted')
    this.emit('navigated', { address, withinPage: false })
    this.emit('loaded')
  }

  async reload(): Promise<void> {
    this.actions.push('reload')
    await this.load(this.address)
  }

  async run(script: string): Promise<unknown> {
    return this.answer(script)
  }

  async capture(): Promise<Picture> {
    return this.picture
  }

  photograph: HiddenPage['photograph'] = async ({ area = this.picture, scale = 1, jpeg }) => {
    const part = await this.picture.resize({ width: area.width * scale, height: area.height * scale })
    return jpeg ? part.jpeg(jpeg) : part.png()
  }

  popupMenu(items: MenuItem[], _at: Point): void {
    this.menus.push(items)
  }

  destroy(): void {
    this.destroyed = true
  }

  pause(): void {
    this.paused = true
  }

  resume(): void {
    this.paused = false
  }

  back = () => this.note('back')
  forward = () => this.note('forward')
  stop = () => this.note('stop')
  edit: Page['edit'] = command => this.note(`edit ${command}`)
  copyPictureAt: Page['copyPictureAt'] = async (x, y) => this.note(`copy picture ${x} ${y}`)
  resize: HiddenPage['resize'] = (size, zoom = 1) => this.note(`resize ${size.width} ${size.height} ${zoom}`)
  mouse: HiddenPage['mouse'] = async event => this.note(`mouse ${event.type} ${event.x} ${event.y}`)
  key: HiddenPage['key'] = async name => this.note(`key ${name}`)
  insertText: HiddenPage['insertText'] = async text => this.note(`type ${text}`)
  showIn: HiddenPage['showIn'] = viewer => this.note(viewer ? `show in ${viewer.id}` : 'show nowhere')

  private note(action: string): void {
    this.actions.push(action)
  }
}
