import { Packr } from 'msgpackr'
import type { WebSocket } from 'ws'
import type { MenuItem, MenuPlace, Page, Point } from '../api'
import { Emitter } from '../emitter'
import type { LiveInput } from '../hidden/live-input'
import type { DrawnItem } from '../windows/drawn-item'
import type { Drag } from '../windows/title-bar'
import type { ByteExchange } from './byte-exchange'
import type { PageChannels } from './channels'
import { createCodec } from './codec'
import { Line } from './line'

/** What the page's port reports to the runtime itself, on channels that begin with an @. */
interface PortEvents {
  /** A new document can be told things. */
  '@connected': void
  '@scripts-ran': void
  '@painted-first': void
  /** Size, place or state of the window changed. */
  '@moved': void
  '@focused': boolean
  '@zoomed': number
  /** Where on the screen the user clicked, or where the pointer was when he pressed a key. */
  '@pointer': Point
  '@bridge-failed': string
  '@button': 'minimise' | 'maximise' | 'close'
  '@drag': Drag
  '@context-menu': MenuPlace
  /** A link that leads out of the program. */
  '@open': string
  '@quit': void
  '@menu-picked': number
  '@live-input': LiveInput
}
interface PageLineOptions {
  page: Page & { ended: Promise<void> }
  channels: PageChannels
  exchange: ByteExchange
  /** What the page's port may ask of the runtime. */
  answers: Record<string, (value: string) => Promise<unknown>>
  log(...parts: unknown[]): void
}

/** A page that does not react for so long does not react to its user either. */
const pulse = 10_000

const codec = createCodec(Packr)

/** The program's end of the line to a page. Each document of the page calls anew. */
export class PageLine extends Emitter<PortEvents> {
  private line: Line | null = null
  private menu: MenuItem[] = []

  constructor(private readonly options: PageLineOptions) {
    super()
    this.on('@menu-picked', id => this.menu[id]?.click?.())
  }

  connect(socket: WebSocket): void {
    const { page, channels, exchange, answers, log } = this.options
    const beside = exchange.forPage()
    const line = new Line({
      codec,
      beside,
      write: bytes => socket.send(bytes),
      answer: (channel, args) => {
        const own = answers[channel]
        return own ? own(String(args[0])) : channels.answer(page, channel, args)
      },
      hear: (channel, args) => {
        if (channel.startsWith('@')) this.emit(channel as keyof PortEvents, args[0] as never)
        else channels.hear(page, channel, args)
      },
    })
    this.line = line
    socket.on('message', data => line.receive(data as Buffer))
    socket.on('error', error => log('page socket:', error))
    socket.on('close', () => {
      beside.close()
      line.close('The page has gone')
      if (this.line === line) this.line = null
    })
    this.emit('@connected')
  }

  /** False when no document of the page listens. */
  send(channel: string, ...args: unknown[]): boolean {
    this.line?.send(channel, args)
    return this.line !== null
  }

  /** Asks the page for a sign of life now and then, and tells when it takes too long. */
  watchPulse(tooLong: () => void): void {
    let answered = true
    let told = false
    const timer = setInterval(() => {
      if (!this.line) return
      if (!answered && !told) tooLong()
      told = !answered
      if (!answered) return
      answered = false
      const alive = () => {
        answered = true
      }
      this.line.request('@alive', []).then(alive, alive) // pages refuse requests, which tells as much
    }, pulse)
    timer.unref()
    void this.options.page.ended.then(() => clearInterval(timer))
  }

  showMenu(items: MenuItem[], { x, y }: Point): void {
    this.menu = []
    this.send('@menu', this.drawn(items), x, y)
  }

  close(): void {
    this.line?.close('The page has gone')
    this.line = null
  }

  private drawn(items: MenuItem[]): DrawnItem[] {
    return items.map(item => ({
      id: this.menu.push(item) - 1,
      label: item.label,
      separator: item.separator,
      disabled: item.enabled === false,
      items: item.items && this.drawn(item.items),
    }))
  }
}
