/*
 * Answers what users ask about their money: profile, ledger, cards and orders. All routes work on
 * the same `books`, where cards are marked and orders are kept. `refuse` throws, so what stands
 * after a check runs only if the check has passed.
 */
import { millionthsOf } from '../../../shared/account/account'
import { type Books, hidden } from './books'
import { type Call, type Routes, refuse } from './route'

/** A user's own money. */
export function walletRoutes(books: Books): Routes {
  return {
    'GET /v1/me': ({ user }) => ({ user: { ...user, billing: books.billingOf(user) } }),
    'GET /v1/billing': ({ user, query }) => ({
      ...books.ledgerOf(user, query.get('before')),
      ...books.billingOf(user),
    }),
    'POST /v1/billing/redeem'({ user, body }: Call<{ code: string }>) {
      // Only the typed code is trimmed and put in capitals: " ab12 " finds "AB12", but a card
      // stored in small letters would never be found.
      const card = books.cards.find(({ code }) => code === body.code.trim().toUpperCase()) ?? refuse('bad_card')
      const redeemer = hidden(user.email)
      if (card.voidedAt) refuse('card_void')
      // The card keeps the hidden form of the address, so hidden forms are compared here.
      if (card.redeemedAt) refuse(card.redeemer === redeemer ? 'card_yours' : 'card_used')
      // The card is marked before the money is entered, with no `await` between, so a second
      // request can't redeem it as well.
      Object.assign(card, { redeemer, redeemedAt: Date.now() })
      return { amount: card.amount, balance: books.enter(user, { kind: 'redeem', amount: card.amount }) }
    },
    'POST /v1/pay/order'({ user, body }: Call<{ amount: number }>) {
      // Put as a negation, the check also refuses a missing amount or NaN, for which every
      // comparison is false. 1 and 2000 themselves pass.
      if (!(body.amount >= 1 && body.amount <= 2000)) refuse('bad_amount')
      // Ids follow the length of the list, so an order must never be removed from it: the next one
      // would repeat an id.
      const id = books.orders.length + 1
      const qr = `https://pay.test/order/${id}?amount=${body.amount}`
      const order = { id, qr, amount: millionthsOf(body.amount), expiresAt: Date.now() + 300_000 }
      books.orders.push({ ...order, user, status: 'waiting' })
      return order
    },
    'GET /v1/pay/order'({ user, query }) {
      // Another user's order is answered like one that doesn't exist. Without an `id` the number
      // is 0, which no order has.
      const order = books.orders.find(one => one.user === user && one.id === Number(query.get('id')))
      const { status } = order ?? refuse('no_order', {}, 404)
      return { status, ...(status === 'paid' && { balance: books.balanceOf(user) }) }
    },
  }
}
