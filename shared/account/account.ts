import { clamp } from '../basics/values'
import type { ApiFormat, TokenPrice } from '../models/providers'

/** The account with the maker of the program, and the models that can be had through it. Money is in millionths of a yuan. */

/** Preset and, as long as nobody changed it, id of the service that the account brings. */
export const accountPresetId = 'tavrin'

/** What the account may buy, and with what. */
export interface AccountBilling {
  /** Models of the account's relay are on sale to this user. */
  open: boolean
  balance: number
  /** Where recharge cards are sold. */
  buyUrl?: string
  /** Ways to pay online. */
  pay: string[]
  /** Largest payment, in yuan. */
  payMax?: number
}

/** The account as pages see it. Its key is never part of it. */
export interface AccountView {
  /** There is an account service at all. */
  available: boolean
  signedIn: boolean
  email?: string
  admin?: boolean
  createdAt?: number
  billing?: AccountBilling
}

/** One model of the relay, as the account service lists it. Prices are in yuan. */
export interface RelayModelInfo {
  id: string
  name?: string
  /** Absent: it chats. */
  kind?: 'chat' | 'image' | 'video'
  vision?: boolean
  format?: ApiFormat
  price?: TokenPrice
  /** Context window in tokens. */
  context?: number
  image?: { price?: number }
  video?: {
    unit: 'second' | 'video'
    prices: Record<string, number>
    durations?: number[]
    durationRange?: [shortest: number, longest: number]
    resolutions?: string[]
    ratios?: string[]
  }
}

export interface RelayModels {
  baseURL: string
  open: boolean
  models: RelayModelInfo[]
}

/** One line of an account's history. */
export interface LedgerEntry {
  /** Older entries have smaller ones. */
  id: number
  at: number
  /** "redeem", "pay", "gift", "usage" or "refund"; any other is a correction. */
  kind: string
  /** Of a gift its note, or "signup". Of media what was made: "video 5 720p", "image 2". */
  note?: string
  model?: string
  /** Above 0: money in. */
  amount: number
  /** Tokens. */
  input?: number
  output?: number
  /** The answer stopped before the model said what it had used. */
  estimated?: boolean
}

/** A part of a history, the newest entry first. */
export interface Ledger {
  entries: LedgerEntry[]
  /** There are older entries. */
  more: boolean
}

export type LedgerPage = Ledger & Partial<Pick<AccountBilling, 'open' | 'balance' | 'buyUrl'>>

export interface PaymentOrder {
  id: number
  /** What the paying app has to scan. */
  qr: string
  amount: number
  expiresAt: number
}

export interface PaymentStatus {
  /** "paid" or "closed"; with any other the order still waits. */
  status: string
  balance?: number
}

/** The service counts in millionths, and is told amounts in yuan. */
export function millionthsOf(yuan: number): number {
  return Math.round(yuan * 1e6)
}

/** "¥12.50". `exact`: less than a fen keeps two digits that count, "¥0.0012". `sign`: money in is "+¥12.50". */
export function formatMoney(amount: number, { exact = false, sign = false } = {}): string {
  const yuan = Math.abs(amount) / 1e6
  const tiny = exact && yuan > 0 && yuan < 0.01
  const decimals = tiny ? clamp(Math.ceil(-Math.log10(yuan)) + 1, 4, 6) : 2
  return `${amount < 0 ? '−' : sign && amount > 0 ? '+' : ''}¥${yuan.toFixed(decimals)}`
}

/** An amount as someone typed it: digits with at most two decimals. Anything else is NaN. */
export function parseYuanText(text: string): number {
  return /^\s*\d+(\.\d{1,2})?\s*$/.test(text) ? Number(text) : Number.NaN
}

export function isEmail(text: string): boolean {
  return text.length <= 254 && /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/.test(text.trim())
}
