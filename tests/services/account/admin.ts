/*
 * Answers the admin requests from the shared `Books`, working out each figure anew from the users,
 * entries and cards at the time of the request. Changes go back into the same `Books`, so the next
 * request sees them. Amounts arrive in whole yuan and are kept in millionths. Usage is entered as
 * a negative amount, which is why sums of it are negated before they are shown. A handler calls
 * `refuse` to stop early with an error.
 */
import { millionthsOf } from '../../../shared/account/account'
import type { BillingTotals, ServiceSettings } from '../../../shared/account/admin'
import { dayKey } from '../../../shared/basics/format'
import { type Books, type Card, type Entry, hidden, sumOf } from './books'
import { type Call, type Routes, refuse } from './route'

const day = 86_400_000
/**
 * Oldest first: index 0 is 13 days ago and index 13 is today, which is why `days.at(-1)` is
 * today's count.
 */
const lastDays = () => Array.from({ length: 14 }, (_, i) => dayKey(Date.now() - (13 - i) * day))
const isUnused = ({ redeemedAt, voidedAt }: Card) => !redeemedAt && !voidedAt
const ofKind = (entries: Entry[], ...kinds: string[]) => entries.filter(({ kind }) => kinds.includes(kind))
const costOf = (entries: Entry[]) => entries.reduce((sum, { cost = 0 }) => sum + cost, 0)

/** The newest first. */
function pageOf<Row>(rows: Row[], query: URLSearchParams): Row[] {
  // A missing offset becomes 0, but so does a missing limit, which gives an empty page. Of rows 1
  // to 5, offset 2 and limit 2 answer 3 and 2.
  const offset = Number(query.get('offset'))
  return rows.toReversed().slice(offset, offset + Number(query.get('limit')))
}

export function adminRoutes(books: Books): Routes {
  // These are the arrays of `Books` themselves, not copies; they stay current because `Books` adds
  // to them and doesn't replace them.
  const { users, entries, cards } = books
  // The id is text when it comes from a query and a number when it comes from a body, so it is
  // converted before comparing.
  const userWith = (id: unknown) => users.find(user => user.id === Number(id)) ?? refuse('no_user', {}, 404)
  return {
    'GET /v1/admin/stats'() {
      // The default of 0 puts a user without a last login outside the week.
      const inWeek = (time = 0) => time > Date.now() - 7 * day
      const days = lastDays().map(date => ({ date, n: users.filter(user => dayKey(user.createdAt) === date).length }))
      return {
        total: users.length,
        today: days.at(-1)?.n,
        week: users.filter(user => inWeek(user.createdAt)).length,
        active7: users.filter(user => inWeek(user.lastLoginAt)).length,
        days,
      }
    },
    'GET /v1/admin/billing'() {
      const usage = ofKind(entries, 'usage')
      const byModel = [...new Set(usage.map(({ model }) => model))].map(model => {
        const calls = usage.filter(entry => entry.model === model)
        return { model, n: calls.length, charged: -sumOf(calls), cost: costOf(calls) }
      })
      // Starts from the dates, not the entries, so a day without recharges still appears, with 0.
      const days = lastDays().map(date => ({
        date,
        redeemed: sumOf(ofKind(entries, 'redeem', 'pay').filter(({ at }) => dayKey(at) === date)),
      }))
      return { totals: totalsOf(books), days, byModel, settings: books.settings }
    },
    'GET /v1/admin/users'({ query }) {
      // The search runs on the full address, though the answer shows it shortened. `total` counts
      // all matches, not just the page.
      const found = users.filter(({ email }) => email.includes(query.get('q') ?? ''))
      const shown = pageOf(found, query).map(user => ({
        ...user,
        email: hidden(user.email),
        balance: books.balanceOf(user),
      }))
      return { total: found.length, users: shown }
    },
    'GET /v1/admin/ledger'({ query }) {
      const user = userWith(query.get('userId'))
      const own = books.entriesOf(user)
      // The sums cover all of the user's entries, not only the page from `ledgerOf`. Refunds are
      // positive: usage of -5 and a refund of 2 make 3 spent.
      return {
        ...books.ledgerOf(user, query.get('before')),
        balance: sumOf(own),
        toppedUp: sumOf(ofKind(own, 'redeem', 'pay')),
        spent: -sumOf(ofKind(own, 'usage', 'refund')),
      }
    },
    'POST /v1/admin/gift'({ body: { userId, amount, note } }: Call<{ userId: number; amount: number; note?: string }>) {
      // Stated as "not within the range" so that a missing amount or NaN is refused too; comparing
      // for "too small or too large" would let them through.
      if (!(amount > 0 && amount <= 10_000)) refuse('bad_amount')
      return { balance: books.enter(userWith(userId), { kind: 'gift', note, amount: millionthsOf(amount) }) }
    },
    'POST /v1/admin/settings'({ body: { signupGift, ...patch } }: Call<Partial<ServiceSettings>>) {
      // An empty address passes, and `billingOf` then leaves the link out.
      if (patch.buyUrl && !/^https?:\/\//.test(patch.buyUrl)) refuse('bad_url')
      // `signupGift` is taken out of the patch because it alone needs converting. Testing for
      // `undefined` lets a gift of 0 through, which switches the gift off. When it is absent,
      // `Object.assign` ignores the `false`.
      Object.assign(books.settings, patch, signupGift !== undefined && { signupGift: millionthsOf(signupGift) })
      return { settings: books.settings }
    },
    'POST /v1/admin/cards'({ body: { amount, count, label } }: Call<{ amount: number; count: number; label: string }>) {
      if (!(amount >= 0.01 && amount <= 10_000)) refuse('bad_amount')
      if (!(count >= 1 && count <= 500)) refuse('bad_count')
      return { label, cards: Array.from({ length: count }, () => books.makeCard(millionthsOf(amount), label)) }
    },
    'GET /v1/admin/cards'({ query }) {
      // No label in the query means every card.
      const batchOf = (label: string | null) => cards.filter(card => label === null || card.label === label)
      const labels = [...new Set(cards.map(({ label }) => label))].map(label => ({
        label,
        n: batchOf(label).length,
        unused: batchOf(label).filter(isUnused).length,
      }))
      // The full code is dropped from the list and only `tail` remains to recognise a card by; the
      // answer that creates the cards does carry it.
      return { cards: pageOf(batchOf(query.get('label')), query).map(({ code: _, ...card }) => card), labels }
    },
    'POST /v1/admin/cards/void'({ body: { ids } }: Call<{ ids: number[] }>) {
      // Unknown ids and cards already redeemed or voided are passed over, so the count can be
      // lower than the number of ids, and repeating the request answers 0.
      const voided = cards.filter(card => isUnused(card) && ids.includes(card.id))
      for (const card of voided) card.voidedAt = Date.now()
      return { voided: voided.length }
    },
  }
}

/**
 * `outstanding` adds up entries of every kind, which is what all users together still have to
 * spend.
 */
function totalsOf({ entries, cards }: Books): BillingTotals {
  const of = (kind: string) => ofKind(entries, kind)
  const unused = cards.filter(isUnused)
  return {
    redeemed: sumOf(of('redeem')),
    cards: of('redeem').length,
    paid: sumOf(of('pay')),
    payments: of('pay').length,
    charged: -sumOf(of('usage')),
    calls: of('usage').length,
    refunded: sumOf(of('refund')),
    cost: costOf(of('usage')),
    outstanding: sumOf(entries),
    gifted: sumOf(of('gift')),
    unusedCards: unused.length,
    unusedAmount: sumOf(unused),
  }
}
