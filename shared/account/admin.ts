import type { Ledger } from './account'

/** What those who run the account service see of it. Money is in millionths of a yuan, a date is "2025-03-09". */

/** So many accounts or cards come at a time. */
export const adminPageSize = 50

export interface AccountStats {
  total: number
  /** New today, and in the last seven days. */
  today: number
  week: number
  /** Signed in within seven days. */
  active7: number
  /** New accounts of the last 14 days, today last. */
  days: { date: string; n: number }[]
}

export interface AdminBilling {
  totals: BillingTotals
  /** Top-ups of the last 14 days, today last. */
  days: { date: string; redeemed: number }[]
  /** Calls, revenue and upstream cost of the last 30 days. */
  byModel: { model: string; n: number; charged: number; cost: number }[]
  settings: ServiceSettings
}

export interface BillingTotals {
  /** Came in by so many cards. */
  redeemed: number
  cards: number
  /** Came in by so many payments. */
  paid: number
  payments: number
  /** Went for so many calls of models. */
  charged: number
  calls: number
  refunded: number
  /** What the upstreams took for those calls. */
  cost: number
  /** Left in all balances. */
  outstanding: number
  gifted: number
  unusedCards: number
  unusedAmount: number
}

export interface ServiceSettings {
  /** The relay is sold to everyone; otherwise only administrators use it. */
  open: boolean
  /** What a new account starts with. Read in millionths, written in yuan. */
  signupGift: number
  /** Finished videos come straight from the upstream where it allows that. */
  mediaDirect: boolean
  buyUrl: string
}

export interface AdminUser {
  id: number
  /** Partly hidden. */
  email: string
  admin: boolean
  disabled: boolean
  createdAt: number
  lastLoginAt?: number
  balance: number
}

export interface UserList {
  /** Of all that match. */
  total: number
  users: AdminUser[]
}

export interface UserLedger extends Ledger {
  balance: number
  toppedUp: number
  spent: number
}

export interface RechargeCard {
  id: number
  /** The end of its code. The service doesn't keep the rest. */
  tail: string
  amount: number
  createdAt: number
  redeemedAt?: number
  redeemer?: string
  voidedAt?: number
}

export interface CardBatch {
  /** Empty for the cards that were made without one. */
  label: string
  n: number
  unused: number
}

export interface CardFilter {
  /** Absent: all batches. */
  label?: string
  state?: string
  offset?: number
}

export interface CardList {
  cards: RechargeCard[]
  /** All batches, whatever the filter. */
  labels: CardBatch[]
}

/** The only time that whole codes are told. */
export interface NewCardsBatch {
  label: string
  cards: { code: string; amount: number }[]
}
