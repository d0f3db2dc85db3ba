import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { millionthsOf } from '../../../shared/account/account'
import { serveLocally } from '../local-server'
import { startModelService, textOf } from '../model'
import { adminRoutes } from './admin'
import { Books } from './books'
import { Catalog } from './catalog'
import { Relay, relayPaths } from './relay'
import { type Call, Refusal, type Routes, refuse } from './route'
import { SignIns } from './sign-ins'
import { walletRoutes } from './wallet'

/**
 * An account service on this computer, with the relay that it sells. Every address can sign in, with the code 123456.
 * One that begins with "admin" runs the service, one with "closed" can't use the relay. The recharge code GIFT brings ¥20.
 */
export interface PracticeAccounts {
  /** For TAVRIN_ACCOUNT_URL. */
  url: string
  books: Books
  catalog: Catalog
  /** Every request so far, oldest first: "GET /v1/billing?limit=30". */
  requests: string[]
  /** While it is set, it answers in the service's place. */
  trouble: ((reply: ServerResponse) => void) | null
  /** What the phone does that scans this text. */
  pay(qr: string): void
  credit(email: string, yuan: number): void
  /** Signs everybody out. */
  forgetAll(): void
  stop(): void
}

export async function startAccountService(): Promise<PracticeAccounts> {
  const models = await startModelService()
  const books = new Books()
  const catalog = new Catalog()
  const signIns = new SignIns(books)
  const relay = new Relay(models.baseURL, books, catalog)
  books.makeCard(millionthsOf(20), 'Practice', 'GIFT')

  const routes: Routes = {
    ...signIns.routes,
    ...walletRoutes(books),
    ...adminRoutes(books),
    ...catalog.routes,
    'POST /v1/auth/logout': () => ({}),
    'GET /v1/models'({ user }) {
      const { open } = books.billingOf(user)
      return { open, data: open ? catalog.forSale() : [] }
    },
  }

  async function answer(incoming: IncomingMessage, reply: ServerResponse): Promise<void> {
    const { pathname, searchParams: query } = new URL(incoming.url ?? '', 'http://localhost')
    const name = `${incoming.method} ${pathname}`
    const user = signIns.tokens.get(incoming.headers.authorization?.replace('Bearer ', '') ?? '')
    if (relayPaths.includes(pathname)) return relay.answer(user, incoming, reply)
    const route = routes[name] ?? refuse('not_found', {}, 404)
    if (!user && !signIns.routes[name]) refuse('unauthorized', {}, 401)
    if (pathname.startsWith('/v1/admin/') && !user?.admin) refuse('forbidden', {}, 403)
    const body = JSON.parse((await textOf(incoming)) || '{}')
    send(reply, 200, route({ user, query, body } as Call<never>))
  }

  const server = createServer((incoming, reply) => {
    service.requests.push(`${incoming.method} ${incoming.url}`)
    if (service.trouble) return service.trouble(reply)
    answer(incoming, reply).catch(error =>
      error instanceof Refusal ? send(reply, error.status, error.body) : reply.destroy(error),
    )
  })
  const { origin, stop } = await serveLocally(server)

  const service: PracticeAccounts = {
    url: origin,
    books,
    catalog,
    requests: [],
    trouble: null,
    pay(qr) {
      const order = books.orders.find(one => one.qr === qr && one.status === 'waiting')
      if (!order) throw new Error(`No order waits for "${qr}"`)
      order.status = 'paid'
      books.enter(order.user, { kind: 'pay', amount: order.amount })
    },
    credit: (email, yuan) => void books.enter(books.userOf(email), { kind: 'gift', amount: millionthsOf(yuan) }),
    forgetAll: () => signIns.tokens.clear(),
    stop() {
      models.stop()
      stop()
    },
  }
  return service
}

function send(reply: ServerResponse, status: number, body: object): void {
  reply.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
}
