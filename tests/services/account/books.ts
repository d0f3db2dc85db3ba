/*
 * Keeps the users, ledger entries, recharge cards and orders of the service in memory. No balance
 * is stored: `enter` appends an entry, and `balanceOf` adds up the user's entries whenever it is
 * asked. Ids come from the length of each list, so they rise from 1 and stay unique only as long
 * as nothing is removed. `ledgerOf` pages by these ids.
 */
import { randomBytes } from 'node:crypto'
import type { AccountBilling, Ledger, LedgerEntry, PaymentOrder } from '../../../shared/account/account'
import type { RechargeCard, ServiceSettings } from '../../../shared/account/admin'

export interface User {
  id: number
  email: string
  admin: boolean
  disabled: boolean
  createdAt: number
  lastLoginAt?: number
}

export interface Entry extends LedgerEntry {
  userId: number
  /** What the upstream took. */
  cost?: number
}

export interface Card extends RechargeCard {
  code: string
  label: string
}

export interface Order extends PaymentOrder {
  user: User
  status: 'waiting' | 'paid' | 'closed'
}

/** All that the practice service remembers of people and money. A balance is the sum of its entries. */
export class Books {
  readonly users: User[] = []
  readonly entries: Entry[] = []
  readonly cards: Card[] = []
  readonly orders: Order[] = []
  settings: ServiceSettings = { open: true, signupGift: 0, mediaDirect: true, buyUrl: 'https://cards.test/' }

  /** Makes the account when there is none. */
  userOf(email: string, createdAt = Date.now()): User {
    // For a known address `createdAt` is ignored, and no second signup gift is entered.
    const known = this.users.find(user => user.email === email)
    if (known) return known
    const user = { id: this.users.length + 1, email, admin: email.startsWith('admin'), disabled: false, createdAt }
    this.users.push(user)
    // A gift of 0 writes no entry.
    if (this.settings.signupGift) this.enter(user, { kind: 'gift', note: 'signup', amount: this.settings.signupGift })
    return user
  }

  /** Answers the new balance. */
  enter(user: User, entry: Omit<Entry, 'id' | 'userId' | 'at'> & { at?: number }): number {
    // The given entry is spread last, so that its own `at`, if it has one, replaces the current
    // time.
    this.entries.push({ id: this.entries.length + 1, userId: user.id, at: Date.now(), ...entry })
    return this.balanceOf(user)
  }

  entriesOf({ id }: User): Entry[] {
    return this.entries.filter(({ userId }) => userId === id)
  }

  balanceOf(user: User): number {
    return sumOf(this.entriesOf(user))
  }

  billingOf(user: User): AccountBilling {
    const { open, buyUrl } = this.settings
    // Admins can use the relay even while the settings close it for everybody else.
    return {
      open: user.admin || (open && !user.email.startsWith('closed')),
      balance: this.balanceOf(user),
      pay: ['alipay'],
      ...(buyUrl && { buyUrl }),
    }
  }

  ledgerOf(user: User, before: string | null): Ledger {
    // `before` is the lowest id already shown. With entries 1 to 70, the first page has 70 to 41;
    // `before` 41 gives 40 to 11, and `before` 11 gives the last ten with `more` false.
    const older = this.entriesOf(user).filter(({ id }) => before === null || id < Number(before))
    // `cost` is for the admin figures only and is kept out of what a user gets.
    const entries = older.slice(-30).map(({ userId: _, cost: __, ...entry }) => entry)
    return { entries: entries.reverse(), more: older.length > 30 }
  }

  makeCard(amount: number, label: string, code = newCode()): Card {
    const card = { id: this.cards.length + 1, code, tail: code.slice(-4), amount, label, createdAt: Date.now() }
    this.cards.push(card)
    return card
  }
}

export function sumOf(lines: { amount: number }[]): number {
  return lines.reduce((sum, { amount }) => sum + amount, 0)
}

/** "di***@mail.test" */
export function hidden(email: string): string {
  return email.replace(/^(.{1,2})[^@]*/, '$1***')
}

function newCode(): string {
  // Eight bytes make 16 hex digits, and a dash goes before each four: KPW-1A2B-3C4D-5E6F-7081.
  return `KPW${randomBytes(8).toString('hex').toUpperCase().replace(/.{4}/g, '-$&')}`
}
