import type { PageSource } from '../api'
import type { Session } from '../browser/devtools'
import { holdTargets } from '../browser/targets'

/** The browser keeps fewer pages to come back to. */
const mostDocuments = 20

type Sources = Map<string, PageSource>

/** Notes where the answers come from that a page, its frames and its workers get, and whether a sent form led to it. */
export class PageSources {
  /** By loader, as the browser names it. A page that it has kept comes back without asking anybody. */
  private readonly documents = new Map<string, Sources>()
  private shown = ''
  /** Loaders of pages that were asked for with a form. */
  private readonly forms = new Set<string>()
  /** Of the page that may come next. Many never take the place of the one that is there. */
  private next = { loader: '', sources: new Map() as Sources }
  /** Of frames from other sites and of workers, as long as the page has them. */
  private readonly others = new Map<Session, Sources>()

  /** `addressOf` tells our own addresses from those of the web. */
  constructor(private readonly addressOf: (url: string) => string) {}

  /** What the page shows now is made of these; its own comes first. */
  get list(): PageSource[] {
    const own = this.documents.get(this.shown)?.values() ?? []
    return [...own, ...[...this.others.values()].flatMap(sources => [...sources.values()])]
  }

  /** The lines to its frames from other sites, and to its workers. */
  get sessions(): Session[] {
    return [...this.others.keys()]
  }

  /** To load the page again sends the form again. */
  get answersForm(): boolean {
    return this.forms.has(this.shown)
  }

  async watch(session: Session, mainFrame: string): Promise<void> {
    session.on('Network.requestWillBeSent', ({ loaderId, frameId, type, request }) => {
      if (type !== 'Document' || frameId !== mainFrame) return
      if (request.method === 'POST') this.forms.add(loaderId)
      else this.forms.delete(loaderId) // a redirect has led on
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, navigationType }) => {
      // At an address that the page has given itself, the browser asks for it without the form.
      if (frameId === mainFrame && navigationType === 'historyApi') this.forms.delete(this.shown)
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.shown = frame.loaderId
      if (this.next.loader === this.shown) this.documents.set(this.shown, this.next.sources)
      for (const old of [...this.documents.keys()].slice(0, -mostDocuments)) this.documents.delete(old)
    })
    await this.listen(session, (loader, frame) => {
      const known = this.documents.get(loader)
      if (known || frame !== mainFrame) return known ?? this.documents.get(this.shown)
      if (this.next.loader !== loader) this.next = { loader, sources: new Map() }
      if (loader === this.shown) this.documents.set(loader, this.next.sources)
      return this.next.sources
    })
  }

  private async listen(session: Session, sourcesOf: (loader: string, frame?: string) => Sources | undefined) {
    const sockets = new Map<string, string>()
    const note = (sources: Sources | undefined, url: string, from?: string) => {
      const address = this.addressOf(url)
      if (!/^(?:http|ws)s?:/.test(address)) return
      const { origin } = new URL(address)
      sources?.set(`${origin} ${from}`, { address: origin, ...(from && { from }) })
    }
    session.on('Network.responseReceived', ({ loaderId, frameId, response }) => {
      const { url, remoteIPAddress, remotePort } = response
      note(sourcesOf(loaderId, frameId), url, remotePort === portOf(url) ? remoteIPAddress : undefined)
    })
    session.on('Network.webSocketCreated', ({ requestId, url }) => sockets.set(requestId, url))
    session.on('Network.webSocketClosed', ({ requestId }) => sockets.delete(requestId))
    session.on('Network.webSocketHandshakeResponseReceived', ({ requestId }) =>
      note(sourcesOf(''), sockets.get(requestId) ?? ''),
    )
    const withOther = async ({ session: other }: { session: Session }) => {
      const sources: Sources = new Map()
      this.others.set(other, sources)
      void other.ended.then(() => this.others.delete(other))
      await this.listen(other, () => sources)
    }
    await Promise.all([
      session.send('Network.enable', { maxTotalBufferSize: 0 }), // nobody asks for the answers themselves
      holdTargets(session, withOther),
    ])
  }
}

/** A proxy has another: what it answers comes from elsewhere. */
function portOf(url: string): number {
  const { port, protocol } = URL.canParse(url) ? new URL(url) : { port: '', protocol: '' }
  return Number(port) || (protocol === 'https:' ? 443 : 80)
}
