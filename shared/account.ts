import type { ApiFormat, TokenPrice } from './providers'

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
export interface RelayModel {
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
  models: RelayModel[]
}

/** "¥12.50" */
export function formatMoney(amount: number): string {
  return `${amount < 0 ? '−' : ''}¥${(Math.abs(amount) / 1e6).toFixed(2)}`
}

export function isEmail(text: string): boolean {
  return text.length <= 254 && /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/.test(text.trim())
}
