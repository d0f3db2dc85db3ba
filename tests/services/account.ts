/*
 * Serves sign-in, account and recharge requests from memory on a loopback port, and forwards what
 * it doesn't know to a local model service. A request is tried against the open routes first, then
 * needs a known token, then is tried against the signed-in routes, and only then goes onward.
 * `users` and `signIns` hold the same `User` objects, so a recharge under one token shows under
 * every other token of that address.
 */
import { createServer, type IncomingMessage, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { AccountBilling, RelayModel } from '../../shared/account'
import { startModelService, textOf } from './model'

/**
 * An account service on this computer, with the relay that it sells. Every address can sign in, with the code 123456;
 * one that begins with "closed" gets an account without the relay. The recharge code GIFT brings ¥20, once.
 */
export interface PracticeAccounts {
  /** For TAVRIN_ACCOUNT_URL. */
  url: string
  /** Signs everybody out. */
  forgetAll(): void
  stop(): void
}

const models: RelayModel[] = [
  { id: 'practice-large', name: 'Practice Large', vision: true, price: { in: 4, out: 16 }, context: 128_000 },
  { id: 'practice-small', name: 'Practice Small', price: { in: 0.5, out: 1 }, context: 64_000 },
  { id: 'practice-picture', name: 'Practice Picture', kind: 'image', image: { price: 0.2 } },
]

interface User {
  email: string
  admin: boolean
  createdAt: number
  billing: AccountBilling
}

type Outcome = [status: number, answer: object]

export async function startAccountService(): Promise<PracticeAccounts> {
  const relay = await startModelService()
  // Keyed by address and kept when `forgetAll` clears `signIns`, so whoever signs in again finds
  // the old balance.
  const users = new Map<string, User>()
  const signIns = new Map<string, User>()
  // One flag for the whole service: after the first success, any account that sends the code gets
  // `card_yours`.
  let redeemed = false

  const userOf = (email: string): User => {
    // Used only for a new address. A known user keeps the billing object it has, and with it the
    // balance.
    const billing = { open: !email.startsWith('closed'), balance: 0, buyUrl: 'https://cards.test/', pay: ['alipay'] }
    const user = users.get(email) ?? { email, admin: false, createdAt: Date.now(), billing }
    users.set(email, user)
    return user
  }
  const open: Record<string, (body: Record<string, string>) => Outcome> = {
    '/v1/auth/code': ({ email }) =>
      email?.includes('nobody') ? [400, { error: 'mail_failed' }] : [200, { resendIn: 60 }],
    '/v1/auth/verify'({ email = '', code }) {
      if (code !== '123456') return [400, { error: 'wrong_code', left: 4 }]
      // Has to be asked before `userOf`, which adds the address and would make this false for
      // everybody.
      const isNew = !users.has(email)
      const token = `token ${signIns.size}`
      signIns.set(token, userOf(email))
      return [200, { token, user: { ...userOf(email), isNew } }]
    },
  }
  const signedIn: Record<string, (user: User, body: Record<string, string>) => Outcome> = {
    '/v1/auth/logout': () => [200, {}],
    '/v1/me': user => [200, { user }],
    '/v1/models': ({ billing }) => [200, { open: billing.open, data: billing.open ? models : [] }],
    '/v1/billing/redeem'({ billing }, { code }) {
      if (code !== 'GIFT') return [400, { error: 'bad_card' }]
      if (redeemed) return [400, { error: 'card_yours' }]
      redeemed = true
      // Money is counted in millionths: 20_000_000 is the ¥20 of the card.
      billing.balance += 20_000_000
      return [200, { amount: 20_000_000, balance: billing.balance }]
    },
  }

  const server = createServer(async (incoming, reply) => {
    const send = ([status, answer]: Outcome) =>
      reply.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer))
    const path = new URL(incoming.url ?? '', 'http://localhost').pathname
    const user = signIns.get(tokenOf(incoming))
    // The body is read only inside the branch that answers. A request that goes onward must still
    // have its stream unread, or there would be nothing left to pipe.
    if (open[path]) return send(open[path](await bodyOf(incoming)))
    if (!user) return send([401, { error: 'unauthorized' }])
    if (signedIn[path]) return send(signedIn[path](user, await bodyOf(incoming)))
    // What is left is for the models.
    const { method, headers } = incoming
    // The base address takes the place of "/v1": "/v1/chat/completions" becomes `relay.baseURL`
    // plus "/chat/completions". The answer is piped, so a streamed one arrives piece by piece.
    const onward = request(relay.baseURL + path.slice('/v1'.length), { method, headers }, answer => {
      reply.writeHead(answer.statusCode ?? 502, answer.headers)
      answer.pipe(reply)
    })
    incoming.pipe(onward)
  })
  // Port 0 lets the system choose a free port, so the address can be read only after listening has
  // begun.
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    forgetAll: () => signIns.clear(),
    stop() {
      relay.stop()
      server.close()
      // `close` only stops new connections; those still open, such as a running stream, are cut
      // here.
      server.closeAllConnections()
    },
  }
}

const tokenOf = ({ headers }: IncomingMessage) => headers.authorization?.replace('Bearer ', '') ?? ''

async function bodyOf(incoming: IncomingMessage): Promise<Record<string, string>> {
  // A request without a body counts as `{}`, so the handlers can destructure it.
  return JSON.parse((await textOf(incoming)) || '{}')
}
