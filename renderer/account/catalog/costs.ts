import type { UpstreamDraft } from '../../../shared/account/relay-catalog'
import { trimDecimals } from '../../../shared/models/prices'

/** How the costs of one upstream's models are written, and what users pay for them. */
export interface Pricing {
  symbol: string
  /** A cost times this is the user's price in yuan. */
  factor: number
}

export function pricingOf(upstream: UpstreamDraft | undefined, multiplier: number): Pricing {
  return upstream?.currency === 'usd'
    ? { symbol: '$', factor: (upstream.rate ?? 0) * multiplier }
    : { symbol: '¥', factor: multiplier }
}

/** NaN for all but a plain decimal: in a price, "1e2" is a slip. */
export function parseNumberText(text: string): number {
  return /^\s*\d+(\.\d+)?\s*$/.test(text) ? Number(text) : Number.NaN
}

/** "131K", "1.5M" */
export function formatTokensKM(tokens: number): string {
  return tokens >= 1e6 ? `${trimDecimals(tokens / 1e6)}M` : `${Math.round(tokens / 1000)}K`
}
