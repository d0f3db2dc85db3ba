/** The shapes of what the account service tells every user. A field that is missing gets its default here. */
import type { AccountBilling, LedgerEntry, RelayModelInfo } from '../../shared/account/account'
import { type Shape, shape } from '../../shared/basics/shape'
import type { TokenPrice } from '../../shared/models/providers'

const { text, number, flag, list, table, record, or } = shape

/** A count or an amount of money. */
export const figure = or(number, 0)
/** Databases say 1 for yes. */
export const yesOrNo: Shape<boolean> = Boolean

export const billingChanges = { open: flag, balance: number, buyUrl: text, pay: list(text), payMax: number }

export const billingShape = record<AccountBilling>(
  { open: yesOrNo, balance: figure, pay: or(list(text), []) },
  { buyUrl: text, payMax: number },
)

const ledgerEntry = record<LedgerEntry>(
  { id: number, at: number, kind: or(text, ''), amount: number, estimated: yesOrNo },
  { note: text, model: text, input: number, output: number },
)
export const ledgerFields = { entries: list(ledgerEntry), more: yesOrNo }

export const tokenPrice = record<TokenPrice>({ in: number, out: number }, { outThinking: number })

export const videoLimits = {
  durations: list(number),
  durationRange: list(number),
  resolutions: list(text),
  ratios: list(text),
}

export const relayModelInfo = record<RelayModelInfo>(
  { id: text },
  {
    name: text,
    context: number,
    price: tokenPrice,
    image: record({}, { price: number }),
    video: record({ unit: text, prices: or(table(number), {}) }, videoLimits),
  },
)
